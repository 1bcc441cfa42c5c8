import { vi } from 'vitest'

export interface SentRequest {
  readonly method: string
  readonly path: string
  readonly headers: Headers
  readonly body: unknown
  readonly signal: AbortSignal | null
  readonly init: RequestInit
}

type Answer = Response | object | string | null
type Route = (request: SentRequest) => Answer | Promise<Answer>
type Routes = Readonly<Record<string, Route>>

/** A refusal of the API. */
export function refusal(status: number, body: object = {}, headers: Record<string, string> = {}): Response {
  return new Response(JSON.stringify(body), { status, headers })
}

/**
 * For tests: answers the page's requests from a table of "METHOD /path" without "/api" and without
 * the query; "*" takes the rest. A request that the table lacks fails as it would without a
 * network. Returns the list of requests, which grows as they come.
 */
export function fakeApi(routes: Routes): SentRequest[] {
  const sent: SentRequest[] = []
  vi.stubGlobal('fetch', async (input: RequestInfo | URL, init: RequestInit = {}) => {
    const url = new URL(input instanceof Request ? input.url : input, 'http://localhost:3000')
    const request: SentRequest = {
      method: init.method ?? 'GET',
      path: url.pathname.replace(/^\/api/, '') + url.search,
      headers: new Headers(init.headers),
      body: typeof init.body === 'string' ? JSON.parse(init.body) : init.body,
      signal: init.signal ?? null,
      init,
    }
    sent.push(request)
    const route = routes[`${request.method} ${url.pathname.replace(/^\/api/, '')}`] ?? routes['*']
    if (!route) throw new TypeError('Failed to fetch')
    const answer = await route(request)
    return answer instanceof Response ? answer : new Response(JSON.stringify(answer))
  })
  return sent
}

/** As `fakeApi`, with one answer for every request. */
export function fakeApiAnswer(answer: Route | Answer): SentRequest[] {
  if (typeof answer === 'function') return fakeApi({ '*': answer as Route })
  return fakeApi({ '*': () => (answer instanceof Response ? answer.clone() : answer) })
}

/** A session token of the given user, as the API makes them. `session` tells two sign-ins apart. */
export function tokenOf(userId: string, session = '1'): string {
  return ['e30', btoa(JSON.stringify({ userId, session })), 'signature'].join('.')
}
