import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { timeTogether } from '../doors/endedFor'
import type { LivePlatform } from '../live'
import { type Company, companyIn, companySince, newCompany, withPerson } from '../people/companies'
import { isConnected } from '../people/presence'
import { isOfOtherAppointment, knockOf, personAt, type PersonId } from '../people/recognise'
import type { RoomAttendance } from '../people/stays'
import { nextMoment } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { dropRole, runsRoom } from '../rooms/roles'
import { standingOf } from '../rooms/roomRecords'
import type { RoomState } from '../rooms/roomState'
import type { RoomCaller } from '../socket/roomCaller'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { currentHandoffOf, isActive, listPatients } from './handoffs'
import { isForVisits } from './isForPatients'
import { mayHaveLostAppointment } from './visitDoor'

/**
 * The visit of the patient whom the doctor sees now, and of people who came along. A sitting may have
 * several, one after the other.
 */
export interface CurrentVisit extends Company {
  /** The appointment by whose link the patient came. */
  appointmentId?: string
}

/** Whether an id is that of a doctor of the clinic, or of the specialist. They may be absent. */
function isOfStaff(platform: Platform, room: LiveRoom, state: RoomState, participantId: string): boolean {
  if (currentHandoffOf(platform, room)?.claim?.participantId === participantId) return true
  const user = platform.records.of(USERS).get(state.identities[participantId] ?? '')
  const record = platform.records.of(ROOMS).get(room.id)
  return !!user && !!record && standingOf(platform.callers.describeUser(user), record) !== null
}

/**
 * When a doctor sees the next patient, people who are gone lose their admission and their role.
 * Otherwise a page whose connection was lost, or a co-host of the last visit, could walk in. Staff
 * keep both, and so do people who were let in and are on their way, and those who belong to the next
 * visit: their phone may sleep for a moment.
 */
export function shutOutFormerPatients(
  platform: Platform,
  room: LiveRoom,
  state: RoomState,
  next: readonly PersonId[] = [],
) {
  const onTheirWay = new Set(Array.from(waitingRoomOf(room).entries.values(), ({ enteredAs }) => enteredAs))
  const isGone = (id: string) =>
    !room.participantOf(id)?.socket &&
    !next.includes(personAt(state, id)) &&
    !onTheirWay.has(id) &&
    !isOfStaff(platform, room, state, id)
  state.admittedIds = state.admittedIds.filter((id) => !isGone(id))
  for (const id of Object.keys(state.identities)) if (isGone(id)) dropRole(state, id)
}

/**
 * While a patient is with the doctor, or several wait, nobody may come in just because the doctor
 * opens the door.
 */
export function holdThoseWaiting(room: LiveRoom) {
  const waiting = waitingRoomOf(room)
  for (const { guest, decision } of waiting.entries.values()) {
    if (decision || guest.isHandoffClaimant || guest.requiresHostDecision) continue
    guest.requiresHostDecision = true
    waiting.changed()
  }
}

/** A doctor may let in the next patient while the one before says goodbye. */
export const GOODBYE_MS = 3 * 60_000
/** People who come together are let in with one press, or shortly after each other. */
const AT_ONCE_MS = 60_000

/** Whether two people were invited to one appointment. It may have been given from one of them to the other. */
function isOfSameAppointment(
  platform: Platform,
  { attendance }: RoomState,
  one: PersonId,
  other: PersonId,
): boolean {
  const { [one]: ofOne, [other]: ofOther } = attendance
  if (!ofOne?.appointmentId || ofOne.appointmentId !== ofOther?.appointmentId) return false
  return mayHaveLostAppointment(platform, ofOne) === mayHaveLostAppointment(platform, ofOther)
}

/**
 * Whether two people were with the doctor together, such as a patient and their interpreter: for longer than a goodbye,
 * and in a room for visits also by the link of one appointment. Who has come by one link at the same time needs no longer.
 */
function haveComeTogether(platform: Platform, state: RoomState, one: PersonId, other: PersonId): boolean {
  const { [one]: ofOne, [other]: ofOther } = state.attendance
  if (!ofOne || !ofOther || isOfOtherAppointment(ofOne, ofOther)) return false
  const isOfSame = isOfSameAppointment(platform, state, one, other)
  // A doctor's personal room has talks. Its own link names no appointment.
  const isPersonalRoom = state.talks !== undefined
  if (!isOfSame && !isPersonalRoom) return false
  const togetherMs = timeTogether(ofOne.stays, ofOther.stays)
  const cameAt = ({ stays }: RoomAttendance) => stays.at(-1)?.from.at ?? 0
  const cameAtOnce = Math.abs(cameAt(ofOne) - cameAt(ofOther)) < AT_ONCE_MS
  return togetherMs > GOODBYE_MS || (isOfSame && cameAtOnce && togetherMs > 0)
}

/**
 * Whether somebody joins the company of one who has gone: they came by the link of the same appointment, and
 * others stay who were there with that one, as of a family or a planned meeting of several.
 */
const joinsCompanyOf = (
  platform: Platform,
  state: RoomState,
  person: PersonId,
  { gone, staying }: { gone: PersonId; staying: readonly PersonId[] },
): boolean =>
  isOfSameAppointment(platform, state, person, gone) &&
  staying.some((one) => haveComeTogether(platform, state, one, gone))

/** In a doctor's personal room, each visit is a talk, too. By its talks, a room knows whether its event is over. */
export function noteVisit(platform: Platform, room: LiveRoom, state: RoomState, visit: CurrentVisit) {
  state.currentVisit = visit
  if (isForVisits(platform, room)) return
  const { talks = [] } = state
  state.talks = [...(talks.at(-1)?.since === visit.since ? talks.slice(0, -1) : talks), visit]
}

/**
 * Notes that somebody has come into a clinic's room. They join the running visit if they come back
 * to it, or if all its people are still there. Otherwise a new one begins: an interpreter or a
 * relative may have stayed from the last patient. It also begins for another appointment. Returns
 * the places that are still kept for patients of the visit before.
 */
export function noteVisitor(
  platform: Platform,
  room: LiveRoom,
  state: RoomState,
  { participant, at, appointmentId }: { participant: Participant; at: number; appointmentId?: string },
): Participant[] {
  const patients = listPatients(platform, room)
  if (!patients.includes(participant)) return []
  // Who switches off the waiting room of a personal room opens it to everybody.
  if (isForVisits(platform, room)) holdThoseWaiting(room)
  const before: CurrentVisit | undefined = companyIn(state)
  const personOf = (one: Participant) => personAt(state, one.person.participantId)
  const person = personOf(participant)
  const others = patients.filter((other) => other !== participant)
  const staying = others.filter(isConnected).map(personOf)
  const known = before?.people ?? []
  const isStaying = (one: PersonId) => staying.includes(one)

  const isCalledIn = knockOf(room, participant.person.participantId) !== undefined
  // Somebody who is let in again after the others have left may be the next patient, let in too
  // early at first.
  const areOthersStaying = known.every(
    (one) => one === person || isStaying(one) || haveComeTogether(platform, state, one, person),
  )
  const isBack = before?.people.includes(person) && (!isCalledIn || areOthersStaying)
  // Somebody of another appointment, who had only stayed to say goodbye, may have gone since.
  const isTheirCompany = (one: PersonId) =>
    isStaying(one) ||
    isOfOtherAppointment(state.attendance[one] ?? {}, before ?? {}) ||
    joinsCompanyOf(platform, state, person, { gone: one, staying })
  const joinsOthers =
    staying.length > 0 &&
    known.every(isTheirCompany) &&
    !isOfOtherAppointment({ appointmentId }, before ?? {})
  if (before && (isBack || joinsOthers)) {
    const visit = withPerson(before, person)
    noteVisit(platform, room, state, { ...visit, appointmentId: before.appointmentId ?? appointmentId })
    // Somebody who comes now must not read the name of the patient before, whose connection was lost.
    const isFormer = (one: Participant) => isOfOtherAppointment(state.attendance[personOf(one)] ?? {}, before)
    return isBack ? [] : others.filter((one) => !isConnected(one) && isFormer(one))
  }
  // The first patient also gets what was prepared.
  const since = before ? at : 0
  noteVisit(platform, room, state, { ...newCompany(state, since, [person, ...staying]), appointmentId })
  return before ? others.filter((one) => !isConnected(one)) : []
}

/**
 * Whether somebody who has gone was there for the visit before, and had only stayed until the present
 * patient came. They may have said goodbye for long.
 */
export function isOfFormerVisit(platform: Platform, room: LiveRoom, gone: PersonId): boolean {
  const { state } = room
  if (!state?.currentVisit) return false
  const { since, people } = state.currentVisit
  const [patient = ''] = people
  const present = listPatients(platform, room).map(({ person }) => personAt(state, person.participantId))
  if (!people.includes(gone) || present.includes(gone) || !present.includes(patient)) return false
  const cameAt = (person: PersonId) => state.attendance[person]?.stays.at(-1)?.from.at ?? 0
  const hasStayed = cameAt(gone) < Math.min(since, cameAt(patient))
  return hasStayed && !haveComeTogether(platform, state, patient, gone)
}

/**
 * Finds the people who stay after a patient has gone, if one of them came later. That may be the next
 * patient, who was let in while the one before said goodbye, and comes first here. If it is a relative,
 * they only lose what was shown and drawn.
 */
export function findPatientsAfter(platform: Platform, room: LiveRoom, gone: PersonId): Participant[] {
  const { state } = room
  const { people = [] } = state?.currentVisit ?? {}
  if (!state || !people.includes(gone)) return []
  const personOf = ({ person }: Participant) => personAt(state, person.participantId)
  const cameAt = (person: PersonId) => state.attendance[person]?.stays[0]?.from.id ?? ''
  const staying = listPatients(platform, room)
  // The patient has only closed one of their pages.
  if (staying.some((one) => personOf(one) === gone)) return []
  const isLater = (person: PersonId) =>
    person !== people[0] &&
    cameAt(person) > cameAt(gone) &&
    !haveComeTogether(platform, state, person, gone) &&
    !joinsCompanyOf(platform, state, person, { gone, staying: staying.map(personOf) })
  const next = staying.find((one) => isLater(personOf(one)))
  return next ? [next, ...staying.filter((one) => one !== next)] : []
}

/** Begins a visit for the people who have stayed, the next patient first. */
export function goOnWithout(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  formerPatient: PersonId,
  staying: readonly Participant[],
) {
  const people = staying.map(({ person }) => personAt(state, person.participantId))
  // What was said since then is theirs. Their place was kept for a moment.
  const leftAt = state.attendance[formerPatient]?.stays.at(-1)?.to?.at ?? nextMoment(live, state)
  noteVisit(live.platform, room, state, {
    ...newCompany(state, Math.max(leftAt, companySince(room)) + 1, people),
    // The patient may have left by mistake, and come back for this appointment.
    appointmentId: state.currentVisit?.appointmentId,
  })
}

/** Whether a patient has gone, and the next one hasn't come. */
export const isBetweenPatients = (platform: Platform, room: LiveRoom): boolean =>
  room.state?.currentVisit !== undefined && !listPatients(platform, room).some(isConnected)

/** When the running visit began. 0 for the first one of a sitting, and where no patients come. */
export const visitStartOf = ({ state }: LiveRoom): number => state?.currentVisit?.since ?? 0

/** From when on requests for a specialist belong to the running visit. One that still runs always does. */
export function visitRequestsSince(platform: Platform, room: LiveRoom): number {
  const handoff = currentHandoffOf(platform, room)
  const requestedAt = handoff && isActive(handoff) ? Date.parse(handoff.createdAt) : Infinity
  return Math.min(visitStartOf(room), requestedAt)
}

/** Whether something is from before a clinic's present patient came, so that they must not see it. */
export const isBeforePatient = (room: LiveRoom, at: number): boolean =>
  room.isForPatients() && at < companySince(room)

/** Pages may be wrong about the platform's time by so much. */
const CLOCK_ERROR_MS = 1_000

/**
 * Whether somebody who runs the room has written or pressed something before the present patient
 * came, and it arrives only now, after a broken connection. It was for the one before.
 */
export const wasForFormerPatient = ({ room, state, participant }: RoomCaller, at: number | null): boolean =>
  at !== null && runsRoom(state, participant) && isBeforePatient(room, at + CLOCK_ERROR_MS)
