import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { TextQuestionHost } from '@/components/dialogs/TextQuestionHost'

/** The questions that any page may ask. */
export default function Questions() {
  return (
    <>
      <ConfirmDialogHost />
      <TextQuestionHost />
    </>
  )
}
