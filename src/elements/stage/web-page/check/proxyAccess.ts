import { numberOrNull, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { getAuthToken } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { realNow, withRealDeadline } from '@/lib/time/realTime'
import { getServerClockOffset } from '@/realtime/room/socket/serverClock'

/** How long a question about a web page may take. */
export const WEB_CHECK_TIMEOUT_MS = 8_000

const KEPT_FOR_MS = 240_000
const RENEW_BEFORE_MS = 30_000

/** The signed-in user's token, shared by all overlays of the page. */
let cached: { token: string; expiresAt: number } | null = null

/** A proxy token for the signed-in user; null when none can be had. */
async function fetchProxyToken(): Promise<string | null> {
  if (cached && realNow() < cached.expiresAt - RENEW_BEFORE_MS) return cached.token
  const answer = await withRealDeadline(WEB_CHECK_TIMEOUT_MS, undefined, (signal) =>
    requestJson('/proxy/token', { signal, timeoutMs: null }),
  ).catch(() => null)
  const token = textOf(answer?.token)
  if (token) cached = { token, expiresAt: realNow() + KEPT_FOR_MS }
  return token || null
}

/** Whether a token is missing, unreadable or about to run out. */
export function isProxyTokenStale(token: string | null): boolean {
  try {
    const payload = (token?.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
    const expiresAt = (numberOrNull(recordOf(JSON.parse(atob(payload))).exp) ?? 0) * 1000
    return expiresAt <= realNow() - getServerClockOffset() + RENEW_BEFORE_MS
  } catch {
    return true
  }
}

/** The token that the room shares for one web page, which is how guests reach the proxy. */
export class RoomProxyToken {
  #held: string | null = null
  #askRoom: () => Promise<string | null> | undefined = () => undefined

  /** Stores the element's token, and the function that asks the room for a new one. */
  hold(shared: string | null, askRoom: () => Promise<string | null> | undefined) {
    this.#held = shared
    this.#askRoom = askRoom
  }

  async get(): Promise<string> {
    const token = isProxyTokenStale(this.#held) ? await this.#askRoom() : this.#held
    if (!token) throw new Error('Webpage access could not be renewed')
    return (this.#held = token)
  }

  /** Call it after a refusal. The next request then gets new tokens. */
  drop() {
    this.#held = null
    cached = null
  }
}

/** The address at which the proxy serves a page. */
const buildWebProxyUrl = (url: string, mode: string, pt: string): string =>
  `${API_BASE_URL}/proxy/page?${new URLSearchParams({ url, mode, pt })}`

/** The frame address of a page that goes through the proxy. Rejects without a token. */
export async function resolveProxiedFrameSrc(pageUrl: string, mode: string, roomToken: RoomProxyToken) {
  const ownToken = getAuthToken() ? await fetchProxyToken() : null
  return buildWebProxyUrl(pageUrl, mode, ownToken ?? (await roomToken.get()))
}
