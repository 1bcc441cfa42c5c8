import type { LivePlatform } from '../live'
import { removeEntry, setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { idsWith } from './idsOfPeople'
import { isHostSince, isOneGuest, nameOnArrival, nextMoment } from './talks'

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

/** When somebody was there, and how they called themselves. */
export interface RoomAttendance {
  names: readonly string[]
  /** Under which other ids: in earlier tabs, and on other devices. */
  otherIds?: readonly string[]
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

/** Several pages may know the same stay: each one is listed once. */
function joined(stays: readonly Stay[]): Stay[] {
  const byStart = new Map<string, Stay>()
  for (const stay of stays.toSorted(({ from: one }, { from: other }) => (one.id < other.id ? -1 : 1))) {
    const known = byStart.get(stay.from.id)
    const isLonger = known?.to && (!stay.to || stay.to.id > known.to.id)
    if (!known || isLonger) byStart.set(stay.from.id, stay)
  }
  return [...byStart.values()]
}

interface Arrival {
  participant: Participant
  /** Their place, if it was still kept for them. */
  before: Participant | null
  /**
   * The patient for whom a specialist was called. The specialist reads what that one has written
   * before.
   */
  calledFor?: { id: string; name: string } | null
  /** Whether they may be the one who had an id, as far as browser and name tell. */
  mayBe?: (id: string) => boolean
  appointmentId?: string
  invitee?: string
}

/** Somebody has come, or is back: what they could read before they still can, also on another page. */
export function noteArrival(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  { participant, before, calledFor, mayBe = () => true, appointmentId, invitee }: Arrival,
) {
  const { attendance, personKeys, identities } = state
  const { participantId, name } = participant.person
  const now = momentNow(live, state)
  const listOf = (person: string, called: string) =>
    idsWith(personKeys, personKeys[person]).flatMap((id): [string, RoomAttendance][] => {
      const { [id]: one } = attendance
      const isThem =
        one && isOneGuest({ ...one, personKeys: personKeys[id] ?? [] }, personKeys[person] ?? [], called)
      return isThem ? [[id, one]] : []
    })
  const own = listOf(participantId, nameOnArrival(state, participantId, name)).filter(([id]) => mayBe(id))
  const ownIds = own.map(([id]) => id)
  const { [participantId]: former } = attendance
  // At one computer, somebody else was there under the same id.
  if (former && !ownIds.includes(participantId))
    setEntry(attendance, `${participantId} ${former.stays[0]?.from.id}`, former)
  const ofPatient = calledFor ? listOf(calledFor.id, calledFor.name) : []
  // In sessions of earlier versions nobody has noted when they came.
  const unnoted = before && !attendance[participantId] ? [{ from: momentAt(before.cameAt ?? now.at) }] : []
  const known = joined([...unnoted, ...[...own, ...ofPatient].flatMap(([, { stays }]) => stays)])
  const last = known.at(-1)
  // A page that is reloaded, or has lost its connection for a moment, was there all the time.
  const mayBeKept = unnoted.length > 0 ? [participantId, ...ownIds] : ownIds
  const isKept = mayBeKept.some((id) => {
    const kept = id === participantId ? before : room.participantOf(id)
    return kept !== null && isExpected(kept, now.at)
  })
  const stays =
    last && isKept
      ? [...known.slice(0, -1), { from: last.from }]
      : [...known.map((stay) => ({ to: now, ...stay })), { from: now }]
  const names = new Set([...own.flatMap(([, one]) => one.names), name])
  const otherIds = new Set(own.flatMap(([id, one]) => [id, ...(one.otherIds ?? [])]))
  // Somebody who was signed in before, and is not now, needs the old entry: by it, that account may
  // read the recap.
  const isNeeded = (id: string) =>
    room.participantOf(id) !== null || (!!identities[id] && identities[id] !== identities[participantId])
  for (const id of ownIds) if (!isNeeded(id)) removeEntry(attendance, id)
  setEntry(attendance, participantId, {
    names: [...names],
    otherIds: [...otherIds].slice(-MAX_STAYS),
    stays: stays.slice(-MAX_STAYS),
    ...(appointmentId && { appointmentId }),
    ...(invitee && { invitee }),
    ...hostOf(participant),
  })
}

/**
 * Notes that somebody has gone or lost the connection. The platform may have been down for a night
 * since then.
 */
export function noteDeparture(live: LivePlatform, state: RoomState, participant: Participant) {
  const { participantId, disconnectedAt } = participant.person
  const { [participantId]: known } = state.attendance
  const last = known?.stays.at(-1)
  if (!known || !last) return
  const now = momentNow(live, state)
  const wasCutOff = disconnectedAt && disconnectedAt < now.at
  const to = last.to ?? (wasCutOff ? momentAt(disconnectedAt) : now)
  const { isHostOf: _, stays, ...who } = known
  setEntry(state.attendance, participantId, {
    ...who,
    stays: [...stays.slice(0, -1), { from: last.from, to }],
    ...hostOf(participant),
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
  const { [participantId]: known } = state.attendance
  const [first] = known?.stays ?? []
  if (!known || !first || state.onAirSince === undefined) return
  // What was written to them alone since they first came is still theirs.
  const stays = [{ from: first.from, to: first.from }, { from: momentNow(live, state) }]
  setEntry(state.attendance, participantId, { ...known, stays })
}

/**
 * For somebody who no longer runs the room. They read what a guest does, also of the time after
 * they had gone.
 */
export function forgetHost(state: RoomState, participantId: string) {
  const { [participantId]: known } = state.attendance
  if (known) setEntry(state.attendance, participantId, { ...known, isHostOf: undefined })
}

/** When somebody was there, also by what they have brought along to another page. */
export const staysOf = ({ attendance }: RoomState, participantId: string): Stay[] =>
  Object.entries(attendance).flatMap(([id, { otherIds, stays }]) =>
    id === participantId || otherIds?.includes(participantId) ? stays : [],
  )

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
  const { stays = [], isHostOf } = state.attendance[participantId] ?? {}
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
  const stays = state?.attendance[participantId]?.stays
  // Attendees in the Viewer, and people in sessions of earlier versions, have no stays.
  return stays ? isWithin(stays, 'at', at) : (participant?.cameAt ?? Infinity) <= at
}

/**
 * Whether somebody had come by then, even if they had left again. Private messages to them wait.
 */
export function hadCome(room: LiveRoom, participantId: string, at: number): boolean {
  const first = room.state?.attendance[participantId]?.stays[0]
  return first ? first.from.at <= at : wasThere(room, participantId, at)
}

/** The last moment up to a time at which somebody was there; null when they had not come by then. */
export function lastMomentThere(room: LiveRoom, participantId: string, at: number): number | null {
  if (wasThere(room, participantId, at)) return at
  const stays = room.state?.attendance[participantId]?.stays ?? []
  const ends = stays.flatMap(({ to }) => (to && to.at <= at ? to.at - 1 : []))
  return ends.length > 0 ? Math.max(...ends) : null
}
