import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { isWebAddress } from '@/lib/links/parseUrl'
import type { LeadCapturePayload } from './leadCapture'
import type { LeadCaptureField } from './leadCaptureTemplates'

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const PHONE = /^[\d\s\-+()]{10,}$/

/** What keeps a form from being sent, as English sentences. */
export interface LeadFormErrors {
  /** By the name of the field. */
  fields: ReadonlyMap<string, string>
  consent?: string
  submit?: string
}

/** The fields that a form shows. */
export const askedFields = ({ formConfig }: LeadCapturePayload): LeadCaptureField[] =>
  formConfig.fields.filter(({ name }) => name)

function fieldFault({ required, type }: LeadCaptureField, answer: unknown): string | undefined {
  const ticked = answer === true ? 'yes' : ''
  const given = typeof answer === 'string' ? answer.trim() : ticked
  if (!given) return required ? text('This field is required') : undefined
  if (type === 'email' && !EMAIL.test(given)) return text('Please enter a valid email')
  if (type === 'phone' && !PHONE.test(given)) return text('Please enter a valid phone number')
  return undefined
}

/** Why a booking form can't be used. It needs a booking page that the host links to. */
export function bookingFault({ type, formConfig }: LeadCapturePayload): string | undefined {
  if (type !== 'calendar_booking') return undefined
  if ((formConfig.calendar_source || 'external_url') !== 'external_url')
    return text('Booking is not available right now.')
  return isWebAddress(formConfig.calendarUrl)
    ? undefined
    : text('This form has no valid booking address yet.')
}

/** Checks answers, on the page and again on the server; null when they may be stored. */
export function validateLeadForm(
  form: LeadCapturePayload,
  answers: AnyRecord,
  consentGiven: boolean,
): LeadFormErrors | null {
  const fields = new Map<string, string>()
  for (const field of askedFields(form)) {
    const fault = fieldFault(field, answers[field.name])
    if (fault) fields.set(field.name, fault)
  }
  const lacksConsent = form.consent.enabled && form.consent.required && !consentGiven
  const consent = lacksConsent ? text('Please agree to continue') : undefined
  const submit = bookingFault(form)
  return fields.size > 0 || consent || submit ? { fields, consent, submit } : null
}
