/*
 * Draws one question of a lead form in the control that its type calls for. A checkbox goes to
 * Tick, which sets its own label and error; the other types share one Field, which passes its
 * attributes to the control inside. Nothing is stored here: the answer comes from the parent, and
 * each change goes back through onChange.
 */
import { type ReactNode, useId } from 'react'
import { Checkbox } from '@/components/ui/Checkbox'
import { Field } from '@/components/ui/Field'
import { FIELD_CLASSES } from '@/components/ui/fieldClasses'
import { Input } from '@/components/ui/Input'
import { Textarea } from '@/components/ui/Textarea'
import { askedInputType } from '@/lib/forms/askedInputType'
import { passwordNote } from '@/lib/forms/passwordNote'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { LeadCaptureField } from '../../records/lead-form/leadCaptureTemplates'

/** The heights of fields and of the button, by the names that a form stores. */
export function heightOf(size: string): string {
  // An unknown or missing name gets the middle height.
  if (size === 'compact') return 'h-9'
  return size === 'spacious' ? 'h-13' : 'h-11'
}

/**
 * Types that are not listed get no autofill hint.
 */
const AUTOCOMPLETE: Partial<Record<string, string>> = { email: 'email', phone: 'tel' }

interface TickProps {
  label: ReactNode
  checked: boolean
  error?: string
  onChange: (checked: boolean) => void
}

/** A checkbox with its sentence beside it and its error under it. */
export function Tick({ label, checked, error, onChange }: TickProps) {
  // Ties the label and the error to the checkbox, and stays unique when several are on the page.
  const id = useId()
  // Only a strict true counts as ticked; whatever else the checkbox reports is passed on as false.
  return (
    <div className="grid grid-cols-[auto_1fr] gap-x-2.5 gap-y-1 text-sm">
      <Checkbox
        id={id}
        className="mt-px"
        checked={checked}
        aria-invalid={!!error}
        aria-describedby={error && `${id}-error`}
        onCheckedChange={(state) => onChange(state === true)}
      />
      <label htmlFor={id} className="wrap-anywhere">
        {label}
      </label>
      {error && (
        <p id={`${id}-error`} role="alert" className="col-start-2 text-xs text-destructive">
          {error}
        </p>
      )}
    </div>
  )
}

interface FieldInputProps {
  field: LeadCaptureField
  size: string
  /**
   * A boolean for a checkbox, text for the others, undefined before the first answer.
   */
  answer: string | boolean | undefined
  error?: string
  onChange: (answer: string | boolean) => void
}

/** One question of a lead form with its label and its error. */
export function LeadCaptureFieldInput({ field, size, answer, error, onChange }: FieldInputProps) {
  const t = useTranslation()
  const { name, type, label, required, placeholder, options } = field
  // Text left in the answer counts as not ticked.
  if (type === 'checkbox') return <Tick {...{ label, error, onChange }} checked={answer === true} />
  // An answer that is not text becomes an empty string, so the control stays controlled from the
  // first render. The aria attribute announces a required question without turning on the
  // browser's own validation.
  const shared = {
    value: typeof answer === 'string' ? answer : '',
    'aria-required': required,
    onChange: (event: { target: { value: string } }) => onChange(event.target.value),
  }
  // The star is drawn by CSS with an empty text alternative, so screen readers skip it and rely on
  // aria-required.
  const caption = (
    <span className={cn(required && "after:ml-1 after:text-destructive after:content-['*'/'']")}>
      {label}
    </span>
  )
  return (
    <Field label={caption} help={t(passwordNote(label))} error={error}>
      {(own) => {
        if (type === 'textarea')
          return (
            <Textarea
              {...own}
              {...shared}
              placeholder={placeholder}
              maxLength={2_000}
              className="h-24 resize-none"
            />
          )
        // The empty first option stands for no answer. Repeated options are merged, because the
        // text serves as both key and value.
        if (type === 'select')
          return (
            <select
              {...own}
              {...shared}
              className={cn(FIELD_CLASSES, heightOf(size), 'px-3 *:bg-background')}
            >
              <option value="">{t('Select...')}</option>
              {[...new Set(options)].map((option) => (
                <option key={option}>{option}</option>
              ))}
            </select>
          )
        // The hint for a name depends on the field's name, the others on its type. askedInputType
        // decides what the browser sees, so a stored type such as "password" is not used directly.
        return (
          <Input
            {...own}
            {...shared}
            type={askedInputType(type)}
            autoComplete={name === 'name' ? name : AUTOCOMPLETE[type]}
            placeholder={placeholder}
            maxLength={320}
            className={heightOf(size)}
          />
        )
      }}
    </Field>
  )
}
