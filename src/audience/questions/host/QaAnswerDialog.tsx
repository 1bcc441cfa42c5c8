/*
 * Lets a host write an optional answer, mark the question as answered and, where the publication
 * allows it, share both with attendees in the same step. The typed text and the ticked box live
 * here, while the question and the publication come in as props and may change while the dialog is
 * open. Saving goes through `changes.saveQuestionAnswer`; only when that succeeds are `onAnswered`
 * and then `onClose` called.
 */
import { useState } from 'react'
import {
  canShareIn,
  isSharedIn,
  LONGEST_ANSWER,
  type PublicationWindow,
  type QaQuestion,
} from '@protocol/room/questions'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { QuestionDialogFrame } from './QuestionDialogFrame'
import type { QuestionChanges } from './useQuestionChanges'

interface QaAnswerDialogProps {
  question: QaQuestion
  publication: PublicationWindow
  changes: QuestionChanges
  /**
   * Receives the question as it was when the host pressed the button, without the answer just
   * saved.
   */
  onAnswered: (question: QaQuestion) => void
  onClose: () => void
}

/** Marks a question as answered, privately or for all attendees. */
export function QaAnswerDialog({ question, publication, changes, onAnswered, onClose }: QaAnswerDialogProps) {
  const t = useTranslation()
  const [text, setText] = useState('')
  // Spaces alone do not count as unsaved work.
  const leave = useUnsavedWork(text.trim() !== '')
  const cancel = () => void leave(onClose)
  // Consent holds for the audience that it was given for: a new launch clears the box.
  const [tickedAt, setTickedAt] = useState<number | null>(null)
  // A question that is already shared gets no box, since there is nothing left to consent to; its
  // readers are named in the note below instead.
  const isShared = isSharedIn(publication, question)
  const offersBox = !isShared && canShareIn(publication) && question.status !== 'dismissed'
  // The tick is stored as the start of the publication it was made in. Ticked at 1000, it holds
  // while `publicationStartMs` is 1000; once a new launch makes that 2000, the two differ and the
  // box shows as empty.
  const shares = offersBox && tickedAt === publication.publicationStartMs
  function noteOnReaders() {
    if (isShared) return t('This question is shared with attendees. They’ll see your answer when you save.')
    // No note is needed once the box is ticked, or where sharing is not possible.
    if (shares || !canShareIn(publication)) return undefined
    return offersBox
      ? t('Only hosts see your answer, unless you share it or add answers to a follow-up email.')
      : t(
          'Only hosts see your answer, unless you share it from the Answered tab or add answers to a follow-up email.',
        )
  }
  // Saving reloads the list before it returns, so the question turns 'answered' while this dialog
  // is still open. Without this flag the host's own answer would be announced as a colleague's.
  const [isSent, setSent] = useState(false)
  const save = async () => {
    setSent(true)
    // After a failure the dialog stays open with its text, and the notice about a colleague's
    // answer may appear again.
    if (!(await changes.saveQuestionAnswer(question, text, shares))) return setSent(false)
    onAnswered(question)
    onClose()
  }
  return (
    <QuestionDialogFrame title={t('Mark as Answered')} question={question} onClose={cancel}>
      {question.status === 'answered' && !isSent && (
        <Alert severity="info">
          {t('A colleague has just answered: “{answer}” What you write here replaces it.', {
            answer: question.answer_text ?? '',
          })}
        </Alert>
      )}
      <Field label={t('Answer (optional)')} help={noteOnReaders()}>
        {(field) => (
          <Textarea
            {...field}
            value={text}
            maxLength={LONGEST_ANSWER}
            placeholder={t('Provide a summary of your answer...')}
            className="max-h-60 min-h-24"
            onChange={({ target }) => setText(target.value)}
          />
        )}
      </Field>
      {offersBox && (
        <label className="flex items-center gap-2.5 text-sm">
          <Checkbox
            checked={shares}
            disabled={changes.isUpdating}
            onCheckedChange={(state) => setTickedAt(state === true ? publication.publicationStartMs : null)}
          />
          {t('Share question and answer with attendees')}
        </label>
      )}
      <DialogFooter>
        <Button variant="outline" onClick={cancel}>
          {t('Cancel')}
        </Button>
        <Button disabled={changes.isUpdating} onClick={() => void save()}>
          {shares ? t('Answer and share') : t('Mark Answered')}
        </Button>
      </DialogFooter>
    </QuestionDialogFrame>
  )
}
