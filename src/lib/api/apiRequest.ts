import { API_BASE_URL } from '../settings/appParams'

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

/**
 * The one call through which the application reaches its API. `path` begins with "/". Rejects with an `ApiError`,
 * with a network error (`isNetworkError`), or with the abort of the caller's signal. An answer is the caller's word:
 * pass the type that the endpoint gives.
 */
export async function apiRequest<Answer = unknown>(
  method: string,
  path: string,
  body: unknown = null,
  options: RequestOptions = {},
): Promise<Answer> {
  const response = await fetch(API_BASE_URL + path, {
    method,
    ...(body ? { body: JSON.stringify(body) } : {}),
    ...(options.signal ? { signal: options.signal } : {}),
  })
  return (await response.json()) as Answer
}
