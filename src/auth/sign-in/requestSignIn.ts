/*
 * Posts the credentials and sorts the answer into an outcome: signed in, second factor needed, or
 * account being deleted. Other refusals are thrown as an Error whose message is ready to show, so
 * a caller handles outcomes and failures on separate paths. The order of the checks in
 * requestSignIn decides which of these an answer becomes.
 */
import { textOf } from '@protocol/fields'
import { text, type Translate } from '@/lib/language/translate'
import { translateNamedReason } from '@/lib/language/translateNamedReason'
import { SUPPORT_EMAIL } from '@/lib/links/helpLinks'
import { isCustomDomainHost } from '@/lib/links/isCustomDomainHost'
import { logger } from '@/lib/logging/logger'
import type { AccountDeletionStatus } from '@/lib/session/accountDeletion'
import { appParams } from '@/lib/settings/appParams'
import type { VerifiedFetch } from '../human-verification/VerifiedFetch'
import type { MfaChallenge } from '../second-factor/challenge/MfaChallenge'
import { formatSignInRateLimit } from '../second-factor/challenge/signInRateLimit'
import { postToDoor, readSecondFactor, readSignIn, type DoorAnswer } from '../session/doorRequest'
import type { SignIn } from '../session/keepSignIn'

export interface Credentials {
  readonly email: string
  readonly password: string
  readonly remember: boolean
}

export type SignInOutcome =
  | { readonly kind: 'signed-in'; readonly signIn: SignIn }
  | { readonly kind: 'challenge'; readonly challenge: MfaChallenge }
  /** The account is being deleted. */
  | { readonly kind: 'deletion'; readonly status: AccountDeletionStatus }

const CLOSED_BY_STAFF: readonly unknown[] = ['ACCOUNT_DISABLED', 'ACCOUNT_PAUSED']
const WRONG_PASSWORD = 'Incorrect email or password'
const WRONG_AFTER_RESET = text(
  "That email or password didn't work. Use Forgot password to set a new password.",
)

/**
 * Tries the most specific sentence first. While the reset notice is on, a 400 with exactly the
 * WRONG_PASSWORD message points to Forgot password; the same message with a 401 falls through to
 * the general rules. A named reason is preferred to the platform's own message.
 */
function refusalText({ response, data }: DoorAnswer, t: Translate): string {
  const isAfterReset = appParams.studioPasswordResetNotice && response.status === 400
  if (isAfterReset && data.message === WRONG_PASSWORD) return WRONG_AFTER_RESET
  const message = translateNamedReason(data) || textOf(data.message)
  // The support forms need a sign-in, so people with a closed account get the email address.
  if (CLOSED_BY_STAFF.includes(data.code) && !isCustomDomainHost()) return `${t(message)} ${SUPPORT_EMAIL}`
  // The two operators differ on purpose: ?? keeps the rate-limit text unless it is null or
  // undefined, while || also replaces an empty message with the general sentence.
  return formatSignInRateLimit(data, t) ?? (message || text('Invalid email or password'))
}

function warnAboutUnreadableAnswer({ raw, data }: DoorAnswer): void {
  // An empty body, or one that gave at least one field, is not worth a warning.
  if (!raw.trim() || Object.keys(data).length > 0) return
  // Text that couldn't be parsed may still hold a credential, so a quoted "challenge" or "token"
  // key keeps the whole text out of the log. Other text is cut to 200 characters.
  const isSecret = /"(challenge|token)"/.test(raw)
  logger.warn('[Login] Failed to parse login response as JSON', {
    rawText: isSecret ? '[redacted]' : raw.slice(0, 200),
  })
}

/** Asks the platform to sign in. Fails with the sentence to show. */
export async function requestSignIn(
  { email, password, remember }: Credentials,
  verifiedFetch: VerifiedFetch,
  t: Translate,
): Promise<SignInOutcome> {
  const answer = await postToDoor('auth/login', { email, password, remember }, verifiedFetch)
  warnAboutUnreadableAnswer(answer)
  const { response, data } = answer
  // Has to come before the response.ok check. A deletion answer that arrives with an error status
  // would otherwise be thrown as a refusal and its status lost.
  if (data.code === 'ACCOUNT_DELETION_IN_PROGRESS' && data.pending === true) {
    return { kind: 'deletion', status: data as AccountDeletionStatus }
  }
  if (!response.ok) throw new Error(refusalText(answer, t))
  // The second factor is looked for first; the answer is read as a finished sign-in only when
  // there is none.
  const challenge = readSecondFactor(answer)
  return challenge ? { kind: 'challenge', challenge } : { kind: 'signed-in', signIn: readSignIn(answer) }
}
