import { useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { useStudioLayoutKind } from '../page/studioLayout'
import { useStudio } from '../state/useStudio'
import { OpenPanel } from './OpenPanel'
import { PanelRail } from './PanelRail'
import { usePanelTabs } from './usePanelTabs'

/** The room's panels, right of the stage: a rail of icons, or one of them open. A phone has no rail. */
export function StudioSidePanel() {
  const isPhone = useStudioLayoutKind() !== 'desk'
  const isOpen = useLive(useStudio().panels, ({ isPanelOpen }) => isPanelOpen)
  const { tabs, chosen } = usePanelTabs()
  const [hasBeenOpen, setHasBeenOpen] = useState(false)
  if (isOpen && !hasBeenOpen) setHasBeenOpen(true)
  if (!chosen) return null
  if (isOpen) return <OpenPanel tabs={tabs} chosen={chosen} isPhone={isPhone} />
  return isPhone ? null : <PanelRail tabs={tabs} returnTo={hasBeenOpen ? chosen.id : undefined} />
}
