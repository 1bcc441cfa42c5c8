import { useId, useRef, useState, type FormEvent } from 'react'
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
  const fieldId = useId()
  const [value, setValue] = useState(question.initialValue ?? '')
  const [error, setError] = useState<string>()
  const answer = value.trim()
  const canAnswer = question.allowEmpty || answer !== ''

  const submit = (event: FormEvent): void => {
    event.preventDefault()
    event.stopPropagation()
    if (!canAnswer) return
    const problem = question.check?.(answer)
    setError(problem)
    if (problem) fieldRef.current?.focus()
    else onAnswer(answer)
  }

  return (
    <AlertDialog open={open} onOpenChange={(isOpen) => !isOpen && onAnswer(null)}>
      <AlertDialogContent
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          fieldRef.current?.focus()
          fieldRef.current?.select()
        }}
      >
        <form className="flex flex-col gap-5" onSubmit={submit}>
          <div className="flex flex-col gap-1.5">
            <AlertDialogTitle>{t(question.title)}</AlertDialogTitle>
            <AlertDialogDescription className={question.description ? undefined : 'sr-only'}>
              {t(question.description || question.title)}
            </AlertDialogDescription>
          </div>
          <div className="flex flex-col gap-2">
            <Label htmlFor={fieldId} className={question.label ? undefined : 'sr-only'}>
              {t(question.label || question.title)}
            </Label>
            <Input
              ref={fieldRef}
              id={fieldId}
              value={value}
              maxLength={question.maxLength}
              placeholder={question.placeholder && t(question.placeholder)}
              autoComplete="off"
              aria-invalid={error !== undefined}
              aria-describedby={error && `${fieldId}-error`}
              onChange={(event) => {
                setValue(event.target.value)
                setError(undefined)
              }}
            />
            {error && <FieldErrorText id={`${fieldId}-error`}>{t(error)}</FieldErrorText>}
          </div>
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
