import { confirmQueue } from '@/lib/dialogs/confirmDialog'
import { SafetyCheckDialog } from './SafetyCheckDialog'
import { useQuestion } from './useQuestion'

/** Shows what `confirmDialog` asks, one question at a time. Mounted once, at the root. */
export function ConfirmDialogHost() {
  const { question, isOpen } = useQuestion(confirmQueue, false)
  if (!question) return null
  return (
    <SafetyCheckDialog
      key={question.id}
      {...question.config}
      open={isOpen}
      onConfirm={() => confirmQueue.answer(question.id, true)}
      onCancel={() => confirmQueue.answer(question.id, false)}
    />
  )
}
