/*
 * Asks for another reset email on the same page that found the old link unusable. The address is
 * checked first and then sent with the rest of the sign-in context. Once the request has gone
 * through, the component shows the delivery note in its own place and passes the address up, so
 * that the parent's links can carry it.
 */
import { useEffect, useState } from 'react'
import { Form } from '@/components/forms/Form'
import { Alert } from '@/components/ui/Alert'
import { useTranslation } from '@/lib/language/translate'
import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { checkEmail } from '../form/doorChecks'
import { DoorField } from '../form/DoorField'
import { SubmitButton } from '../form/SubmitButton'
import { useDoorForm } from '../form/useDoorForm'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import type { SignInContext } from '../session/signInContext'
import { DeliveryNote } from './DeliveryNote'
import { requestPasswordReset } from './requestPasswordReset'

export interface ResetLinkRenewalFormProps {
  context: SignInContext
  /**
   * Gets the address as the form holds it; ResetPasswordPage trims it and puts it in lower case.
   */
  onSent: (email: string) => void
}

/** Offers a fresh link in place of one that is spent. */
export function ResetLinkRenewalForm({ context, onSent }: ResetLinkRenewalFormProps) {
  const t = useTranslation()
  const verification = useHumanVerification('recovery')
  const form = useDoorForm()
  // Null while the form is shown. The parent stays in its "renew" mode after sending, so the
  // change to the note has to be kept here.
  const [sent, setSent] = useState<{ email: string; isCaptured: boolean } | null>(null)

  const { focus } = form

  useEffect(() => {
    if (!hasCoarsePointer()) focus('email')
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the form has just opened; later the focus is the person's
  }, [])

  const submit = () => {
    const email = form.read('email')
    const fault = checkEmail(email)
    // Reported without a request, and the form stays open for a correction.
    if (fault) return form.report(fault)
    void form.run(async () => {
      const { captured } = await requestPasswordReset(verification.fetch, { ...context, email })
      // Both calls wait for the request. After a failure the form is still there and the parent's
      // context is unchanged.
      setSent({ email, isCaptured: captured })
      onSent(email)
    })
  }

  if (sent) return <DeliveryNote {...sent} />
  return (
    <Form form={form} onSubmit={submit}>
      <Alert severity="warning">{t('This link is invalid or has expired.')}</Alert>
      <DoorField
        name="email"
        type="email"
        label={t('Email Address')}
        defaultValue={context.email}
        autoComplete="email"
        placeholder="name@example.com"
        readOnly={form.isBusy}
        error={form.errorOf('email')}
        required
      />
      <div>
        <HumanVerificationWidget turnstile={verification} className="mb-4" />
        <SubmitButton isBusy={form.isBusy}>{form.isBusy ? t('Sending…') : t('Send Reset Link')}</SubmitButton>
      </div>
    </Form>
  )
}
