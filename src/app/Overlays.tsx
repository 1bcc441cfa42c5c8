import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { TextQuestionHost } from '@/components/dialogs/TextQuestionHost'
import { Toaster } from '@/components/toasts/Toaster'

/** What lies above every page. */
export default function Overlays() {
  return (
    <>
      <Toaster position="top-center" richColors closeButton />
      <ConfirmDialogHost />
      <TextQuestionHost />
    </>
  )
}
