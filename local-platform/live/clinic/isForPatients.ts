import { listOf } from '@protocol/fields'
import { isClinicTelehealthAccount } from '@/lib/rooms/clinicRoomLabel'
import { USERS } from '../../accounts/users/users'
import { type EventRecord, isVisit, readFirstText, sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import { typeOf } from '../../events/schedule/readSessionChanges'
import { eventOfGuest } from '../../events/schedule/showOfRoom'
import type { Platform } from '../../platform'
import { anyColleagueOf, isKeptOutside } from '../../workspace/rooms/pastMeetings'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { countsForNext } from '../people/presence'
import { guestsWithHosts } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { findRoomRecord } from '../rooms/roomRecords'
import { kindOfEvent } from '../session/kinds'

type Records = Pick<Platform, 'records'>

export const isOfClinic = ({ records }: Records, { ownerId }: Pick<LiveRoom, 'ownerId'>): boolean =>
  isClinicTelehealthAccount(records.of(USERS).get(ownerId))

/** Whether a room is a clinic's for visits, which opens only to people who were invited. */
export const isForVisits = ({ records }: Records, { id }: Pick<LiveRoom, 'id'>): boolean =>
  records.of(ROOMS).get(id)?.kind === 'visit'

/** Whether a room is a doctor's: for visits, or for meetings without an audience. */
const isDoctors = (platform: Records, room: { id: string; ownerId: string | null }): boolean =>
  isKeptOutside(platform, anyColleagueOf(room.ownerId), room)

/**
 * Whether patients come one after the other: in a clinic's visits, and in a doctor's personal room.
 * People who have registered for a class come together, and so do those of a public event, which has a
 * room of its own.
 */
export function isForPatients(platform: Records, room: Pick<LiveRoom, 'id' | 'ownerId' | 'state'>): boolean {
  const { state } = room
  if (state && isForVisits(platform, room)) return true
  if (state?.sessionType !== 'meeting' || !isDoctors(platform, room)) return false
  const event = sessionsIn(platform).get(state.eventId ?? '')
  return event === null || !needsRegistration(platform, event)
}

/** Whether a planned session may be called after a patient: all in a doctor's rooms that have no audience. */
export function mayNamePatient(platform: Records, session: EventRecord): boolean {
  const room = findRoomRecord(platform, readFirstText(session, 'room_id'))
  if (room?.kind === 'visit') return true
  const isMeeting = typeOf(session) === 'meeting' && !needsRegistration(platform, session)
  return room !== null && isMeeting && isDoctors(platform, room)
}

/**
 * Whether a planned session is a patient's appointment, so that its links say for whom they are: all in a
 * room for visits, and in a doctor's personal room those to which people are invited.
 */
export function isAppointment(platform: Records, session: EventRecord): boolean {
  return (
    mayNamePatient(platform, session) && (isVisit(platform, session) || listOf(session.invitees).length > 0)
  )
}

/** Whether an account runs a doctor's room, and may not see patients there. */
export function isKeptFromPatients(
  platform: Platform,
  room: Pick<LiveRoom, 'id' | 'ownerId'>,
  userId: string | null = null,
): boolean {
  const user = platform.records.of(USERS).get(userId ?? '')
  return user !== null && isKeptOutside(platform, platform.callers.describeUser(user), room)
}

/** Whether people register for a meeting, and so come together. */
export const isClass = (platform: Records, event: EventRecord): boolean =>
  kindOfEvent(event) === 'meeting' && needsRegistration(platform, event)

/** Whether a doctor gives a class now. Whoever has not registered for it may be a patient, and waits for the doctor. */
export function isInClass(platform: Records, room: Pick<LiveRoom, 'id' | 'ownerId' | 'state'>): boolean {
  const event = sessionsIn(platform).get(room.state?.eventId ?? '')
  return event !== null && isClass(platform, event) && isDoctors(platform, room)
}

/**
 * From when on the stage is about a patient whom the present people follow; null if they follow none. In a doctor's
 * personal room, people of a class or a webinar may follow one, too. During a class, that may be anybody who was let in
 * without a registration, but what the class had on stage before is for all of it.
 */
export function formerPatientSince(platform: Platform, room: LiveRoom): number | null {
  const { talks, currentVisit, attendance = {}, eventId } = room.state ?? {}
  const before = talks?.at(-2)
  if (room.isForPatients() || (before && before.since === currentVisit?.since)) return 0
  if (!before || !isInClass(platform, room)) return null
  const known = before.people.flatMap((person) => attendance[person] ?? [])
  if (known.some(({ pages }) => eventOfGuest(platform, room, pages.at(-1) ?? '') === eventId)) return null
  return Math.min(...known.map(({ stays }) => stays[0]?.from.at ?? 0))
}

/**
 * The event for which the guest has come who has been in a meeting for longest: null for none, undefined
 * if no guest is there. In a doctor's room, somebody without an event may be a patient.
 */
export function eventOfFirstGuest(platform: Platform, room: LiveRoom): string | null | undefined {
  const now = platform.clock.now()
  const [first] = guestsWithHosts(room, (one) => countsForNext(one, now)).toSorted(
    (one, other) => (one.cameAt ?? 0) - (other.cameAt ?? 0),
  )
  return first && eventOfGuest(platform, room, first.person.participantId)
}

/** Whether a doctor may expect a patient in a running meeting, or is with one. Then others who come for a class knock. */
export function mayExpectPatient(platform: Platform, room: LiveRoom): boolean {
  const { state } = room
  if (!state || !isDoctors(platform, room)) return false
  if (isForPatients(platform, room)) return true
  const meant = eventOfFirstGuest(platform, room)
  return state.sessionType === 'meeting' && meant !== undefined && meant !== state.eventId
}

/**
 * Whether nobody may watch a room's meeting, because a doctor may be with a patient, who would not know
 * of them. A registration for it changes nothing in a doctor's room: colleagues who may not see
 * patients can switch it on.
 */
export const isClosedToAudience = (
  platform: Records,
  room: Pick<LiveRoom, 'id' | 'ownerId' | 'state'>,
): boolean =>
  isForVisits(platform, room) || (room.state?.sessionType === 'meeting' && isDoctors(platform, room))
