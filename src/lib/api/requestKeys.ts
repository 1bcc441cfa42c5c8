import { isFinalRefusal } from './ApiError'

/**
 * Keys for requests that must not run twice: a ticket, a launch, a send, a payout, a refund. The server answers a
 * repeated key with the first result, so a retry after a lost answer has to carry the key of the first try.
 */
export interface RequestKeys {
  /** The key of this request. The same input gets the same key until it is forgotten. */
  keyFor: (input?: unknown) => string
  /** To be called once the request was confirmed: the same input then means a new request. */
  forget: (input?: unknown) => void
}

/** A text that is equal for equal input, whatever the order in which a record's fields were written. */
export function fingerprintOf(input: unknown): string {
  return (
    JSON.stringify(input, (_key, value: unknown) =>
      typeof value === 'object' && value !== null && !Array.isArray(value)
        ? Object.fromEntries(Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1)))
        : value,
    ) ?? ''
  )
}

/**
 * The keys of one kind of request, each beginning with `kind` and a colon. Keep the object as long as a retry is
 * possible: a dialog that opens again for the same work should find its keys.
 */
export function createRequestKeys(kind: string): RequestKeys {
  const keys = new Map<string, string>()
  return {
    keyFor(input) {
      const fingerprint = fingerprintOf(input)
      const key = keys.get(fingerprint) ?? `${kind}:${crypto.randomUUID()}`
      keys.set(fingerprint, key)
      return key
    },
    forget: (input) => void keys.delete(fingerprintOf(input)),
  }
}

/** Sends a request under the key of its input, which stays until the outcome is known. */
export async function sendUnderKey<Result>(
  keys: RequestKeys,
  input: unknown,
  send: (key: string) => Promise<Result>,
): Promise<Result> {
  try {
    const result = await send(keys.keyFor(input))
    keys.forget(input)
    return result
  } catch (failure) {
    if (isFinalRefusal(failure)) keys.forget(input)
    throw failure
  }
}
