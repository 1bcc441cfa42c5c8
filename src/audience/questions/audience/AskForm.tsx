/*
 * Renders the fields for asking a question from a draft that the caller owns. Each edit leaves as
 * a partial change and returns as a new value in the draft, so nothing typed is stored here. The
 * browser checks required fields, lengths and the form of the email address before the submit
 * handler runs; trimming and sending happen behind onSubmit.
 */
import { useId } from 'react'
import { LONGEST_QUESTION } from '@protocol/room/questions'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import type { QuestionDraft } from './submitAudienceQuestion'

interface AskFormProps {
  draft: QuestionDraft
  /**
   * Locks the checkbox and the button; the text fields stay editable.
   */
  isSubmitting: boolean
  /**
   * Receives only the field that changed. The caller has to merge it into the draft, or the other
   * fields would be lost.
   */
  onChange: (changes: Partial<QuestionDraft>) => void
  onSubmit: () => void
}

/** Name, email and the question. */
export function AskForm({ draft, isSubmitting, onChange, onSubmit }: AskFormProps) {
  const t = useTranslation()
  // Ties the checkbox to its label and help text, and differs per form, so two forms on one page
  // do not clash.
  const id = useId()
  // Connects a text field to the draft by its key: bind('email') shows draft.email and reports
  // typing as { email: '…' }. The checkbox is wired by hand because its value is a boolean.
  const bind = (name: 'name' | 'email' | 'question') => ({
    value: draft[name],
    onChange: ({ target }: { target: { value: string } }) => onChange({ [name]: target.value }),
  })
  return (
    <form
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load a new page.
        event.preventDefault()
        onSubmit()
      }}
    >
      <Field label={t('Your name')}>
        {(field) => (
          <Input
            {...field}
            {...bind('name')}
            required
            maxLength={100}
            autoComplete="name"
            placeholder={t('Your name')}
          />
        )}
      </Field>
      <Field label={t('Your email (optional)')}>
        {(field) => (
          <Input
            {...field}
            {...bind('email')}
            type="email"
            autoComplete="email"
            placeholder={t('Your email (optional)')}
          />
        )}
      </Field>
      <Field label={t('Your question')}>
        {(field) => (
          <Textarea
            {...field}
            {...bind('question')}
            required
            maxLength={LONGEST_QUESTION}
            placeholder={t('What would you like to know?')}
            className="max-h-60 min-h-24"
          />
        )}
      </Field>
      <div className="grid grid-cols-[auto_1fr] items-center gap-x-2.5 gap-y-1">
        <Checkbox
          id={id}
          aria-describedby={`${id}-help`}
          checked={draft.isAnonymous}
          disabled={isSubmitting}
          onCheckedChange={(state) => onChange({ isAnonymous: state === true })}
        />
        <label htmlFor={id} className="text-sm font-medium">
          {t('Ask anonymously')}
        </label>
        <p id={`${id}-help`} className="col-start-2 text-xs text-muted-foreground">
          {t(
            'Your name and email remain visible to the host. If checked, attendees and the stage see Anonymous.',
          )}
        </p>
      </div>
      <Button type="submit" disabled={isSubmitting}>
        {isSubmitting ? t('Submitting...') : t('Submit Question')}
      </Button>
    </form>
  )
}
