export interface ApiErrorDetails {
  readonly status: number
  readonly code?: string
  /** Seconds to wait before trying again, when the server named them. */
  readonly retryAfter?: number
  /** The whole answer. */
  readonly payload?: Readonly<Record<string, unknown>>
}

/** A refusal of the API; `message` is fit for people. */
export class ApiError extends Error {
  override readonly name = 'ApiError'
  readonly status: number
  readonly code?: string
  readonly retryAfter?: number
  readonly payload: Readonly<Record<string, unknown>>

  constructor(message: string, { status, code, retryAfter, payload = {} }: ApiErrorDetails) {
    super(message)
    this.status = status
    this.payload = payload
    if (code !== undefined) this.code = code
    if (retryAfter !== undefined) this.retryAfter = retryAfter
  }
}
