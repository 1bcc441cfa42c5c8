/*
 * Takes an email address, requests a password reset for it and then puts a note about the delivery
 * in place of the form. The page holds the state that picks the view: it is null until RequestForm
 * reports a request that went through, and from then on SentView is shown. The sign-in context is
 * read from the address once and goes into the request and the links to the other pages, with the
 * typed email in place of the one it came with.
 */
import { useEffect, useState } from 'react'
import { Link, useLocation } from 'react-router'
import { Form } from '@/components/forms/Form'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { checkEmail } from '../form/doorChecks'
import { DoorField } from '../form/DoorField'
import { SubmitButton } from '../form/SubmitButton'
import { useDoorForm } from '../form/useDoorForm'
import { DoorCard } from '../frame/DoorCard'
import { DoorLink } from '../frame/DoorLink'
import { DoorPage } from '../frame/DoorPage'
import { OtherDoors } from '../frame/OtherDoors'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import { doorLink, readSignInContext, type SignInContext } from '../session/signInContext'
import { DeliveryNote } from './DeliveryNote'
import { requestPasswordReset } from './requestPasswordReset'

interface Sent {
  readonly email: string
  /**
   * Taken from the captured flag of the request's result. It picks the wording of both the page
   * line and the delivery note.
   */
  readonly isCaptured: boolean
}

function RequestForm({ context, onSent }: { context: SignInContext; onSent: (sent: Sent) => void }) {
  const t = useTranslation()
  const verification = useHumanVerification('recovery')
  const form = useDoorForm()
  // Follows the field only for the links below the form, so that the next page gets what has been
  // typed so far. Submitting reads the form instead.
  const [email, setEmail] = useState(context.email)
  const { focus } = form

  // Touch devices are left out, as focusing a field there usually brings up the on-screen
  // keyboard.
  useEffect(() => {
    if (!hasCoarsePointer()) focus('email')
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the page has just opened; later the focus is the person's
  }, [])

  const submit = () => {
    const typed = form.read('email')
    const fault = checkEmail(typed)
    // A faulty address ends here, before form.run, so no request is made for it.
    if (fault) return form.report(fault)
    void form.run(async () => {
      // The email comes after the spread context and so wins over the one from the address. If the
      // request fails, onSent isn't reached and the form stays on the screen with what was typed.
      const { captured } = await requestPasswordReset(verification.fetch, { ...context, email: typed })
      onSent({ email: typed, isCaptured: captured })
    })
  }

  return (
    <>
      <DoorCard>
        <Form form={form} onSubmit={submit}>
          <DoorField
            name="email"
            type="email"
            label={t('Email Address')}
            defaultValue={context.email}
            autoComplete="username"
            placeholder="name@example.com"
            error={form.errorOf('email')}
            required
            onChange={(event) => setEmail(event.target.value)}
          />
          <div>
            <HumanVerificationWidget turnstile={verification} className="mb-4" />
            <SubmitButton isBusy={form.isBusy}>{t('Send Reset Link')}</SubmitButton>
          </div>
        </Form>
      </DoorCard>
      <OtherDoors>
        <DoorLink to={doorLink('Login', { ...context, email })}>{t('Back to Login')}</DoorLink>
        <DoorLink to={doorLink('ResetPassword', { ...context, email })}>{t('Have a code?')}</DoorLink>
      </OtherDoors>
    </>
  )
}

function SentView({ sent, context }: { sent: Sent; context: SignInContext }) {
  const t = useTranslation()
  // Someone who arrived with one address and typed another continues with the typed one, on both
  // links.
  const known = { ...context, email: sent.email }
  return (
    <DoorCard>
      <div className="flex flex-col gap-6">
        <DeliveryNote {...sent} />
        <div className="flex flex-col gap-2">
          <Button asChild size="lg">
            <Link to={doorLink('ResetPassword', known)}>{t('Have a code?')}</Link>
          </Button>
          <Button asChild size="lg" variant="ghost">
            <Link to={doorLink('Login', known)}>{t('Back to Login')}</Link>
          </Button>
        </div>
      </div>
    </DoorCard>
  )
}

/** Sends a link and a code to whoever forgot their password. */
export default function ForgotPasswordPage() {
  const t = useTranslation()
  const { search } = useLocation()
  // The initialiser runs for the first state only, so a later change of the query doesn't alter
  // the context while the page is open.
  const [context] = useState(() => readSignInContext(search))
  const [sent, setSent] = useState<Sent | null>(null)
  // A captured email is to be had from the staging operator, as the note says, so this line must
  // not send anybody to their inbox.
  const sentLine = sent?.isCaptured ? t('Reset request received') : t('Check your email for next steps')
  return (
    <DoorPage
      title={t('Reset Password')}
      line={sent ? sentLine : t('Enter your email to request a reset link')}
    >
      {sent ? <SentView sent={sent} context={context} /> : <RequestForm context={context} onSent={setSent} />}
    </DoorPage>
  )
}
