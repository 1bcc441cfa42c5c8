import { ENROLLMENT_TEXTS } from '../../doorTexts'
import { MfaLoginError, type MfaErrorCode } from '../challenge/MfaLoginError'

export type EnrollmentState = Exclude<keyof typeof ENROLLMENT_TEXTS, 'graceIntro'>

/** Nothing is wrong with the account: the start can be tried again, or put off where that is offered. */
export const mayTryAgain = (state: EnrollmentState): boolean => ['unavailable', 'rateLimited'].includes(state)

const STATE_OF_CODE: Partial<Record<MfaErrorCode, EnrollmentState>> = {
  MFA_ALREADY_ENROLLED: 'alreadyEnrolled',
  MFA_RATE_LIMITED: 'rateLimited',
  PASSWORD_RATE_LIMITED: 'rateLimited',
  PASSWORD_INCORRECT: 'intro',
}

/** Where a failed start leads. */
export function stateAfterStart(error: unknown): EnrollmentState {
  if (!(error instanceof MfaLoginError)) return 'unavailable'
  // The platform no longer knows this session.
  return error.status === 401 ? 'ended' : (STATE_OF_CODE[error.code] ?? 'unavailable')
}

/** The state after a failure in the phone panel. "unavailable": the panel shows what is wrong. */
export function stateAfterPanel(error: unknown): EnrollmentState {
  const state = stateAfterStart(error)
  return state === 'rateLimited' ? 'unavailable' : state
}
