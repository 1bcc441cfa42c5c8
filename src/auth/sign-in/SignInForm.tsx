/*
 * Draws the sign-in card and leaves the decisions to its parent: submitting, the remember choice
 * and the human verification all arrive as props. The typed values stay in the fields and are read
 * through the shared form object, which also brings back the errors and the busy state. The one
 * value copied into state here is the email, because the forgot-password link has to follow it
 * while somebody types.
 */
import { useEffect, useState } from 'react'
import { Form } from '@/components/forms/Form'
import type { FormState } from '@/components/forms/useForm'
import { useTranslation } from '@/lib/language/translate'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { isSignInConfinedToTab } from '@/lib/session/tokenStore'
import { DoorCheckbox } from '../form/DoorCheckbox'
import { DoorField } from '../form/DoorField'
import { PasswordField } from '../form/PasswordField'
import { SubmitButton } from '../form/SubmitButton'
import { DoorCard } from '../frame/DoorCard'
import { DoorLink } from '../frame/DoorLink'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import type { HumanVerification } from '../human-verification/useHumanVerification'
import { doorLink, type SignInContext } from '../session/signInContext'
import { SignInNotices } from './SignInNotices'

export interface SignInFormProps {
  form: FormState
  verification: HumanVerification
  context: SignInContext
  remember: boolean
  isDomainAlarming: boolean
  onRememberChange: (remember: boolean) => void
  onSubmit: () => void
}

/** Email, password and what belongs to them. */
export function SignInForm(props: SignInFormProps) {
  const { form, verification, context, remember, isDomainAlarming, onRememberChange, onSubmit } = props
  const t = useTranslation()
  const [email, setEmail] = useState(context.email)
  // React calls the passed function once, on the first render, so the checkbox and the sentence
  // that replaces it can't swap while the form is mounted.
  const [isConfinedToTab] = useState(isSignInConfinedToTab)
  const { focus } = form

  // An email known from the context sends the focus straight to the password, and an empty one to
  // the email field. It has to be an effect because the fields exist only after the first render.
  useEffect(() => {
    // On touch devices the keyboard would cover half of the page before anybody has seen it.
    if (!hasCoarsePointer()) focus(context.email ? 'password' : 'email')
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the page has just opened; later the focus is the person's
  }, [])

  return (
    <DoorCard>
      <Form form={form} onSubmit={onSubmit}>
        <SignInNotices isDomainAlarming={isDomainAlarming} />
        <DoorField
          id="email"
          name="email"
          type="email"
          label={t('Email')}
          defaultValue={context.email}
          error={form.errorOf('email')}
          autoComplete="username"
          placeholder="name@example.com"
          required
          onChange={(event) => setEmail(event.target.value)}
        />
        <PasswordField
          id="password"
          name="password"
          label={t('Password')}
          error={form.errorOf('password')}
          autoComplete="current-password"
          placeholder={t('Enter your password')}
          required
        />
        <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-3">
          {isConfinedToTab ? (
            <span className="text-sm text-muted-foreground">{t('Sign-in applies to this tab.')}</span>
          ) : (
            <DoorCheckbox isChecked={remember} isDisabled={form.isBusy} onChange={onRememberChange}>
              {t('Remember me')}
            </DoorCheckbox>
          )}
          <DoorLink to={doorLink('ForgotPassword', { ...context, email })}>{t('Forgot password?')}</DoorLink>
        </div>
        <div>
          <HumanVerificationWidget turnstile={verification} className="mb-4" />
          <SubmitButton isBusy={form.isBusy}>{t('Sign In')}</SubmitButton>
        </div>
      </Form>
    </DoorCard>
  )
}
