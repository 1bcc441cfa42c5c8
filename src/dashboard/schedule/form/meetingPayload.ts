/*
 * Checks an edited session and turns it into the record that is stored. `findMeetingFault` reports
 * the first fault, or null; `buildMeetingPayload` repeats none of those checks, so it has to run
 * on a form that passed them. It gathers the fields through `sessionFields`, adds host and status,
 * and lets `finishSessionPayload` bring the copies of each setting in line and drop what doesn't
 * belong. Both sides derive the start with `startInstantOf` from the same stored session, so the
 * instant that was checked is the one that is saved.
 */
import { type AnyRecord, firstText } from '@protocol/fields'
import type { FormFault } from '@/components/forms/useForm'
import { getRoomSlug, type Room } from '@/dashboard/rooms/room'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { isSameOpenSeries } from '@/dashboard/sessions/series/seriesRule'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { text } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { getUserId, type User } from '@/lib/session/user'
import { serverNow } from '@/lib/time/serverNow'
import { normalizeZoneName, zonedLocalToIso } from '@/lib/time/wallClock'
import {
  readNamedSettings,
  readWebinarSetting,
  writeWebinarSettings,
} from '@/public/model/webinar/settingCopies'
import { leadingWholeNumber, normalizeCapacity } from '@/public/model/webinar/settingReaders'
import { streamingSettingsToStore } from '../streaming/streamingSettings'
import { type MeetingForm, startInstantOf } from './meetingForm'

/** What a form is saved against. */
export interface SaveContext {
  /** Null for a new session. */
  stored: SessionRecord | null
  /**
   * A meeting whose room is missing from this list counts as having none, even if the form holds
   * an id.
   */
  rooms: readonly Room[]
}

/**
 * `finishSessionPayload` removes these from a webinar, even when `sessionFields` has filled them
 * in.
 */
const NOT_OF_WEBINARS = [
  'invitees',
  'emails',
  'recurringEvent',
  'frequency',
  'endDate',
  'recurrenceEndDate',
  'excludedDates',
]

/** Whether a typed length is one that a session may have. */
export function isValidDuration(typed: number | string): boolean {
  // Both ends count: 5 and 480 pass, 4 and 481 don't, whether typed as text or given as numbers.
  const minutes = leadingWholeNumber(typed)
  return minutes >= 5 && minutes <= 480
}

/**
 * Records hold several copies of each setting: this writes them all. It also drops the fields that
 * this kind of session doesn't have.
 */
export function finishSessionPayload(
  payload: AnyRecord,
  { isWebinar, stored }: { isWebinar: boolean; stored?: SessionRecord | null },
): AnyRecord {
  // Changes `payload` in place, and comes before the loop so that undefined values or unwanted
  // fields are dropped after it as well.
  writeWebinarSettings(payload, readNamedSettings(payload), stored ?? {}, { blocks: 'stale' })
  for (const [name, value] of Object.entries(payload)) {
    // Undefined means that a field isn't sent; null stays, since it empties a stored value, such
    // as a lifted seat limit.
    if (value === undefined || (isWebinar && NOT_OF_WEBINARS.includes(name))) delete payload[name]
  }
  return payload
}

/** Start and end under all their names. */
export function timeFields(start: string | null, minutes: number) {
  // From 14:00Z, 60 minutes lead to 15:00Z. A null start gives a null end instead of an invalid
  // date, on which `toISOString` would throw.
  const end = start && new Date(Date.parse(start) + minutes * 60_000).toISOString()
  return {
    scheduled_start: start,
    scheduledStartTime: start,
    startTime: start,
    scheduled_end: end,
    scheduledEndTime: end,
    endTime: end,
  }
}

/** The Studio link of a room for people outside the app; empty when the room is not among the given ones. */
export function meetingLinkOf(roomId: string, rooms: readonly Room[], type: string, title: string): string {
  const room = findSessionRoom({ room_id: roomId }, rooms)
  if (!room) return ''
  const eventName = title || firstText(room, 'name')
  return toPublicAppUrl(
    buildStudioUrl({ roomId: getUnifiedRoomId(room), roomSlug: getRoomSlug(room), type, eventName }),
  )
}

const isSeries = (form: MeetingForm) => form.session_type === 'meeting' && form.recurringEvent

/** What a series lacks, if anything. */
export function findSeriesFault(form: MeetingForm, stored: SessionRecord | null): FormFault | null {
  // Days written as YYYY-MM-DD sort as text, so 2027-03-11 falls before a first meeting on
  // 2027-03-12 and is refused, while the 12th itself passes. A stored series that
  // `isSameOpenSeries` recognizes is let through without that.
  const hasLastDay = form.endDate >= form.scheduled_start.slice(0, 10) || isSameOpenSeries(stored, form)
  return isSeries(form) && !hasLastDay
    ? { field: 'endDate', message: text('Choose a series end date on or after the first meeting.') }
    : null
}

/** The first thing that keeps the schedule dialog from saving. */
export function findMeetingFault(
  form: MeetingForm,
  { stored, rooms }: SaveContext,
  now = serverNow(),
): FormFault | null {
  if (!form.title.trim()) return { field: 'title', message: text('Title is required.') }
  if (!form.scheduled_start) return { field: 'start', message: text('Start date and time is required.') }
  if (!isValidDuration(form.duration_minutes))
    return {
      field: 'duration',
      message: text('Duration must be a whole number of minutes between 5 and 480.'),
    }
  const start = startInstantOf(form.scheduled_start, form.timezone, stored)
  if (!start) return { field: 'start', message: text('Start date and time is invalid.') }
  // Applies to new sessions alone, so that one already begun can still be corrected. A start equal
  // to `now` is refused too.
  if (!stored && Date.parse(start) <= now)
    return { field: 'start', message: text('Start date and time must be in the future.') }
  // Other kinds may go without a room.
  if (form.session_type === 'meeting' && !findSessionRoom({ room_id: form.room_id }, rooms)) {
    const message = text(
      'Choose a room for this meeting. If you have no rooms yet, create one in Rooms first.',
    )
    return { field: 'room', message }
  }
  return findSeriesFault(form, stored)
}

function seriesFields(form: MeetingForm) {
  // The last day is stored both as typed and as the instant of 23:59 in the form's zone; without a
  // series the first is empty and the second null.
  const lastDay = isSeries(form) ? form.endDate : ''
  return {
    recurringEvent: isSeries(form),
    frequency: form.frequency,
    recurrenceEndDate: lastDay,
    excludedDates: isSeries(form) ? form.excludedDates : [],
    endDate: lastDay ? zonedLocalToIso(`${lastDay}T23:59`, form.timezone) : null,
  }
}

/** What every session form stores. It names no status: correcting a title must not reopen a session that is over. */
export function sessionFields(form: MeetingForm, { stored, rooms }: SaveContext): AnyRecord {
  const { session_type, description, room_id, invitees, auto_record, require_registration } = form
  const [title, minutes] = [form.title.trim(), leadingWholeNumber(form.duration_minutes)]
  const capacity = normalizeCapacity(form.capacity_limit)
  // If the room is not among the given ones, the stored link is kept rather than wiped.
  const link = meetingLinkOf(room_id, rooms, session_type, title) || firstText(stored ?? {}, 'meeting_link')
  const ofType =
    session_type === 'webinar'
      ? writeWebinarSettings(
          {},
          { allow_q_and_a: form.allow_q_and_a, allow_polls: form.allow_polls },
          stored ?? {},
        )
      : { meeting_link: link, meetingLink: link }
  // Spread first, `ofType` yields to the named fields below. An emptied seat limit is sent as null
  // only if the stored session had one; otherwise the field is left out.
  return {
    ...ofType,
    session_type,
    roomType: themeOfSessionType(session_type).label,
    title,
    description,
    room_id,
    timezone: normalizeZoneName(form.timezone),
    ...timeFields(startInstantOf(form.scheduled_start, form.timezone, stored), minutes),
    scheduled_time: form.scheduled_start.slice(11),
    duration_minutes: minutes,
    ...seriesFields(form),
    invitees,
    emails: invitees.map(({ email }) => email),
    auto_record,
    require_registration,
    show_attendee_list: form.show_attendee_list,
    show_attendee_count: form.show_attendee_count,
    ...((capacity !== null || readWebinarSetting(stored, 'capacity_limit') !== null) && {
      capacity_limit: capacity,
    }),
    ...(session_type === 'live_stream' && {
      streaming_settings: streamingSettingsToStore(form.streaming_settings),
    }),
  }
}

/** What the schedule dialog stores. */
export function buildMeetingPayload(form: MeetingForm, context: SaveContext, user: User | null): AnyRecord {
  const [stored, me] = [context.stored ?? {}, { ...user }]
  const isWebinar = form.session_type === 'webinar'
  // A stored host stays, so a colleague who edits the session doesn't become its host. The
  // undefined status of a stored session is removed by `finishSessionPayload`.
  const payload = {
    ...sessionFields(isWebinar ? { ...form, room_id: '' } : form, context),
    host_id: firstText(stored, 'host_id') || getUserId(user),
    host_name: firstText(stored, 'host_name') || firstText(me, 'full_name', 'name'),
    host_email: firstText(stored, 'host_email') || firstText(me, 'email'),
    status: context.stored ? undefined : 'scheduled',
  }
  return finishSessionPayload(payload, { isWebinar, stored })
}
