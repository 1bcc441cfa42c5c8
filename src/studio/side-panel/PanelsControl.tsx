import { useEffect, useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'
import { nameOfTab, usePanelTabs } from './usePanelTabs'

/** Opens the side panel on a phone. It shows the tab with unread messages, or else the last one. */
export function PanelsControl() {
  const t = useTranslation()
  const { panels } = useStudio()
  const { tabs, chosen } = usePanelTabs()
  const button = useRef<HTMLButtonElement>(null)
  const isOpen = useLive(panels, ({ isPanelOpen }) => isPanelOpen)
  useEffect(() => {
    const opener = button.current
    // The page behind an open panel is inert and can't take the focus. That ends only after this
    // cleanup.
    return isOpen ? () => queueMicrotask(() => opener?.focus()) : undefined
  }, [isOpen])
  const tab = tabs.find(({ unread }) => unread) ?? chosen
  if (!tab) return null
  return (
    <StudioControl
      ref={button}
      icon={tab.Icon}
      caption={t(tab.label)}
      label={nameOfTab(tab, t)}
      count={tabs.reduce((sum, { unread = 0 }) => sum + unread, 0)}
      onClick={() => panels.openPanel(tab.id)}
    />
  )
}
