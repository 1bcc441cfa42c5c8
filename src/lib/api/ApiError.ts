import { numberOf, recordOf, type AnyRecord, textOf } from '@protocol/fields'

export interface ApiErrorDetails {
  /** 0 when no answer came. */
  readonly status: number
  readonly path: string
  readonly method: string
  readonly code?: string
  /** Seconds to wait before trying again, when the server named them. */
  readonly retryAfter?: number
  /** The whole answer. */
  readonly payload?: AnyRecord
  readonly cause?: unknown
}

/** Why a request to the API failed; `message` is fit for people. */
export class ApiError extends Error {
  override readonly name: string = 'ApiError'
  readonly status: number
  readonly path: string
  readonly method: string
  readonly code?: string
  readonly retryAfter?: number
  /** Empty when the answer was no JSON record. */
  readonly payload: AnyRecord
  /** No answer came: the request may still have been carried out. */
  readonly isNetworkError: boolean

  constructor(message: string, details: ApiErrorDetails) {
    const { status, path, method, code, retryAfter, payload = {}, cause } = details
    super(message, { cause })
    this.status = status
    this.path = path
    this.method = method
    this.code = code
    this.retryAfter = retryAfter
    this.payload = payload
    this.isNetworkError = status === 0
  }
}

/** What the server said in refusing a request; null when no answer came, or when something else failed. */
export const refusalIn = (error: unknown): ApiError | null =>
  error instanceof ApiError && !error.isNetworkError ? error : null

/** The status of the answer behind a failure, whichever client it comes from; 0 when there is none. */
export const statusOf = (error: unknown): number => numberOf(recordOf(error).status)

/** Whether the server refused for lack of a right. */
export const isForbiddenError = (error: unknown): boolean =>
  statusOf(error) === 403 || /403|forbidden/i.test(textOf(recordOf(error).message))

/** Whether the server found fault with the request: the same one would be refused again. */
export const isFinalRefusal = (error: unknown): boolean => statusOf(error) >= 400 && statusOf(error) < 500

/** Whether the time ran out before an answer came. */
export const isTimeout = (error: unknown): boolean =>
  error instanceof ApiError && recordOf(error.cause).name === 'TimeoutError'
