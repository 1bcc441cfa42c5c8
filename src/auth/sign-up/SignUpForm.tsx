/*
 * Draws the sign-up card in one of three shapes chosen by mode. A new account gets name, email,
 * two passwords and the consents; an invite replaces the email field with the fixed address; an
 * existing account is asked for its password alone. Typed values and errors pass through the form
 * object of signUp, while the two consents are state that signUp holds. The mode should be settled
 * before mounting, because the first focus is chosen once.
 */
import { useEffect, useId } from 'react'
import { Form } from '@/components/forms/Form'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { useTranslation } from '@/lib/language/translate'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { DoorCheckbox } from '../form/DoorCheckbox'
import { SHORTEST_PASSWORD } from '../form/doorChecks'
import { DoorField } from '../form/DoorField'
import { PasswordField } from '../form/PasswordField'
import { SubmitButton } from '../form/SubmitButton'
import { DoorCard } from '../frame/DoorCard'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import type { SignUpMode } from './checkSignUp'
import { ConsentLinks } from './ConsentLinks'
import type { useSignUp } from './useSignUp'

/**
 * Taken from the hook's return type, so the props of the parts below follow any change to it.
 */
type SignUp = ReturnType<typeof useSignUp>

/** The invited address, which is given. The hidden field tells password managers whose password this is. */
function InvitedEmail({ email }: { email: string }) {
  const t = useTranslation()
  return (
    <p className="text-sm text-muted-foreground wrap-anywhere">
      {t('Invited as')} <strong className="font-medium text-foreground">{email}</strong>
      <input hidden readOnly type="email" name="email" autoComplete="username" value={email} />
    </p>
  )
}

/**
 * "new-password" on both fields tells password managers to suggest and save a password instead of
 * filling in an old one. The placeholder takes its number from SHORTEST_PASSWORD, the same
 * constant that checkSignUp measures against.
 */
function NewPasswordFields({ form }: Pick<SignUp, 'form'>) {
  const t = useTranslation()
  return (
    <>
      <PasswordField
        name="password"
        label={t('Password')}
        placeholder={t('At least {count} characters', { count: SHORTEST_PASSWORD })}
        autoComplete="new-password"
        error={form.errorOf('password')}
        required
      />
      <PasswordField
        name="confirmPassword"
        label={t('Confirm Password')}
        autoComplete="new-password"
        error={form.errorOf('confirmPassword')}
        required
      />
    </>
  )
}

/**
 * Both boxes share one line of error text, since a fault names just one of them but its sentence
 * covers both.
 */
function Consent({ form, consent, setConsent }: Pick<SignUp, 'form' | 'consent' | 'setConsent'>) {
  const t = useTranslation()
  const errorId = useId()
  // checkSignUp names "ageConfirmed" whenever that box is empty, and "acceptedTerms" only when the
  // age is confirmed, so either field can hold the shared message.
  const error = form.errorOf('ageConfirmed') || form.errorOf('acceptedTerms')
  // Links a box to the error only while it is unticked. With the age confirmed, the terms open and
  // an error shown, only the terms box gets errorId, so a screen reader doesn't read the fault out
  // for the box that is fine.
  const boxProps = (name: keyof typeof consent) => ({
    id: name,
    isChecked: consent[name],
    isDisabled: form.isBusy,
    errorId: error && !consent[name] ? errorId : undefined,
    // Copies the other consent along, as setConsent gets the whole pair. An error on show was
    // about the earlier state of the boxes, so a change clears it.
    onChange: (isGiven: boolean) => {
      setConsent({ ...consent, [name]: isGiven })
      if (error) form.clear()
    },
  })
  return (
    <div className="flex flex-col gap-3">
      <DoorCheckbox {...boxProps('ageConfirmed')}>{t('I am 18 or older.')}</DoorCheckbox>
      <DoorCheckbox {...boxProps('acceptedTerms')}>
        <span>
          <ConsentLinks sentence={t('I accept the {terms} and {privacy}.')} />
        </span>
      </DoorCheckbox>
      <FieldErrorText id={errorId} role="alert">
        {error}
      </FieldErrorText>
    </div>
  )
}

export interface SignUpFormProps {
  signUp: SignUp
  mode: SignUpMode
  /**
   * In "account" mode only the starting value of the field, which then keeps its own text; in the
   * other modes the invited address, shown as it is.
   */
  email: string
  /**
   * Called in "account" mode alone, the only one with an email field to edit.
   */
  onEmailChange: (email: string) => void
}

/** Asks for what the account still lacks: an invited one has its email, an existing one only needs its password. */
export function SignUpForm({ signUp, mode, email, onEmailChange }: SignUpFormProps) {
  const { form, verification, submit } = signUp
  const t = useTranslation()
  const { focus } = form

  // "signin" has no name field, so the focus goes to the password there. The other two modes both
  // begin with something to type in the name field.
  useEffect(() => {
    if (!hasCoarsePointer()) focus(mode === 'signin' ? 'password' : 'name')
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the page has just opened; later the focus is the person's
  }, [])

  return (
    <DoorCard>
      <Form form={form} onSubmit={submit}>
        {mode !== 'account' && <InvitedEmail email={email} />}
        {mode !== 'signin' && (
          <DoorField
            name="name"
            label={t('Full name')}
            autoComplete="name"
            maxLength={50}
            error={form.errorOf('name')}
            required
          />
        )}
        {mode === 'account' && (
          <DoorField
            name="email"
            type="email"
            label={t('Email')}
            defaultValue={email}
            autoComplete="username"
            placeholder="name@example.com"
            error={form.errorOf('email')}
            required
            onChange={(event) => onEmailChange(event.target.value)}
          />
        )}
        {mode === 'signin' ? (
          <PasswordField
            name="password"
            label={t('Password')}
            autoComplete="current-password"
            error={form.errorOf('password')}
            required
          />
        ) : (
          <>
            <NewPasswordFields form={form} />
            <Consent {...signUp} />
          </>
        )}
        <div>
          <HumanVerificationWidget turnstile={verification} className="mb-4" />
          <SubmitButton isBusy={form.isBusy}>
            {mode === 'signin' ? t('Accept & Sign In') : t('Create account')}
          </SubmitButton>
        </div>
      </Form>
    </DoorCard>
  )
}
