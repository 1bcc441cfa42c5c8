import { parseUrl } from '@/lib/links/parseUrl'
import { validateRoomLink } from '@/lib/links/roomLink'
import { canonicalRoomPath } from './canonicalRoomPath'
import { isRejoinableExitReason } from './exitReasons'
import { restoreRejoinCredentials } from './rejoinMemory'

/** These pages need a room in their query. */
const ROOMLESS_PATH = /^\/(?:studio|viewer)$/i
const ROOM_NAMES = ['roomId', 'room', 'meeting', 'webinarId', 'webinar_id']

export interface RejoinRequest {
  reason: string
  /** From the exit page's address: anybody may have written it. */
  inviteUrl?: string | null
  roomId?: string | null
}

/** The way back into the room for somebody on the exit page; null when there is none. */
export function resolveRejoinUrl({ reason, inviteUrl, roomId }: RejoinRequest): string | null {
  if (!isRejoinableExitReason(reason) || !inviteUrl) return null
  const { path } = validateRoomLink(inviteUrl)
  const invite = path?.startsWith('/') ? parseUrl(path, 'https://page.invalid') : null
  if (!invite) return null
  const roomPath = canonicalRoomPath({ pathname: invite.pathname, search: invite.search, roomKey: roomId })
  const [pathname = '', search] = roomPath.split('?')
  const named = new URLSearchParams(search)
  if (ROOMLESS_PATH.test(pathname) && !ROOM_NAMES.some((name) => named.has(name))) return null
  return restoreRejoinCredentials(roomPath)
}
