import type { LivePlatform } from '../live'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { companySince } from './companies'
import type { PersonKey } from './personKey'
import { attendanceOf, pagesOf, personAt, type PersonId } from './recognise'
import { isHostSince, nextMoment } from './talks'

/**
 * Guests read what is written while they are in the room. The room cannot know who belongs
 * together, and does not guess: hosts may see one client after the other, let in the next one while
 * the last one says goodbye, or write notes for themselves while somebody's phone sleeps.
 */

/** What is made later has a greater id. */
export interface Moment {
  id: string
  at: number
}

/** A time in which somebody was there; without an end, they still are. */
export interface Stay {
  from: Moment
  to?: Moment
}

/** What a session knows of one person. */
export interface RoomAttendance {
  names: readonly string[]
  /** Their participant ids, one for each tab and device, the newest last. */
  pages: readonly string[]
  /** By these they were known on any of their pages. */
  personKeys: readonly PersonKey[]
  stays: readonly Stay[]
  /** In a clinic, the appointment by whose link they came. */
  appointmentId?: string
  /** Stands for the address to which that link was mailed. */
  invitee?: string
  /**
   * Whether they ran the room by their account when they came or went last, or only its event, or
   * only their own stay because they may not see a clinic's patients.
   */
  isHostOf?: 'room' | 'event' | 'stay'
}

/** Somebody who comes and goes all day keeps only the latest stays. */
const MAX_STAYS = 100

/** The first id of a time, to the second. */
export const momentAt = (at: number): Moment => ({
  id: Math.ceil(at / 1000)
    .toString(16)
    .padStart(8, '0'),
  at,
})

const momentNow = (live: LivePlatform, state: RoomState): Moment => ({
  id: live.platform.records.nextId(),
  at: nextMoment(live, state),
})

function hostOf({
  standing,
  isOfEventOnly,
  isKeptFromVisits,
}: Participant): Pick<RoomAttendance, 'isHostOf'> {
  if (!standing) return {}
  if (isKeptFromVisits) return { isHostOf: 'stay' }
  return { isHostOf: isOfEventOnly ? 'event' : 'room' }
}

interface Arrival extends Pick<RoomAttendance, 'appointmentId' | 'invitee' | 'personKeys'> {
  /** As `recognise` says. */
  person: PersonId
  at: number
  participant: Participant
  /** Their place, if it was still kept for them. */
  before: Participant | null
  /** The patient for whom a specialist was called, who reads what that one has written before. */
  calledFor?: RoomAttendance
}

/** Somebody has come, or is back: what they could read before they still can, also on another page. */
export function noteArrival(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  { person, at, participant, before, calledFor, ...arrival }: Arrival,
) {
  const { participantId, name } = participant.person
  const now = { id: live.platform.records.nextId(), at }
  const { [person]: known } = state.attendance
  const own = known?.stays ?? []
  const last = own.at(-1)
  // A page that is reloaded, or has lost its connection for a moment, was there all the time, unless the next guest has
  // come meanwhile.
  const isKept = known?.pages.some((id) => (id === participantId ? before : room.participantOf(id)) !== null)
  const isHere = last && (!last.to || (isKept && companySince(room) <= last.to.at))
  const ofPatient = calledFor?.stays.map((stay) => ({ to: now, ...stay })) ?? []
  const earlier = [...(isHere ? own.slice(0, -1) : own), ...ofPatient]
  // A specialist who comes again knows some of the patient's already.
  const stays = [...new Map(earlier.map((stay) => [stay.from.id, stay])).values()]
  setEntry(state.owners, participantId, person)
  const { isHostOf: _, pages = [], names = [], personKeys = [], ...facts } = known ?? {}
  setEntry(state.attendance, person, {
    ...facts,
    names: [...new Set([...names, name])],
    pages: [...pages.filter((id) => id !== participantId), participantId].slice(-MAX_STAYS),
    personKeys: [...new Set([...personKeys, ...arrival.personKeys])],
    stays: [...stays, { from: isHere ? last.from : now }].slice(-MAX_STAYS),
    ...(arrival.appointmentId && { appointmentId: arrival.appointmentId }),
    ...(arrival.invitee && { invitee: arrival.invitee }),
    ...hostOf(participant),
  })
}

function change(state: RoomState, participantId: string, changes: Partial<RoomAttendance>) {
  const person = personAt(state, participantId)
  const { [person]: known } = state.attendance
  if (known) setEntry(state.attendance, person, { ...known, ...changes })
}

/** A new name. Somebody who comes back with it is still the same. */
export const noteNewName = (state: RoomState, { person: { participantId, name } }: Participant) =>
  change(state, participantId, {
    names: [...new Set([...(attendanceOf(state, participantId)?.names ?? []), name])],
  })

/**
 * Notes that somebody has gone or lost the connection. The platform may have been down for a night
 * since then.
 */
export function noteDeparture(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  participant: Participant,
) {
  const { participantId, disconnectedAt } = participant.person
  const { stays = [] } = attendanceOf(state, participantId) ?? {}
  const last = stays.at(-1)
  const isOnOtherPage = pagesOf(state, participantId).some((id) => room.participantOf(id)?.socket)
  if (!last || isOnOtherPage) return
  const now = momentNow(live, state)
  const wasCutOff = disconnectedAt && disconnectedAt < now.at
  const to = last.to ?? (wasCutOff ? momentAt(disconnectedAt) : now)
  change(state, participantId, {
    stays: [...stays.slice(0, -1), { from: last.from, to }],
    isHostOf: hostOf(participant).isHostOf,
  })
}

/**
 * Somebody of a live stream's audience comes on stage. They have watched from within the room, also while it was off air:
 * what the team has written and noted then is not for them.
 */
export function noteStageEntry(
  live: LivePlatform,
  state: RoomState,
  { person: { participantId } }: Participant,
) {
  const [first] = attendanceOf(state, participantId)?.stays ?? []
  if (!first || state.onAirSince === undefined) return
  // What was written to them alone since they first came is still theirs.
  change(state, participantId, {
    stays: [{ from: first.from, to: first.from }, { from: momentNow(live, state) }],
  })
}

/**
 * For somebody who no longer runs the room. They read what a guest does, also of the time after
 * they had gone.
 */
export const forgetHost = (state: RoomState, participantId: string) =>
  change(state, participantId, { isHostOf: undefined })

/** When somebody was there, on any page. */
export const staysOf = (state: RoomState, participantId: string): readonly Stay[] =>
  attendanceOf(state, participantId)?.stays ?? []

/** Whether somebody was there for any part of a time. */
export const wasThereBetween = (stays: readonly Stay[], since: number, until: number): boolean =>
  stays.some(({ from, to }) => from.at < until && (!to || to.at > since))

export const isWithin = (stays: readonly Stay[], key: keyof Moment, value: Moment[keyof Moment]): boolean =>
  stays.some(({ from, to }) => from[key] <= value && (!to || value < to[key]))

/** Whether the hosts of a call were among themselves at a time, before or after their guests. */
export function wereHostsAlone({ sessionType, attendance }: RoomState, at: number): boolean {
  const guests = Object.values(attendance).filter(({ isHostOf }) => !isHostOf)
  return (
    sessionType === 'meeting' && guests.length > 0 && !guests.some(({ stays }) => isWithin(stays, 'at', at))
  )
}

/** Whether guests were among themselves at a time, before their hosts came or after they had gone. */
export const wereGuestsAlone = ({ sessionType, attendance }: RoomState, at: number): boolean =>
  sessionType === 'meeting' &&
  !Object.values(attendance).some(({ isHostOf, stays }) => isHostOf && isWithin(stays, 'at', at))

/**
 * An event's co-host may read all of it, from its beginning until they leave, but nothing before
 * it.
 */
const staysOfEvent = ({ eventSince }: RoomState, stays: readonly Stay[]): Stay[] => [
  ...stays,
  { ...stays.at(-1), from: eventSince ? momentAt(eventSince) : { id: '', at: 0 } },
]

/**
 * The times of which somebody may read messages and notes. Null means all, as for people who run
 * the room by their account.
 */
export function staysToRead(room: LiveRoom, state: RoomState, participantId: string): readonly Stay[] | null {
  const { stays = [], isHostOf } = attendanceOf(state, participantId) ?? {}
  const participant = room.participantOf(participantId)
  const isHostNow = participant ? hostOf(participant).isHostOf : isHostOf
  if (isHostNow === 'room') return null
  return isHostNow === 'event' ? staysOfEvent(state, stays) : stays
}

/**
 * Whether somebody was in the room at a time, or runs it by their account and has to do with all that was in it. Null is
 * for those who run it from outside.
 */
export function wasThere(room: LiveRoom, participantId: string | null, at: number): boolean {
  if (participantId === null) return true
  const { state } = room
  const participant = room.anyParticipantOf(participantId)
  if (state && participant && isHostSince(state, participant, at)) return true
  const stays = state && attendanceOf(state, participantId)?.stays
  // Attendees in the Viewer, and people in sessions of earlier versions, have no stays.
  return stays ? isWithin(stays, 'at', at) : (participant?.cameAt ?? Infinity) <= at
}

/**
 * Whether somebody had come by then, even if they had left again. Private messages to them wait.
 */
export function hadCome(room: LiveRoom, participantId: string, at: number): boolean {
  const [first] = room.state ? staysOf(room.state, participantId) : []
  return first ? first.from.at <= at : wasThere(room, participantId, at)
}

/** The last moment up to a time at which somebody was there; null when they had not come by then. */
export function lastMomentThere(room: LiveRoom, participantId: string, at: number): number | null {
  if (wasThere(room, participantId, at)) return at
  const stays = room.state ? staysOf(room.state, participantId) : []
  const ends = stays.flatMap(({ to }) => (to && to.at <= at ? to.at - 1 : []))
  return ends.length > 0 ? Math.max(...ends) : null
}
