import { firstText, isRecord, listOf, recordOf } from '@protocol/fields'
import { normalizeSessionTypeKey } from '@protocol/roles'
import { meetingTypeOf } from '@/realtime/room/records/session/meetingTypes'
import { isFolderBackedRoom, type Room } from './room'

/** A room with the lists it was found in, and its record id in each of them. */
export type UnifiedRoom = Room & { roomSources: string[]; roomSourceIds: Record<string, string> }

const SOURCE_NAMES = ['meeting', 'eventFolder']

/** The id of a room of either kind; empty when it has none. */
export const getUnifiedRoomId = (room: Room): string => firstText(room, 'id', '_id', 'roomId', 'room_id')

/** The type of a room or session as a key; empty when it names none. */
export const getSessionTypeKey = (room: Room): string =>
  normalizeSessionTypeKey(firstText(room, 'session_type', 'sessionType', 'room_type', 'roomType', 'type'))

/** Whether people talk in it rather than watch. */
export const isInteractiveSessionType = (room: Room): boolean =>
  !['webinar', 'live_stream', 'livestream', 'stream'].includes(getSessionTypeKey(room))

/** Whether guests of a room take part. In rooms for webinars, live streams and events they only watch. */
export const isForMeetings = (room: Room): boolean =>
  (meetingTypeOf(getSessionTypeKey(room)) ?? 'meeting') === 'meeting'

/** Whether a workspace lists the room: not if it is a studio room made for a broadcast. */
export const isListedRoom = (room: Room): boolean =>
  !isFolderBackedRoom(room) || isInteractiveSessionType(room)

/** Rooms, then studio rooms, as one list without repeats. A room keeps the fields it was first seen with. */
export function mergeRoomSources(...lists: unknown[]): UnifiedRoom[] {
  const known = new Map<string, UnifiedRoom>()
  const joined: UnifiedRoom[] = []

  function add(room: Room, names: string[]): UnifiedRoom {
    const roomSourceIds = { ...recordOf(room.roomSourceIds) } as Record<string, string>
    const entry = { ...room, roomSources: listOf(room.roomSources).map(String), roomSourceIds }
    for (const name of names) known.set(name, entry)
    joined.push(entry)
    return entry
  }

  for (const [index, list] of lists.entries()) {
    const source = SOURCE_NAMES[index] ?? `source${index}`
    for (const room of listOf(list).filter(isRecord)) {
      const id = firstText(room, 'id', '_id')
      const key = firstText(room, 'roomId', 'room_id') || id
      if (!key) continue
      const entry = known.get(id) ?? known.get(key) ?? add(room, [id, key].filter(Boolean))
      if (!entry.roomSources.includes(source)) entry.roomSources.push(source)
      if (id) entry.roomSourceIds[source] ??= id
    }
  }
  return joined
}
