import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { isSamePerson, type PersonKey } from '../people/personKey'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { dropRole, runsRoom } from '../rooms/roles'
import { standingOf } from '../rooms/roomRecords'
import { hasSaidGoodbye, type RoomState } from '../rooms/roomState'
import { BACK_WITHIN_MS } from '../session/eventProgress'
import type { RoomCaller } from '../socket/roomCaller'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { currentHandoffOf, isActive, listPatients } from './handoffs'

/**
 * The visit of the patient whom the doctor sees now. A sitting may have several, one after the
 * other.
 */
export interface CurrentVisit {
  /**
   * The patient gets nothing that was shown or drawn before this. 0 for the first one, who also
   * gets what was prepared.
   */
  since: number
  /** The keys of the patient, and of people who came along. */
  personKeys: readonly PersonKey[]
  /**
   * Their names. People may use the same browser one after the other, such as a couple or a
   * clinic's patients.
   */
  names?: readonly string[]
  /** Everybody who has come as one of them, by participant id. */
  memberIds?: readonly string[]
  /** Those of them whose lost connection soon ends the visit, unless they come back. */
  lostIds?: readonly string[]
  /** The appointment by whose link the patient came. */
  appointmentId?: string
}

/** People who were in a room together, in an ordinary meeting too. */
export type Company = Pick<CurrentVisit, 'since' | 'personKeys' | 'names'>

/** People who come back type their name again, and seldom letter by letter as before. */
const hasName = (names: readonly string[], name: string) =>
  names.map(normalizeSpokenName).includes(normalizeSpokenName(name))

/** Whether somebody belongs to a visit: the patient on another page, or somebody who came along. */
export const isOfVisit = (
  visit: Company | undefined,
  personKeys: readonly PersonKey[],
  name: string,
): boolean => isSamePerson(personKeys, visit?.personKeys) && (!visit?.names || hasName(visit.names, name))

export const extend = <Visit extends Company>(
  visit: Visit,
  personKeys: readonly PersonKey[],
  name: string,
): Visit => ({
  ...visit,
  personKeys: [...new Set([...visit.personKeys, ...personKeys])],
  names: [...new Set([...(visit.names ?? []), name])],
})

/**
 * The waiting-room entry by which the doctor has let somebody in. People who come back by
 * themselves have none.
 */
const knockOf = (room: LiveRoom, participantId: string) =>
  [...waitingRoomOf(room).entries.values()].find((one) => one.enteredAs === participantId)

/** Whether two people came by the links of different appointments, and so are different patients. */
export const areOfTwoAppointments = (one: string | undefined, other: string | undefined): boolean =>
  !!one && !!other && one !== other

/**
 * The browsers of a patient who goes on at another device, such as the phone when the laptop's battery
 * is empty. They open the same mail, and give the same name: others whom they bring along may use the
 * mail, too.
 */
export function keysOfSameInvitee(
  { attendance, personKeys }: Pick<RoomState, 'attendance' | 'personKeys'>,
  { appointmentId, invitee, name }: { appointmentId?: string; invitee?: string; name: string },
): PersonKey[] {
  if (!invitee) return []
  const own = Object.entries(attendance).filter(
    ([, one]) => one.invitee === invitee && one.appointmentId === appointmentId && hasName(one.names, name),
  )
  const keys = own.flatMap(([id]) => personKeys[id] ?? [])
  return [...new Set(keys.filter((key) => key.startsWith('device:')))]
}

/**
 * Tells whether an earlier participant id was this patient's. Browser, sign-in and name don't prove
 * it: at a clinic's tablet, one Maria may follow the other. Somebody who is let in again, or has a
 * new page, counts as another person, unless their connection was lost minutes before they knocked,
 * or they come to the same appointment. Reloading the page changes nothing. Who comes to another
 * appointment is always another person.
 */
export function earlierSelves(
  room: LiveRoom,
  participantId: string,
  { before, appointmentId, now }: { before: Participant | null; appointmentId?: string; now: number },
): (id: string) => boolean {
  const { currentVisit, awayUntil = {}, removals = [] } = room.state ?? {}
  // As it is now: their arrival takes the place of what is noted under earlier ids.
  const attendance = { ...room.state?.attendance }
  const knock = knockOf(room, participantId)
  const cameAt = knock?.guest.joinedAt ?? now
  const isSameAppointment = appointmentId !== undefined && appointmentId === currentVisit?.appointmentId
  const cameToIt = (id: string) => isSameAppointment && currentVisit?.memberIds?.includes(id) === true
  const isKept = (id: string) => (id === participantId ? before !== null : room.participantOf(id) !== null)
  const hasReloaded = (id: string) =>
    !knock && (id === participantId || attendance[participantId]?.otherIds?.includes(id) === true)
  const isPutOut = (id: string) => removals.some((removal) => removal.participantId === id)
  const wasCutOff = (id: string) =>
    !hasSaidGoodbye({ awayUntil }, id) &&
    !isPutOut(id) &&
    (attendance[id]?.stays.at(-1)?.to?.at ?? 0) > cameAt - BACK_WITHIN_MS
  const ofOthers = new Set(
    Object.entries(attendance).flatMap(([id, { appointmentId: theirs }]) =>
      areOfTwoAppointments(theirs, appointmentId) ? id : [],
    ),
  )
  return (id) => !ofOthers.has(id) && (hasReloaded(id) || wasCutOff(id) || cameToIt(id) || isKept(id))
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
 * keep both, and so do people who were let in and are on their way.
 */
export function shutOutFormerPatients(platform: Platform, room: LiveRoom, state: RoomState) {
  const onTheirWay = new Set(Array.from(waitingRoomOf(room).entries.values(), ({ enteredAs }) => enteredAs))
  const isGone = (id: string) =>
    !room.participantOf(id)?.socket && !onTheirWay.has(id) && !isOfStaff(platform, room, state, id)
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
  {
    participant,
    appointmentId,
    mayBe,
    cameAlong,
  }: {
    participant: Participant
    appointmentId?: string
    mayBe: (id: string) => boolean
    /** Whether somebody of the visit is known to belong to them. */
    cameAlong: (id: string) => boolean
  },
): Participant[] {
  const patients = listPatients(platform, room)
  if (!patients.includes(participant)) return []
  holdThoseWaiting(room)
  const { currentVisit: before } = state
  const { participantId, name } = participant.person
  const keysOf = (id: string) => state.personKeys[id] ?? []
  const others = patients.filter((other) => other !== participant)
  const staying = others.filter(({ socket }) => socket).map(({ person }) => person)
  const known = before?.memberIds ?? []
  const isStaying = (id: string) =>
    staying.some((person) => isSamePerson(keysOf(id), keysOf(person.participantId)))

  const isTheirs = (id: string) => isSamePerson(keysOf(id), keysOf(participantId))
  const wasHere =
    isOfVisit(before, keysOf(participantId), name) && known.some((id) => isTheirs(id) && mayBe(id))
  const isCalledIn = knockOf(room, participantId) !== undefined
  // Somebody who is let in again after the others have left may be the next patient, let in too
  // early at first.
  const areOthersStaying = known.every((id) => isTheirs(id) || isStaying(id) || cameAlong(id))
  const isBack = wasHere && (!isCalledIn || areOthersStaying)
  const isForAnother = areOfTwoAppointments(appointmentId, before?.appointmentId)
  const joinsOthers = staying.length > 0 && known.every(isStaying) && !isForAnother
  if (before && (isBack || joinsOthers)) {
    state.currentVisit = {
      ...extend(before, keysOf(participantId), name),
      memberIds: [...new Set([...known, participantId])],
      appointmentId: before.appointmentId ?? appointmentId,
    }
    return []
  }
  state.currentVisit = { ...beginVisit(platform, state, [participant.person, ...staying]), appointmentId }
  if (!before) state.currentVisit.since = 0
  return before ? others.filter(({ socket }) => !socket) : []
}

function beginVisit(
  { clock }: Platform,
  state: RoomState,
  people: readonly Participant['person'][],
): CurrentVisit {
  return {
    since: Math.max(clock.now(), (state.messages.at(-1)?.serverTs ?? 0) + 1),
    personKeys: people.flatMap(({ participantId }) => state.personKeys[participantId] ?? []),
    names: people.map(({ name }) => name),
    memberIds: people.map(({ participantId }) => participantId),
  }
}

/** Begins a visit for the people who have stayed. */
export function goOnWithout(
  platform: Platform,
  room: LiveRoom,
  state: RoomState,
  goneId: string,
  next: Participant,
) {
  const others = listPatients(platform, room).filter(
    (participant) => participant.socket && participant !== next,
  )
  const visit = beginVisit(
    platform,
    state,
    [next, ...others].map(({ person }) => person),
  )
  // The one who has gone remains a member. So the next to come finds somebody missing, and begins
  // another visit.
  state.currentVisit = {
    ...visit,
    // The patient may have left by mistake, and come back for this appointment.
    appointmentId: state.currentVisit?.appointmentId,
    memberIds: [...(visit.memberIds ?? []), goneId],
  }
}

/** Notes a new name, so that nobody is taken for another patient when they come back with it. */
export function noteNewName(state: RoomState, { person, standing }: Participant) {
  const { [person.participantId]: known } = state.attendance
  const names = [...new Set([...(known?.names ?? []), person.name])]
  if (known) setEntry(state.attendance, person.participantId, { ...known, names })
  if (standing) return
  if (state.currentVisit) state.currentVisit = extend(state.currentVisit, [], person.name)
  state.talks = state.talks?.map((talk) =>
    isSamePerson(talk.personKeys, state.personKeys[person.participantId])
      ? extend(talk, [], person.name)
      : talk,
  )
}

/** When the running visit began. 0 for the first one of a sitting, and in any other room. */
export const visitStartOf = ({ state }: LiveRoom): number => state?.currentVisit?.since ?? 0

/** From when on requests for a specialist belong to the running visit. One that still runs always does. */
export function visitRequestsSince(platform: Platform, room: LiveRoom): number {
  const handoff = currentHandoffOf(platform, room)
  const requestedAt = handoff && isActive(handoff) ? Date.parse(handoff.createdAt) : Infinity
  return Math.min(visitStartOf(room), requestedAt)
}

/** When the running visit or talk began, in any room. 0 for the first one of a session. */
export const companySince = (room: LiveRoom): number =>
  Math.max(visitStartOf(room), room.state?.talks?.at(-1)?.since ?? 0)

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
