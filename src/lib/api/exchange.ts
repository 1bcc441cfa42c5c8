import { recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { limitSignal } from '@/lib/async/limitSignal'
import { text } from '@/lib/language/translate'
import { translateNamedReason } from '@/lib/language/translateNamedReason'
import { getAuthToken, isWriteForOtherAccount } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { noteServerTime } from '@/lib/time/serverNow'
import { ACCOUNT_CHANGED } from './accountChanged'
import { ApiError } from './ApiError'
import { readRetryAfter } from './readRetryAfter'

export const USUAL_TIMEOUT_MS = 60_000

/** What every way of asking the API has in common. */
export interface ApiCall extends Pick<
  RequestInit,
  'signal' | 'keepalive' | 'credentials' | 'cache' | 'redirect' | 'referrerPolicy'
> {
  method?: string
  /** Sent as JSON; a form is sent as it is. */
  body?: unknown
  /** The token to send instead of the current one; null sends none. */
  token?: string | null
  headers?: Readonly<Record<string, string>>
  /** After this time the outcome is unknown; null waits for ever, for uploads. */
  timeoutMs?: number | null
  /** What to say when no answer comes. */
  unreachableText?: string
  /** In place of `API_BASE_URL`; requests about the session have an address of their own. */
  base?: string
}

interface Steps<Body> {
  readBody: (response: Response) => Promise<Body>
  /** In place of the page's `fetch`. */
  send?: (address: string, init: RequestInit) => Promise<Response>
}

export const isAbort = (error: unknown): boolean => recordOf(error).name === 'AbortError'

function buildInit({ method = 'GET', body, token, headers, ...call }: ApiCall): RequestInit {
  const { keepalive, credentials, cache, redirect, referrerPolicy } = call
  const isForm = body instanceof FormData
  return {
    method,
    headers: {
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...(body === undefined || isForm ? {} : { 'Content-Type': 'application/json' }),
      ...headers,
    },
    body: body === undefined || isForm ? body : JSON.stringify(body),
    keepalive,
    credentials,
    cache,
    redirect,
    referrerPolicy,
  }
}

/**
 * Every request to the API goes through here, by `apiRequest` or `requestJson.ts`. If no answer
 * arrives, it throws an `ApiError` of status 0, but passes on the abort of the caller's signal.
 */
export async function exchange<Body>(
  path: string,
  call: ApiCall,
  { readBody, send = (address, init) => fetch(address, init) }: Steps<Body>,
): Promise<{ response: Response; body: Body }> {
  const { method = 'GET', base = API_BASE_URL, timeoutMs = USUAL_TIMEOUT_MS, token = getAuthToken() } = call
  if (isWriteForOtherAccount(method, token)) {
    throw new ApiError(ACCOUNT_CHANGED.message, { ...ACCOUNT_CHANGED, path, method })
  }
  const caller = call.signal ?? undefined
  const signal = limitSignal(caller, timeoutMs)
  const init = { ...buildInit({ ...call, token }), signal }
  const askedAtMs = Date.now()
  try {
    const response = await send(base + path, init)
    noteServerTime(response, askedAtMs)
    return { response, body: await readBody(response) }
  } catch (cause) {
    // Some browsers call it an abort, too, when the time is up.
    const isTimeUp = signal?.aborted && !caller?.aborted
    if (caller?.aborted || (isAbort(cause) && !isTimeUp)) throw cause
    const message = call.unreachableText ?? text("Couldn't reach the server. Check your connection.")
    throw new ApiError(message, { status: 0, path, method, cause })
  }
}

/** Whether a web page came instead of an answer: from a proxy or the web host, not the API. */
export const isWebPage = (response: Response): boolean =>
  /^text\/html/i.test(response.headers.get('Content-Type') ?? '')

/** Why the server refused, in its own words; empty when it gives no reason. */
export const reasonIn = (payload: AnyRecord): string =>
  translateNamedReason(payload) || textOf(payload.message) || textOf(payload.error)

/** The failure that an answer stands for. */
export function toApiError(
  response: Response,
  message: string,
  { payload, path, method = 'GET' }: { payload: AnyRecord; path: string; method?: string },
): ApiError {
  return new ApiError(message, {
    status: response.status,
    path,
    method,
    code: textOf(payload.code) || undefined,
    retryAfter: readRetryAfter(response.headers),
    payload,
  })
}
