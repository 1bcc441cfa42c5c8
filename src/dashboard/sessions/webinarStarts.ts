/*
 * Picks out the webinars that a user could start and orders them for lists. Both exported
 * selections go through `startableWebinars`, which normalizes the records, drops those without a
 * start or an open status, applies `canStart` and sorts by start. Each then applies its own time
 * window, from which live webinars are exempt.
 */
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import type { Room } from '@/dashboard/rooms/room'
import { serverNow } from '@/lib/time/serverNow'
import * as read from './sessionRecord'
import { findSessionRoom, webinarStartUrl } from './sessionRooms'

/** A session with what every list shows of it, read once. */
export const normalizeScheduledSession = (session: read.SessionRecord, rooms: readonly Room[] = []) => ({
  ...session,
  id: read.getScheduledSessionId(session),
  title: read.scheduledSessionTitle(session),
  session_type: read.scheduledSessionType(session),
  status: read.scheduledSessionStatus(session),
  start: read.scheduledSessionStart(session),
  end: read.scheduledSessionEnd(session),
  room: findSessionRoom(session, rooms),
  startUrl: webinarStartUrl(session, rooms),
  registrationUrl: read.scheduledSessionRegistrationUrl(session),
  registrantCount: read.scheduledSessionRegistrantCount(session),
})

/**
 * The intersection keeps a normalized session usable wherever a raw record is expected, and lets
 * `canStart` read raw fields such as `presenterOnly`.
 */
export type ScheduledSession = ReturnType<typeof normalizeScheduledSession> & read.SessionRecord

interface StartOptions {
  now?: Date
  canStart?: (session: ScheduledSession) => boolean
}

/**
 * The 0 only satisfies the type here: `startableWebinars` removes sessions without a start before
 * it sorts.
 */
const startMs = (session: ScheduledSession): number => session.start?.getTime() ?? 0
const isLive = (session: ScheduledSession): boolean => read.isLiveSessionStatus(session.status)

/**
 * Unless the caller passes its own `canStart`, sessions flagged `presenterOnly` are left out.
 */
function startableWebinars(
  sessions: readonly read.SessionRecord[],
  rooms: readonly Room[],
  canStart: StartOptions['canStart'] = (session) => !session.presenterOnly,
): ScheduledSession[] {
  // The type is checked on the raw record first, so rooms and links are looked up for webinars
  // only.
  return sessions
    .filter((session) => read.scheduledSessionType(session) === 'webinar')
    .map((session) => normalizeScheduledSession(session, rooms))
    .filter((session) => session.start && read.isOpenSessionStatus(session.status) && canStart(session))
    .toSorted((one, other) => startMs(one) - startMs(other))
}

/** The webinars that run or start within the coming days, the live ones first. */
export function upcomingWebinarStarts(
  sessions: readonly read.SessionRecord[],
  rooms: readonly Room[],
  { now = new Date(serverNow()), days = 30, canStart }: StartOptions & { days?: number } = {},
): ScheduledSession[] {
  // Both ends of the window count. A webinar whose start has passed stays while its end is not
  // before `now`; without an end it drops out unless it is live.
  const isAhead = (session: ScheduledSession) =>
    startMs(session) >= now.getTime()
      ? startMs(session) <= now.getTime() + days * DAY_MS
      : session.end !== null && session.end >= now
  // `toSorted` is stable, so the live group and the rest each keep their order by start.
  return startableWebinars(sessions, rooms, canStart)
    .filter((session) => isLive(session) || isAhead(session))
    .toSorted((one, other) => Number(isLive(other)) - Number(isLive(one)))
}

/** The webinars that are live, about to start, or overdue by a little, in order of start. */
export function startingSoonWebinars(
  sessions: readonly read.SessionRecord[],
  rooms: readonly Room[],
  {
    now = new Date(serverNow()),
    minutes = 5,
    graceMinutes = 30,
    canStart,
  }: StartOptions & { minutes?: number; graceMinutes?: number } = {},
): ScheduledSession[] {
  // With the defaults, a webinar planned for 10:00 is listed from 9:55 through 10:30. A live one
  // is listed however long ago it started.
  return startableWebinars(sessions, rooms, canStart).filter((session) => {
    const minutesAhead = (startMs(session) - now.getTime()) / MINUTE_MS
    return isLive(session) || (minutesAhead >= -graceMinutes && minutesAhead <= minutes)
  })
}
