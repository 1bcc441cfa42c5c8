/** Thrown by what a page asked for over the socket, to refuse it: programs tell cases apart by the reason. */
export class Denied extends Error {
  readonly reason: string
  readonly details: Readonly<Record<string, unknown>>

  constructor(reason: string, message = '', details: Readonly<Record<string, unknown>> = {}) {
    super(message)
    this.reason = reason
    this.details = details
  }

  /** Answers have several words for "done". Here all of them are false. */
  answer() {
    const { reason, message, details } = this
    return {
      ok: false,
      success: false,
      allowed: false,
      reason,
      code: reason,
      ...(message && { error: message }),
      ...details,
    }
  }
}

/** Any error as a refusal. One that nobody has thrown on purpose is a fault of the platform, and told in its log. */
export function refusalOf(error: unknown): Denied {
  if (error instanceof Denied) return error
  console.error('A request to a room failed:', error)
  return new Denied('failed', 'Something went wrong in the room. Please try again.')
}

export const notAllowed = () => new Denied('not_allowed', 'You may not do that in this room.')
export const notThere = () => new Denied('not_found', 'That is not in the room any more.')
