/*
 * Sends the sign-up to one of two endpoints and translates the answer into an outcome. An invite
 * token leads to accepting that invite, and its absence to a plain registration. Refusals come
 * back as outcomes instead of being thrown, because some of them mean that the account already
 * exists and need another view, not an error.
 */
import { isRecord } from '@protocol/fields'
import type { FormFault } from '@/components/forms/useForm'
import { text, type Translate } from '@/lib/language/translate'
import type { VerifiedFetch } from '../human-verification/VerifiedFetch'
import type { MfaChallenge } from '../second-factor/challenge/MfaChallenge'
import { SIGN_IN_ELSEWHERE_CODES } from '../second-factor/challenge/MfaLoginError'
import { formatSignInRateLimit } from '../second-factor/challenge/signInRateLimit'
import { postToDoor, readSecondFactor, readSignIn, type DoorAnswer } from '../session/doorRequest'
import type { SignIn } from '../session/keepSignIn'
import type { SignUpMode, SignUpValues } from './checkSignUp'

export interface SignUpRequest {
  readonly values: SignUpValues
  readonly mode: SignUpMode
  readonly inviteToken: string
  readonly refCode: string
}

/**
 * redirectTo is handed on just as the platform sent it. It is typed unknown so that whoever uses
 * it has to check it first.
 */
export type SignUpOutcome =
  | { readonly kind: 'signed-in'; readonly signIn: SignIn; readonly redirectTo: unknown }
  | { readonly kind: 'challenge'; readonly challenge: MfaChallenge; readonly redirectTo: unknown }
  /** The account is there, and its owner has to come in through the sign-in page. */
  | { readonly kind: 'account-ready' }
  | { readonly kind: 'account-exists'; readonly email: string }
  | { readonly kind: 'refused'; readonly fault: FormFault }

/**
 * Returns the first two arguments of postToDoor. The token alone picks the endpoint; the mode only
 * sets a field in the invite's body, which carries neither email nor refCode. Encoding the token
 * keeps a character such as "/" from splitting the path. confirmPassword is left out of both
 * bodies, having served its purpose in the form.
 */
function contentOf({ values, mode, inviteToken, refCode }: SignUpRequest): [path: string, body: object] {
  const { name, email, password, acceptedTerms, ageConfirmed } = values
  if (inviteToken) {
    const body = {
      mode: mode === 'signin' ? 'signin' : 'create',
      name,
      password,
      acceptedTerms,
      ageConfirmed,
    }
    return [`invite/${encodeURIComponent(inviteToken)}/accept`, body]
  }
  return [
    'auth/register',
    { name, email, ...(refCode ? { refCode } : {}), password, acceptedTerms, ageConfirmed },
  ]
}

/**
 * Faults on other fields are shown for the form as a whole, since there may be no input to put
 * them beside.
 */
const SHOWN_FIELDS: readonly unknown[] = ['name', 'email', 'password']

/** An earlier try was accepted, but its answer got lost, and the form was sent again. */
const ACCEPTED_BEFORE = 'invite_already_accepted'

/**
 * Codes that mean "the account is there" are tested before the messages, because they change the
 * view and aren't shown as faults.
 */
function readRefusal({ data }: DoorAnswer, email: string, t: Translate): SignUpOutcome {
  if (SIGN_IN_ELSEWHERE_CODES.includes(data.code) || data.code === ACCEPTED_BEFORE) {
    return { kind: 'account-ready' }
  }
  if (data.code === 'ACCOUNT_EXISTS') {
    // A missing, empty or non-text email gives way to the typed one, trimmed.
    const known = typeof data.email === 'string' && data.email
    return { kind: 'account-exists', email: known || email.trim() }
  }
  const message = typeof data.message === 'string' ? data.message : ''
  // Only the first entry counts. If its field is "email" and there is a message, the message goes
  // beside the email input; with "refCode" it becomes a general fault, where a rate-limit text
  // would take its place.
  const first: unknown = Array.isArray(data.errors) ? data.errors[0] : null
  const field = isRecord(first) && SHOWN_FIELDS.includes(first.field) ? (first.field as string) : undefined
  if (message && field) return { kind: 'refused', fault: { field, message } }
  const fault = { message: formatSignInRateLimit(data, t) ?? (message || text('Registration failed')) }
  return { kind: 'refused', fault }
}

/** Asks the platform for an account, or accepts an invite with one. */
export async function requestSignUp(
  request: SignUpRequest,
  verifiedFetch: VerifiedFetch,
  t: Translate,
): Promise<SignUpOutcome> {
  const answer = await postToDoor(...contentOf(request), verifiedFetch)
  if (!answer.response.ok) return readRefusal(answer, request.values.email, t)
  // As with signing in, the answer is read as a session only if it holds no challenge.
  const challenge = readSecondFactor(answer)
  const { redirectTo } = answer.data
  return challenge
    ? { kind: 'challenge', challenge, redirectTo }
    : { kind: 'signed-in', signIn: readSignIn(answer), redirectTo }
}
