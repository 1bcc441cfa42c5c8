/*
 * Asks for a line of text in a dialog and reports it trimmed, or null when the dialog is
 * dismissed. The outer component owns the text and the error, and the field below it just displays
 * them and reports typing. Submitting runs the question's own check first: a problem is shown and
 * keeps the dialog open, and an answer without one goes to `onAnswer`. Closing the dialog
 * afterwards is up to the caller, through `open`.
 */
import { useId, useRef, useState, type FormEvent, type Ref } from 'react'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogTitle,
} from '@/components/ui/AlertDialog'
import { Button } from '@/components/ui/Button'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import type { TextQuestionConfig } from '@/lib/dialogs/textQuestion'
import { useTranslation } from '@/lib/language/translate'

interface TextQuestionDialogProps extends TextQuestionConfig {
  open: boolean
  /** The trimmed answer, or null when the person gave none. */
  onAnswer: (answer: string | null) => void
}

/** Asks for one line of text. A press outside keeps it open: nothing typed gets lost. */
export function TextQuestionDialog({ open, onAnswer, ...question }: TextQuestionDialogProps) {
  const t = useTranslation()
  const fieldRef = useRef<HTMLInputElement>(null)
  // The initial value is read on mount only, so another question needs a new mount to start with
  // its own text.
  const [value, setValue] = useState(question.initialValue ?? '')
  const [error, setError] = useState<string>()
  const answer = value.trim()
  // "  Room 2 " is answered as "Room 2". Three blanks trim to an empty text, which is refused
  // unless `allowEmpty` is set; then the answer is an empty string, which is not the same as null.
  const canAnswer = question.allowEmpty || answer !== ''

  const change = (next: string): void => {
    setValue(next)
    // The old problem may no longer hold for the new text. It is judged again on submit, not while
    // typing.
    setError(undefined)
  }
  const submit = (event: FormEvent): void => {
    // Keeps the browser from sending the form and loading a page.
    event.preventDefault()
    // A submit bubbles along the React tree, so a form around this dialog would otherwise be
    // submitted with it.
    event.stopPropagation()
    if (!canAnswer) return
    // The check sees the trimmed text, the same one that is passed on. It returns the problem's
    // wording, or nothing when the answer will do.
    const problem = question.check?.(answer)
    setError(problem)
    if (problem) fieldRef.current?.focus()
    else onAnswer(answer)
  }
  // Replaces the dialog's own choice of what to focus on opening. The text is selected, so typing
  // replaces the initial value.
  const focusField = (event: Event): void => {
    event.preventDefault()
    fieldRef.current?.focus()
    fieldRef.current?.select()
  }

  // Whatever closes the dialog from within, such as Escape, counts as no answer.
  return (
    <AlertDialog open={open} onOpenChange={(isOpen) => !isOpen && onAnswer(null)}>
      <AlertDialogContent onOpenAutoFocus={focusField}>
        <form className="flex flex-col gap-5" onSubmit={submit}>
          <div className="flex flex-col gap-1.5">
            <AlertDialogTitle>{t(question.title)}</AlertDialogTitle>
            <AlertDialogDescription className={question.description ? undefined : 'sr-only'}>
              {t(question.description || question.title)}
            </AlertDialogDescription>
          </div>
          <AnswerField {...{ question, fieldRef, value, error }} onChange={change} />
          <AlertDialogFooter>
            <AlertDialogCancel>{t(question.cancelLabel || 'Cancel')}</AlertDialogCancel>
            <Button type="submit" disabled={!canAnswer}>
              {t(question.confirmLabel || 'OK')}
            </Button>
          </AlertDialogFooter>
        </form>
      </AlertDialogContent>
    </AlertDialog>
  )
}

interface AnswerFieldProps {
  question: TextQuestionConfig
  fieldRef: Ref<HTMLInputElement>
  value: string
  error?: string
  onChange: (value: string) => void
}

function AnswerField({ question, fieldRef, value, error, onChange }: AnswerFieldProps) {
  const t = useTranslation()
  // Ties the label and the error text to the input, and stays unique when several fields are on
  // the page. Without a label of its own, the field takes the question's title as one that only
  // screen readers get.
  const id = useId()
  return (
    <div className="flex flex-col gap-2">
      <Label htmlFor={id} className={question.label ? undefined : 'sr-only'}>
        {t(question.label || question.title)}
      </Label>
      <Input
        ref={fieldRef}
        id={id}
        value={value}
        maxLength={question.maxLength}
        placeholder={question.placeholder && t(question.placeholder)}
        autoComplete="off"
        aria-invalid={error !== undefined}
        aria-describedby={error && `${id}-error`}
        onChange={(event) => onChange(event.target.value)}
      />
      <FieldErrorText id={`${id}-error`}>{error && t(error)}</FieldErrorText>
    </div>
  )
}
