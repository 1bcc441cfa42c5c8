import { firstField, firstText, idText, listOf, numberOf, recordOf, type AnyRecord } from '@protocol/fields'
import { getMemberRoomIds, memberHasAllRooms, TEAM_ROLES, type TeamSubject } from '@protocol/teamRoles'
import { text, type Translate } from '@/lib/language/translate'
import { isReservedPathSegment } from '@/lib/links/isReservedPathSegment'
import { buildStudioUrl } from '@/lib/links/studioUrl'

/** A room as the API, the console or the list of studio rooms hands it over; a field may come under several names. */
export type Room = Readonly<AnyRecord>

/** The identity of a room in lists. */
export const getRoomKey = (room: Room): string =>
  firstText(room, 'id', '_id', 'roomId', 'slug', 'roomPermalink', 'name') || 'room'

/** What people call the room. Screens pass the translated fallback. */
export const getRoomName = (room: Room, fallback: string = text('Untitled Room')): string =>
  firstText(room, 'name', 'roomName', 'room_name', 'title') || fallback

/** The room in a list to choose from. A colleague's quick room may have the same name as one's own. */
export const getRoomChoiceName = (room: Room): string =>
  [getRoomName(room), firstText(room, 'makerName')].filter(Boolean).join(' · ')

/** The room's segment in its address. */
export const getRoomSlug = (room: Room): string =>
  firstText(room, 'slug', 'roomPermalink', 'roomId') || 'room'

/** Only an explicit false switches a room off. */
export const isRoomActive = (room: Room): boolean => firstField(room, 'is_active', 'isActive') !== false

/** Whether patients are seen in the room, and the user isn't one of the clinic's doctors. */
export const isClosedToViewer = (room: Room): boolean => room.isClosedToViewer === true

/** Whether guests need the room's password. */
export const isRoomProtected = (room: Room): boolean =>
  Boolean(recordOf(room.settings).password_protected || room.requirePassword || room.require_password)

/** Whether hosts can record in the room. */
export const isRecordingAllowed = (room: Room): boolean =>
  (recordOf(room.settings).allow_recording ?? room.allowRecording) !== false

/** Every id under which other records may name the room. */
export const getRoomIdCandidates = (room: Room): string[] =>
  ['id', '_id', 'roomId', 'room_id', 'meetingId', 'meeting_id']
    .map((name) => idText(room[name]))
    .filter(Boolean)

function findById<Item extends object>(items: readonly Item[], id: string): Item | null {
  return (id && items.find((item) => firstText(item, 'id', '_id') === id)) || null
}

/** The room's default brand kit among the given ones. */
export const findRoomBrandKit = <Kit extends object>(room: Room, kits: readonly Kit[]): Kit | null =>
  findById(kits, firstText(room, 'default_brand_kit_id', 'defaultBrandKitId', 'brand_kit_id', 'brandKitId'))

/** The room's default preset among the given ones. */
export const findRoomTemplate = <Preset extends object>(
  room: Room,
  presets: readonly Preset[],
): Preset | null =>
  findById(presets, firstText(room, 'default_template_id', 'defaultTemplateId', 'template_id', 'templateId'))

/** "1 session" or "1,234 sessions"; the plural sentence holds "{count}". */
export function formatCount(t: Translate, value: unknown, singular: string, plural: string): string {
  const count = numberOf(value)
  return count === 1 ? t(singular) : t(plural, { count: count.toLocaleString() })
}

/** The room's type in words: "sales_room" reads "Sales Room". */
export const formatRoomTypeLabel = (room: Room): string =>
  (firstText(room, 'roomType', 'type') || 'Meeting')
    .replaceAll('_', ' ')
    .replace(/\b\w/g, (letter) => letter.toUpperCase())

/** Whether a session runs in the room now. */
export const isRoomLive = (room: Room): boolean =>
  ['live', 'in_progress'].includes(firstText(room, 'currentStatus', 'status').toLowerCase())

/** "Live", "Inactive" or "Active", to be translated. */
export function getRoomStatusLabel(room: Room): string {
  if (isRoomLive(room)) return text('Live')
  return isRoomActive(room) ? text('Active{#room}') : text('Inactive{#room}')
}

/** How many people are in the room now. */
export const getRoomAttendeeCount = (room: Room): number =>
  Math.max(0, numberOf(recordOf(firstField(room, 'liveStats', 'live_stats')).attendees))

/** Whose room it is, in words. */
export const getRoomOwnerLabel = (room: Room): string =>
  firstText(room, 'ownerName', 'owner_name', 'host_name', 'yourName') ||
  firstText(room.roomAccess, 'workspaceName') ||
  text('Workspace')

/** Whether a team member may run the room. If the server names their role, only that counts. */
export function canManageRoom(room: Room, member: TeamSubject): boolean {
  if (room.roomAccess) return TEAM_ROLES.some((role) => role === idText(recordOf(room.roomAccess).role))
  const assigned = getMemberRoomIds(member)
  return memberHasAllRooms(member) || getRoomIdCandidates(room).some((id) => assigned.includes(id))
}

/** Whether the room exists as a studio event folder only, which has no address of its own. */
export function isFolderBackedRoom(room: Room): boolean {
  const sources = listOf(room.roomSources)
  return (
    room.roomSource === 'eventFolder' || (sources.includes('eventFolder') && !sources.includes('meeting'))
  )
}

export interface RoomLaunch {
  room: Room
  roomType?: string
  isFolderBacked?: boolean
}

/** The path that opens a room as its host: its own address where it has one, else a Studio link. */
export function buildRoomLaunchPath({
  room,
  roomType = 'meeting',
  isFolderBacked = isFolderBackedRoom(room),
}: RoomLaunch): string {
  const segment = isFolderBacked ? '' : firstText(room, 'slug', 'roomPermalink')
  if (!isReservedPathSegment(segment)) {
    const query = roomType && roomType !== 'meeting' ? `?${new URLSearchParams({ type: roomType })}` : ''
    return `/${encodeURIComponent(segment)}${query}`
  }
  return buildStudioUrl({
    roomId: firstText(room, 'id', '_id', 'roomId'),
    roomSlug: firstText(room, 'slug', 'roomPermalink', 'roomId'),
    roomKey: firstText(room, 'roomId', 'room_id', 'id', '_id'),
    type: roomType,
    host: true,
  })
}
