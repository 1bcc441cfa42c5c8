/*
 * Draws the parts of the signing form that are plain inputs: the signer's name and email, the
 * signer's own fields, and the checkbox row that consent uses too. Nothing here keeps state;
 * values come from the `form` passed in, and each edit goes up through `onChange` as a partial
 * form. Own fields are read with `entryOf` and written under `entryKeyOf`, so both sides agree on
 * the key.
 */
import type { ComponentProps, ReactNode } from 'react'
import type { ContractViewField } from '@protocol/contracts/records'
import { textOf } from '@protocol/fields'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { EMAIL_MAX_LENGTH } from '../../core/document/isValidContractEmail'
import { wholeName } from '../../core/signature/wholeName'
import { NAME_MAX_LENGTH, TEXT_VALUE_MAX_LENGTH } from '../session/readSigningDetails'
import { entryKeyOf, entryOf, type SigningForm } from './signingForm'

interface FormPartProps {
  form: SigningForm
  onChange: (change: Partial<SigningForm>) => void
}

export function FormSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid min-w-0 gap-3">
      <h3 className="text-base font-semibold">{title}</h3>
      {children}
    </section>
  )
}

/** A checkbox with its words. It is the browser's own, so that `required` shows its hint in the right place. */
export function CheckRow({ children, ...input }: ComponentProps<'input'>) {
  // The input sits inside its label, so a press on the words toggles it. The caller's props are
  // spread last, and a `className` among them would replace the one here.
  return (
    <label className="flex cursor-pointer items-start gap-3 py-1">
      <input
        type="checkbox"
        className="focus-ring size-5 shrink-0 cursor-pointer accent-primary"
        {...input}
      />
      {children}
    </label>
  )
}

/**
 * A locked email is read-only and not disabled, so it can still be focused and copied. Browsers
 * skip `required` on read-only inputs; `findGap` checks the address either way.
 */
export function SignerDetails({ form, onChange, emailLocked }: FormPartProps & { emailLocked?: boolean }) {
  const t = useTranslation()
  return (
    <FormSection title={t('Signer details')}>
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          label={t('Legal name')}
          help={wholeName(form.legalName)}
          required
          autoComplete="name"
          maxLength={NAME_MAX_LENGTH}
          value={form.legalName}
          onChange={(typed) => onChange({ legalName: typed })}
        />
        <Field label={t('Email')} help={emailLocked && t('Your verified email address')}>
          {(attributes) => (
            <Input
              {...attributes}
              required
              type="email"
              autoComplete="email"
              maxLength={EMAIL_MAX_LENGTH}
              readOnly={emailLocked}
              className="read-only:bg-muted"
              value={form.email}
              onChange={(event) => onChange({ email: event.target.value })}
            />
          )}
        </Field>
      </div>
    </FormSection>
  )
}

/** One of the signer's text, email and checkbox fields. */
export function OwnField({ field, form, onChange }: FormPartProps & { field: ContractViewField }) {
  // The caller passes no signature, initials or date fields: whatever is not a checkbox is drawn
  // as a text input with the field's type.
  const { type, required } = field
  // A required email field without a label reads "email *".
  const label = `${field.label || type}${required ? ' *' : ''}`
  // An untouched email field shows the signer's address and follows its edits. Once typed in, it
  // keeps its own entry, even an empty one.
  const entry = entryOf(field, form)
  const enter = (value: string | boolean) =>
    onChange({ entries: { ...form.entries, [entryKeyOf(field)]: value } })
  // An untouched checkbox has no entry; the comparison turns that into a plain false, so the input
  // stays controlled.
  if (type === 'checkbox')
    return (
      <CheckRow
        required={required}
        checked={entry === true}
        onChange={(event) => enter(event.target.checked)}
      >
        <span className="min-w-0 wrap-anywhere">{label}</span>
      </CheckRow>
    )
  return (
    <TextField
      label={label}
      type={type}
      required={required}
      maxLength={type === 'email' ? EMAIL_MAX_LENGTH : TEXT_VALUE_MAX_LENGTH}
      placeholder={field.placeholder}
      value={textOf(entry)}
      onChange={enter}
    />
  )
}
