interface FailedRequest {
  readonly message?: string
  readonly status?: unknown
  readonly response?: { readonly status?: unknown }
}

/** The HTTP status behind a failure; null when it came from no answer. */
export function getErrorStatus(error: unknown): number | null {
  const failure = (error ?? {}) as FailedRequest
  const status = failure.status || failure.response?.status
  return typeof status === 'number' ? status : null
}

const SIGNED_OUT = /unauthorized|not authenticated|no token provided/
const DEAD = '\\b(?:expired|invalid|revoked|malformed|not valid)\\b'
const TOKEN = '\\b(?:jwt|token)\\b'
const DEAD_TOKEN = new RegExp(`${TOKEN}.{0,30}?${DEAD}|${DEAD}.{0,30}?${TOKEN}`)

/** Whether a failure means that the session is not accepted, going by its status, else by its words. */
export function isUnauthorizedError(error: unknown): boolean {
  const status = getErrorStatus(error)
  if (status !== null) return status === 401
  const message = ((error as FailedRequest | null | undefined)?.message ?? '').toLowerCase()
  return SIGNED_OUT.test(message) || DEAD_TOKEN.test(message)
}
