import { isRecord, listOf, recordOf, textOf, type AnyRecord, parseJson } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { announceAccountDeletionStatus } from '@/lib/session/accountDeletion'
import { getAuthToken, isAuthSessionBlocked } from '@/lib/session/tokenStore'
import { ApiError } from './ApiError'
import { exchange, isAbort, isWebPage, reasonIn, toApiError, USUAL_TIMEOUT_MS } from './exchange'
import { normalizeApiRecord, sanitizeRequestBody } from './recordSpellings'
import { handleRoomMoved } from './roomMoved'
import { handleSessionRejected } from './sessionRejection'

export { normalizeApiRecord, sanitizeRequestBody } from './recordSpellings'
export { handleSessionRejected, installSessionRejectionFetchHook } from './sessionRejection'

export interface RequestOptions {
  readonly signal?: AbortSignal
  /** Sends no token. */
  readonly skipAuth?: boolean
  /** The token to send instead of the current one; null or empty sends none. */
  readonly authToken?: string | null
  /** Lets the request outlive the page. */
  readonly keepalive?: boolean
  /** Laid over the headers that are built. */
  readonly headers?: Readonly<Record<string, string>>
  /** After this time the request counts as a network error; null waits for ever. */
  readonly timeoutMs?: number | null
}

const SLOW_TIMEOUT_MS = 180_000
const SLOW_PATHS = ['/integrations/', '/openai/', '/brand-kit/generate']
const UPLOAD_PATH = /\/upload(?:[/?]|$)/

function timeoutFor(path: string, { timeoutMs, keepalive }: RequestOptions): number | null {
  if (timeoutMs !== undefined) return timeoutMs
  if (keepalive || UPLOAD_PATH.test(path)) return null
  return SLOW_PATHS.some((slow) => path.startsWith(slow)) ? SLOW_TIMEOUT_MS : USUAL_TIMEOUT_MS
}

/**
 * Whether to send a request again without `keepalive`. Browsers refuse some requests only because
 * of that option: too large, or too many of them.
 */
function mayResendWithoutKeepalive(error: unknown, token: string, signal: AbortSignal | undefined): boolean {
  if (!(error instanceof TypeError) || signal?.aborted) return false
  return !isAuthSessionBlocked() && (token === '' || token === getAuthToken())
}

const sendToOutliveThePage =
  (token: string, signal: AbortSignal | undefined) =>
  async (address: string, init: RequestInit): Promise<Response> => {
    try {
      return await fetch(address, init)
    } catch (error) {
      if (!mayResendWithoutKeepalive(error, token, signal)) throw error
      return fetch(address, { ...init, keepalive: false })
    }
  }

/** The text of an answer. If the connection breaks within a refusal, its status is enough. */
async function readText(response: Response): Promise<string> {
  try {
    return await response.text()
  } catch (error) {
    if (response.ok || isAbort(error)) throw error
    return ''
  }
}

function readRefusal(body: string, { statusText }: Response): AnyRecord {
  const answer = parseJson(body)
  if (answer === undefined) return { message: statusText }
  return isRecord(answer) ? answer : { message: answer }
}

function describeRefusal(payload: AnyRecord, status: number): string {
  const listed = listOf(payload.errors).map((entry) => textOf(entry) || textOf(recordOf(entry).message))
  return reasonIn(payload) || listed.filter(Boolean).join(', ') || `API Error: ${status}`
}

/** Some refusals concern the whole page, not only the caller. */
async function reactToRefusal({ status, payload, path }: ApiError, token: string): Promise<void> {
  if (status === 409 && payload.error === 'room_moved') handleRoomMoved()
  if (payload.code === 'ACCOUNT_DELETION_IN_PROGRESS' && payload.pending)
    announceAccountDeletionStatus(payload)
  if (status === 401 && token && token === getAuthToken()) await handleSessionRejected(path, token)
}

function readAnswer(body: string): unknown {
  if (!body) return { success: true }
  const answer = parseJson(body)
  return answer === undefined ? { success: true, raw: body } : normalizeApiRecord(answer)
}

/**
 * For entities and the clients of `resources`: sends each field and reads each answer in both
 * spellings, and ends a session that the server rejects. `path` begins with "/". Rejects with an
 * `ApiError`, or with the abort of the caller's signal. Nothing checks the type that the caller
 * names for the answer.
 */
export async function apiRequest<Answer = unknown>(
  method: string,
  path: string,
  body: unknown = null,
  options: RequestOptions = {},
): Promise<Answer> {
  const { signal, skipAuth, authToken = getAuthToken(), keepalive, headers } = options
  const token = skipAuth ? '' : (authToken ?? '')
  const call = {
    method,
    token,
    headers: { 'Content-Type': 'application/json', ...headers },
    body: body && method !== 'GET' ? sanitizeRequestBody(body) : undefined,
    signal,
    timeoutMs: timeoutFor(path, options),
    keepalive: keepalive || undefined,
    unreachableText: 'Network error: unable to reach the server',
  }
  const send = keepalive ? sendToOutliveThePage(token, signal) : undefined
  const { response, body: answered } = await exchange(path, call, { readBody: readText, send })
  if (!response.ok) {
    if (signal?.aborted) throw new DOMException('Aborted', 'AbortError')
    const payload = readRefusal(answered, response)
    const refusal = toApiError(response, describeRefusal(payload, response.status), { payload, path, method })
    await reactToRefusal(refusal, token)
    throw refusal
  }
  if (isWebPage(response)) {
    const message = text('The server gave an unexpected answer. Please try again.')
    throw new ApiError(message, { status: response.status, path, method })
  }
  return readAnswer(answered) as Answer
}
