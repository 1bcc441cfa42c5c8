import { text } from '../language/text'

export const ROOM_TYPE_LABELS = {
  meeting: text('Meeting'),
  podcast: text('Podcast'),
  webinar: text('Webinar'),
  workshop: text('Workshop'),
  event: text('Event'),
  sales_room: text('Sales Room'),
  interview: text('Interview'),
  auction: text('Auction'),
  office_hours: text('Office Hours'),
  conference: text('Conference'),
  live_stream: text('Live Stream'),
  training: text('Training'),
} as const

export type RoomType = keyof typeof ROOM_TYPE_LABELS

const ROOM_TYPE_BY_LABEL: ReadonlyMap<string, RoomType> = new Map(
  Object.entries(ROOM_TYPE_LABELS).map(([type, label]) => [label, type as RoomType]),
)

function toText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

type LooseRecord = Readonly<Record<string, unknown>>

const TYPE_FIELDS = ['roomType', 'type', 'session_type', 'sessionType', 'event_type', 'eventType'] as const
const LIVE_STREAM_NAMES = new Set(['live_stream', 'livestream', 'stream'])

/** The type of any room, session or event record, whichever field and spelling it uses. */
export function roomTypeOfRecord(record: object | null | undefined): RoomType {
  const fields = (record ?? {}) as LooseRecord
  const name = TYPE_FIELDS.map((field) => toText(fields[field])).find(Boolean) ?? 'meeting'
  const type =
    ROOM_TYPE_BY_LABEL.get(name) ??
    name
      .trim()
      .toLowerCase()
      .replaceAll(/[-\s]+/g, '_')
  if (LIVE_STREAM_NAMES.has(type)) return 'live_stream'
  return Object.hasOwn(ROOM_TYPE_LABELS, type) ? (type as RoomType) : 'meeting'
}

/** The record as a webinar or as a meeting; a record that already is one comes back as it is. */
export function withRoomTypeFamily<Room extends object>(room: Room, family: string | null | undefined): Room {
  const isWebinar = family === 'webinar'
  if (!room || !family || (roomTypeOfRecord(room) === 'webinar') === isWebinar) return room
  const label = isWebinar ? ROOM_TYPE_LABELS.webinar : ROOM_TYPE_LABELS.meeting
  const fields = room as LooseRecord
  const filled = [...TYPE_FIELDS, 'room_type'].filter((field) => fields[field])
  return { ...room, ...Object.fromEntries(filled.map((field) => [field, label])), roomType: label }
}

interface RoomRecord {
  _id?: unknown
  id?: unknown
  roomId?: unknown
  is_active?: unknown
  isActive?: unknown
}

function isSameId(id: unknown, other: unknown): boolean {
  return toText(id) !== '' && toText(id) === toText(other)
}

/** Whether a reference, by database id or by public id, means this room. */
export function isSameRoom(
  room: RoomRecord | null | undefined,
  reference: { roomDbId?: unknown; roomId?: unknown } | null | undefined,
): boolean {
  if (!room || !reference) return false
  return isSameId(room._id || room.id, reference.roomDbId) || isSameId(room.roomId, reference.roomId)
}

/** Whether a room can be the default of a new session: it exists on the server and nobody switched it off. */
export function isUsableRoom(room: RoomRecord | null | undefined): boolean {
  return !!(room?._id || room?.id) && (room.is_active ?? room.isActive) !== false
}
