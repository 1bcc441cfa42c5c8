import { firstText, type Room } from '@/dashboard/rooms/room'
import { isInteractiveSessionType } from '@/dashboard/rooms/unifiedRooms'
import { parseUrl } from '@/lib/links/parseUrl'
import { getPublicAppOrigin, toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import {
  getScheduledSessionId,
  scheduledSessionTitle,
  scheduledSessionType,
  type SessionRecord,
} from './sessionRecord'

const ROOM_IDENTIFIERS = ['id', '_id', 'roomId', 'room_id', 'meetingId', 'slug', 'roomPermalink']

/** How the session names its room; empty when it has none. */
export const primarySessionRoomId = (session: SessionRecord): string =>
  firstText(
    session,
    'room_id',
    'roomId',
    'meetingId',
    'associatedRoomId',
    'associated_room_id',
    'folder_id',
    'folderId',
  )

/** The room in which the session runs, among the given ones. */
export function findSessionRoom(session: SessionRecord, rooms: readonly Room[]): Room | null {
  const reference = primarySessionRoomId(session)
  return (
    (reference && rooms.find((room) => ROOM_IDENTIFIERS.some((field) => room[field] === reference))) || null
  )
}

/** The id of the session's room, whether or not that room is listed. */
export const resolveSessionRoomId = (session: SessionRecord, rooms: readonly Room[]): string =>
  firstText(findSessionRoom(session, rooms) ?? {}, 'id', '_id', 'roomId') || primarySessionRoomId(session)

/** The absolute Studio link of a webinar; empty when it has no room. */
export function webinarStartUrl(session: SessionRecord, rooms: readonly Room[] = []): string {
  const room = findSessionRoom(session, rooms) ?? {}
  const webinarId = getScheduledSessionId(session)
  const names = {
    roomId: resolveSessionRoomId(session, rooms),
    roomSlug: firstText(room, 'slug', 'roomPermalink', 'roomId') || firstText(session, 'roomSlug'),
    roomKey: firstText(room, 'roomId') || firstText(session, 'roomKey') || primarySessionRoomId(session),
  }
  if (Object.values(names).some(Boolean)) {
    const eventName = scheduledSessionTitle(session)
    return toPublicAppUrl(buildStudioUrl({ ...names, type: 'webinar', eventName, webinarId }))
  }
  const stored = firstText(session, 'meeting_link', 'meetingLink')
  const link = stored ? parseUrl(stored, getPublicAppOrigin()) : null
  if (!link) return ''
  link.searchParams.set('type', 'webinar')
  if (webinarId) link.searchParams.set('webinarId', webinarId)
  return toPublicAppUrl(link.pathname + link.search + link.hash)
}

interface LiveRoomQuestion {
  liveSessions: readonly SessionRecord[]
  rooms: readonly Room[]
  canAccessRoom?: (roomId: string) => boolean
}

/** The rooms in which a meeting runs now, each once. Webinars and live streams are not joined as rooms. */
export function liveRoomsFromSessions({ liveSessions, rooms, canAccessRoom = () => true }: LiveRoomQuestion) {
  return liveSessions
    .filter(isInteractiveSessionType)
    .map((session) => ({ roomId: resolveSessionRoomId(session, rooms), type: scheduledSessionType(session) }))
    .filter(({ roomId }) => roomId && canAccessRoom(roomId))
    .filter(({ roomId }, position, all) => all.findIndex((other) => other.roomId === roomId) === position)
}
