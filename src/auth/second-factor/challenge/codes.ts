import { isRecord } from '@protocol/fields'
import { parseMfaState, positiveNumber, type MfaChallenge } from './MfaChallenge'
import { MfaLoginError, toMfaLoginError, toMfaSendError, type MfaAnswer } from './MfaLoginError'
import {
  postMfaRequest,
  type GuardedCallOptions,
  type MfaCallOptions,
  type MfaRequestOptions,
} from './mfaRequests'

/** What a passed second factor returns; store it with `keepSignIn`. */
export interface MfaSignInResult {
  readonly token: string
  readonly user: Record<string, unknown> | null
  readonly member?: unknown
}

interface OfChallenge {
  readonly challenge: string
}

/** The new enrollment that an answer holds. */
export function readEnrollment(answer: MfaAnswer): MfaChallenge {
  if (!answer.response.ok) throw toMfaLoginError(answer)
  const state = parseMfaState(answer.data)
  if (state.kind === 'challenge' && state.challenge.mode === 'enroll') return state.challenge
  throw new MfaLoginError('MFA_UNAVAILABLE', answer.response.status)
}

const isToken = (value: unknown): value is string => typeof value === 'string' && value !== ''

function readSignIn(answer: MfaAnswer): MfaSignInResult {
  const { success, token, user, member } = answer.data
  if (!answer.response.ok || success !== true || !isToken(token)) throw toMfaLoginError(answer)
  return { token, user: isRecord(user) ? user : null, member }
}

/** Asks for a code by text message; returns the time from which another one may be asked for. */
export async function sendMfaCode({
  challenge,
  phone = null,
  ...options
}: OfChallenge & { readonly phone?: string | null } & MfaRequestOptions): Promise<{ resendAfter: number }> {
  const body = { challenge, ...(phone === null ? {} : { phone }) }
  const answer = await postMfaRequest('auth/mfa/send', body, options)
  const { success, ok, resendAfter } = answer.data
  if (!answer.response.ok || success !== true || ok !== true) throw toMfaSendError(answer)
  return { resendAfter: positiveNumber(resendAfter) }
}

interface VerifyOptions extends OfChallenge, MfaCallOptions {
  readonly code: string
  readonly phone?: string | null
  readonly rememberDevice?: boolean
  readonly authToken?: string
}

/** Checks a code that came by text message. */
export async function verifyMfaCode({
  challenge,
  code,
  phone = null,
  rememberDevice = false,
  ...options
}: VerifyOptions): Promise<MfaSignInResult> {
  const body = {
    challenge,
    code,
    ...(phone === null ? {} : { phone }),
    ...(rememberDevice ? { rememberDevice } : {}),
  }
  return readSignIn(await postMfaRequest('auth/mfa/verify', body, options))
}

/** Starts to add a second factor to the signed-in account, whose password was typed again. */
export async function startMfaEnrollment({
  password,
  ...options
}: MfaCallOptions & { readonly password: string; readonly authToken?: string }): Promise<MfaChallenge> {
  return readEnrollment(await postMfaRequest('auth/mfa/enroll/start', { password }, options))
}

/** Asks for a text message in place of a code from the authenticator app. */
export async function sendTotpTextCode({
  challenge,
  phone,
  ...options
}: OfChallenge & { readonly phone?: string } & MfaCallOptions): Promise<{ phoneLast4: string }> {
  const answer = await postMfaRequest(
    'auth/mfa/totp/send',
    { challenge, ...(phone ? { phone } : {}) },
    options,
  )
  const { success, phoneLast4 } = answer.data
  if (!answer.response.ok || success !== true) throw toMfaSendError(answer)
  return { phoneLast4: typeof phoneLast4 === 'string' ? phoneLast4 : '' }
}

/** Checks a code of an authenticator app, or one that `sendTotpTextCode` sent. */
export async function verifyTotpCode({
  challenge,
  code,
  method = 'totp',
  ...options
}: OfChallenge & { readonly code: string; readonly method?: 'totp' | 'sms' } & MfaCallOptions) {
  return readSignIn(await postMfaRequest('auth/mfa/totp/verify', { challenge, code, method }, options))
}

/** Asks the support team to help somebody who gets no codes. */
export async function sendMfaHelpRequest({
  email,
  phone,
  ...options
}: { readonly email: string; readonly phone: string } & GuardedCallOptions): Promise<void> {
  const answer = await postMfaRequest('auth/mfa/help-request', { email, phone }, options)
  if (!answer.response.ok || answer.data.success !== true) throw toMfaSendError(answer)
}
