/*
 * Draws the folded side panel as a narrow column of icon buttons. The first button opens the panel
 * without naming a tab, and the ones below open it at their own tab. Between them sits the waiting
 * room warning in its small form. The tabs come in from the parent already filtered, and the
 * presses go to the studio's shared `panels` state, so nothing is stored here.
 */
import { PanelRightOpen } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { CountBadge } from '../controls/CountBadge'
import { tooltipOf } from '../controls/tooltipOf'
import { useStudio } from '../state/useStudio'
import { nameOfTab, type PanelTab } from './usePanelTabs'
import { WaitingRoomWarning } from './WaitingRoomWarning'

/**
 * Spreads the caller's props last, so they win over the defaults. A chat tab with 3 unread
 * messages thus shows the tooltip "Chat" but is read out as "Chat, 3 unread".
 */
function RailButton({ tooltip, ...props }: ComponentProps<'button'> & { tooltip: string }) {
  return (
    <Button
      variant="ghost"
      size="icon"
      aria-label={tooltip}
      className="size-10 rounded-xl text-muted-foreground"
      {...tooltipOf(tooltip, 'left')}
      {...props}
    />
  )
}

/** The side panel folded to a column of icons. `returnTo` is the tab whose button takes the focus. */
export function PanelRail({ tabs, returnTo }: { tabs: readonly PanelTab[]; returnTo?: string }) {
  const t = useTranslation()
  const { panels } = useStudio()
  // Without `returnTo` no tab id matches, so the rail leaves the focus where it is.
  return (
    <nav
      aria-label={t('Meeting panels')}
      className="flex w-14 flex-col items-center gap-2 overflow-y-auto border-l bg-sidebar py-2 [grid-area:panel] [scrollbar-width:none]"
    >
      <RailButton tooltip={t('Open right sidebar')} onClick={() => panels.openPanel()}>
        <PanelRightOpen aria-hidden className="size-5" />
      </RailButton>
      <span aria-hidden className="h-px w-6 shrink-0 bg-border" />
      <WaitingRoomWarning isInRail />
      {tabs.map((tab) => (
        <RailButton
          key={tab.id}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the panel that had the focus is gone
          autoFocus={tab.id === returnTo}
          aria-label={nameOfTab(tab, t)}
          tooltip={t(tab.label) + (tab.headCount ? ` (${tab.headCount})` : '')}
          onClick={() => panels.openPanel(tab.id)}
        >
          <tab.Icon aria-hidden className="size-5" />
          <CountBadge isQuiet count={tab.headCount ?? 0} className="absolute -right-1 -bottom-0.5" />
          <CountBadge count={tab.unread ?? 0} className="absolute -top-0.5 -right-1" />
        </RailButton>
      ))}
    </nav>
  )
}
