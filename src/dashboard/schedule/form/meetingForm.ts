import { type AnyRecord, firstText, listOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { isRoomActive, type Room } from '@/dashboard/rooms/room'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { type SeriesForm, seriesLastDay } from '@/dashboard/sessions/series/seriesRule'
import { scheduledSessionType, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { firstRoomFor } from '@/entry/prejoin/rooms/firstRoomFor'
import { text } from '@/lib/language/translate'
import type { User } from '@/lib/session/user'
import { serverNow } from '@/lib/time/serverNow'
import {
  isoToZonedLocal,
  normalizeZoneName,
  shiftDaysInZone,
  zonedDayOf,
  zonedLocalToIso,
} from '@/lib/time/wallClock'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { firstStartInZone, nextFullHourInZone, planningZoneOf } from '@/public/model/webinar/wizardState'
import { readStreamingSettings, type StreamingSettings } from '../streaming/streamingSettings'

export const LONGEST_TITLE = 100
export const longestDescription = (type: string): number => (type === 'live_stream' ? 1550 : 500)

export interface Invitee {
  email: string
  name: string
  status: string
}

/** A session while it is edited. Its times are "YYYY-MM-DDTHH:mm" on the clocks of its zone. */
export interface MeetingForm extends SeriesForm {
  session_type: string
  title: string
  description: string
  room_id: string
  duration_minutes: number | string
  invitees: readonly Invitee[]
  auto_record: boolean
  require_registration: boolean
  capacity_limit: number | string | null
  show_attendee_list: boolean
  show_attendee_count: boolean
  allow_q_and_a: boolean
  allow_polls: boolean
  streaming_settings: StreamingSettings
}

/** The first start of a stored session; of a series that of its first meeting. */
const storedStartOf = (session: SessionRecord | null | undefined): string =>
  firstText(session ?? {}, 'series_start', 'scheduled_start', 'scheduledStartTime')

const readInvitee = ({ email, name, status }: AnyRecord): Invitee => ({
  email: trimmedTextOf(email),
  name: textOf(name),
  status: textOf(status) || 'pending',
})

/** The form's values for a stored session. One without a zone is shown in the user's. */
export function meetingFormFromSession(session: SessionRecord, user?: object | null): MeetingForm {
  const settings = readWebinarSettings(session)
  const timezone = session.timezone ? normalizeZoneName(textOf(session.timezone)) : planningZoneOf(user)
  return {
    session_type: scheduledSessionType(session),
    title: settings.title,
    description: settings.description,
    room_id: settings.room_id,
    scheduled_start: isoToZonedLocal(storedStartOf(session), timezone),
    duration_minutes: settings.duration_minutes,
    timezone,
    invitees: listOf(session.invitees)
      .map(recordOf)
      .map(readInvitee)
      .filter(({ email }) => email),
    recurringEvent: Boolean(session.recurringEvent),
    frequency: textOf(session.frequency) || 'weekly',
    endDate: seriesLastDay(session, timezone),
    excludedDates: listOf(session.excludedDates).map(textOf),
    auto_record: settings.auto_record,
    require_registration: settings.require_registration,
    capacity_limit: settings.capacity_limit,
    show_attendee_list: settings.show_attendee_list,
    show_attendee_count: settings.show_attendee_count,
    allow_q_and_a: settings.allow_q_and_a,
    allow_polls: settings.allow_polls,
    streaming_settings: readStreamingSettings(session.streaming_settings),
  }
}

interface NewSession {
  type?: string
  day?: string | null
  rooms?: readonly Room[]
  user?: User | null
}

/** A new session: at the next full hour, in a room that is in use. */
export function meetingFormDefaults({
  type = 'meeting',
  day,
  rooms = [],
  user,
}: NewSession = {}): MeetingForm {
  const blank = meetingFormFromSession({ session_type: type }, user)
  const { dateValue, timeValue } = firstStartInZone(blank.timezone, day)
  // A live stream can have a room of its own, so it needs no colleague's quick room.
  const isSuitable = (room: Room) => isRoomActive(room) && !(type === 'live_stream' && room.makerName)
  return {
    ...blank,
    scheduled_start: `${dateValue}T${timeValue}`,
    room_id: getUnifiedRoomId(firstRoomFor(user, rooms.filter(isSuitable)) ?? {}),
  }
}

/**
 * The instant of the form's start. An untouched start keeps the stored instant, because clocks that
 * are set back show the same time twice.
 */
export function startInstantOf(start: string, zone: string, stored?: SessionRecord | null): string | null {
  const reference = storedStartOf(stored)
  const isUntouched = start !== '' && isoToZonedLocal(reference, zone) === start
  return isUntouched ? new Date(reference).toISOString() : zonedLocalToIso(start, zone)
}

/** Starts that are one press away, on the clocks of a zone. */
export function quickStarts(zone: string, now = serverNow()) {
  const { dateValue, timeValue } = nextFullHourInZone(zone, now)
  const local = isoToZonedLocal(now, zone)
  const tomorrow = zonedDayOf(shiftDaysInZone(now, 1, zone), zone)
  const tonight = `${local.slice(0, 10)}T19:00`
  return [
    { label: text('Next hour'), start: `${dateValue}T${timeValue}` },
    tonight > local
      ? { label: text('Tonight 7pm'), start: tonight }
      : { label: text('Tomorrow 7pm'), start: `${tomorrow}T19:00` },
    { label: text('Tomorrow 9am'), start: `${tomorrow}T09:00` },
    { label: text('Tomorrow 2pm'), start: `${tomorrow}T14:00` },
  ]
}
