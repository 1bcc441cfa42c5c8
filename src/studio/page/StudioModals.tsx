import { useEffect, type ComponentType } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { translate } from '@/lib/language/translate'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { showToast } from '@/lib/toasts/toast'
import { DIALOGS } from '../places/dialogs'
import type { DialogProps } from '../places/Place'
import type { DialogName } from '../state/StudioPanels'
import { useStudio } from '../state/useStudio'

/** Says that a dialog did not open, and lets the next press try afresh. */
function FailedDialog({ name }: { name: DialogName }) {
  const { panels } = useStudio()
  useEffect(() => {
    showToast({ title: translate('Something went wrong. Please try again.'), variant: 'destructive' })
    forgetFailedPages()
    panels.forgetDialog(name)
  }, [panels, name])
  return null
}

/** Mounts every dialog that has been opened. */
export function StudioModals() {
  const { panels } = useStudio()
  const dialogs = useLive(panels, (state) => state.dialogs)
  return (Object.keys(dialogs) as DialogName[]).map((name) => {
    const Dialog = DIALOGS[name] as ComponentType<DialogProps>
    return (
      <PartBoundary key={name} id={name} failed={<FailedDialog name={name} />}>
        <Dialog
          {...dialogs[name]?.props}
          isOpen={dialogs[name]?.isOpen === true}
          onClose={() => panels.closeDialog(name)}
        />
      </PartBoundary>
    )
  })
}
