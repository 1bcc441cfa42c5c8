/*
 * Turns a failure into a sentence for the screen, first by error code and attempt together, then
 * by error code alone, and last with a general sentence. The result is still untranslated, so
 * callers pass it through t.
 */
import { CODE_TEXTS } from '../../doorTexts'
import { MfaLoginError, type MfaErrorCode } from '../challenge/MfaLoginError'

type Attempt = 'send' | 'app-code' | 'sms-code'

const SENTENCES: Partial<Record<MfaErrorCode, Record<Attempt, string>>> = {
  MFA_CODE_INVALID: {
    send: CODE_TEXTS.failed,
    'app-code': CODE_TEXTS.wrongAppCode,
    'sms-code': CODE_TEXTS.wrongSmsCode,
  },
  MFA_RATE_LIMITED: {
    send: CODE_TEXTS.tooManyTexts,
    'app-code': CODE_TEXTS.tooManyTries,
    'sms-code': CODE_TEXTS.tooManyTries,
  },
}

const ANY_ATTEMPT: Partial<Record<MfaErrorCode, string>> = {
  MFA_PHONE_REJECTED: CODE_TEXTS.phoneRejected,
  MFA_ALREADY_ENROLLED: CODE_TEXTS.alreadyEnrolled,
  MFA_RESEND_NOT_READY: CODE_TEXTS.resendNotReady,
  MFA_SEND_UNCONFIRMED: CODE_TEXTS.sendUnconfirmed,
  MFA_UNAVAILABLE: CODE_TEXTS.unavailable,
}

/** What went wrong with a text or a code, as a sentence to translate. */
export function describeCodeError(error: unknown, attempt: Attempt): string {
  // Anything else never reached the platform.
  if (!(error instanceof MfaLoginError)) return CODE_TEXTS.unreachable
  // A rate limit on 'send' gives tooManyTexts; MFA_UNAVAILABLE isn't in the first table and gives
  // unavailable; a code in neither gives failed.
  return SENTENCES[error.code]?.[attempt] ?? ANY_ATTEMPT[error.code] ?? CODE_TEXTS.failed
}
