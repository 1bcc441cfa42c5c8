/*
 * Collects a new password and the proof that goes with it, and sends them together. The token from
 * the parent decides on the proof: a token is sent as it is, while an empty one brings up the code
 * field. Input is checked before the request, and afterwards the parent learns of a finished reset
 * or a spent link, whereas errors stay with the form. The parent owns the form state, and changing
 * from link to code alters only the token passed in, so the password fields stay mounted with
 * their content.
 */
import { useEffect, useState } from 'react'
import { Form } from '@/components/forms/Form'
import type { FormState } from '@/components/forms/useForm'
import { useTranslation } from '@/lib/language/translate'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { SHORTEST_PASSWORD } from '../form/doorChecks'
import { DoorField } from '../form/DoorField'
import { PasswordField } from '../form/PasswordField'
import { SubmitButton } from '../form/SubmitButton'
import { DoorLink } from '../frame/DoorLink'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import { readCodeDigits } from '../second-factor/shared/CodeInput'
import { DoorUnreachableError } from '../session/doorRequest'
import { doorLink, type SignInContext } from '../session/signInContext'
import { checkNewPassword, setNewPassword } from './setNewPassword'

/** The address that came with the link. The hidden field tells password managers whose password is being set. */
function KnownEmail({ context }: { context: SignInContext }) {
  const t = useTranslation()
  // The link empties the email but keeps the rest of the context, so somebody else can start over
  // and still get back to the same place. As no visible email field is shown in this case, the
  // hidden one is also what submitting reads.
  return (
    <div className="flex items-center justify-between gap-4 text-sm">
      <span className="min-w-0 text-muted-foreground wrap-anywhere">{context.email}</span>
      <DoorLink to={doorLink('ForgotPassword', { ...context, email: '' })} className="shrink-0">
        {t('Not you?')}
      </DoorLink>
      <input hidden readOnly type="email" name="email" autoComplete="username" value={context.email} />
    </div>
  )
}

function CodeField({ error, isDisabled }: { error: string; isDisabled: boolean }) {
  const t = useTranslation()
  // The field is controlled, so what is typed or pasted goes through readCodeDigits before it
  // shows: "12 34-5678" becomes "123456".
  const [code, setCode] = useState('')
  return (
    <DoorField
      name="code"
      label={t('6-Digit Code')}
      value={code}
      onChange={(event) => setCode(readCodeDigits(event.target.value))}
      inputMode="numeric"
      pattern="[0-9]{6}"
      placeholder="123456"
      autoComplete="one-time-code"
      className="font-mono text-base tracking-[0.35em] tabular-nums md:text-base"
      readOnly={isDisabled}
      error={error}
      required
    />
  )
}

export interface ResetPasswordFormProps {
  form: FormState
  context: SignInContext
  /** Empty where the code of the email is asked for instead. */
  resetToken: string
  /** The account never had a password. */
  isFirst: boolean
  /**
   * Called while typing, and only if the context had no email, since a known address is shown as
   * plain text.
   */
  onEmailChange: (email: string) => void
  /**
   * Gets the email trimmed and in lower case. The flag is true only for the outcome "closed".
   */
  onDone: (email: string, isClosed: boolean) => void
  /**
   * The link was refused, so the parent has to replace this form.
   */
  onLinkInvalid: () => void
}

/** Asks for the new password and, without a valid link, for the code of the email. */
export function ResetPasswordForm(props: ResetPasswordFormProps) {
  const { form, context, resetToken, isFirst, onEmailChange, onDone, onLinkInvalid } = props
  const t = useTranslation()
  const verification = useHumanVerification('reset')
  const { focus } = form
  const passwordProps = {
    autoComplete: 'new-password',
    minLength: SHORTEST_PASSWORD,
    required: true,
  } as const

  useEffect(() => {
    if (hasCoarsePointer()) return
    // Runs on opening and again when the token goes away because somebody chose the code. With a
    // token the password comes first; without one it is the code if an email is there already,
    // otherwise the email.
    const firstEmpty = form.read('email') ? 'code' : 'email'
    focus(resetToken ? 'password' : firstEmpty)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the form has just opened, or asks for the code now; later the focus is the person's
  }, [resetToken])

  const submit = () => {
    const newPassword = {
      email: form.read('email').trim().toLowerCase(),
      password: form.read('password'),
      confirmPassword: form.read('confirmPassword'),
      proof: resetToken ? { resetToken } : { code: form.read('code') },
    }
    const fault = checkNewPassword(newPassword)
    if (fault) return form.report(fault)
    void form.run(async () => {
      // The catch only moves the focus and throws again, so that form.run still gets the error.
      // After a refusal the code is the likely thing to correct; if the server wasn't reached, the
      // code isn't to blame and the focus stays put.
      const outcome = await setNewPassword(newPassword, verification.fetch).catch((error: unknown) => {
        if (!resetToken && !(error instanceof DoorUnreachableError)) focus('code')
        throw error
      })
      // A spent link arrives as an outcome and not as an error, because trying again with this
      // form can't help. Any other outcome means that the password was set.
      if (outcome === 'link-invalid') onLinkInvalid()
      else onDone(newPassword.email, outcome === 'closed')
    })
  }

  return (
    <Form form={form} onSubmit={submit}>
      {context.email ? (
        <KnownEmail context={context} />
      ) : (
        <DoorField
          name="email"
          type="email"
          label={t('Email Address')}
          autoComplete="email"
          placeholder="name@example.com"
          readOnly={form.isBusy}
          error={form.errorOf('email')}
          required
          onChange={(event) => onEmailChange(event.target.value)}
        />
      )}
      {!resetToken && <CodeField error={form.errorOf('code')} isDisabled={form.isBusy} />}
      <PasswordField
        {...passwordProps}
        name="password"
        label={t('New Password')}
        placeholder={t('At least {count} characters', { count: SHORTEST_PASSWORD })}
        readOnly={form.isBusy}
        error={form.errorOf('password')}
      />
      <PasswordField
        {...passwordProps}
        name="confirmPassword"
        label={t('Confirm Password')}
        placeholder={t('Re-enter your new password')}
        readOnly={form.isBusy}
        error={form.errorOf('confirmPassword')}
      />
      <div>
        <HumanVerificationWidget turnstile={verification} className="mb-4" />
        <SubmitButton isBusy={form.isBusy}>{isFirst ? t('Set Password') : t('Reset Password')}</SubmitButton>
      </div>
    </Form>
  )
}
