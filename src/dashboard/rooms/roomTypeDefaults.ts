/*
 * Two lookup tables keyed by room type: a translatable sentence that describes the type, and the
 * settings a new room of that type begins with. Both are full records over RoomType, so a type
 * added to that union does not compile until each table has an entry for it.
 */
import { text } from '@/lib/language/translate'
import type { RoomType } from '@/lib/rooms/roomTypes'

const INTERACTIVE = text('Interactive session.')

/** One line about each type, for the room editor. */
export const ROOM_TYPE_DESCRIPTIONS: Readonly<Record<RoomType, string>> = {
  meeting: text('Interactive session where everyone can join with camera and mic.'),
  podcast: text('Interactive recording session.'),
  webinar: text('Attendees join as a view-only audience. The studio adds the Start Webinar flow.'),
  workshop: INTERACTIVE,
  event: text('Attendees join as a view-only audience. Bring people on stage from the attendees panel.'),
  sales_room: INTERACTIVE,
  interview: INTERACTIVE,
  auction: text('Everyone joins with camera and mic, and can bid. Auction tools are available to the host.'),
  office_hours: text('Interactive drop-in session. New rooms start with recording off.'),
  conference: text('Interactive session for larger groups.'),
  live_stream: text('Broadcast to a view-only audience. The studio adds the Go Live / RTMP streaming flow.'),
  training: INTERACTIVE,
}

/**
 * This one object serves several types, which is why the table declares its entries Readonly: a
 * write through one type would show in the others. office_hours spreads it into a copy, so that it
 * can turn recording off for itself alone.
 */
const WITH_LOBBY = { waiting_room_enabled: true, allow_recording: true }
const OPEN = { waiting_room_enabled: false, allow_recording: true }

/** The settings that a new room of each type starts with. */
export const ROOM_TYPE_DEFAULT_SETTINGS: Readonly<Record<RoomType, Readonly<typeof OPEN>>> = {
  meeting: WITH_LOBBY,
  podcast: OPEN,
  webinar: WITH_LOBBY,
  workshop: WITH_LOBBY,
  event: OPEN,
  sales_room: WITH_LOBBY,
  interview: WITH_LOBBY,
  auction: OPEN,
  office_hours: { ...WITH_LOBBY, allow_recording: false },
  conference: OPEN,
  live_stream: OPEN,
  training: OPEN,
}
