/*
 * Collects an email address and an optional phone number and sends them to support, guarded by a
 * human check. A submit reads the fields, stops at a faulty address, and otherwise sends inside
 * form.run, which covers the busy time. Success swaps the form for a short confirmation in the
 * same dialog. A failure leaves the form in place for another try.
 */
import { useEffect, useRef, useState } from 'react'
import { Form } from '@/components/forms/Form'
import { Button } from '@/components/ui/Button'
import { DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { text, useTranslation } from '@/lib/language/translate'
import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import { checkEmail } from '../../../form/doorChecks'
import { DoorField } from '../../../form/DoorField'
import { SubmitButton } from '../../../form/SubmitButton'
import { useDoorForm } from '../../../form/useDoorForm'
import { HumanVerificationWidget } from '../../../human-verification/HumanVerificationWidget'
import { useHumanVerification } from '../../../human-verification/useHumanVerification'
import { sendMfaHelpRequest } from '../../challenge/codes'

/**
 * Serves as id, as name and as the key for reading the field and reporting its error, so these
 * must stay the same.
 */
const EMAIL = 'lost-code-email'
const PHONE = 'lost-code-phone'
const LONGEST_PHONE = 40

function RequestSent({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  const done = useRef<HTMLButtonElement>(null)
  // The button that was pressed goes away with the form, so the focus is moved to Done and
  // keyboard users keep their place in the dialog.
  useEffect(() => done.current?.focus(), [])
  return (
    <div className="flex flex-col items-center gap-3 pt-2 text-center">
      <span aria-hidden className="text-3xl">
        📬
      </span>
      <DialogTitle>{t('We’ve got your request')}</DialogTitle>
      <DialogDescription>
        {t(
          'Our support team will contact you soon to make sure it’s really you. Then they’ll reset your sign-in codes, and you can sign in and set them up again.',
        )}
      </DialogDescription>
      <Button ref={done} size="lg" className="mt-2 w-full" onClick={onClose}>
        {t('Done')}
      </Button>
    </div>
  )
}

export interface LostCodeHelpFormProps {
  email: string
  authSessionOptions: AuthSessionOptions
  onClose: () => void
}

/** Asks the support team to reset somebody's sign-in codes. */
export function LostCodeHelpForm({ email, authSessionOptions, onClose }: LostCodeHelpFormProps) {
  const t = useTranslation()
  const verification = useHumanVerification('mfa_help')
  const form = useDoorForm()
  // Set once and not reset here; a form mounted afresh starts unsent.
  const [isSent, setIsSent] = useState(false)

  const submit = () => {
    // Both values are trimmed before use, so a stray space does not fail the address. The phone
    // number is sent unchecked and may be empty.
    const request = { email: form.read(EMAIL).trim(), phone: form.read(PHONE).trim(), authSessionOptions }
    const fault = checkEmail(request.email)
    // The fault is tied to the email field, where errorOf finds it, and nothing is sent.
    if (fault) return form.report({ ...fault, field: EMAIL })
    void form.run(async () => {
      // Whatever the cause, the person reads one plain message, while the original error travels
      // along as its cause. Throwing again matters: it makes the run fail and skips the line that
      // would announce success.
      await sendMfaHelpRequest({ ...request, fetchImpl: verification.fetch }).catch((cause: unknown) => {
        throw new Error(text('We couldn’t send that just now. Please try again.'), { cause })
      })
      setIsSent(true)
    })
  }

  // Comes after the hooks, which React needs to run in the same order on each render.
  if (isSent) return <RequestSent onClose={onClose} />
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('Get help signing in')}</DialogTitle>
        <DialogDescription>
          {t(
            'Can’t get your code? Tell us how to reach you. Our support team will check it’s really you, then reset your sign-in codes so you can get back in.',
          )}
        </DialogDescription>
      </DialogHeader>
      <Form form={form} onSubmit={submit}>
        <DoorField
          id={EMAIL}
          name={EMAIL}
          type="email"
          autoComplete="email"
          required
          label={t('The email you sign in with')}
          defaultValue={email}
          error={form.errorOf(EMAIL)}
        />
        <DoorField
          id={PHONE}
          name={PHONE}
          type="tel"
          autoComplete="tel"
          maxLength={LONGEST_PHONE}
          label={`${t('Phone number')} ${t('(optional, so we can call you)')}`}
        />
        <div>
          <HumanVerificationWidget turnstile={verification} className="mb-4" />
          <DialogFooter>
            <Button type="button" variant="outline" size="lg" className="text-sm" onClick={onClose}>
              {t('Cancel')}
            </Button>
            <SubmitButton isBusy={form.isBusy} className="w-full text-sm font-semibold sm:w-auto">
              {form.isBusy ? t('Sending…') : t('Send to support')}
            </SubmitButton>
          </DialogFooter>
        </div>
      </Form>
    </>
  )
}
