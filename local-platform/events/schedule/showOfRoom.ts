import { noneOf } from '../../ground/storage/conditions'
import { formerRegistrationOf } from '../../live/doors/formerRegistration'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import { plannedKindOf } from '../../live/session/kinds'
import type { Platform } from '../../platform'
import { type EventRecord, isSessionOf, sessionsIn, startingWithin, STILL_TO_COME } from '../eventRecords'
import { isDue, needsRegistration, nextStartOf, readSchedule, titleOf } from '../eventSettings'
import {
  findRegistration,
  hasSeat,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
  type StoredRegistration,
} from '../registrations/registration'
import { speakersIn } from '../speakers/speakers'

const AROUND_MS = 12 * 3_600_000

/** Whether somebody may come: hosts to whose webinar nobody has registered use their room for something else. */
const isExpected = (platform: Platform, session: EventRecord): boolean =>
  !needsRegistration(platform, session) ||
  registrationsIn(platform).count({ webinarId: session.id, status: noneOf(STATUSES_WITHOUT_SEAT) }) > 0

/** The event for which somebody has come by a personal link: as one of its registered guests, or to speak there. */
export function eventOfGuest(platform: Platform, room: LiveRoom, participantId: string): string | null {
  const id = formerRegistrationOf(room, participantId) ?? ''
  const { webinarId = null } = registrationsIn(platform).get(id) ?? speakersIn(platform).get(id) ?? {}
  return webinarId
}

/** The registration for another event of somebody who has come for the one before: they take both, and stay. */
export function findNextSeat(
  platform: Platform,
  room: LiveRoom,
  participantId: string,
  nextId: string,
): StoredRegistration | null {
  const own = registrationsIn(platform).get(formerRegistrationOf(room, participantId) ?? '')
  const next = own && own.webinarId !== nextId ? findRegistration(platform, nextId, own.email) : null
  return next && hasSeat(next) ? next : null
}

interface ShowWish {
  earlyMs?: number
  /** For which guests have come already: it is that one, of whatever kind. */
  ofGuests?: string | null
  /** What the room's hosts have held before, and are still there. */
  earlier?: readonly string[]
  /** Somebody may still register. */
  mayLackPeople?: boolean
}

/**
 * The webinar or live stream that is planned in a room about now, with its start; else the next one of these hours. Its hosts
 * may simply open their room: nothing then says which event they hold, and its audience would wait outside all the time.
 */
export function findShowOfRoom(
  platform: Platform,
  { id, ownerId }: LiveRoom,
  { earlyMs = 0, ofGuests = null, earlier = [], mayLackPeople = false }: ShowWish = {},
): { next: EventRecord; startMs: number } | null {
  if (findRoomRecord(platform, id)?.kind === 'visit') return null
  const now = platform.clock.now()
  const shows = startingWithin({ from: now - AROUND_MS, before: now + AROUND_MS })
    .flatMap((time) => sessionsIn(platform).list({ ownerId, ...STILL_TO_COME, ...time }))
    .filter(
      (session) =>
        (ofGuests
          ? session.id === ofGuests
          : ['webinar', 'livestream'].includes(plannedKindOf(platform, session.id) ?? '')) &&
        !earlier.includes(session.id) &&
        isSessionOf(platform, session, id) &&
        (mayLackPeople || isExpected(platform, session)),
    )
    .map((next) => ({ next, startMs: nextStartOf(next, now) ?? Infinity }))
    .filter(({ next, startMs }) => now < startMs + readSchedule(next).durationMs && startMs < now + AROUND_MS)
    .toSorted((one, other) => one.startMs - other.startMs)
  return shows.findLast(({ startMs }) => startMs <= now + earlyMs) ?? shows[0] ?? null
}

/** What is planned in a room about now. */
function listDue(platform: Platform, { id, ownerId }: LiveRoom): EventRecord[] {
  const now = platform.clock.now()
  return startingWithin({ from: now - AROUND_MS, before: now + AROUND_MS })
    .flatMap((time) => sessionsIn(platform).list({ ownerId, ...STILL_TO_COME, ...time }))
    .filter((session) => isDue(session, now) && isSessionOf(platform, session, id))
}

const isMeeting = (platform: Platform, { id }: EventRecord): boolean =>
  plannedKindOf(platform, id) === 'meeting'

/** The ordinary meeting of a room about now that has this title: the link of its guests says no more than that. */
export const findMeetingCalled = (platform: Platform, room: LiveRoom, title: string): EventRecord | null =>
  listDue(platform, room).find(
    (session) =>
      title !== '' &&
      titleOf(session) === title &&
      isMeeting(platform, session) &&
      !needsRegistration(platform, session),
  ) ?? null

/** Whether hosts who simply open a room come for a meeting, though it may be one for webinars or live streams. */
export function isMeetingDue(platform: Platform, room: LiveRoom): boolean {
  const due = listDue(platform, room)
  return due.length > 0 && due.every((session) => isMeeting(platform, session))
}
