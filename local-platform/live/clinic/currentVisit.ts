import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import { USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { allThereSince, wasAway } from '../people/absences'
import { isSamePerson, type PersonKey } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { dropRole } from '../rooms/roles'
import { standingOf } from '../rooms/roomRecords'
import type { RoomState } from '../rooms/roomState'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { currentHandoffOf, listPatients } from './handoffs'

/** The visit of the patient whom the doctor sees now: in one sitting, one may follow the other. */
export interface CurrentVisit {
  /** What was written or drawn before is none of theirs. The first patient also gets what was prepared: 0. */
  since: number
  /** Until when that was written; whoever comes along with them gets it, too. */
  preparedUntil?: number
  /** Of the patient, and of whoever came along. */
  personKeys: readonly PersonKey[]
  /** What they call themselves: a couple, or a clinic's patients, may come one after the other in the same browser. */
  names?: readonly string[]
  /**
   * From when on each of them reads, by participant id. The room cannot know whether somebody who comes while others are
   * there is a relative, or the next patient whom the doctor lets in while the one before says goodbye.
   */
  readFrom?: Readonly<Record<string, number>>
  /** For whom a specialist was called, by participant id: they read what that patient reads. */
  calledFor?: Readonly<Record<string, string>>
  /** By whose link the patient came. */
  appointmentId?: string
}

/** People who were in a room together, in an ordinary meeting too. */
export type Company = Pick<CurrentVisit, 'since' | 'personKeys' | 'names'>

/** Who comes back types their name again, and seldom letter by letter as before. */
const hasName = (names: readonly string[], name: string) =>
  names.map(normalizeSpokenName).includes(normalizeSpokenName(name))

/** Whether somebody belongs to a visit: the patient on another page, or whoever came along. */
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

/** A doctor of the clinic, or the specialist who has claimed its request: by what they are, whether or not they are there. */
function isOfStaff(platform: Platform, room: LiveRoom, state: RoomState, participantId: string): boolean {
  if (currentHandoffOf(platform, room)?.claim?.participantId === participantId) return true
  const user = platform.records.of(USERS).get(state.identities[participantId] ?? '')
  const record = platform.records.of(ROOMS).get(room.id)
  return !!user && !!record && standingOf(platform.callers.describeUser(user), record) !== null
}

/**
 * Once a doctor sees the next patient, nobody who is gone comes back into the visit unasked: not by a page whose link was
 * lost, nor as the co-host that they were in their own. Whoever was let in and is on their way still comes.
 */
export function shutOutFormerPatients(platform: Platform, room: LiveRoom, state: RoomState) {
  const onTheirWay = new Set(Array.from(waitingRoomOf(room).entries.values(), ({ enteredAs }) => enteredAs))
  const isGone = (id: string) =>
    !room.placeOf(id)?.socket && !onTheirWay.has(id) && !isOfStaff(platform, room, state, id)
  state.admittedIds = state.admittedIds.filter((id) => !isGone(id))
  for (const id of Object.keys(state.identities)) if (isGone(id)) dropRole(state, id)
}

/**
 * Somebody has come into a clinic's room. Unless they come back, or find all who belong to the patient there, a visit
 * begins: an interpreter or a relative may stay from one patient to the next. So does one for another appointment.
 * Answers the places that are still kept for patients of the one before.
 */
export function noteVisitor(
  platform: Platform,
  room: LiveRoom,
  state: RoomState,
  place: Place,
  appointmentId?: string,
): Place[] {
  const patients = listPatients(platform, room)
  const { currentVisit: before } = state
  const { participantId, name } = place.person
  if (!patients.includes(place)) {
    const handoff = currentHandoffOf(platform, room)
    if (before && handoff?.claim?.participantId === participantId)
      state.currentVisit = {
        ...before,
        calledFor: { ...before.calledFor, [participantId]: handoff.patientId },
      }
    return []
  }
  const keysOf = (id: string) => state.personKeys[id] ?? []
  const others = patients.filter((other) => other !== place)
  const staying = others.filter(({ socket }) => socket).map(({ person }) => person)
  const known = Object.keys(before?.readFrom ?? {})
  const isStaying = (id: string) =>
    staying.some((person) => isSamePerson(keysOf(id), keysOf(person.participantId)))
  const now = Math.max(platform.clock.now(), (state.messages.at(-1)?.serverTs ?? 0) + 1)

  const wasHere = isOfVisit(before, keysOf(participantId), name)
  const isTheirs = (id: string) => wasHere && isSamePerson(keysOf(id), keysOf(participantId))
  const isCalledIn = [...waitingRoomOf(room).entries.values()].some((one) => one.enteredAs === participantId)
  // Who is called in again once the others have gone may be the next patient, who had been let in too early.
  const isBack = wasHere && (!isCalledIn || known.every((id) => isTheirs(id) || isStaying(id)))
  const isNext = !!appointmentId && !!before?.appointmentId && appointmentId !== before.appointmentId
  if (before && (isBack || (staying.length > 0 && known.every(isStaying) && !isNext))) {
    const formerId = known.findLast((id) => isSamePerson(keysOf(id), keysOf(participantId))) ?? participantId
    const from = isBack ? readsSince(room, formerId) : now
    state.currentVisit = {
      ...extend(before, keysOf(participantId), name),
      readFrom: { ...before.readFrom, [participantId]: from },
      appointmentId: before.appointmentId ?? appointmentId,
    }
    return []
  }
  const since = before ? now : 0
  const present = [place.person, ...staying]
  // Whoever stays loses nothing that they have read.
  const kept = staying.map((person) => [person.participantId, readsSince(room, person.participantId)])
  state.currentVisit = {
    since,
    ...(!before && { preparedUntil: now }),
    personKeys: present.flatMap((person) => keysOf(person.participantId)),
    names: present.map((person) => person.name),
    readFrom: { ...Object.fromEntries(kept), [participantId]: since },
    appointmentId,
  }
  return before ? others.filter(({ socket }) => !socket) : []
}

/** Whoever has another name from now on is no other patient when they come back. */
export function noteNewName(state: RoomState, { person, standing }: Place) {
  if (standing) return
  if (state.currentVisit) state.currentVisit = extend(state.currentVisit, [], person.name)
  state.talks = state.talks?.map((talk) =>
    isSamePerson(talk.personKeys, state.personKeys[person.participantId])
      ? extend(talk, [], person.name)
      : talk,
  )
}

/** When the visit began that runs now; 0 in any other room, and for the first one of a sitting. */
export const visitStartOf = ({ state }: LiveRoom): number => state?.currentVisit?.since ?? 0

/** When those came who are with the hosts now, in any room; 0 for the first of a session. */
export const companySince = (room: LiveRoom): number =>
  Math.max(visitStartOf(room), room.state?.talks?.at(-1)?.since ?? 0)

/** From when on somebody may read what the people in a room have left there; 0 for all of it, as in any other room. */
export function readsSince(room: LiveRoom, participantId: string | null): number {
  if (participantId === null || room.placeOf(participantId)?.standing) return 0
  const visit = room.state?.currentVisit
  return visit?.readFrom?.[readerOf(visit, participantId)] ?? visitStartOf(room)
}

const readerOf = ({ calledFor }: CurrentVisit, id: string) => calledFor?.[id] ?? id

/** Whether what was written at some time is for somebody. */
export function isOfTheirVisit(room: LiveRoom, participantId: string | null, writtenAt: number): boolean {
  const visit = room.state?.currentVisit
  if (!visit || participantId === null || room.placeOf(participantId)?.standing) return true
  if (writtenAt < (visit.preparedUntil ?? 0)) return true
  return (
    !wasAway(room, readerOf(visit, participantId), writtenAt) && writtenAt >= readsSince(room, participantId)
  )
}

/** From when on all guests in a room may read: what is older is told to each of them alone. */
export const allReadSince = (room: LiveRoom): number =>
  Math.max(
    companySince(room),
    allThereSince(room),
    ...Object.values(room.state?.currentVisit?.readFrom ?? {}),
  )
