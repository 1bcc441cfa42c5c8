import { listOf, recordOf, textOf } from '@protocol/fields'
import { noneOf } from '../../ground/storage/conditions'
import { formerRegistrationOf } from '../../live/doors/formerRegistration'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import { kindOfEvent } from '../../live/session/kinds'
import type { Platform } from '../../platform'
import {
  appointmentIdOf,
  type EventRecord,
  isSessionOf,
  readFirstText,
  sessionsIn,
  startingWithin,
  STILL_TO_COME,
} from '../eventRecords'
import {
  isDue,
  isForOne,
  isPastAppointment,
  needsRegistration,
  nextStartOf,
  readSchedule,
  titleOf,
} from '../eventSettings'
import {
  findRegistration,
  hasSeat,
  registrationsIn,
  STATUSES_WITHOUT_SEAT,
  type StoredRegistration,
} from '../registrations/registration'
import { speakersIn } from '../speakers/speakers'

const AROUND_MS = 12 * 3_600_000

/**
 * Whether anybody may come to a session. If nobody has registered for a webinar, its hosts are
 * using the room for something else.
 */
const isExpected = (platform: Platform, session: EventRecord): boolean =>
  !needsRegistration(platform, session) ||
  registrationsIn(platform).count({ webinarId: session.id, status: noneOf(STATUSES_WITHOUT_SEAT) }) > 0

/** The event of a participant's personal link, as a registrant or as a speaker. */
export function eventOfGuest(platform: Platform, room: LiveRoom, participantId: string): string | null {
  const id = formerRegistrationOf(room, participantId) ?? ''
  const { webinarId = null } = registrationsIn(platform).get(id) ?? speakersIn(platform).get(id) ?? {}
  return webinarId
}

/**
 * Finds the registration for the next event of a person who is in the room for the previous one.
 * They stay for both.
 */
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
  /** The event that present guests came for. If set, only this one fits, of any kind. */
  ofGuests?: string | null
  /** Events that the room's present hosts have held before. */
  earlier?: readonly string[]
  /** Also includes events without registrants, because somebody may still register. */
  mayLackPeople?: boolean
}

/**
 * The webinar or live stream that is planned in a room now, or else the next one within some hours.
 * Hosts may just open their room, without saying which event they hold. Without this, the audience
 * would wait outside.
 */
export function findShowOfRoom(
  platform: Platform,
  { id, ownerId }: LiveRoom,
  { earlyMs = 0, ofGuests = null, earlier = [], mayLackPeople = false }: ShowWish = {},
): { next: EventRecord; startMs: number } | null {
  if (findRoomRecord(platform, id)?.kind === 'visit') return null
  const now = platform.clock.now()
  const isShow = (session: EventRecord) => ['webinar', 'livestream'].includes(kindOfEvent(session) ?? '')
  const isMeant = (session: EventRecord) => (ofGuests ? session.id === ofGuests : isShow(session))
  const shows = startingWithin({ from: now - AROUND_MS, before: now + AROUND_MS })
    .flatMap((time) => sessionsIn(platform).list({ ownerId, ...STILL_TO_COME, ...time }))
    .filter(
      (session) =>
        isMeant(session) &&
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

const isMeeting = (session: EventRecord): boolean => kindOfEvent(session) === 'meeting'

const guestsOf = (session: EventRecord): string[] =>
  listOf(session.invitees).map((invitee) => textOf(recordOf(invitee).email))

const MAX_OF_TITLE = 200

/**
 * The meeting for which somebody comes by the link that they got for this one. Once that is over or called off, it
 * is the next one of that title to which they are invited, too: many come to their next lesson by the link of the last.
 * Null if it is over, and none is planned.
 */
export function findLinkedMeeting(platform: Platform, id: string): EventRecord | null {
  const now = platform.clock.now()
  const named = sessionsIn(platform).get(id)
  if (!named) return null
  const isOver = isPastAppointment(named, now)
  if (!isOver && named.status !== 'cancelled') return named
  const { ownerId, title } = named
  const soonest = { orderBy: 'scheduledStart', limit: MAX_OF_TITLE } as const
  const isOfSame = (session: EventRecord) =>
    !isPastAppointment(session, now) && guestsOf(session).some((guest) => guestsOf(named).includes(guest))
  return (
    startingWithin({ from: now - AROUND_MS })
      .flatMap((time) => sessionsIn(platform).list({ ownerId, title, ...STILL_TO_COME, ...time }, soonest))
      .find(isOfSame) ?? (isOver ? null : named)
  )
}

/**
 * What a guest's link names. A patient's names the appointment, and others their meeting: many may have one title. Older links
 * only contain the title, and that of the day when the guest was invited. A room's own link names nothing.
 */
export interface MeetingLink {
  title: string
  eventId: string
  appointmentId?: string
}

/** The ordinary meeting that is planned in a room now, and for which a guest's link was made. */
export function findMeetingOfLink(
  platform: Platform,
  room: LiveRoom,
  { title, eventId, appointmentId }: MeetingLink,
): EventRecord | null {
  if (!title && !appointmentId) return null
  const isOrdinary = (session: EventRecord) => isMeeting(session) && !needsRegistration(platform, session)
  const meetings = listDue(platform, room).filter(isOrdinary)
  if (appointmentId) return meetings.find((session) => appointmentIdOf(session) === appointmentId) ?? null
  const invitedTo = findLinkedMeeting(platform, eventId)
  const isOn = invitedTo !== null && !['draft', 'cancelled'].includes(readFirstText(invitedTo, 'status'))
  // Its host may have ended it before its time was up, as when they had opened it by mistake.
  const isNow = isOn && isDue({ ...invitedTo, endedAt: null }, platform.clock.now())
  if (isNow && isSessionOf(platform, invitedTo, room.id)) return isOrdinary(invitedTo) ? invitedTo : null
  // Whoever comes back to a meeting that runs over its time doesn't come for the next one of that title.
  if (isOn && invitedTo.id === room.state?.eventId) return null
  return (
    meetings.find((session) => titleOf(session) === title) ??
    meetings.find(
      (session) => listOf(session.earlierTitles).includes(title) && !isForOne(platform, session),
    ) ??
    null
  )
}

/**
 * Whether hosts who just open a room come for a meeting. The room itself may be one for webinars or
 * live streams.
 */
export function isMeetingDue(platform: Platform, room: LiveRoom): boolean {
  const due = listDue(platform, room)
  return due.length > 0 && due.every(isMeeting)
}
