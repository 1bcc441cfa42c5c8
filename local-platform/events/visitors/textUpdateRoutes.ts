import type { FastifyInstance } from 'fastify'
import { networkOf } from '../../ground/effort'
import { bodyOf } from '../../ground/http/fields'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { badRequest } from '../../ground/refusal'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { readMobileNumber } from './readRegistrant'

/** A phone number with the text that its owner agreed to. */
const SIGN_UPS = recordKind<{ phone: string; consentVersion: string; consentText: string }>('text-sign-up', [
  'phone',
])

const CONSENT = {
  version: 'text-updates-v1',
  sentence:
    'By tapping Text Me Updates, you agree to get reminder texts from Halvo at the number above. Message frequency varies. Message and data rates may apply. Reply STOP to opt out or HELP for help. Consent is not a condition of purchase.',
  links: [
    { id: 'termsOfService', label: 'Terms of Service' },
    { id: 'privacyPolicy', label: 'Privacy Policy' },
  ],
}

const CONSENT_TEXT = [CONSENT.sentence, ...CONSENT.links.map(({ label }) => label)].join(' ')

/**
 * Returns the number if its owner has asked for reminders of all events by text message. Otherwise
 * empty.
 */
export function findSignedUpNumber({ records }: Pick<Platform, 'records'>, typed = ''): string {
  const phone = readMobileNumber(typed)
  return phone && records.of(SIGN_UPS).find({ phone }) ? phone : ''
}

/** Anybody may ask for reminder texts. The switch "events.consent" brings a new wording while a page is open. */
export function textUpdateRoutes(api: FastifyInstance, { records, outbox, clock, events, faults }: Platform) {
  const tries = new RateLimit(clock.now, { allowed: 10, windowMs: 600_000 })
  events.on('platform.reset', () => tries.clear())
  const currentVersion = () =>
    faults.switched('events.consent') ? `${CONSENT.version}-new` : CONSENT.version

  api.get('/public/text-updates/consent', () => ({ success: true, ...CONSENT, version: currentVersion() }))

  api.post('/public/text-updates', (request) => {
    const body = bodyOf(request)
    countTry(tries, networkOf(request.ip), 'Too many attempts.', 'too_many_attempts')
    // Only robots fill in the hidden field; they are not told.
    if (body.text('website')) return { success: true }
    const phone = readMobileNumber(body.text('phone'))
    if (!phone) throw badRequest('This is no mobile number.', { code: 'invalid_phone' })
    const consent = { consentVersion: body.text('consentVersion'), consentText: body.text('consentText') }
    if (consent.consentVersion !== currentVersion() || consent.consentText !== CONSENT_TEXT) {
      throw badRequest('The wording has changed.', { code: 'consent_missing' })
    }
    if (!records.of(SIGN_UPS).find({ phone })) {
      records.of(SIGN_UPS).create({ phone, ...consent })
      outbox.send({
        channel: 'sms',
        to: phone,
        text: "Halvo: you're signed up for reminder texts. Reply STOP to opt out or HELP for help.",
      })
    }
    return { success: true }
  })
}
