import { isRecord, recordOf, type AnyRecord, parseJson } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import type { ApiError } from './ApiError'
import { exchange, isWebPage, reasonIn, toApiError, type ApiCall } from './exchange'
import { readRetryAfter } from './readRetryAfter'

/**
 * Which answers count as a failure. "status": a bad status. "refusal": also `success` false.
 * "unconfirmed": everything without `success` true.
 */
export type FailsOn = 'status' | 'refusal' | 'unconfirmed'

export interface JsonRequest extends ApiCall {
  failsOn?: FailsOn
  /** What to say when the answer gives no reason; "{status}" becomes its status. */
  fallbackText?: string
  /** An answer that cannot be read is a failure; otherwise it reads as an empty record. */
  mustBeJson?: boolean
}

function refusalOf(response: Response, answer: unknown, path: string, request: JsonRequest): ApiError {
  const { method, fallbackText = text('Request failed ({status})') } = request
  const payload = recordOf(answer)
  const message = reasonIn(payload) || fallbackText.replace('{status}', String(response.status))
  return toApiError(response, message, { payload, path, method })
}

function hasFailed(response: Response, answer: unknown, failsOn: FailsOn): boolean {
  if (!response.ok || isWebPage(response)) return true
  const { success } = recordOf(answer)
  return failsOn === 'unconfirmed' ? success !== true : failsOn === 'refusal' && success === false
}

const readText = (response: Response) => response.text()

/**
 * One request to the API for clients with rules of their own. Returns the parsed JSON as the server
 * wrote it (an empty record when there is none), or throws an `ApiError`. The abort of the caller's
 * signal passes unchanged. Entities, webhooks and API keys go through `apiRequest` instead.
 */
export async function requestJson<Answer = AnyRecord>(
  path: string,
  request: JsonRequest = {},
): Promise<Answer> {
  const { response, body } = await exchange(path, request, { readBody: readText })
  const answer = parseJson(body)
  const isUnreadable = request.mustBeJson === true && body !== '' && answer === undefined
  if (isUnreadable || hasFailed(response, answer, request.failsOn ?? 'refusal')) {
    throw refusalOf(response, answer, path, request)
  }
  return (answer ?? {}) as Answer
}

/** A file that the API makes, for example a CSV export. Fails as `requestJson` does. */
export async function requestFile(path: string, request: JsonRequest = {}): Promise<Blob> {
  const { response, body } = await exchange(path, request, { readBody: (answered) => answered.blob() })
  if (response.ok && !isWebPage(response)) return body
  throw refusalOf(response, parseJson(await body.text()), path, request)
}

/** An answer whose body is read while it arrives, for as long as it takes. Fails as `requestJson` does. */
export async function requestStream(path: string, request: JsonRequest = {}): Promise<Response> {
  const { response } = await exchange(path, { timeoutMs: null, ...request }, { readBody: async () => null })
  if (response.ok && !isWebPage(response)) return response
  throw refusalOf(response, parseJson(await response.text()), path, request)
}

/** An answer whatever its status. `body` is null when it is no JSON record. */
export interface Reply {
  status: number
  body: AnyRecord | null
  headers: Headers
  retryAfterMs: number | null
}

/** For loops that act on every status and honor `Retry-After`. Throws only when no answer arrived. */
export async function requestReply(path: string, request: ApiCall = {}): Promise<Reply> {
  const { response, body } = await exchange(path, request, { readBody: readText })
  const answer = parseJson(body)
  const { status, headers } = response
  const retryAfter = readRetryAfter(headers)
  return {
    status,
    headers,
    body: isRecord(answer) ? answer : null,
    retryAfterMs: retryAfter === undefined ? null : retryAfter * 1_000,
  }
}
