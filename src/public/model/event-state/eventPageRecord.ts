import { firstText, idText } from '@protocol/fields'
import { fieldsOf, firstInstant, toInstant, toKey, type EventFields, type EventLike } from '../eventFields'
import { normalizeEventStatus } from './normalizeEventStatus'

/**
 * A landing page is a record of its own beside the session that it announces. These functions find the session and
 * put its state over that of the page.
 */

const TARGET_FIELDS = [
  'registration_target_id',
  'registrationTargetId',
  'linked_meeting_id',
  'linkedMeetingId',
  'meeting_id',
  'meetingId',
  'scheduled_meeting_id',
  'scheduledMeetingId',
  'webinar_id',
  'webinarId',
  'room_id',
  'roomId',
]

/** The id that a registration for this page is filed under; empty when nobody can register for it. */
export function registrationTargetId(event: unknown): string {
  if (typeof event !== 'object' || event === null || Array.isArray(event)) return ''
  const fields = fieldsOf(event)
  return fields.session_unavailable ? '' : firstText(fields, ...TARGET_FIELDS)
}

const ROOM_FIELDS = ['room_id', 'roomId', 'meetingId', 'associatedRoomId', 'associated_room_id']

const minuteOf = (instant: number | null) => (instant === null ? null : Math.floor(instant / 60_000))

/** The session behind a landing page, which names it by its id or, in older records, by its room. */
export function findLinkedSession<Session extends object>(
  eventPage: EventLike,
  sessions: readonly Session[] = [],
): Session | null {
  const page = fieldsOf(eventPage)
  const link = firstText(page, 'linked_meeting_id', 'eventId')
  if (!link) return null
  const hasLink = (session: Session, names: readonly string[]) =>
    names.some((name) => idText(fieldsOf(session)[name]) === link)
  const named = sessions.find((session) => hasLink(session, ['id', '_id']))
  if (named) return named

  const ofRoom = sessions.filter((session) => hasLink(session, ROOM_FIELDS))
  const minute = minuteOf(firstInstant(page, 'date_time_start', 'scheduledAt'))
  const startOf = (session: Session) =>
    minuteOf(firstInstant(fieldsOf(session), 'scheduled_start', 'scheduledStartTime'))
  const atSameTime = minute === null ? [] : ofRoom.filter((session) => startOf(session) === minute)
  const [only, ...others] = atSameTime.length === 1 ? atSameTime : ofRoom
  return only && others.length === 0 ? only : null
}

const SESSION_FIELDS = [
  'replay_status',
  'replay_access',
  'replay_share_token',
  'replay_signup',
  'require_registration_for_replay',
]

const pick = (fields: EventFields, names: readonly string[]) =>
  Object.fromEntries(names.map((name) => [name, fields[name]]))

const withStatus = (status: string) => ({
  status,
  current_status: status,
  currentStatus: status,
  is_live: status === 'live',
  is_ended: status === 'ended',
})

const NOT_ENDED = { ended_at: null, endedAt: null }

/** The narrower of two windows. A limit that neither record has is left out. */
function narrowWindow(page: EventFields, session: EventFields): Record<string, string> {
  const bound = (name: string, choose: (...instants: number[]) => number) => {
    const instants = [page[name], session[name]].map(toInstant).filter((instant) => instant !== null)
    return instants.length > 0 ? { [name]: new Date(choose(...instants)).toISOString() } : {}
  }
  return {
    ...bound('registration_opens_at', Math.max),
    ...bound('registration_closes_at', Math.min),
    ...bound('replay_available_until', Math.min),
  }
}

/**
 * A landing page with the live state of its session. A page that the host has made unavailable
 * stays so, whatever the session does.
 */
export function mergeEventPageWithSession(
  eventPage: EventLike,
  session: EventLike = null,
): Record<string, unknown> {
  const page = fieldsOf(eventPage)
  const pageStatus = toKey(page.page_status) || toKey(page.status) || 'draft'
  const own = { ...page, page_status: pageStatus, is_event_page: true }
  if (!session) return own

  const fields = fieldsOf(session)
  const lifecycle = normalizeEventStatus(session)
  const isTakenBack = ['draft', 'cancelled', 'canceled'].includes(pageStatus) && lifecycle !== 'cancelled'
  const hasEnded = lifecycle === 'ended' && !isTakenBack
  return {
    ...own,
    ...pick(fields, SESSION_FIELDS),
    ...withStatus(isTakenBack ? pageStatus : lifecycle),
    ...(hasEnded ? pick(fields, ['ended_at', 'endedAt']) : NOT_ENDED),
    ...narrowWindow(page, fields),
    ...(isTakenBack && { page_unavailable: true }),
  }
}

const PUBLIC_STATE_FIELDS = [
  'page_unavailable',
  'session_unavailable',
  'registration_state',
  'registration_not_required',
  'registration_opens_at',
  'registration_closes_at',
  'registration_target_id',
  'replay_status',
  'replay_access',
  'replay_share_token',
  'replay_signup',
  'replay_available_until',
]

/** A landing page with its state from the server, whose fields count even when they are empty. */
export function overlaySessionState(eventPage: EventLike, publicState: EventLike): Record<string, unknown> {
  const page = fieldsOf(eventPage)
  if (!publicState) return { ...page }
  const state = fieldsOf(publicState)
  const carried = PUBLIC_STATE_FIELDS.filter((name) => state[name] !== undefined)
  const status = 'status' in state ? state.status : page.status
  return {
    ...page,
    ...pick(state, carried),
    status,
    current_status: state.status,
    currentStatus: state.status,
    is_live: state.status === 'live',
    is_ended: state.status === 'ended',
    ...NOT_ENDED,
    page_status: page.page_status ?? page.status,
    is_event_page: true,
  }
}
