/**
 * A request could not prove a human. `HumanVerificationWidget` already says so beside the button, so that a door adds
 * no message of its own.
 */
export class HumanVerificationError extends Error {
  override readonly name = 'HumanVerificationError'
  readonly turnstile = true

  constructor(message = 'The security check did not pass.') {
    super(message)
  }
}

/** Whether a failure is the human check's, which speaks for itself. */
export function isHumanVerificationError(error: unknown): boolean {
  return typeof error === 'object' && error !== null && (error as { turnstile?: unknown }).turnstile === true
}
