/*
 * Draws the unfolded side panel as a column: a header with help and a close button, the notices,
 * the chosen tab's part, and the row of tabs. The choice of tab isn't kept here. It comes in as
 * `chosen`, and pressing a tab or closing calls the studio's `panels`, so the view changes when
 * new props arrive. Phone and desktop share this structure and differ in classes, header button
 * and where the help opens; the phone also gets the top notices inside the panel.
 */
import { ArrowLeft, Info, PanelRightClose } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TooltipProvider } from '@/components/ui/Tooltip'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CountBadge } from '../controls/CountBadge'
import { useRootMark } from '../page/useRootMark'
import { TOP_NOTICES } from '../places/notices'
import type { PanelId } from '../places/Place'
import { PlaceParts } from '../places/PlaceParts'
import { useStudio } from '../state/useStudio'
import { panelClasses } from './panelClasses'
import { nameOfTab, type PanelTab } from './usePanelTabs'
import { WaitingRoomWarning } from './WaitingRoomWarning'

interface OpenPanelProps {
  /**
   * Their order is the order in the bar, and their number decides whether the tabs that aren't
   * chosen show a name.
   */
  tabs: readonly PanelTab[]
  /**
   * Expected to be one of `tabs`. Its id selects the active trigger, the content and the
   * boundary's key, so with an id that isn't in the row, no tab would be marked or scrolled to.
   */
  chosen: PanelTab
  /** It covers the whole page. */
  isPhone: boolean
}

function PanelHeader({ chosen, isPhone }: Omit<OpenPanelProps, 'tabs'>) {
  const t = useTranslation()
  // Taken off its object and passed straight to `onClick`, so `closePanel` has to work without
  // `this` and gets the click event as its argument.
  const { closePanel } = useStudio().panels
  // Serves as both label and tooltip. The desktop button shows just an icon, and the phone's
  // visible text is the shorter "Back", so this is where the full action is named.
  const backName = isPhone ? t('Back to meeting') : t('Close right sidebar')
  return (
    <header
      data-studio-sheet-header
      data-testid="right-sidebar-header"
      className="flex h-12 shrink-0 items-center gap-0.5 border-b pr-2 pl-4 squat:hidden"
    >
      <h2 className="truncate text-base font-semibold tracking-tight">{t(chosen.label)}</h2>
      <Popover>
        <PopoverTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('About this panel')}
            className="size-8 text-muted-foreground"
          >
            <Info aria-hidden />
          </Button>
        </PopoverTrigger>
        <PopoverContent side={isPhone ? 'bottom' : 'left'} align="start" className="z-100 w-64 text-sm">
          {t(chosen.help)}
        </PopoverContent>
      </Popover>
      <Button
        data-testid="right-sidebar-back-button"
        variant="ghost"
        size={isPhone ? 'default' : 'icon'}
        aria-label={backName}
        title={backName}
        className="ml-auto text-muted-foreground"
        onClick={closePanel}
      >
        {isPhone ? <ArrowLeft aria-hidden /> : <PanelRightClose aria-hidden className="size-5" />}
        {isPhone && t('Back')}
      </Button>
    </header>
  )
}

/**
 * The active look hangs on the `data-state` attribute that the tabs library sets, not on a class
 * computed here. The scrolling in the tab bar looks for the same attribute.
 */
const TAB_CLASSES = [
  'relative h-14 min-w-14 grow flex-col gap-1 rounded-none px-1 text-xs pointer-coarse:h-14',
  'data-[state=active]:bg-transparent data-[state=active]:text-primary data-[state=active]:shadow-none dark:data-[state=active]:bg-transparent',
  'after:absolute after:bottom-0 after:h-0.5 after:w-8 after:rounded-full data-[state=active]:after:bg-primary',
].join(' ')

/** With more tabs than this, only the chosen one has room for its name. */
const MAX_NAMED_TABS = 6

/**
 * The row can be wider than the panel, so the effect keeps the chosen tab in view, while the
 * rendering saves room by dropping names when there are many tabs.
 */
function PanelTabBar({ tabs, chosen }: Omit<OpenPanelProps, 'isPhone'>) {
  const t = useTranslation()
  const bar = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const list = bar.current
    if (!list) return undefined
    // The observer also runs once when it starts, so the chosen tab is scrolled into view after
    // each change.
    const observer = new ResizeObserver(() =>
      list.querySelector('[data-state=active]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    )
    // Watching the list's own size also brings the chosen tab back when the panel gets narrower.
    // With 'nearest', a tab that is already in full view causes no scrolling.
    observer.observe(list)
    // Every change of tab or of the number of tabs starts a new observer, so the former one has to
    // stop here or they would pile up.
    return () => observer.disconnect()
  }, [chosen.id, tabs.length])
  return (
    <TabsList
      ref={bar}
      data-testid="right-sidebar-tab-bar"
      aria-label={t('Meeting panels')}
      className="flex shrink-0 gap-0 rounded-none border-t bg-transparent p-0 pb-[env(safe-area-inset-bottom)] squat:hidden"
    >
      {tabs.map((tab) => {
        // The chosen tab counts as read because its content is on screen. The spoken name below is
        // built from this same number, so it can't announce messages that the badge doesn't show.
        const unread = tab.id === chosen.id ? 0 : (tab.unread ?? 0)
        // With six tabs all are named. With seven, the six that aren't chosen show their icon, may
        // shrink further and carry the name as a tooltip instead.
        const isNamed = tab.id === chosen.id || tabs.length <= MAX_NAMED_TABS
        return (
          <TabsTrigger
            key={tab.id}
            value={tab.id}
            aria-label={nameOfTab({ ...tab, unread }, t)}
            title={isNamed ? undefined : t(tab.label)}
            className={cn(TAB_CLASSES, !isNamed && 'min-w-8 px-0')}
          >
            <span className="relative">
              <tab.Icon aria-hidden className="size-4.5" />
              <CountBadge count={unread} className="absolute -top-1.5 left-3" />
            </span>
            <span className="flex h-4 items-center gap-1">
              {isNamed && t(tab.label)}
              <CountBadge isQuiet count={tab.headCount ?? 0} />
            </span>
          </TabsTrigger>
        )
      })}
    </TabsList>
  )
}

/** The opened panel takes the focus, so that keyboard users continue there. */
const takeFocus = (panel: HTMLElement | null) => panel?.focus({ preventScroll: true })

/** The side panel unfolded: the chosen tab's panel between its header and the row of tabs. */
export default function OpenPanel({ tabs, chosen, isPhone }: OpenPanelProps) {
  const t = useTranslation()
  const { panels } = useStudio()
  // A phone passes null, since there the panel covers the whole page.
  useRootMark('data-studio-panel', isPhone ? null : 'desk')
  useEffect(() => {
    // Not a handler of React, which doesn't hear keys in what another part draws into the panel.
    const closeOnEscape = ({ key, defaultPrevented, target }: KeyboardEvent) => {
      // An event's target needn't be an element, and only elements have `closest`. Escape pressed
      // elsewhere on the page leaves the panel open.
      const isInside = target instanceof Element && target.closest('[data-sidebar-root]')
      // Handlers nearer to the key have run before this one on the document. If one of them used
      // Escape for itself and prevented the default, the panel stays open.
      if (key === 'Escape' && !defaultPrevented && isInside) panels.closePanel()
    }
    document.addEventListener('keydown', closeOnEscape)
    // Has to be given the same function that was added, which is why the listener is a constant
    // inside the effect.
    return () => document.removeEventListener('keydown', closeOnEscape)
  }, [panels])
  // Manual activation lets arrow keys move along the tabs without opening each panel on the way.
  // The `tabIndex` of -1 lets the aside take the focus from code while staying out of the Tab
  // order. Keying the boundary by the chosen id mounts it afresh for another tab, so a panel that
  // failed doesn't leave its error showing in the next one.
  return (
    <Tabs
      asChild
      value={chosen.id}
      activationMode="manual"
      onValueChange={(id) => panels.openPanel(id as PanelId)}
    >
      <aside
        ref={takeFocus}
        data-sidebar-root
        tabIndex={-1}
        aria-label={t(chosen.label)}
        className={cn('motion-safe:animate-fade-in', panelClasses(isPhone))}
      >
        <PanelHeader chosen={chosen} isPhone={isPhone} />
        {isPhone && (
          <div
            data-studio-top-notice
            className="studio-panel-notices flex max-h-[30dvh] shrink-0 flex-col items-center gap-2 overflow-y-auto p-2 empty:hidden"
          >
            <PlaceParts of={TOP_NOTICES} />
          </div>
        )}
        <WaitingRoomWarning />
        <TabsContent
          value={chosen.id}
          tabIndex={-1}
          className="mt-0 flex min-h-0 flex-1 flex-col rounded-none"
        >
          <PartBoundary
            key={chosen.id}
            id={chosen.id}
            pending={<LoaderScene variant="compact" className="m-auto" />}
            failed={<NoticePanel title={t('Something went wrong. Please try again.')} className="m-auto" />}
          >
            <TooltipProvider>
              <chosen.Part />
            </TooltipProvider>
          </PartBoundary>
        </TabsContent>
        <PanelTabBar tabs={tabs} chosen={chosen} />
      </aside>
    </Tabs>
  )
}
