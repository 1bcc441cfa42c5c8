import { type AnyRecord, firstText, numberOf } from '@protocol/fields'
import { normalizeSessionTypeKey } from '@protocol/roles'
import { text } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { getPublicAppOrigin, toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { heldStartOf } from '@/public/model/event-state/heldStart'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import { nextSeriesStart, sessionDurationMs } from './series/seriesRule'

/** A scheduled meeting, webinar or live stream as the API answers it. */
export type SessionRecord = Readonly<AnyRecord>

export type SessionStatus = 'draft' | 'cancelled' | 'completed' | 'live' | 'scheduled'

const START_FIELDS = [
  'scheduled_start',
  'scheduledStartTime',
  'scheduled_start_time',
  'startTime',
  'start_time',
  'startedAt',
  'started_at',
]
const END_FIELDS = ['scheduled_end', 'scheduledEndTime', 'scheduled_end_time', 'endTime', 'end_time']

/** The session's id; empty when it has none. */
export const getScheduledSessionId = (session: SessionRecord): string =>
  firstText(session, 'id', '_id', 'webinar_id', 'webinarId')

/** "meeting", "webinar", "live_stream", or whatever other key the record holds. */
export const scheduledSessionType = (session: SessionRecord): string =>
  normalizeSessionTypeKey(
    firstText(session, 'session_type', 'sessionType', 'roomType', 'room_type', 'type'),
  ) || 'meeting'

/** Whether people watch a session of this type rather than take part. */
export const isBroadcastSessionType = (type: string): boolean =>
  normalizeSessionTypeKey(type) === 'webinar' || isLiveStreamType(type)

/** Whether people can register for a session: for a live stream, once its host asks for it. */
export function hasRegistrants(session: SessionRecord): boolean {
  const type = scheduledSessionType(session)
  return ['webinar', 'meeting'].includes(type) || session.require_registration === true
}

/** A type as Studio links spell it. */
export const studioSessionType = (type: string): string => (type === 'live_stream' ? 'livestream' : type)

/** Where the session stands now, in the dashboard's words. */
export function scheduledSessionStatus(session: SessionRecord): SessionStatus {
  // A series can be live in its room while its own record doesn't say so.
  if (session.series_live_start) return 'live'
  const status = normalizeEventStatus(session)
  if (status === 'published') return 'scheduled'
  return status === 'ended' ? 'completed' : status
}

/**
 * Who has invited the user to their webinar, or to the room that runs; empty for an own one. Anybody can invite anybody,
 * and call it what they like. So lists say whose it is.
 */
export const invitingHostOf = (entry: SessionRecord): string =>
  entry.presenterOnly === true ? firstText(entry, 'ownerName') : firstText(entry.roomAccess, 'invitedBy')

/** What the session is called. */
export const scheduledSessionTitle = (session: SessionRecord): string =>
  firstText(session, 'title', 'roomName', 'name') || text('Untitled webinar')

/** A date from a record's field; null for what is none. */
export function parseSessionDate(value: unknown): Date | null {
  const date = new Date(value instanceof Date || typeof value === 'string' ? value : numberOf(value) || NaN)
  return Number.isNaN(date.getTime()) ? null : date
}

const firstDate = (session: SessionRecord, fields: string[]) =>
  parseSessionDate(fields.map((field) => session[field]).find(Boolean))

/** When the session starts, or has started; of a series, its current or next meeting. */
export const scheduledSessionStart = (session: SessionRecord): Date | null =>
  nextSeriesStart(session) ?? parseSessionDate(heldStartOf(session)) ?? firstDate(session, START_FIELDS)

/** Since when a running session has been on, as far as it is known. */
export const liveSinceOf = (session: SessionRecord): Date | null =>
  parseSessionDate(session.series_live_since || session.started_at || session.startedAt)

/** When the session is planned to end. */
export function scheduledSessionEnd(session: SessionRecord): Date | null {
  const start = nextSeriesStart(session)
  return start ? new Date(+start + sessionDurationMs(session)) : firstDate(session, END_FIELDS)
}

/** The path of the session's registration page; empty for a session without an id. */
export function registrationPathOf(session: SessionRecord): string {
  const id = getScheduledSessionId(session)
  return id && `/Register?webinar_id=${encodeURIComponent(id)}`
}

/** The registration page as an address that can be sent to people; empty when there is none. */
export function scheduledSessionRegistrationUrl(session: SessionRecord): string {
  const link = firstText(session, 'registration_link', 'registrationLink') || registrationPathOf(session)
  const origin = getPublicAppOrigin()
  const url = link && origin ? parseUrl(link, origin) : null
  return url ? toPublicAppUrl(url.pathname + url.search + url.hash) : link
}

/** How many people have registered; 0 when that is not known. */
export const scheduledSessionRegistrantCount = (session: SessionRecord): number =>
  numberOf(session.registrant_count, numberOf(session.registered_count))

/** How many registrations wait for the host's approval. */
export const scheduledSessionAwaitingApproval = (session: SessionRecord): number =>
  numberOf(session.awaiting_approval_count)

/** Whether a session in this state is still to come or running. */
export const isOpenSessionStatus = (status: string): boolean =>
  !['draft', 'cancelled', 'canceled', 'completed', 'ended'].includes(status)

/** Whether a session in this state is running. */
export const isLiveSessionStatus = (status: string): boolean => status === 'live' || status === 'in_progress'

/** The fields that mark a session as ended. */
export function endedSessionPatch(now = new Date()) {
  const moment = now.toISOString()
  return {
    status: 'completed',
    current_status: 'ended',
    currentStatus: 'ended',
    ended_at: moment,
    endedAt: moment,
  }
}
