import { looksLikeRoomLink } from '@/entry/links/room-lookup/looksLikeRoomLink'
import { resolveRoomNameToPath, type RoomNamePath } from '@/entry/links/room-lookup/resolveRoomNameToPath'
import { wait } from '@/lib/async/wait'
import type { Translate } from '@/lib/language/translate'
import { validateRoomLink } from '@/lib/links/roomLink'
import { getAuthToken } from '@/lib/session/tokenStore'

const ROOM_LOOKUP_TIMEOUT_MS = 10_000

/** Where a typed room name or a pasted link leads, or why nowhere. Answers within ten seconds. */
export async function findRoomPath(typed: string, signal: AbortSignal, t: Translate): Promise<RoomNamePath> {
  if (looksLikeRoomLink(typed)) {
    const link = validateRoomLink(typed)
    return link.error === null ? link : { path: null, error: t(link.error) }
  }
  const deadlineAt = Date.now() + ROOM_LOOKUP_TIMEOUT_MS
  try {
    return await Promise.race([
      resolveRoomNameToPath(typed, { signal, authToken: getAuthToken(), deadlineAt, formatCopy: t }),
      wait(ROOM_LOOKUP_TIMEOUT_MS, signal).then(() => ({
        path: null,
        error: t('That took too long to check. Please try again.'),
      })),
    ])
  } catch {
    return { path: null, error: t('Could not check that room name right now. Please try again.') }
  }
}

/** Marks a room path as one that the signed-in user enters as a guest, or takes that mark off. */
export function applyGuestIntent(link: string, asGuest: boolean): string {
  const [, path = '', search = '', fragment = ''] = /^([^?#]*)(\?[^#]*)?(#.*)?$/s.exec(link) ?? []
  const query = new URLSearchParams(search)
  const before = query.toString()
  for (const [name, value] of Object.entries({ guest: 'true', guestIntent: 'self' })) {
    if (asGuest) query.set(name, value)
    else query.delete(name)
  }
  if (query.toString() === before) return link
  return path + (query.size > 0 ? `?${query}` : '') + fragment
}
