/*
 * Checks and formats the phone number of a text sign-up, fetches the consent wording and posts the
 * finished sign-up. Both requests turn failure into a return value, null or a `SignupResult`, so
 * callers branch on the outcome instead of catching. The version that comes with the wording is
 * meant to go back with the sign-up, which lets an outdated wording be answered with
 * `old-wording`.
 */
import { listOf, recordOf, textOf } from '@protocol/fields'
import type { SmsConsent } from '@/components/consent/SmsConsentLine'
import { requestJson } from '@/lib/api/requestJson'
import { formatPhoneNumber } from '@/lib/forms/fieldChecks'
import { logger } from '@/lib/logging/logger'

const PATH = '/public/text-updates'
const AS_VISITOR = { token: null, credentials: 'omit', failsOn: 'unconfirmed' } as const
/**
 * Area code and exchange must both start with 2 to 9: +12125550147 passes, +11125550147 does not.
 */
const NANP_PHONE_PATTERN = /^\+1[2-9]\d{2}[2-9]\d{6}$/

export const PHONE_EXAMPLE = '(212) 555-0147'
export const NUMBER_IS_OFF = 'That number looks a little short or off.'
export const PAGE_IS_OFF = 'Something went sideways on this page. Please reload it and try again.'

/**
 * Needs a leading plus that is not followed by 1, so a number typed without a plus counts as North
 * American.
 */
const isInternational = (phone: string) => /^\+(?!1)/.test(phone.trim())

export function isValidSignupPhone(phone: string): boolean {
  const digits = phone.replace(/\D/g, '')
  if (isInternational(phone)) return digits.length >= 8 && digits.length <= 15
  // "(212) 555-0147" has ten digits and becomes +12125550147. With a plus, ten digits are one
  // short, so "+1 212 555 014" gets no prefix and fails.
  return NANP_PHONE_PATTERN.test(digits.length === 10 && !phone.includes('+') ? `+1${digits}` : `+${digits}`)
}

export const formatSavedPhone = (phone: string): string =>
  isInternational(phone) ? phone.trim() : formatPhoneNumber(phone.replace(/\D/g, '').slice(-10))

/** The wording to agree to; null when none can be had. */
export async function loadConsentWording(): Promise<SmsConsent | null> {
  try {
    const { version, sentence, links } = await requestJson(`${PATH}/consent`, {
      ...AS_VISITOR,
      headers: { Accept: 'application/json' },
    })
    // An incomplete answer is thrown into the catch below and ends as null like a failed request;
    // an empty list of links is accepted.
    if (!textOf(version) || !textOf(sentence) || !Array.isArray(links))
      throw new Error('consent wording unavailable (200)')
    const shown = listOf(links)
      .map(recordOf)
      .map(({ id, label }) => ({ id: textOf(id), label: textOf(label) }))
    return { version: textOf(version), sentence: textOf(sentence), links: shown }
  } catch (error) {
    logger.error('Text updates consent wording could not be loaded:', error)
    return null
  }
}

export type SignupResult =
  | { is: 'saved' | 'wrong-number' | 'old-wording' }
  | { is: 'failed'; message: string }

const FAILURES = new Map<unknown, string>([
  [0, 'We couldn’t reach Halvo just now. Check your connection and tap the button again.'],
  [429, 'That’s a lot of taps! Give it a little while, then tap the button again.'],
  [400, PAGE_IS_OFF],
])

/** Saves a number with the very words that were on screen. The number never reaches the log. */
export async function sendSignup(
  body: Record<'phone' | 'website' | 'consentVersion' | 'consentText', string>,
): Promise<SignupResult> {
  try {
    await requestJson(PATH, { ...AS_VISITOR, method: 'POST', body })
    return { is: 'saved' }
  } catch (error) {
    // Only these two fields are logged, since the whole error might carry what was sent.
    const { status, code } = recordOf(error)
    logger.error(
      status === 0
        ? 'Text updates sign-up could not reach the server:'
        : 'Text updates sign-up was not saved:',
      status,
      code,
    )
    if (code === 'invalid_phone') return { is: 'wrong-number' }
    // A 429 goes on to its own message even with this code, because reloading the wording would
    // not help there.
    if (code === 'consent_missing' && status !== 429) return { is: 'old-wording' }
    return {
      is: 'failed',
      message:
        FAILURES.get(status) ??
        'We couldn’t save your number just now. Please tap the button again in a moment.',
    }
  }
}
