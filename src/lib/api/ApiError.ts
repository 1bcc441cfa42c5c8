export interface ApiErrorDetails {
  readonly status: number
  readonly code?: string
  /** Seconds to wait before trying again, when the server named them. */
  readonly retryAfter?: number
}

/** A refusal of the API; `message` is fit for people. */
export class ApiError extends Error {
  override readonly name = 'ApiError'
  readonly status: number
  readonly code?: string
  readonly retryAfter?: number

  constructor(message: string, { status, code, retryAfter }: ApiErrorDetails) {
    super(message)
    this.status = status
    if (code !== undefined) this.code = code
    if (retryAfter !== undefined) this.retryAfter = retryAfter
  }
}
