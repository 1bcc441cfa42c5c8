import { listOf, textOf, type AnyRecord } from '@protocol/fields'
import { ApiError } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { accessMayHaveChanged } from '@/lib/session/accessChanges'
import { getAuthToken } from '@/lib/session/tokenStore'

/** Asking again will not change these answers. */
export const FINAL_STATUSES = [400, 401, 403, 404, 409, 422]

const CIRCUIT_FAILURE_THRESHOLD = 5
const CIRCUIT_BLOCK_MS = 60_000

/** Reads that keep being refused, by path, session and account. */
const refusedReads = new Map<string, { count: number; last: ApiError; blockedUntilMs?: number }>()
// Somebody who has just been promoted may read what was refused before.
accessMayHaveChanged.subscribe(() => refusedReads.clear())

export interface ConsoleRequestOptions {
  /** The token that the session guard gave for this work. */
  authToken?: string
  accountId?: string
}

function refuseWhileBlocked(key: string): void {
  const refused = refusedReads.get(key)
  if (!refused?.blockedUntilMs) return
  if (Date.now() < refused.blockedUntilMs)
    throw Object.assign(new ApiError(refused.last.message, refused.last), { circuitOpen: true })
  refusedReads.delete(key)
}

function countRefusal(key: string, last: ApiError): void {
  const count = (refusedReads.get(key)?.count ?? 0) + 1
  const blockedUntilMs = count >= CIRCUIT_FAILURE_THRESHOLD ? Date.now() + CIRCUIT_BLOCK_MS : undefined
  refusedReads.set(key, { count, last, blockedUntilMs })
}

function withFurtherReasons(error: ApiError): ApiError {
  const reasons = listOf(error.payload.errors)
    .map(textOf)
    .filter((reason) => reason && reason !== error.message)
  return reasons.length === 0 ? error : new ApiError(`${error.message}: ${reasons.join(', ')}`, error)
}

/** The console's request: never sent with another user's token, and a read that keeps being refused pauses a minute. */
export async function consoleApiRequest<Answer = AnyRecord>(
  method: string,
  path: string,
  body?: unknown,
  { authToken, accountId = 'no-account' }: ConsoleRequestOptions = {},
): Promise<Answer> {
  const token = getAuthToken()
  if (authToken && authToken !== token)
    throw new Error(text('Your session changed. Refresh the page, then retry.'))
  const key = [method, path, token.slice(-12) || 'anon', accountId].join(' ')
  refuseWhileBlocked(key)
  try {
    const answer = await requestJson<Answer>(path, { method, body, token })
    refusedReads.delete(key)
    return answer
  } catch (cause) {
    if (!(cause instanceof ApiError)) throw cause
    const error = withFurtherReasons(cause)
    logger.error(
      `[Admin API] ${error.status ? 'Error response' : 'Network error'}`,
      method,
      path,
      error.status,
      error.message,
    )
    if (method === 'GET' && FINAL_STATUSES.includes(error.status)) countRefusal(key, error)
    throw error
  }
}
