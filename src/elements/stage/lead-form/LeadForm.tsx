/*
 * Asks the questions of a lead form, checks the answers and hands them to send. The answers and
 * the tick belong to the parent and change through onEnter; only the error messages are state
 * here, so they are lost on unmount while the entries can be kept. Submitting runs submitLeadForm
 * through useAction, and a reward is passed on with onSent, whereas null leaves the form as it is.
 * Without send, the checks still run but nothing is stored.
 */
import { CalendarDays, Download } from 'lucide-react'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import type { AnyRecord } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { SmsConsentLine } from '@/components/consent/SmsConsentLine'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import type { LeadCapturePayload, LeadConsent } from '../../records/lead-form/leadCapture'
import type { LeadReward } from '../../records/lead-form/leadReward'
import { askedFields, type LeadFormErrors, validateLeadForm } from '../../records/lead-form/validateLeadForm'
import { heightOf, LeadCaptureFieldInput, Tick } from './LeadCaptureFieldInput'
import type { LeadEntries } from './unfinishedLead'

interface LeadFormProps {
  form: LeadCapturePayload
  /** Stores the answers. Missing in a preview, which only checks them. */
  send?: (answers: AnyRecord, consent: LeadConsent) => Promise<LeadReward>
  entries: LeadEntries
  /**
   * Takes a function of the previous entries rather than finished entries, so quick successive
   * changes don't overwrite each other.
   */
  onEnter: (change: (before: LeadEntries) => LeadEntries) => void
  /** Not called when the form was closed while its request ran. */
  onSent: (reward: LeadReward) => void
}

const NO_ERRORS: LeadFormErrors = { fields: new Map() }

function ConsentText({ consent }: Pick<LeadCapturePayload, 'consent'>) {
  const t = useTranslation()
  const policy = safeLink(consent.privacyPolicyUrl)
  return (
    <>
      {consent.text}{' '}
      {policy && (
        <a href={policy} target="_blank" rel="noopener noreferrer" className="focus-ring underline">
          {t('Privacy Policy')}
        </a>
      )}
    </>
  )
}

/** The questions of a lead form and its button. */
export function LeadForm({ form, send, entries, onEnter, onSent }: LeadFormProps) {
  const t = useTranslation()
  const { answers, agreedTo } = entries
  const [errors, setErrors] = useState(NO_ERRORS)
  const { type, formConfig, consent, display } = form
  // Compares wording instead of reading a flag. If the host edits the text after the tick, the two
  // differ and consent counts as not given until the box is ticked again.
  const consentGiven = agreedTo === consent.text
  // Errors are held untranslated and worded on render, so they follow the current language.
  const worded = (sentence?: string) => sentence && t(sentence)

  // Copies the map because the previous one may be shared. Only the error of this field goes: with
  // errors on email and phone, typing an email leaves the one on phone in place.
  function answer(name: string, value: string | boolean) {
    onEnter((before) => ({ ...before, answers: new Map(before.answers).set(name, value) }))
    setErrors((held) => ({ ...held, fields: new Map([...held.fields].filter(([other]) => other !== name)) }))
  }

  /** Returns null when the answers were not stored. */
  async function submitLeadForm(element: HTMLFormElement): Promise<LeadReward | null> {
    // Holds just the fields that were answered. A question that was never touched has no key here,
    // not an empty value.
    const formData = Object.fromEntries(answers)
    const found = validateLeadForm(form, formData, consentGiven)
    // Rendered synchronously because the next statement searches the DOM for aria-invalid, which a
    // normal state update would not have put there yet. It also removes the messages of an earlier
    // attempt.
    flushSync(() => setErrors(found ?? NO_ERRORS))
    // Moves focus to the first invalid control in document order, and does nothing if there is
    // none.
    element.querySelector<HTMLElement>('[aria-invalid=true]')?.focus()
    if (found || !send) return null
    try {
      // The await matters: a bare returned promise would reject outside this try, and the failure
      // message would never be shown.
      return await send(formData, { consentGiven, consentText: consent.text })
    } catch (error) {
      logger.error('Lead submission failed:', error)
      setErrors({ ...NO_ERRORS, submit: text('Submission failed. Please try again.') })
      return null
    }
  }
  // A null result covers failed checks, a preview and a failed request alike, and in none of these
  // may the thanks appear.
  const { run, isBusy } = useAction(submitLeadForm, { onDone: (reward) => reward && onSent(reward) })

  const BookingIcon = type === 'calendar_booking' ? CalendarDays : null
  const Icon = type === 'lead_magnet' ? Download : BookingIcon
  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault()
        // The form element is passed along now because currentTarget is only set while the event
        // is being handled.
        void run(event.currentTarget)
      }}
    >
      <header className="px-9 text-center text-balance wrap-anywhere">
        <h2 className="text-2xl font-semibold tracking-tight text-(--lead-headline)">
          {formConfig.headline || t('Get Access')}
        </h2>
        {formConfig.subheadline && (
          <p className="mt-1.5 text-sm text-muted-foreground">{formConfig.subheadline}</p>
        )}
      </header>
      {askedFields(form).map((field, index) => (
        <LeadCaptureFieldInput
          key={`${index} ${field.name}`}
          field={field}
          size={display.fieldSize}
          answer={answers.get(field.name)}
          error={worded(errors.fields.get(field.name))}
          onChange={(value) => answer(field.name, value)}
        />
      ))}
      {consent.enabled && (
        <Tick
          label={<ConsentText consent={consent} />}
          checked={consentGiven}
          error={worded(errors.consent)}
          onChange={(checked) => {
            // Stores the exact words beside the box, and null when it is unticked.
            onEnter((before) => ({ ...before, agreedTo: checked ? consent.text : null }))
            setErrors((held) => ({ ...held, consent: undefined }))
          }}
        />
      )}
      {type === 'sms_optin' && <SmsConsentLine buttonText={formConfig.buttonText} />}
      {errors.submit && <Alert>{t(errors.submit)}</Alert>}
      <Button
        type="submit"
        className={cn(heightOf(display.buttonSize), 'shrink-0 text-base font-semibold')}
        disabled={isBusy}
        aria-busy={isBusy}
      >
        {isBusy ? <Spinner /> : Icon && <Icon aria-hidden />}
        <span className="truncate">{isBusy ? t('Submitting...') : formConfig.buttonText || t('Submit')}</span>
      </Button>
    </form>
  )
}
