/*
 * Gives the dialogs about a question a common shell: title, asker, a note for anonymous questions,
 * the quoted text and then the caller's own content. It has no open state; it is open for as long
 * as the caller renders it, and `onClose` asks the caller to stop.
 */
import type { ReactNode } from 'react'
import type { QaQuestion } from '@protocol/room/questions'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'

interface QuestionDialogFrameProps {
  title: string
  question: QaQuestion
  /** Absent while the dialog must stay. */
  onClose?: () => void
  children: ReactNode
}

/** A dialog about one question, which it quotes. */
export function QuestionDialogFrame({ title, question, onClose, children }: QuestionDialogFrameProps) {
  const t = useTranslation()
  // Without `onClose` the close button goes and other attempts to close have no effect. The
  // dialog's own return of focus is prevented, because `useQuestionDialog` sets the focus itself
  // and the two would compete.
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent closeButton={!!onClose} onCloseAutoFocus={(event) => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>
            {t('Question by {asker_name}', { asker_name: question.asker_name })}
          </DialogDescription>
          {question.anonymous && (
            <p className="text-xs text-warning">{t('Anonymous to attendees — identity is host-only.')}</p>
          )}
        </DialogHeader>
        <blockquote
          dir="auto"
          className="max-h-40 overflow-y-auto rounded-xl bg-muted p-3.5 text-sm whitespace-pre-wrap wrap-anywhere"
        >
          {question.question}
        </blockquote>
        {children}
      </DialogContent>
    </Dialog>
  )
}
