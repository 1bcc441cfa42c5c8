import { parseJson } from '@protocol/fields'
import { parseUrl } from '@/lib/links/parseUrl'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

/**
 * A registration's token while its owner is on the exit page. It is the key to a seat, so it waits here instead of
 * standing in that page's address.
 */

const KEY_PREFIX = 'halvo-exit-registration-token:'
const LIFETIME_MS = 15 * 60_000

interface StoredToken {
  token?: unknown
  invitePath?: unknown
  expiresAt?: unknown
}

/** Path, query and fragment of an address; empty when it is invalid. */
function toPath(address: string): string {
  const url = address ? parseUrl(address, window.location.origin) : null
  return url ? url.pathname + url.search + url.hash : ''
}

export function rememberExitRegistrationToken(roomKey: string, token: string, invitePath: string): void {
  if (!roomKey.trim()) return
  const key = KEY_PREFIX + roomKey
  const path = toPath(invitePath)
  const record = { token, invitePath: path, expiresAt: Date.now() + LIFETIME_MS }
  if (token && path) writeStorageItem('sessionStorage', key, JSON.stringify(record))
  else removeStorageItem('sessionStorage', key)
}

const readToken = (key: string) =>
  parseJson(readStorageItem('sessionStorage', key)) as StoredToken | null | undefined

/** The way back to the room with the token that was kept for it; unchanged when none was. */
export function restoreExitRegistrationToken<Path extends string | null | undefined>(
  roomKey: string,
  invitePath: Path,
): Path | string {
  if (!roomKey.trim() || !invitePath) return invitePath
  const key = KEY_PREFIX + roomKey
  const stored = readToken(key)
  const path = toPath(invitePath)
  if (
    typeof stored?.token !== 'string' ||
    !stored.token ||
    !path ||
    !(Number(stored.expiresAt) > Date.now())
  ) {
    removeStorageItem('sessionStorage', key)
    return invitePath
  }
  if (stored.invitePath !== path) return invitePath
  const url = new URL(path, window.location.origin)
  if (!url.searchParams.has('r')) url.searchParams.set('r', stored.token)
  return url.pathname + url.search + url.hash
}
