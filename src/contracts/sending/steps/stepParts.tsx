/*
 * Holds the layout and input pieces that the steps share. They keep no form data: `ContactInputs`
 * draws the value it is given and reports each keystroke as a whole new contact, so the caller
 * must store it and pass it back. Validity is worked out from that value on each render, but the
 * caller decides when errors may be seen.
 */
import { type KeyboardEvent, type ReactNode, useRef } from 'react'
import type { ContractObserver } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { isValidAddress, isValidName } from '../state/sendRules'

/** One subject of a step. */
export function Section({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col gap-4">
      <header className="grid gap-1">
        <h3 className="text-base font-semibold wrap-anywhere">{title}</h3>
        {hint && <p className="text-muted-foreground">{hint}</p>}
      </header>
      {children}
    </section>
  )
}

/** A name with its address under it. */
export function Contact({ name, email }: ContractObserver) {
  return (
    <div className="min-w-0 flex-1 basis-36">
      <p className="truncate font-medium">{name}</p>
      <p className="truncate text-xs text-muted-foreground">{email}</p>
    </div>
  )
}

interface ContactInputsProps {
  /**
   * `submit` labels the button, which is drawn only when `onSubmit` is given, so a row without one
   * can leave it out.
   */
  labels: { name: string; email: string; submit?: string }
  value: ContractObserver
  onChange: (contact: ContractObserver) => void
  showsErrors?: boolean
  /** What is wrong with an address that is well formed. */
  emailError?: string | false
  /** By the button or Enter. Answer true to begin the next entry. */
  onSubmit?: () => boolean | void
  children?: ReactNode
}

/** A row for a name and an address. */
export function ContactInputs({
  labels,
  value,
  onChange,
  showsErrors,
  emailError,
  onSubmit,
  children,
}: ContactInputsProps) {
  const t = useTranslation()
  const nameInput = useRef<HTMLInputElement>(null)
  // Focus returns to the name only on a truthy answer. A refused entry therefore leaves the cursor
  // where it was, ready for a correction.
  const submit = () => onSubmit?.() && nameInput.current?.focus()
  const shared = {
    autoComplete: 'off',
    className: 'flex-1 basis-full @xl:basis-36',
    // Enter also confirms a candidate in an input method, as when typing Japanese, and
    // `isComposing` keeps that keystroke from submitting a half-written name. Without `onSubmit`,
    // Enter does nothing here.
    onKeyDown: ({ key, nativeEvent }: KeyboardEvent) =>
      key === 'Enter' && !nativeEvent.isComposing && submit(),
  }
  // A malformed address gets its own message first, and `emailError` takes over only once the
  // format is valid, so the two never compete. `children` sit beside the submit button and are not
  // drawn without `onSubmit`.
  return (
    <div className="flex w-full flex-wrap items-start gap-3">
      <TextField
        {...shared}
        ref={nameInput}
        label={labels.name}
        error={showsErrors && !isValidName(value.name) && t('Enter a full name.')}
        maxLength={200}
        value={value.name}
        onChange={(name) => onChange({ name, email: value.email })}
      />
      <TextField
        {...shared}
        type="email"
        label={labels.email}
        error={showsErrors && (isValidAddress(value.email) ? emailError : t('Enter a valid email address.'))}
        maxLength={254}
        value={value.email}
        onChange={(email) => onChange({ name: value.name, email })}
      />
      {onSubmit && (
        <div className="flex gap-2 @xl:mt-5.5">
          <Button type="button" variant="outline" onClick={submit}>
            {labels.submit}
          </Button>
          {children}
        </div>
      )}
    </div>
  )
}
