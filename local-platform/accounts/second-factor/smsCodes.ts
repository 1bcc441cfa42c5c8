import { MINUTE_MS } from '@protocol/durations'
import { text } from '@/lib/language/text'
import { RateLimit } from '../../ground/http/rateLimit'
import { newSixDigits } from '../../ground/oneTimeSecrets'
import { Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { delayCodeToNamedPhone } from '../invites/mailLimits'
import { USERS } from '../users/users'
import { type Challenge, challengesIn } from './challenges'
import { factorsOf } from './factors'
import { readPhone } from './phoneNumbers'

const RESEND_WAIT_MS = 30_000
const TEXT_CODE = 'text-code'

/**
 * Texts are limited per person and per phone. While enrolling, people can type any phone, so these
 * texts have their own limit: otherwise a stranger could use up the sign-in codes of its owner.
 */
const limitsOf = ({ userId, mode }: Challenge, phone: string) => [userId, `${mode} ${phone}`]

/** Sends codes by text message, and limits how many. */
export function openSmsCodes(platform: Platform) {
  const { clock, events, faults, outbox, seals } = platform
  const sent = new RateLimit(clock.now, { allowed: 5, windowMs: 15 * MINUTE_MS })
  events.on('platform.reset', () => sent.clear())

  function refuseHaste(challenge: Stored<Challenge>, phone: string, ip: string) {
    const { resendAfter } = challenge
    if (phone === challenge.phone && resendAfter > clock.now()) {
      const message = text('Please wait a moment before asking for another text.')
      throw new Refusal(429, message, { code: 'MFA_RESEND_NOT_READY', resendAfter })
    }
    const waitSeconds = Math.max(...limitsOf(challenge, phone).map((key) => sent.waitSeconds(key)))
    if (waitSeconds > 0) throw rateLimited(waitSeconds)
    const { mode, userId } = challenge
    const networkWaitSeconds = mode === 'enroll' ? delayCodeToNamedPhone(platform, userId, ip) : 0
    if (networkWaitSeconds > 0) throw rateLimited(networkWaitSeconds)
  }

  return {
    /** Sends the challenge's code, and says when another text may be asked for. */
    send(
      challenge: Stored<Challenge>,
      typedPhone: string,
      ip: string,
    ): { phone: string; resendAfter: number } {
      const phone = phoneFor(platform, challenge, typedPhone)
      refuseHaste(challenge, phone, ip)
      // The same code is only sent again to the same phone. Otherwise somebody with the first phone
      // could confirm the second.
      const isSamePhone = phone === challenge.phone
      const code = (isSamePhone && readSmsCode(platform, challenge)) || newSixDigits()
      const resendAfter = clock.now() + RESEND_WAIT_MS
      for (const key of limitsOf(challenge, phone)) sent.count(key)
      challengesIn(platform).update(challenge.id, {
        phone,
        code: seals.encrypt(TEXT_CODE, code),
        resendAfter,
      })
      outbox.send(codeMessage(platform, challenge.userId, phone, code))
      if (faults.switched('text.unconfirmed')) {
        const message = text('We could not confirm that the text went out.')
        throw new Refusal(503, message, { code: 'MFA_SEND_UNCONFIRMED', resendAfter })
      }
      return { phone, resendAfter }
    },
  }
}

/** Members of an agency know the platform by the agency's name, and would distrust a text with another. */
export function codeMessage(platform: Platform, userId: string, to: string, code: string) {
  const { name } = homeOf(platform, platform.records.of(USERS).need(userId).email)
  return { channel: 'sms', to, text: `${code} is your ${name} code. Never share it.` } as const
}

export const readSmsCode = ({ seals }: Pick<Platform, 'seals'>, { code }: Challenge) =>
  code && seals.decrypt(TEXT_CODE, code)

export const rateLimited = (waitSeconds: number) =>
  new Refusal(429, 'Too many tries. Please wait a little while.', {
    code: 'MFA_RATE_LIMITED',
    retryAfterMs: waitSeconds * 1000,
    retryAfterSeconds: waitSeconds,
  })

/** The phone for a code. Only while enrolling may the page name one. */
function phoneFor(platform: Platform, challenge: Stored<Challenge>, typed: string): string {
  const phone =
    challenge.mode === 'enroll' ? readPhone(typed) : (factorsOf(platform, challenge.userId)?.phone ?? null)
  if (phone) return phone
  const code = challenge.mode === 'enroll' ? 'MFA_PHONE_REJECTED' : 'MFA_UNAVAILABLE'
  throw new Refusal(400, 'We cannot send texts to this number.', { code })
}
