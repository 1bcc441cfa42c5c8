/*
 * Turns the body of a public registration form into the details that a registration stores, or
 * refuses it with a message for the visitor. Control runs through readRegistrant, which settles
 * which questions apply and checks the required ones before it reads address, name and consent to
 * texts, so a missing answer is reported ahead of a bad address. The helpers share no state and
 * take what they need from the body and the session. Nothing is stored here: callers get the
 * finished details or an exception.
 */
import { isEmailAddress } from '@protocol/emailAddress'
import { cutText, recordOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { readQuestions } from '@/public/model/page/registrationQuestions'
import { SMS_REMINDER_CONSENT_VERSION } from '@/public/model/page/smsReminders'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, naming } from '../../ground/refusal'
import { deviceMarkOf } from '../../live/people/personKey'
import type { Platform } from '../../platform'
import { eventPagesIn, type EventRecord, readFirst } from '../eventRecords'
import { readMailSettings, readRegistrationSettings } from '../eventSettings'
import type { RegistrantDetails } from '../registrations/registration'

const LONGEST_ANSWER = 2000

/** A mobile number as "+" and digits; ten digits alone are North American. Empty for what is none. */
export function readMobileNumber(typed: string): string {
  // The plus sign is lost here, so the next line looks for it in the typed text. "(415) 555-0123"
  // has ten digits and no plus, and becomes "+14155550123". "447911123456" becomes
  // "+447911123456", but without a typed plus it must fit the +1 pattern, so the result is empty.
  const digits = typed.replace(/\D/g, '')
  const isInternational = typed.trim().startsWith('+')
  const lacksCountry = !isInternational && digits.length === 10
  const number = lacksCountry ? `+1${digits}` : `+${digits}`
  const isFromElsewhere = isInternational && !number.startsWith('+1')
  const pattern = isFromElsewhere ? /^\+\d{8,15}$/ : /^\+1[2-9]\d{2}[2-9]\d{6}$/
  return pattern.test(number) ? number : ''
}

export function needRegistrantEmail(body: Fields): string {
  const email = normalizeEmail(body.text('email'))
  if (email.length > 254 || !isEmailAddress(email)) throw badRequest('Please enter a valid email address.')
  return email
}

/**
 * Throws for an invalid address too, because the comparison needs the checked one. Only the first
 * name is required; the last name may come back empty.
 */
export function needRegistrantName(body: Fields): { firstName: string; lastName: string } {
  // Pages that ask for the address alone, for a replay, send it as the name.
  if (normalizeEmail(body.text('firstName')) === needRegistrantEmail(body))
    return { firstName: '', lastName: '' }
  const [firstName, lastName] = [
    cleanPersonName(body.text('firstName')),
    cleanPersonName(body.text('lastName')),
  ]
  if (!firstName) throw badRequest('Please enter your name.')
  return { firstName, lastName }
}

function readSmsConsent(
  platform: Platform,
  session: EventRecord,
  body: Fields,
): RegistrantDetails['smsConsent'] {
  // An unticked box, or a session that offers no texts, gives undefined rather than an error,
  // whatever number was sent.
  if (!body.flag('smsReminderConsent') || !readMailSettings(session).offersTexts) return undefined
  const [typed, version] = [body.text('smsReminderPhone'), body.text('smsReminderConsentVersion')]
  if (!typed.trim()) throw badRequest('Enter a mobile number for text reminders, or untick the box.')
  const phone = readMobileNumber(typed)
  if (!phone) throw badRequest('Enter the mobile number with + and its country code, or untick the box.')
  // Consent counts only for the current wording, so a page that was loaded with an older version
  // has to be reloaded.
  if (version !== SMS_REMINDER_CONSENT_VERSION) throw badRequest('Please reload this page and try again.')
  return { phone, version, at: platform.clock.isoNow() }
}

/** The person of a public form. Only answers to the host's own questions are kept: nobody writes the host's note. */
export function readRegistrant(
  platform: Platform,
  session: EventRecord,
  body: Fields,
  isForReplay: boolean,
): RegistrantDetails {
  const sent = recordOf(body.all.customFields)
  // Blank answers become undefined, so a required question answered with spaces counts as missing.
  const read = (name: string, longest = 200) => cutText(trimmedTextOf(sent[name]), longest) || undefined
  // The owner must match, or a form could name another host's page and get its questions.
  const page = eventPagesIn(platform).find({ id: read('sourceEventId') ?? '', ownerId: session.ownerId })
  const pageQuestions = page && readFirst(page, 'custom_registration_fields')
  const questions = pageQuestions ? readQuestions(pageQuestions) : readRegistrationSettings(session).questions
  const missing = questions.find(({ id, required }) => required && !read(id))
  if (missing && !isForReplay)
    throw badRequest(...naming(text('Please answer “{question}”.'), { question: missing.label }))
  // A company can be kept twice: here with up to 2000 characters, and below in its own field with
  // up to 200.
  const answers = [...questions.map(({ id }) => id), 'company', 'selected_time'].flatMap((id) => {
    const answer = read(id, LONGEST_ANSWER)
    return answer && id !== 'host_note' ? [[id, answer] as const] : []
  })
  return {
    email: needRegistrantEmail(body),
    ...needRegistrantName(body),
    phone: cutText(body.text('phone').trim(), 40) || read('phone', 40),
    company: read('company'),
    customFields: Object.fromEntries(answers),
    eventId: page?.id,
    attributionType: read('attribution_type', 60),
    attributionToken: read('attribution_token'),
    attributionSrc: read('attribution_src'),
    checkoutInitiatedAt: read('checkout_initiated_at', 30),
    smsConsent: readSmsConsent(platform, session, body),
    device: deviceMarkOf(platform, body.text('registrationDevice')) || undefined,
  }
}
