import { isHumanVerificationError } from '../../human-verification/HumanVerificationError'

/** Why a text was not sent or a code not accepted, as far as the panel has words for it. */
export type PhoneFailureReason = 'rate-limited' | 'too-early' | 'phone-rejected' | 'wrong-code'

/** What the callbacks of the phone panel fail with when the panel shall say more than "that didn't work". */
export class PhoneFailure extends Error {
  override readonly name = 'PhoneFailure'
  readonly reason: PhoneFailureReason

  constructor(reason: PhoneFailureReason, message: string) {
    super(message)
    this.reason = reason
  }
}

/** "human-check": its own widget says what is wrong. */
export function reasonOf(error: unknown): PhoneFailureReason | 'human-check' | 'unknown' {
  if (isHumanVerificationError(error)) return 'human-check'
  return error instanceof PhoneFailure ? error.reason : 'unknown'
}
