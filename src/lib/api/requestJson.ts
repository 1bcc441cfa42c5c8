import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import { translateNamedReason } from '@/lib/language/translateNamedReason'
import { limitSignal } from '@/lib/async/limitSignal'
import { getAuthToken, isWriteForOtherAccount } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { noteServerTime } from '@/lib/time/serverNow'
import { ACCOUNT_CHANGED } from './accountChanged'
import { readRetryAfter } from './readRetryAfter'

const DEFAULT_TIMEOUT_MS = 60_000

type JsonRecord = Record<string, unknown>

/** Which answers count as a failure: a bad status only, also `success` false, or all but `success` true. */
export type FailsOn = 'status' | 'refusal' | 'unconfirmed'

export interface JsonRequest extends Pick<RequestInit, 'signal' | 'keepalive' | 'credentials' | 'cache'> {
  method?: string
  /** Sent as JSON; a form is sent as it is. */
  body?: unknown
  /** The token to send instead of the current one; null sends none. */
  token?: string | null
  headers?: Readonly<Record<string, string>>
  /** After this time the outcome is unknown; null waits for ever, for uploads. */
  timeoutMs?: number | null
  failsOn?: FailsOn
  /** What to say when the answer gives no reason; "{status}" becomes its status. */
  fallbackText?: string
  /** An answer that cannot be read is a failure; otherwise it reads as an empty record. */
  mustBeJson?: boolean
  /** Another base than the application's API. */
  base?: string
}

interface RequestFailure {
  status: number
  path: string
  method: string
  code?: string
  payload?: JsonRecord
  cause?: unknown
}

/** Why a request failed. `status` 0 means that no answer arrived: the request may still have been carried out. */
export class RequestError extends Error {
  override readonly name = 'RequestError'
  readonly status: number
  readonly path: string
  readonly method: string
  readonly code: string | undefined
  readonly payload: JsonRecord

  constructor(message: string, { status, path, method, code, payload = {}, cause }: RequestFailure) {
    super(message, { cause })
    this.status = status
    this.path = path
    this.method = method
    this.code = code
    this.payload = payload
  }
}

const isJsonRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function buildInit({
  method = 'GET',
  body,
  token = getAuthToken(),
  headers,
  ...options
}: JsonRequest): RequestInit {
  const isForm = body instanceof FormData
  return {
    method,
    headers: {
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...(body === undefined || isForm ? {} : { 'Content-Type': 'application/json' }),
      ...headers,
    },
    ...(body === undefined ? {} : { body: isForm ? body : JSON.stringify(body) }),
    ...(options.keepalive === undefined ? {} : { keepalive: options.keepalive }),
    ...(options.credentials === undefined ? {} : { credentials: options.credentials }),
    ...(options.cache === undefined ? {} : { cache: options.cache }),
  }
}

/** A page in place of an answer: a proxy or the web host spoke, not the API. */
const isWebPage = (response: Response): boolean =>
  /^text\/html/i.test(response.headers.get('Content-Type') ?? '')

/** Sends a request and reads its answer; whatever keeps the answer from arriving becomes one kind of error. */
async function exchange<Body>(
  path: string,
  request: JsonRequest,
  readBody: (response: Response) => Promise<Body>,
): Promise<{ response: Response; body: Body }> {
  const {
    method = 'GET',
    base = API_BASE_URL,
    timeoutMs = DEFAULT_TIMEOUT_MS,
    token = getAuthToken(),
  } = request
  if (isWriteForOtherAccount(method, token)) {
    throw new RequestError(ACCOUNT_CHANGED.message, { ...ACCOUNT_CHANGED, path, method })
  }
  const signal = limitSignal(request.signal ?? undefined, timeoutMs)
  try {
    const response = await fetch(base + path, { ...buildInit(request), signal })
    noteServerTime(response)
    return { response, body: await readBody(response) }
  } catch (cause) {
    if (request.signal?.aborted) throw cause
    const message = text("Couldn't reach the server. Check your connection.")
    throw new RequestError(message, { status: 0, path, method, cause })
  }
}

function refusalOf(response: Response, answer: unknown, path: string, request: JsonRequest): RequestError {
  const { method = 'GET', fallbackText = text('Request failed ({status})') } = request
  const payload = isJsonRecord(answer) ? answer : {}
  const reason = translateNamedReason(payload) || textOf(payload.message) || textOf(payload.error)
  const { status } = response
  return new RequestError(reason || fallbackText.replace('{status}', String(status)), {
    status,
    path,
    method,
    code: textOf(payload.code) || undefined,
    payload,
  })
}

/** The parsed text; undefined when it is not JSON. */
function parseJson(source: string): unknown {
  try {
    return JSON.parse(source) as unknown
  } catch {
    return undefined
  }
}

function hasFailed(response: Response, answer: unknown, failsOn: FailsOn): boolean {
  if (!response.ok || isWebPage(response)) return true
  const success = isJsonRecord(answer) ? answer.success : undefined
  return failsOn === 'unconfirmed' ? success !== true : failsOn === 'refusal' && success === false
}

/**
 * One request to the API for clients with rules of their own. Answers the parsed JSON as the server wrote it (an
 * empty record when there is none), or throws a `RequestError`. The abort of the caller's signal passes unchanged.
 * Entities, webhooks and API keys go through `apiRequest` instead.
 */
export async function requestJson<Answer = JsonRecord>(
  path: string,
  request: JsonRequest = {},
): Promise<Answer> {
  const { response, body } = await exchange(path, request, (answered) => answered.text())
  const answer = parseJson(body)
  const isUnreadable = request.mustBeJson === true && body !== '' && answer === undefined
  if (isUnreadable || hasFailed(response, answer, request.failsOn ?? 'refusal')) {
    throw refusalOf(response, answer, path, request)
  }
  return (answer ?? {}) as Answer
}

/** A file that the API makes, for example a CSV export. Fails as `requestJson` does. */
export async function requestFile(path: string, request: JsonRequest = {}): Promise<Blob> {
  const { response, body } = await exchange(path, request, (answered) => answered.blob())
  if (response.ok && !isWebPage(response)) return body
  throw refusalOf(response, parseJson(await body.text()), path, request)
}

/** An answer whose body is read while it arrives, for as long as it takes. Fails as `requestJson` does. */
export async function requestStream(path: string, request: JsonRequest = {}): Promise<Response> {
  const { response } = await exchange(path, { timeoutMs: null, ...request }, async () => null)
  if (response.ok && !isWebPage(response)) return response
  throw refusalOf(response, parseJson(await response.text()), path, request)
}

/** An answer whatever its status. `body` is null when it is no JSON record. */
export interface Reply {
  status: number
  body: JsonRecord | null
  retryAfterMs: number | null
}

/** For loops that act on every status and honour `Retry-After`. Throws only when no answer arrived. */
export async function requestReply(path: string, request: JsonRequest = {}): Promise<Reply> {
  const { response, body } = await exchange(path, request, (answered) => answered.text())
  const answer = parseJson(body)
  const retryAfter = readRetryAfter(response.headers)
  return {
    status: response.status,
    body: isJsonRecord(answer) ? answer : null,
    retryAfterMs: retryAfter === undefined ? null : retryAfter * 1_000,
  }
}
