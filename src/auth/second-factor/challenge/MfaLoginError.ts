import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { isRecord } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'

const CODES = [
  'MFA_CHALLENGE_EXPIRED',
  'MFA_CODE_INVALID',
  'MFA_RATE_LIMITED',
  'MFA_UNAVAILABLE',
  'MFA_SEND_UNCONFIRMED',
  'MFA_PHONE_REJECTED',
  'MFA_RESEND_NOT_READY',
  'MFA_ALREADY_ENROLLED',
  'MFA_STAFF_BINDING_REQUIRED',
  'MFA_REQUIRED',
  'MFA_RECOVERY_OPEN',
  'MFA_RECOVERY_UNAVAILABLE',
  'PASSWORD_INCORRECT',
  'PASSWORD_RATE_LIMITED',
] as const

export type MfaErrorCode = (typeof CODES)[number]

/**
 * If a sign-up or an invite fails with one of these codes, the account exists all the same. Its
 * owner signs in on the sign-in page.
 */
export const SIGN_IN_ELSEWHERE_CODES: readonly unknown[] = [
  'MFA_STAFF_BINDING_REQUIRED',
  'MFA_UNAVAILABLE',
  'MFA_RATE_LIMITED',
  'MFA_SESSION_STALE',
]

const isMfaErrorCode = (code: unknown): code is MfaErrorCode => (CODES as readonly unknown[]).includes(code)

interface WaitTimes {
  readonly resendAfter?: unknown
  readonly retryAfterMs?: unknown
}

/** Why a step of the second factor failed. The screens word it; the message is for logs. */
export class MfaLoginError extends Error {
  override readonly name = 'MfaLoginError'
  readonly code: MfaErrorCode
  /** The HTTP status; 0 after a time-out or an abort. */
  readonly status: number
  /** Time from which another text may be asked for; 0 when the answer said none. */
  readonly resendAfter: number
  /** Time from which it is worth trying again; 0 when the answer said none. */
  readonly retryAfter: number

  constructor(code: unknown, status: unknown, { resendAfter, retryAfterMs }: WaitTimes = {}) {
    super('Verification failed.')
    this.code = isMfaErrorCode(code) ? code : 'MFA_UNAVAILABLE'
    this.status = Number.isInteger(status) ? (status as number) : 0
    this.resendAfter = this.#tellsResendTime() ? timeWithinADay(resendAfter) : 0
    this.retryAfter = this.is('MFA_RATE_LIMITED', 429) ? timeAfter(retryAfterMs) : 0
  }

  is(code: MfaErrorCode, status: number): boolean {
    return this.code === code && this.status === status
  }

  #tellsResendTime(): boolean {
    return this.is('MFA_SEND_UNCONFIRMED', 503) || this.is('MFA_RESEND_NOT_READY', 429)
  }
}

function timeWithinADay(value: unknown): number {
  return Number.isSafeInteger(value) && Math.abs((value as number) - serverNow()) <= DAY_MS
    ? (value as number)
    : 0
}

function timeAfter(waitMs: unknown): number {
  const isWait = Number.isSafeInteger(waitMs) && (waitMs as number) > 0 && (waitMs as number) <= HOUR_MS
  return isWait ? serverNow() + (waitMs as number) : 0
}

const isError = (code: MfaErrorCode, status: number) => (error: unknown) =>
  error instanceof MfaLoginError && error.is(code, status)

export const isMfaChallengeExpired = isError('MFA_CHALLENGE_EXPIRED', 400)
export const isMfaSendUnconfirmed = isError('MFA_SEND_UNCONFIRMED', 503)
export const isMfaResendNotReady = isError('MFA_RESEND_NOT_READY', 429)
export const isMfaRateLimited = isError('MFA_RATE_LIMITED', 429)
export const isMfaRecoveryOpen = isError('MFA_RECOVERY_OPEN', 409)
export const isMfaRecoveryUnavailable = isError('MFA_RECOVERY_UNAVAILABLE', 409)
/** The server said yes, but its answer made no sense. */
export const isMfaMalformedAnswer = isError('MFA_UNAVAILABLE', 200)

export interface MfaAnswer {
  readonly response: Response
  readonly data: Record<string, unknown>
}

/** The failure of a call that checks something. */
export function toMfaLoginError({ response, data }: MfaAnswer): MfaLoginError {
  return new MfaLoginError(data.code, response.status, isRecord(data) ? data : {})
}

/** The failure of a call that sends something: a bare 429 there is a rate limit. */
export function toMfaSendError(answer: MfaAnswer): MfaLoginError {
  const isBareLimit = answer.response.status === 429 && !answer.data.code
  return isBareLimit ? new MfaLoginError('MFA_RATE_LIMITED', 429) : toMfaLoginError(answer)
}
