/*
 * Turns the dialog records held by the panels into mounted components, and hands each one
 * callbacks that report back to the panels.
 */
import type { ComponentType } from 'react'
import { FailedToOpen } from '@/components/parts/FailedToOpen'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { useLive } from '@/lib/live/useLive'
import { DIALOGS } from '../places/dialogs'
import type { DialogProps } from '../places/Place'
import type { DialogName } from '../state/StudioPanels'
import { useStudio } from '../state/useStudio'

/** Mounts every dialog that has been opened. */
export function StudioModals() {
  const { panels } = useStudio()
  const dialogs = useLive(panels, (state) => state.dialogs)
  // A closed dialog whose record remains stays mounted with isOpen false. Each has its own
  // boundary, so one that fails leaves the others standing.
  return (Object.keys(dialogs) as DialogName[]).map((name) => {
    const Dialog = DIALOGS[name] as ComponentType<DialogProps>
    return (
      <PartBoundary key={name} id={name} failed={<FailedToOpen onSaid={() => panels.forgetDialog(name)} />}>
        <Dialog
          {...dialogs[name]?.props}
          isOpen={dialogs[name]?.isOpen === true}
          onClose={() => panels.closeDialog(name)}
        />
      </PartBoundary>
    )
  })
}
