import type { FastifyInstance } from 'fastify'
import { HOUR_MS } from '@protocol/durations'
import { bodyOf } from '../../ground/http/fields'
import { RateLimit } from '../../ground/http/rateLimit'
import { letter } from '../../ground/letters'
import { newSixDigits } from '../../ground/oneTimeSecrets'
import { badRequest, tooManyTries } from '../../ground/refusal'
import { within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { hasProvedAddress, proveAddress } from '../users/provedAddress'
import { WrongCodes } from '../users/wrongCodes'

/** The code that was mailed last to the address of the record's owner. */
const CODES = recordKind<{ fingerprint: string; expiresAt: string }>('address-code')

/**
 * Whether somebody has a valid code in their mail. Phones often reload the page while people read
 * the mail, and it has to show the same step again.
 */
export const hasAddressCode = ({ clock, records }: Platform, ownerId: string): boolean =>
  records.of(CODES).count({ ownerId, expiresAt: within({ from: clock.isoNow() }) }) > 0

/**
 * Lets people who signed up prove that the address is theirs. They type a code where they are
 * signed in. A link wouldn't do: if a stranger has typed the address, its true owner could open it.
 */
export function addressCodeRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, clock, events, outbox, records, seals } = platform
  const codes = records.of(CODES)
  // Counted by address, so that deleting and reopening an account gives no further tries.
  const mails = new RateLimit(clock.now, { allowed: 5, windowMs: HOUR_MS })
  const wrongCodes = new WrongCodes(platform, { allowed: 5, windowMs: HOUR_MS })
  events.on('platform.reset', () => mails.clear())
  const refuseHaste = (waitSeconds: number) => {
    if (waitSeconds > 0) {
      throw tooManyTries(
        waitSeconds,
        'Too many attempts. Please try again later.',
        'ADDRESS_CODE_RATE_LIMITED',
      )
    }
  }
  const fingerprintOf = (userId: string, code: string) =>
    seals.fingerprint('address-code', `${userId} ${code}`)

  api.post('/auth/address-code', (request) => {
    const { user } = callers.need(request)
    if (hasProvedAddress(user)) return { success: true }
    refuseHaste(mails.waitSeconds(user.email))
    mails.count(user.email)
    const code = newSixDigits()
    const expiresAt = clock.isoIn(HOUR_MS)
    records.transaction(() => {
      codes.removeWhere({ ownerId: user.id })
      codes.create({ ownerId: user.id, fingerprint: fingerprintOf(user.id, code), expiresAt })
    })
    outbox.send(codeLetter(user.email, code))
    return { success: true }
  })

  api.post('/auth/confirm-address', (request) => {
    const { user } = callers.need(request)
    // The page repeats this request if its answer was lost.
    if (hasProvedAddress(user)) return { success: true }
    refuseHaste(wrongCodes.waitSeconds(user.email, request.ip))
    const sent = codes.find({ ownerId: user.id })
    const isRight =
      sent?.fingerprint === fingerprintOf(user.id, bodyOf(request).text('code').replace(/\D/g, ''))
    if (!sent || !isRight || Date.parse(sent.expiresAt) <= clock.now()) {
      wrongCodes.failed(user.email, request.ip)
      throw badRequest('That code is wrong or has expired. Check it, or request a new one.')
    }
    wrongCodes.succeeded(user.email)
    records.transaction(() => {
      codes.remove(sent.id)
      proveAddress(platform, user.id)
    })
    return { success: true }
  })
}

const codeLetter = (to: string, code: string) =>
  letter({
    to,
    subject: 'Confirm your email address',
    lines: [
      `Your code is ${code}. Enter it where you are signed in. It works once, for one hour.`,
      'If you did not ask for this, ignore this email, and share the code with nobody.',
    ],
  })
