import { textOf } from '@protocol/fields'
import { limitSignal } from '@/lib/async/limitSignal'
import { text } from '@/lib/language/text'
import { translateNamedReason } from '@/lib/language/translateNamedReason'
import { announceAccountDeletionStatus } from '@/lib/session/accountDeletion'
import { getAuthToken, isAuthSessionBlocked, isWriteForOtherAccount } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { noteServerTime } from '@/lib/time/serverNow'
import { ACCOUNT_CHANGED } from './accountChanged'
import { ApiError } from './ApiError'
import { readRetryAfter } from './readRetryAfter'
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

const USUAL_TIMEOUT_MS = 60_000
const SLOW_TIMEOUT_MS = 180_000
const SLOW_PATHS = ['/integrations/', '/openai/', '/brand-kit/generate']
const UPLOAD_PATH = /\/upload(?:[/?]|$)/

function timeoutFor(path: string, { timeoutMs, keepalive }: RequestOptions): number | null {
  if (timeoutMs !== undefined) return timeoutMs
  if (keepalive || UPLOAD_PATH.test(path)) return null
  return SLOW_PATHS.some((slow) => path.startsWith(slow)) ? SLOW_TIMEOUT_MS : USUAL_TIMEOUT_MS
}

interface SentRequest {
  readonly path: string
  readonly token: string
  readonly init: RequestInit
  /** The caller's own signal; the request's also ends at the time limit. */
  readonly signal: AbortSignal | undefined
}

function buildRequest(method: string, path: string, body: unknown, options: RequestOptions): SentRequest {
  const { signal, skipAuth, authToken = getAuthToken(), keepalive, headers } = options
  const token = skipAuth ? '' : (authToken ?? '')
  const init: RequestInit = {
    method,
    headers: {
      'Content-Type': 'application/json',
      ...(token && { Authorization: `Bearer ${token}` }),
      ...headers,
    },
    ...(body && method !== 'GET' ? { body: JSON.stringify(sanitizeRequestBody(body)) } : {}),
    signal: limitSignal(signal, timeoutFor(path, options)),
    ...(keepalive && { keepalive }),
  }
  return { path, token, init, signal }
}

const isAbort = (error: unknown): boolean => (error as Error | null)?.name === 'AbortError'

/** An abort of the caller stays one; everything else that ends a request without an answer is a network error. */
function toSendError(error: unknown, signal: AbortSignal | undefined): unknown {
  if (signal?.aborted || isAbort(error)) return error
  const message = 'Network error: unable to reach the server'
  return Object.assign(new Error(message, { cause: error }), { isNetworkError: true })
}

/** Browsers refuse some requests only because they should outlive the page (too large, too many of them). */
function mayResendWithoutKeepalive({ init, token, signal }: SentRequest, error: unknown): boolean {
  if (!init.keepalive || !(error instanceof TypeError) || signal?.aborted) return false
  return !isAuthSessionBlocked() && (token === '' || token === getAuthToken())
}

async function send(request: SentRequest): Promise<Response> {
  const url = API_BASE_URL + request.path
  try {
    return await fetch(url, request.init)
  } catch (error) {
    if (!mayResendWithoutKeepalive(request, error)) throw error
    return fetch(url, { ...request.init, keepalive: false })
  }
}

type ErrorBody = Readonly<Record<string, unknown>>

async function readErrorBody(response: Response): Promise<ErrorBody> {
  try {
    const body: unknown = await response.json()
    return typeof body === 'object' && body !== null ? (body as ErrorBody) : { message: body }
  } catch (error) {
    if (isAbort(error)) throw error
    return { message: response.statusText }
  }
}

function describeRefusal(body: ErrorBody, status: number): string {
  const { message, error, errors } = body
  const list: readonly unknown[] = Array.isArray(errors) ? errors : []
  const listed = list.map((entry) => textOf(entry) || textOf((entry as ErrorBody | null)?.message))
  const reason = translateNamedReason(body) || textOf(message) || textOf(error)
  return reason || listed.filter(Boolean).join(', ') || `API Error: ${status}`
}

/** Some refusals concern the whole page, not only the caller. */
async function reactToRefusal(status: number, body: ErrorBody, { path, token }: SentRequest): Promise<void> {
  if (status === 409 && body.error === 'room_moved') handleRoomMoved()
  if (body.code === 'ACCOUNT_DELETION_IN_PROGRESS' && body.pending) announceAccountDeletionStatus(body)
  if (status === 401 && token && token === getAuthToken()) await handleSessionRejected(path, token)
}

async function refuse(response: Response, request: SentRequest): Promise<never> {
  const body = await readErrorBody(response)
  if (request.signal?.aborted) throw new DOMException('Aborted', 'AbortError')
  const { status } = response
  await reactToRefusal(status, body, request)
  throw new ApiError(describeRefusal(body, status), {
    status,
    code: typeof body.code === 'string' ? body.code : undefined,
    retryAfter: readRetryAfter(response.headers),
    payload: body,
  })
}

async function readAnswer(response: Response): Promise<unknown> {
  const body = await response.text()
  // A page instead of an answer comes from a proxy or the web server: the API never saw the request.
  if (response.headers.get('Content-Type')?.toLowerCase().startsWith('text/html')) {
    const message = text('The server gave an unexpected answer. Please try again.')
    throw new ApiError(message, { status: response.status })
  }
  if (!body) return { success: true }
  try {
    return normalizeApiRecord(JSON.parse(body))
  } catch {
    return { success: true, raw: body }
  }
}

/**
 * The one call through which the application reaches its API. `path` begins with "/". Rejects with an `ApiError`,
 * with a network error (`isNetworkError`), or with the abort of the caller's signal. The type of the answer is the
 * caller's word: nothing checks it.
 */
export async function apiRequest<Answer = unknown>(
  method: string,
  path: string,
  body: unknown = null,
  options: RequestOptions = {},
): Promise<Answer> {
  const request = buildRequest(method, path, body, options)
  if (isWriteForOtherAccount(method, request.token))
    throw new ApiError(ACCOUNT_CHANGED.message, ACCOUNT_CHANGED)
  try {
    const response = await send(request)
    noteServerTime(response)
    return (await (response.ok ? readAnswer(response) : refuse(response, request))) as Answer
  } catch (error) {
    throw error instanceof ApiError ? error : toSendError(error, request.signal)
  }
}
