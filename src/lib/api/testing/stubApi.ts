import { vi } from 'vitest'

import { API_BASE_URL } from '@/lib/settings/appParams'

export interface SentRequest {
  method: string
  /** After the API base, with its query. */
  path: string
  headers: Headers
  /** Parsed JSON, or the form as it was sent. */
  body: unknown
  signal: AbortSignal | null
}

type Answer = Response | object | string | null | ((request: SentRequest) => Response | Promise<Response>)

export const jsonResponse = (body: unknown, status = 200): Response =>
  new Response(JSON.stringify(body), { status, headers: { 'Content-Type': 'application/json' } })

/** Stands in for the server: every request gets `answer`, and the list that comes back fills with what was sent. */
export function stubApi(answer: Answer): SentRequest[] {
  const sent: SentRequest[] = []
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const { body } = init
    const request: SentRequest = {
      method: init.method ?? 'GET',
      path: url.slice(url.indexOf(API_BASE_URL) + API_BASE_URL.length),
      headers: new Headers(init.headers),
      body: typeof body === 'string' ? (JSON.parse(body) as unknown) : body,
      signal: init.signal ?? null,
    }
    sent.push(request)
    if (typeof answer === 'function') return answer(request)
    return answer instanceof Response ? answer.clone() : jsonResponse(answer)
  })
  return sent
}
