/*
 * Chooses between the open panel, the rail and nothing at all. Whether the panel is open comes
 * from the shared `panels` state, and the tabs come from `usePanelTabs`.
 */
import { useState } from 'react'
import { FailedToOpen } from '@/components/parts/FailedToOpen'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { preloadablePage } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { useStudioLayoutKind } from '../page/studioLayout'
import { loadAhead } from '../places/loadAhead'
import { useStudio } from '../state/useStudio'
import { panelClasses } from './panelClasses'
import { PanelRail } from './PanelRail'
import { usePanelTabs } from './usePanelTabs'

const { Page: OpenPanel, preload } = preloadablePage(() => import('./OpenPanel'))
loadAhead(preload)

/** The room's panels, right of the stage: a rail of icons, or one of them open. A phone has no rail. */
export function StudioSidePanel() {
  const isPhone = useStudioLayoutKind() !== 'desk'
  const { panels } = useStudio()
  const isOpen = useLive(panels, ({ isPanelOpen }) => isPanelOpen)
  const { tabs, chosen } = usePanelTabs()
  // Stays true once set, which ends the extra render that setting it here causes. A rail drawn
  // before the panel was ever open gets no `returnTo` and takes no focus. After a closing, it
  // focuses the chosen tab's button.
  const [hasBeenOpen, setHasBeenOpen] = useState(false)
  if (isOpen && !hasBeenOpen) setHasBeenOpen(true)
  // Stands below the hooks, which must run in the same order at every render.
  if (!chosen) return null
  if (isOpen)
    return (
      <PartBoundary
        id="side-panel"
        pending={<div className={panelClasses(isPhone)} />}
        failed={<FailedToOpen onSaid={panels.closePanel} />}
      >
        <OpenPanel tabs={tabs} chosen={chosen} isPhone={isPhone} />
      </PartBoundary>
    )
  return isPhone ? null : <PanelRail tabs={tabs} returnTo={hasBeenOpen ? chosen.id : undefined} />
}
