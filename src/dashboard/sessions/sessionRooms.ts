import { firstText, idText } from '@protocol/fields'
import type { Room } from '@/dashboard/rooms/room'
import { parseUrl } from '@/lib/links/parseUrl'
import { getPublicAppOrigin, toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import {
  getScheduledSessionId,
  isBroadcastSessionType,
  scheduledSessionTitle,
  scheduledSessionType,
  studioSessionType,
  type SessionRecord,
} from './sessionRecord'

/** Only a base to parse relative links with; no result contains it. */
export const LINK_BASE = 'https://link.invalid'

const ROOM_IDENTIFIERS = ['id', '_id', 'roomId', 'room_id', 'meetingId', 'slug', 'roomPermalink']
const ROOM_REFERENCES = [
  'room_id',
  'roomId',
  'meetingId',
  'associatedRoomId',
  'associated_room_id',
  'folder_id',
  'folderId',
]

/** Older clients stored "undefined" and "null" where an id was missing. */
const idsOf = (record: Room, fields: readonly string[]): string[] =>
  fields.map((field) => idText(record[field])).filter((id) => !/^(?:null|undefined|)$/i.test(id))

/** Every way in which the session names its room. */
export const sessionRoomIds = (session: SessionRecord): string[] => idsOf(session, ROOM_REFERENCES)

/** Everything by which a session may name the room. */
export const roomIdentifiers = (room: Room): string[] => idsOf(room, ROOM_IDENTIFIERS)

/** How the session names its room; empty when it has none. */
export const primarySessionRoomId = (session: SessionRecord): string => sessionRoomIds(session)[0] ?? ''

/** An index for each list of rooms: each session looks up its room several times a minute. */
const roomIndexes = new WeakMap<readonly Room[], ReadonlyMap<string, Room>>()

function findRoom(reference: string, rooms: readonly Room[]): Room | null {
  const index =
    roomIndexes.get(rooms) ??
    // Reversed, so that of two rooms with one name the first is kept.
    new Map(rooms.toReversed().flatMap((room) => roomIdentifiers(room).map((id) => [id, room] as const)))
  roomIndexes.set(rooms, index)
  return index.get(reference) ?? null
}

/** The room in which the session runs, among the given ones. */
export const findSessionRoom = (session: SessionRecord, rooms: readonly Room[] = []): Room | null =>
  findRoom(primarySessionRoomId(session), rooms)

/** How a Studio link names the room. */
export const roomLinkParts = (room: Room) => ({
  roomId: firstText(room, 'id', '_id'),
  roomSlug: firstText(room, 'slug', 'roomPermalink', 'roomSlug'),
  roomKey: firstText(room, 'roomId', 'room_id', 'roomKey'),
})

const idOfRoom = (room: Room | null): string =>
  firstText(room ?? {}, 'id', '_id', 'roomId', 'meetingId', 'room_id')

function roomIdInMeetingLink(session: SessionRecord, rooms: readonly Room[]): string {
  const url = parseUrl(firstText(session, 'meeting_link', 'meetingLink'), LINK_BASE)
  const [segment, further] = url?.pathname.split('/').filter(Boolean) ?? []
  if (!url || !segment || further) return ''
  if (!/^(?:studio|viewer)$/i.test(segment))
    return idOfRoom(
      findRoom(segment, rooms) ??
        rooms.find((room) => roomIdentifiers(room).map(encodeURIComponent).includes(segment)) ??
        null,
    )
  const query = Object.fromEntries(url.searchParams)
  const reference = firstText(query, 'roomId', 'roomKey', 'room')
  if (reference) return idOfRoom(findRoom(reference, rooms)) || reference
  const id = getScheduledSessionId(session)
  return firstText(query, 'webinarId', 'scheduledMeetingId') === id ? id : ''
}

/**
 * The id of the session's room, even if that is not among the given rooms. For a session that names
 * no room, it is the session's own id or, without `fallbackSessionId`, the room in its link.
 */
export const resolveSessionRoomId = (
  session: SessionRecord,
  rooms: readonly Room[] = [],
  { fallbackSessionId = true } = {},
): string =>
  idOfRoom(findSessionRoom(session, rooms)) ||
  primarySessionRoomId(session) ||
  (fallbackSessionId ? getScheduledSessionId(session) : roomIdInMeetingLink(session, rooms))

/** The absolute Studio link of a webinar; empty when it has no room. */
export function webinarStartUrl(session: SessionRecord, rooms: readonly Room[] = []): string {
  const room = findSessionRoom(session, rooms) ?? {}
  const webinarId = getScheduledSessionId(session)
  const names = {
    roomId: idOfRoom(room) || primarySessionRoomId(session),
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

/** If several rooms match, the one with that id wins, then a studio room. Empty for none. */
function liveSessionRoomId(session: SessionRecord, rooms: readonly Room[]): string {
  const [reference, id] = [primarySessionRoomId(session), getScheduledSessionId(session)]
  if (!reference || reference === id) return id
  const named = rooms.filter((room) => roomIdentifiers(room).includes(reference))
  const room =
    named.find((one) => firstText(one, 'id', '_id') === reference) ??
    named.find((one) => firstText(one, 'session_type', 'sessionType', 'currentStatus')) ??
    named[0]
  return firstText(roomLinkParts(room ?? {}), 'roomId', 'roomKey', 'roomSlug')
}

interface LiveRoomQuestion {
  liveSessions: readonly SessionRecord[]
  rooms: readonly Room[]
  canAccessRoom?: (roomId: string) => boolean
}

/** The rooms in which a meeting runs now, each once. Webinars and live streams are not joined as rooms. */
export function liveRoomsFromSessions({ liveSessions, rooms, canAccessRoom = () => true }: LiveRoomQuestion) {
  return liveSessions
    .filter((session) => !isBroadcastSessionType(scheduledSessionType(session)))
    .filter((session) => canAccessRoom(resolveSessionRoomId(session, rooms)))
    .map((session) => ({
      roomId: liveSessionRoomId(session, rooms),
      type: studioSessionType(scheduledSessionType(session)),
    }))
    .filter(
      ({ roomId }, position, all) => roomId && all.findIndex((other) => other.roomId === roomId) === position,
    )
}
