/*
 * Draws the navigation in one of three states: the groups of sections once access is settled, a
 * skeleton while it is pending, or an error with a retry after it failed. NavGroups builds the
 * groups from the user's access, finds the active item from the address and hands each button its
 * props. It also polls the number of new alerts once for the whole list and gives it to the items
 * that carry a badge. Each state has a narrow form for the collapsed sidebar.
 */
import { useQuery } from '@tanstack/react-query'
import { MINUTE_MS } from '@protocol/durations'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { useGlidingMarker } from '@/components/ui/useGlidingMarker'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { isSuperAdmin } from '@/lib/staffRoles'
import { NO_ROLE } from '../../access/sectionAccess'
import { useConsoleAccess, useWorkspace } from '../../access/WorkspaceProvider'
import type { ConsoleNavItem } from '../../navigation/navItems'
import { activeNavItem, buildConsoleNavModel } from '../../navigation/navModel'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { useOpenNavItem } from '../../navigation/useOpenNavItem'
import { preloadHandlers } from '../../sections/screens'
import { closeOverlay } from '../frameState'
import { Eyebrow } from '../marks'
import { Tip } from '../Tip'

/**
 * The delay between one row's entry and the next: the button with index 5 starts after 120 ms. The
 * skeleton uses the same step.
 */
const RISE_STEP_MS = 24

/** In a low window, the active item may be out of sight. */
const scrollIntoNavigation = (button: HTMLElement | null) => button?.scrollIntoView({ block: 'nearest' })

interface Collapsible {
  isCollapsed: boolean
}

interface NavButtonProps extends Collapsible {
  item: ConsoleNavItem
  isActive: boolean
  /**
   * The position across all groups, not within one, so that the entry runs on from group to group.
   */
  index: number
  /**
   * Zero for items that carry no badge.
   */
  alertCount: number
}

/**
 * When collapsed, the label moves into the tip but stays in the button for screen readers, and the
 * badge is left out. Items with a route of their own get no preload handlers; for the others,
 * these are looked up by the item's id.
 */
function ConsoleNavButton({ item, isActive, isCollapsed, index, alertCount }: NavButtonProps) {
  const t = useRoomTranslation()
  const open = useOpenNavItem()
  // The ref function is defined once, outside the component, so React calls it when the button
  // mounts or becomes active. An inline function would be new on each render and would pull the
  // list back to the active item every time. On detaching, React passes null, which the function
  // lets through.
  return (
    <Tip label={isCollapsed && t(item.label)} side="right">
      <button
        ref={isActive ? scrollIntoNavigation : undefined}
        type="button"
        aria-current={isActive ? 'page' : undefined}
        data-active={isActive || undefined}
        style={{ animationDelay: `${index * RISE_STEP_MS}ms` }}
        className={cn(
          'focus-ring relative flex h-9.5 w-full scroll-my-4 items-center gap-3 rounded-lg px-3 font-medium transition-colors motion-safe:animate-rise pointer-coarse:h-11',
          !isActive && 'text-muted-foreground hover:bg-foreground/4 hover:text-foreground',
          isCollapsed && 'justify-center',
        )}
        onClick={() => {
          // Comes before open, as it might otherwise shut an overlay that opening the item puts
          // up.
          closeOverlay()
          open(item, alertCount)
        }}
        {...(item.route ? {} : preloadHandlers(item.id))}
      >
        <item.icon
          aria-hidden
          strokeWidth={1.75}
          className={cn('size-5 shrink-0', isActive && 'text-primary')}
        />
        <span className={isCollapsed ? 'sr-only' : 'truncate'}>{t(item.label)}</span>
        {alertCount > 0 && !isCollapsed && (
          <Badge variant="destructive" className="ml-auto">
            {alertCount}
          </Badge>
        )}
      </button>
    </Tip>
  )
}

/** Only super admins can open the alerts, so nobody else is told of them. */
function useNewAlertCount(): number {
  // The default of 0 covers the time before the first answer as well as users for whom the query
  // is disabled; in both cases no badge appears.
  const { data = 0 } = useQuery({
    queryKey: ['adminAlertBadge'],
    // Importing here keeps the admin code out of what other users load, since the query runs for
    // super admins only. After that it asks again every minute.
    queryFn: async () => (await import('@/platform-admin/affiliates/affiliatesApi')).countNewAlerts(),
    enabled: isSuperAdmin(useWorkspace().user),
    refetchInterval: MINUTE_MS,
  })
  return data
}

function NavGroups({ isCollapsed }: Collapsible) {
  const t = useTranslation()
  const { groups, workspaceEmpty } = buildConsoleNavModel(useConsoleAccess())
  // Compared by identity below, so this has to be the very object that the groups hold; a copy
  // would leave no button active. It may be undefined when the address belongs to no item, which
  // the marker's hook has to accept.
  const active = activeNavItem(useConsoleAddress())
  const markerRef = useGlidingMarker(active?.id)
  const alertCount = useNewAlertCount()
  // The flat list supplies the running index: after a first group of three items, the second group
  // starts at 3.
  const items = groups.flatMap((group) => group.items)
  return (
    <div className="relative flex flex-col gap-5">
      <span ref={markerRef} className="hv-marker rounded-lg bg-primary/14">
        {!isCollapsed && <span className="absolute inset-y-2 -left-3 w-1 rounded-r-full bg-primary" />}
      </span>
      {groups.map((group) => (
        <div key={group.id} role="group" aria-label={t(group.label)} className="flex flex-col gap-0.5">
          {!isCollapsed && (
            <Eyebrow aria-hidden className="px-3 pb-1.5">
              {t(group.label)}
            </Eyebrow>
          )}
          {group.items.map((item) => (
            <ConsoleNavButton
              key={item.id}
              item={item}
              isActive={item === active}
              isCollapsed={isCollapsed}
              index={items.indexOf(item)}
              alertCount={item.alertBadge ? alertCount : 0}
            />
          ))}
        </div>
      ))}
      {workspaceEmpty && !isCollapsed && (
        <Alert severity="info" icon={false} title={t('Limited workspace access')} className="text-xs">
          {t(NO_ROLE)}
        </Alert>
      )}
    </div>
  )
}

/**
 * The numbers are rows per group. Since the first two groups have three rows each, group * 3 + row
 * counts on without gaps: the second group starts at 72 ms and the last row, number 7, at 168 ms.
 * The lists never change, so their positions can serve as keys.
 */
function ConsoleNavSkeleton({ isCollapsed }: Collapsible) {
  return [3, 3, 2].map((rows, group) => (
    <div key={group} aria-hidden className="mb-5 flex flex-col gap-1">
      {!isCollapsed && <Skeleton className="mx-3 mb-1.5 h-3 w-16" />}
      {Array.from({ length: rows }, (_, row) => (
        <Skeleton
          key={row}
          className="h-9 rounded-lg bg-foreground/5"
          style={{ animationDelay: `${(group * 3 + row) * RISE_STEP_MS}ms` }}
        />
      ))}
    </div>
  ))
}

function ConsoleNavLoadError({ isCollapsed, onRetry }: Collapsible & { onRetry: () => void }) {
  const t = useTranslation()
  // The rail has no room for the message, so a single exclamation mark stands in for it. Title and
  // aria-label carry the words, for the pointer and for screen readers.
  if (isCollapsed) {
    const label = t("Couldn't load your workspace. Try again.")
    return (
      <Button
        variant="outline"
        className="w-full text-warning"
        title={label}
        aria-label={label}
        onClick={onRetry}
      >
        !
      </Button>
    )
  }
  // The text says outright that access was not taken away, because a missing navigation could look
  // like that.
  return (
    <Alert severity="warning" icon={false} title={t("Couldn't load your workspace")} className="text-xs">
      <p>
        {t(
          'Your navigation is hidden until we can confirm what you have access to. This is not a permissions change.',
        )}
      </p>
      <Button variant="outline" size="sm" className="mt-3" onClick={onRetry}>
        {t('Try again')}
      </Button>
    </Alert>
  )
}

/** The sections that the user may open; until that is known, placeholders or the reason why it is not. */
export function SidebarNavigation({ isCollapsed }: Collapsible) {
  const t = useTranslation()
  const { access, retryAccess } = useWorkspace()
  // A retryAccess exists once loading has failed, and it becomes the button's handler. Without it
  // the answer is still on its way, and the skeleton shows.
  const waiting = retryAccess ? (
    <ConsoleNavLoadError isCollapsed={isCollapsed} onRetry={retryAccess} />
  ) : (
    <ConsoleNavSkeleton isCollapsed={isCollapsed} />
  )
  // NavGroups mounts only when access is settled, so sections never flash up and vanish again, and
  // the alert query does not start before then. The labelled nav element stays in place through
  // all three states.
  return (
    <nav
      aria-label={t('Admin navigation')}
      className="min-h-0 flex-1 overflow-x-hidden overflow-y-auto px-3 py-5 [scrollbar-width:thin]"
    >
      {access.tabAccessUnresolved ? waiting : <NavGroups isCollapsed={isCollapsed} />}
    </nav>
  )
}
