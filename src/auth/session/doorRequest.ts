import { parseJson, recordOf } from '@protocol/fields'
import { limitSignal } from '@/lib/async/limitSignal'
import { text } from '@/lib/language/translate'
import { buildAuthSessionUrl, getAuthSessionCredentials } from '@/lib/session/authSessionRequests'
import { isHumanVerificationError } from '../human-verification/HumanVerificationError'
import type { VerifiedFetch } from '../human-verification/VerifiedFetch'
import {
  hasRawChallengeField,
  parseMfaState,
  type MfaChallenge,
} from '../second-factor/challenge/MfaChallenge'
import { AUTH_SESSION_OPTIONS } from './authSessionOptions'

const ANSWER_TIMEOUT_MS = 60_000

export interface DoorAnswer {
  readonly response: Response
  /** The answer's record; empty when it holds none. */
  readonly data: Record<string, unknown>
  readonly raw: string
}

/** The request never got an answer. */
export class DoorUnreachableError extends Error {
  override readonly name = 'DoorUnreachableError'

  constructor(cause: unknown) {
    super(text('Unable to connect to the server. Please try again.'), { cause })
  }
}

/** A silent server must not lock the form. The time for the human check is the person's own and does not count. */
export const patientFetch: typeof fetch = (address, init) =>
  fetch(address, { ...init, signal: limitSignal(init?.signal ?? undefined, ANSWER_TIMEOUT_MS) })

/** Sends what somebody typed at a door, with the proof of the human check. */
export async function postVerified(
  url: string,
  body: object,
  verifiedFetch: VerifiedFetch,
  credentials?: RequestCredentials,
): Promise<DoorAnswer> {
  const request: RequestInit = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    ...(credentials && { credentials }),
    body: JSON.stringify(body),
  }
  const response = await verifiedFetch(url, request, patientFetch).catch((error: unknown) => {
    throw isHumanVerificationError(error) ? error : new DoorUnreachableError(error)
  })
  const raw = await response.text().catch(() => '')
  return { response, raw, data: recordOf(parseJson(raw)) }
}

/** Sends what somebody typed at a door to the session API. */
export const postToDoor = (path: string, body: object, verifiedFetch: VerifiedFetch): Promise<DoorAnswer> =>
  postVerified(
    buildAuthSessionUrl(path, AUTH_SESSION_OPTIONS),
    body,
    verifiedFetch,
    getAuthSessionCredentials(AUTH_SESSION_OPTIONS),
  )

/** The second factor that a successful answer asks for; null when the answer itself signs in. */
export function readSecondFactor({ data, raw }: DoorAnswer): MfaChallenge | null {
  const state = parseMfaState(data)
  if (state.kind === 'challenge') return state.challenge
  // Otherwise an answer that can't be read could sign in without the second factor.
  if (state.kind === 'unusable' || hasRawChallengeField(raw)) {
    throw new Error(text('Sign-in verification could not be started. Please try again.'))
  }
  return null
}

/** The session that an answer brings; without a token nobody is signed in, whatever the status says. */
export function readSignIn({ data }: DoorAnswer): { token: string; user: unknown } {
  if (typeof data.token !== 'string' || !data.token) {
    throw new Error(text('Something went wrong. Please try again.'))
  }
  return { token: data.token, user: data.user ?? data.userData }
}
