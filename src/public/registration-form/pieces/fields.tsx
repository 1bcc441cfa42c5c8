/*
 * Draws the inputs of the registration form. The form's own fields and the host's questions are
 * controlled by shared state: they show what `values` holds, and each change goes back through
 * `flow.type` as a patch naming just the key that changed. The consent box instead takes its
 * values and callbacks as props, so its caller decides where they are kept. All of them read the
 * look from `useShownForm`, which picks both the control's classes and the way a label is drawn.
 */
import type { ChangeEvent, ComponentProps, ReactNode } from 'react'
import { FIELD_CLASSES } from '@/components/ui/fieldClasses'
import { askedInputType } from '@/lib/forms/askedInputType'
import { passwordNote } from '@/lib/forms/passwordNote'
import { cn } from '@/lib/look/classNames'
import type { RegistrationQuestion } from '../../model/page/registrationQuestions'
import { SMS_REMINDER_CONSENT_TEXT } from '../../model/page/smsReminders'
import { isSuggestedQuestion } from '../../model/webinar/registrationFields'
import { useShownForm } from '../formContext'

const BOXED = cn(FIELD_CLASSES, 'min-h-11 rounded-xl px-3.5 py-2.5 placeholder:text-muted-foreground/70')

/**
 * This is a hook, because it reads the look from the shown form. Call it on every render, not
 * inside a condition.
 */
const useControlClasses = () => (useShownForm().look === 'editorial' ? 'editorial-input' : BOXED)

/**
 * The `id` must be the same as that of the control passed as `children`, or a click on the label
 * no longer focuses it. The star is hidden from screen readers, since the control's own `required`
 * already tells them; the editorial look shows no star.
 */
function Labeled({
  id,
  label,
  required,
  children,
}: {
  id: string
  label: string
  required?: boolean
  children: ReactNode
}) {
  const isEditorial = useShownForm().look === 'editorial'
  return (
    <div className={cn('flex min-w-0 flex-col', !isEditorial && 'gap-1.5')}>
      <div
        className={cn('wrap-anywhere', isEditorial ? 'editorial-caps text-muted-foreground' : 'font-medium')}
      >
        <label htmlFor={id}>{label}</label>
        {required && !isEditorial && (
          <span aria-hidden className="text-muted-foreground">
            {' '}
            *
          </span>
        )}
      </div>
      {children}
    </div>
  )
}

interface TextFieldProps extends ComponentProps<'input'> {
  /**
   * Just keys whose typed value is a string, so that `values[name]` fits an input. The consent
   * flag and the record of custom answers are left out for that reason.
   */
  name: 'email' | 'name' | 'firstName' | 'lastName' | 'company' | 'phone' | 'passcode'
  label: string
}

/** One of the form's own fields. */
export function RegistrationTextField({
  name,
  label,
  id = `registration-${name}`,
  ...input
}: TextFieldProps) {
  // The caller's props are spread last, so a `value`, `onChange` or `className` passed in replaces
  // the one set here. Typing into the field named "company" sends `{ company: 'Acme' }` and leaves
  // the other keys out.
  const { flow, values } = useShownForm()
  return (
    <Labeled id={id} label={label} required={input.required}>
      <input
        id={id}
        name={name}
        className={useControlClasses()}
        value={values[name]}
        onChange={({ target }) => flow.type({ [name]: target.value })}
        {...input}
      />
    </Labeled>
  )
}

/** One of the host's questions. The drop-down is the browser's own, which phones show best. */
export function QuestionField({ question }: { question: RegistrationQuestion }) {
  const { t, flow, values } = useShownForm()
  const { id, type, required, placeholder, options } = question
  // Suggested questions have labels that can be translated; a question in the host's own words is
  // shown as written.
  const label = isSuggestedQuestion(question) ? t(question.label) : question.label
  const note = passwordNote(label)
  // Shared by the textarea, the input and the drop-down, hence the union in the event type.
  // `Object.hasOwn` matters because ids are used as keys: an id such as "constructor" would
  // otherwise find an inherited function instead of an empty answer.
  const control = {
    id: `custom-${id}`,
    required,
    'aria-describedby': note ? `custom-${id}-note` : undefined,
    className: useControlClasses(),
    value: Object.hasOwn(values.custom_fields, id) ? values.custom_fields[id] : '',
    // Sends the whole record, not just the new answer: with `{ a: 'x' }` typed, answering `b` with
    // "y" gives `{ a: 'x', b: 'y' }`.
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement>) =>
      flow.type({ custom_fields: { ...values.custom_fields, [id]: target.value } }),
  }
  const textControl =
    type === 'textarea' ? (
      <textarea {...control} rows={3} placeholder={placeholder || label} />
    ) : (
      <input {...control} type={askedInputType(type)} placeholder={placeholder || label} />
    )
  // The drop-down starts with an option whose value is empty, so a required question stays
  // unanswered until something is picked. Option texts serve as React keys, so duplicates are
  // removed first: A, B, A becomes A, B.
  return (
    <Labeled id={control.id} label={label} required={required}>
      {type === 'select' ? (
        <select {...control}>
          <option value="">{placeholder || t('Select {field}', { field: label })}</option>
          {[...new Set(options)].map((option) => (
            <option key={option}>{option}</option>
          ))}
        </select>
      ) : (
        textControl
      )}
      {note && (
        <p id={`custom-${id}-note`} className="text-xs text-muted-foreground">
          {t(note)}
        </p>
      )}
    </Labeled>
  )
}

interface SmsReminderConsentBoxProps {
  checked: boolean
  phone: string
  onCheckedChange: (checked: boolean) => void
  onPhoneChange: (phone: string) => void
}

/** Its texts are never translated: the consent is given to exactly these words. */
export function SmsReminderConsentBox({
  checked,
  phone,
  onCheckedChange,
  onPhoneChange,
}: SmsReminderConsentBoxProps) {
  // Needed just for the phone input, but called before the check on `checked`, because hooks must
  // run on every render.
  const classes = useControlClasses()
  // The phone input exists only while the box is ticked, so its `required` cannot hold up somebody
  // who wants no reminders. `lang` makes screen readers pronounce the text as English on a page in
  // another language.
  return (
    <div lang="en" className="flex flex-col gap-2">
      <label
        htmlFor="sms-reminder-consent"
        className="flex items-center gap-2.5 font-medium pointer-coarse:min-h-11"
      >
        <input
          id="sms-reminder-consent"
          type="checkbox"
          className="focus-ring size-4.5 shrink-0 accent-primary"
          checked={checked}
          onChange={({ target }) => onCheckedChange(target.checked)}
        />
        Text me reminders before it starts
      </label>
      {checked && (
        <input
          id="sms-reminder-phone"
          name="smsReminderPhone"
          type="tel"
          autoComplete="tel"
          required
          aria-label="Mobile number"
          placeholder="Mobile number with country code, e.g. +1 555 123 4567"
          className={classes}
          value={phone}
          onChange={({ target }) => onPhoneChange(target.value)}
        />
      )}
      <p className="text-xs text-muted-foreground">{SMS_REMINDER_CONSENT_TEXT}</p>
    </div>
  )
}
