/*
 * Carries a request to replace a lost phone from its start to a new enrollment.
 * `requestMfaRecovery` yields the `requestToken` that the status and completion calls must send
 * back; nothing is stored here, so the caller has to keep it. Each call goes through
 * `postMfaGuarded` and throws an `MfaLoginError` when the server refuses. An accepted answer is
 * still checked field by field, and one bad field rejects it whole.
 */
import { DAY_MS } from '@protocol/durations'
import { isRecord } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import { readEnrollment } from './codes'
import type { MfaChallenge } from './MfaChallenge'
import { MfaLoginError, toMfaLoginError, toMfaSendError } from './MfaLoginError'
import { postMfaGuarded, type GuardedCallOptions, type MfaCallOptions } from './mfaRequests'

/**
 * A new state must join one of these two lists, or `isRecoveryState` refuses every status that
 * carries it. The list also decides how strictly its times are checked.
 */
const OPEN_STATES = ['requested', 'waiting', 'approved', 'completing'] as const
const FINAL_STATES = ['completed', 'denied', 'cancelled', 'expired'] as const

export type MfaRecoveryState = (typeof OPEN_STATES)[number] | (typeof FINAL_STATES)[number]

export interface MfaRecoveryStatus {
  readonly state: MfaRecoveryState
  readonly waitUntil: number | null
  readonly expiresAt: number | null
}

export interface MfaRecoveryRequest extends MfaRecoveryStatus {
  /** The recovery code, by which the request is found again. */
  readonly requestToken: string
  /** How long the link in the email is good for. */
  readonly confirmWithinMs: number
  readonly state: 'requested'
  readonly waitUntil: null
  readonly expiresAt: number
}

const RECOVERY_CODE = /^[\w-]{43}$/

/**
 * Exactly 43 letters, digits, underscores or hyphens. Spaces around a pasted code make it fail, so
 * trim before calling.
 */
export const isMfaRecoveryCode = (text: string): boolean => RECOVERY_CODE.test(text)

export const isFinalRecoveryState = (state: MfaRecoveryState): boolean =>
  (FINAL_STATES as readonly string[]).includes(state)

const isRecoveryState = (state: unknown): state is MfaRecoveryState =>
  ([...OPEN_STATES, ...FINAL_STATES] as readonly unknown[]).includes(state)

/** Null means that a time isn't set. The times of an open request lie within 30 days of today. */
function isPossibleTime(value: unknown, isFinal: boolean): value is number | null {
  if (value === null) return true
  if (!Number.isSafeInteger(value)) return false
  const time = value as number
  // The lower bound catches times given in seconds: a present-day one is near 1,800,000,000, far
  // too small. The upper bound is the last millisecond that a `Date` can hold.
  if (time < 1_000_000_000_000 || time > 8_640_000_000_000_000) return false
  // The distance counts in both directions, so an open request may have a time slightly past. A
  // finished one may lie years back.
  return isFinal || Math.abs(time - serverNow()) <= 30 * DAY_MS
}

function readRequest(data: Record<string, unknown>): MfaRecoveryRequest | null {
  const { success, recovery, requestToken, confirmWithinMs } = data
  if (success !== true || !isRecord(recovery) || recovery.state !== 'requested') return null
  if (typeof requestToken !== 'string' || !isMfaRecoveryCode(requestToken)) return null
  if (!Number.isSafeInteger(confirmWithinMs)) return null
  const withinMs = confirmWithinMs as number
  if (withinMs < 1 || withinMs > 7 * DAY_MS) return null
  // Only a missing end is worked out: with a `confirmWithinMs` of one day it becomes this time
  // tomorrow. An explicit null is not replaced, and the next line refuses it, because a new
  // request must have an end.
  const expiresAt = data.expiresAt === undefined ? serverNow() + withinMs : data.expiresAt
  if (expiresAt === null || !isPossibleTime(expiresAt, false)) return null
  return { requestToken, confirmWithinMs: withinMs, state: 'requested', waitUntil: null, expiresAt }
}

function readStatus({ success, recovery }: Record<string, unknown>): MfaRecoveryStatus | null {
  if (success !== true || !isRecord(recovery)) return null
  // A missing time reads as null here, which `isPossibleTime` accepts as not set.
  const { state, waitUntil = null, expiresAt = null } = recovery
  if (!isRecoveryState(state)) return null
  const isFinal = isFinalRecoveryState(state)
  if (!isPossibleTime(waitUntil, isFinal) || !isPossibleTime(expiresAt, isFinal)) return null
  return { state, waitUntil, expiresAt }
}

/** Asks to replace the phone of an account; the platform mails a link to confirm it. */
export async function requestMfaRecovery({
  challenge,
  ...options
}: { readonly challenge: string } & GuardedCallOptions): Promise<MfaRecoveryRequest> {
  const answer = await postMfaGuarded('auth/mfa/recovery/request', { challenge }, options)
  // This call sends an email, so a 429 without a code counts as a rate limit. The status call
  // below only checks something and reads its failures with `toMfaLoginError`.
  if (!answer.response.ok) throw toMfaSendError(answer)
  const request = readRequest(answer.data)
  // With status 200 this code is what `isMfaMalformedAnswer` looks for, so a screen can tell a
  // senseless answer from a refusal.
  if (!request) throw new MfaLoginError('MFA_UNAVAILABLE', 200)
  return request
}

/** How far a recovery request has come. */
export async function getMfaRecoveryStatus({
  requestToken,
  ...options
}: { readonly requestToken: string } & MfaCallOptions): Promise<MfaRecoveryStatus> {
  const answer = await postMfaGuarded('auth/mfa/recovery/status', { requestToken }, options)
  if (!answer.response.ok) throw toMfaLoginError(answer)
  const status = readStatus(answer.data)
  if (!status) throw new MfaLoginError('MFA_UNAVAILABLE', answer.response.status)
  return status
}

/** Turns an approved request into the enrollment of a new phone. */
export async function completeMfaRecovery({
  requestToken,
  challenge,
  ...options
}: { readonly requestToken: string; readonly challenge: string } & MfaCallOptions): Promise<MfaChallenge> {
  // `readEnrollment` throws for a refused call too, and for a challenge whose mode is not
  // `enroll`, so no check of the response is needed here.
  return readEnrollment(
    await postMfaGuarded('auth/mfa/recovery/complete', { requestToken, challenge }, options),
  )
}
