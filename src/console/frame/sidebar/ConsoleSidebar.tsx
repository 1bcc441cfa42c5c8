/*
 * Draws the console's sidebar, either wide or as a narrow rail. ConsoleSidebar describes the
 * workspace once and shares the result with Brand and WorkspaceBadge, while UserBlock fetches the
 * user itself. The isCollapsed flag travels down from the top, and each part decides what it drops
 * in the rail. DockedSidebar ties that flag to frameState; without any props, ConsoleSidebar is
 * wide and has no toggle.
 */
import { LogOut, PanelLeftClose, PanelLeftOpen } from 'lucide-react'
import { AppLogo } from '@/components/branding/AppLogo'
import { Button } from '@/components/ui/Button'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { Skeleton } from '@/components/ui/Skeleton'
import { useWhiteLabelBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { askToLeave } from '@/lib/guards/waysOut'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { getRecordImageUrl } from '@/lib/safety/recordImages'
import { useAuth } from '@/lib/session/AuthProvider'
import { useWorkspace } from '../../access/WorkspaceProvider'
import { frameState } from '../frameState'
import { Eyebrow } from '../marks'
import { Tip } from '../Tip'
import { describeWorkspace, userInitials } from './describeWorkspace'
import { SidebarNavigation } from './SidebarNavigation'

/**
 * Taken from the function's return type, so the parts below follow any change to what it returns.
 */
type Described = ReturnType<typeof describeWorkspace>

function Brand({ brandName, logoUrl, isCollapsed }: Described & { isCollapsed: boolean }) {
  const t = useTranslation()
  // A logo of the workspace's own replaces both mark and name, so its alt text has to carry the
  // brand name, or at least the word for logo.
  if (logoUrl)
    return (
      <img
        src={logoUrl}
        alt={brandName || t('Logo')}
        className={cn('h-9 min-w-0 object-contain', isCollapsed && 'w-9')}
      />
    )
  // Beside the written name the mark is hidden from screen readers, which would otherwise read the
  // brand twice. In the rail it stands alone and is announced. The small second line belongs to
  // the default name and goes away once there is a brand name.
  return (
    <div className="flex min-w-0 items-center gap-3">
      <AppLogo size={36} ariaHidden={!isCollapsed} />
      {!isCollapsed && (
        <div className="min-w-0">
          <p className="truncate text-base leading-5 font-semibold tracking-tight">{brandName || 'Halvo'}</p>
          {!brandName && <Eyebrow>Studio</Eyebrow>}
        </div>
      )}
    </div>
  )
}

function WorkspaceBadge({ name, kind }: Described) {
  const t = useTranslation()
  // The fallback also guarantees a first letter for the tile below. Array.from splits by code
  // points, so a name that begins with an emoji yields the whole character instead of half a
  // surrogate pair.
  const shownName = name || t('Workspace')
  return (
    <div className="mx-3 flex h-14 shrink-0 items-center gap-3 rounded-xl border bg-foreground/3 px-3">
      <span
        aria-hidden
        className="grid size-8 shrink-0 place-items-center rounded-lg bg-primary/15 font-semibold text-primary uppercase"
      >
        {Array.from(shownName)[0]}
      </span>
      <div className="min-w-0">
        <p className="truncate font-medium" title={shownName}>
          {shownName}
        </p>
        <p className="truncate text-xs text-muted-foreground">{t(kind)}</p>
      </div>
    </div>
  )
}

function UserBlock({ isCollapsed }: { isCollapsed: boolean }) {
  const t = useTranslation()
  const { user } = useWorkspace()
  // Logging out is handed to askToLeave as a callback, so the click itself does not end the
  // session; that happens when askToLeave calls it.
  const { logout } = useAuth()
  // The rail drops name and email and stacks the photo above the button, whose label then appears
  // as a tip and for screen readers.
  return (
    <div className={cn('flex items-center gap-3 border-t px-4 py-3', isCollapsed && 'flex-col gap-2')}>
      <ProfilePhoto src={getRecordImageUrl(user)} fallback={userInitials(user)} />
      {!isCollapsed && (
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{user?.name || user?.full_name || t('You')}</p>
          <p className="truncate text-xs text-muted-foreground">{user?.email}</p>
        </div>
      )}
      <Tip label={t('Log out')} side="right">
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Log out')}
          className="text-muted-foreground"
          onClick={() => void askToLeave(() => void logout())}
        >
          <LogOut aria-hidden />
        </Button>
      </Tip>
    </div>
  )
}

interface ConsoleSidebarProps {
  /**
   * Defaults to false, which gives the full width.
   */
  isCollapsed?: boolean
  /** Missing in the phone's sheet, which has one width. */
  onToggleCollapse?: () => void
}

/** Brand, workspace, navigation and user, from top to bottom. */
export function ConsoleSidebar({ isCollapsed = false, onToggleCollapse }: ConsoleSidebarProps) {
  const t = useTranslation()
  const { account, user, retryAccess } = useWorkspace()
  const workspace = describeWorkspace(account, user, useWhiteLabelBranding())
  // With neither an account nor a retryAccess, the workspace is still loading and a placeholder
  // holds the badge's space. Once retryAccess is there, loading has failed, so the badge appears
  // with its fallback texts instead of a placeholder that might stay for good.
  const badge =
    account || retryAccess ? (
      <WorkspaceBadge {...workspace} />
    ) : (
      <Skeleton className="mx-3 h-14 shrink-0 rounded-xl" />
    )
  // The paddings keep the content clear of a phone's notch and home bar. The min-h-0 lets the
  // column shrink to the window, so that the navigation scrolls inside it while brand and user
  // stay in view.
  return (
    <div className="flex h-full min-h-0 flex-col pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)]">
      <div
        className={cn(
          'flex shrink-0 items-center justify-between gap-2 px-4 py-3.5',
          isCollapsed && 'flex-col pb-0',
        )}
      >
        <Brand {...workspace} isCollapsed={isCollapsed} />
        {onToggleCollapse && (
          <Button
            variant="ghost"
            size="icon"
            className="text-muted-foreground"
            aria-label={isCollapsed ? t('Expand sidebar') : t('Collapse sidebar')}
            onClick={onToggleCollapse}
          >
            {isCollapsed ? <PanelLeftOpen aria-hidden /> : <PanelLeftClose aria-hidden />}
          </Button>
        )}
      </div>
      {!isCollapsed && badge}
      <SidebarNavigation isCollapsed={isCollapsed} />
      <UserBlock isCollapsed={isCollapsed} />
    </div>
  )
}

/** The sidebar of wide screens, whole or as a rail of icons. */
export function DockedSidebar() {
  // The flag lives in frameState rather than in this component, so it survives when the sidebar
  // unmounts. The toggle writes the opposite of the value drawn here, and the new value comes back
  // through this subscription.
  const isCollapsed = useLive(frameState, ({ isSidebarCollapsed }) => isSidebarCollapsed)
  return (
    <aside
      className={cn('shrink-0 border-r bg-sidebar text-sidebar-foreground', isCollapsed ? 'w-19' : 'w-66')}
    >
      <ConsoleSidebar
        isCollapsed={isCollapsed}
        onToggleCollapse={() => frameState.patch({ isSidebarCollapsed: !isCollapsed })}
      />
    </aside>
  )
}
