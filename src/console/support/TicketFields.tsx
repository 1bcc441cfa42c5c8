/*
 * Draws the inputs of a support ticket and tells its owner about every edit, without keeping any
 * draft of its own. Values, errors and the disabled flag come in as props, and each change goes
 * back through onChange as a field name with its new text. The two text fields share one set of
 * props and one counter, both built from the same TICKET_LENGTHS entry, so the limit shown is the
 * limit enforced. After a refused submit, the owner hands the form element and the errors to
 * focusFirstFault, which finds the input by the name set here.
 */
import { TICKET_LENGTHS } from '@protocol/support'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { SupportAttachments } from './attachments/SupportAttachments'
import { SupportAttachmentsUploader } from './attachments/SupportAttachmentsUploader'
import { TICKET_CATEGORY_LABELS, type TicketErrors, type TicketForm } from './ticketForm'

const NEARLY_FULL = 0.9

/**
 * The minimum is measured on trimmed text, the maximum on raw text, because maxLength also counts
 * the spaces. With a min of 10, "  abc " asks for 7 more characters yet adds 6 to the total on the
 * right. Blank text gives a count of 0 and shows the plain minimum instead of a warning.
 */
function CharacterCounter({ value, min, max }: { value: string; min: number; max: number }) {
  const t = useTranslation()
  const { length } = value.trim()
  const count = length > 0 ? min - length : 0
  const needed =
    count === 1
      ? t('1 more character needed (min {min})', { min })
      : t('{count} more characters needed (min {min})', { count, min })
  // Rounded down, so a max of 15 warns from 13 characters on.
  const isNearlyFull = value.length >= Math.floor(max * NEARLY_FULL)
  return (
    <span className="flex justify-between gap-3">
      <span className={cn(count > 0 && 'text-warning')}>
        {count > 0 ? needed : t('Minimum {min} characters', { min })}
      </span>
      <span
        aria-live="polite"
        className={cn(
          'tabular-nums',
          isNearlyFull && 'text-warning',
          value.length >= max && 'text-destructive',
        )}
      >
        {[value.length, max].map((number) => number.toLocaleString(getIntlLocale())).join('/')}
      </span>
    </span>
  )
}

interface TicketFieldsProps {
  form: TicketForm
  /**
   * The attachments message is optional, so a form that has only TicketErrors can pass them as
   * they are.
   */
  errors: TicketErrors & { attachments?: string }
  attachments: SupportAttachments
  disabled: boolean
  onChange: (field: keyof TicketForm, value: string) => void
}

/** The four fields of a ticket, inside a form. */
export function TicketFields({ form, errors, attachments, disabled, onChange }: TicketFieldsProps) {
  const t = useTranslation()
  // Spread after the props that Field hands over, so these win where both set the same one. The
  // name must stay equal to the form key, since focusFirstFault looks the input up by it.
  const typed = (name: 'subject' | 'description') => ({
    name,
    disabled,
    required: true,
    value: form[name],
    maxLength: TICKET_LENGTHS[name].max,
    onChange: (event: { target: { value: string } }) => onChange(name, event.target.value),
  })
  const counter = (name: 'subject' | 'description') => (
    <CharacterCounter value={form[name]} {...TICKET_LENGTHS[name]} />
  )
  return (
    <>
      <ChoiceField
        label={t('Category')}
        error={errors.category}
        disabled={disabled}
        placeholder={t('Choose a category')}
        value={form.category}
        choices={Object.entries(TICKET_CATEGORY_LABELS).map(([value, label]) => [value, t(label)])}
        onChange={(value) => onChange('category', value)}
      />
      <Field label={t('Subject')} error={errors.subject} help={counter('subject')}>
        {(field) => <Input {...field} {...typed('subject')} placeholder={t('What do you need help with?')} />}
      </Field>
      <Field label={t('Describe the issue')} error={errors.description} help={counter('description')}>
        {(field) => (
          <Textarea
            {...field}
            {...typed('description')}
            rows={4}
            placeholder={t('Include what happened and what you expected instead.')}
          />
        )}
      </Field>
      <Field label={t('Attachments')} error={errors.attachments}>
        {({ id }) => <SupportAttachmentsUploader {...{ id, attachments, disabled }} />}
      </Field>
    </>
  )
}

/** Puts the cursor into the first text that is wrong. */
export function focusFirstFault(form: HTMLFormElement, errors: TicketErrors) {
  // The array order is the order on screen: with both texts wrong, the subject gets the focus. A
  // fault in the category alone moves nothing.
  const name = (['subject', 'description'] as const).find((field) => errors[field])
  // namedItem can also return null or a list of nodes, and the instanceof check lets neither reach
  // focus().
  const field = name && form.elements.namedItem(name)
  if (field instanceof HTMLElement) field.focus()
}
