import { textQuestionQueue } from '@/lib/dialogs/textQuestion'
import { TextQuestionDialog } from './TextQuestionDialog'
import { useQuestion } from './useQuestion'

/** Shows what `askText` asks, one question at a time. Mounted once, at the root. */
export function TextQuestionHost() {
  const { question, isOpen } = useQuestion(textQuestionQueue, null)
  if (!question) return null
  return (
    <TextQuestionDialog
      key={question.id}
      {...question.config}
      open={isOpen}
      onAnswer={(answer) => textQuestionQueue.answer(question.id, answer)}
    />
  )
}
