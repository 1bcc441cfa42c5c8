import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import type { RoomState } from '../rooms/roomState'
import { isSamePerson } from './personKey'
import { isHostSince, isOneGuest } from './talks'

/**
 * Guests read what is written while they are in the room. Hosts may see one client after the other, or have the next one
 * come in while the one before says goodbye: the room cannot know who belongs together, and does not guess.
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
  /** It ended with the link, and not because they had gone. */
  isCutOff?: true
}

/** When somebody was there, and how they called themselves. */
export interface Attendance {
  names: readonly string[]
  stays: readonly Stay[]
}

/** Whoever comes and goes all day keeps the latest ones. */
const MOST_STAYS = 100

const momentNow = ({ platform }: Live, { messages }: RoomState): Moment => ({
  id: platform.records.nextId(),
  at: Math.max(platform.clock.now(), (messages.at(-1)?.serverTs ?? 0) + 1),
})

/** An event's co-host has to do with all of the event, and with nothing before it. */
const startOfEvent = ({ eventSince = 0, talks = [] }: RoomState): Moment => ({
  id: talks.find(({ since }) => since === eventSince)?.firstId ?? '',
  at: eventSince,
})

/** The same time may be known from several pages. */
function joined(stays: readonly Stay[]): Stay[] {
  const byStart = new Map<string, Stay>()
  for (const stay of stays.toSorted(({ from: one }, { from: other }) => (one.id < other.id ? -1 : 1))) {
    const known = byStart.get(stay.from.id)
    if (!known || (known.to && (!stay.to || stay.to.id > known.to.id))) byStart.set(stay.from.id, stay)
  }
  return [...byStart.values()]
}

/**
 * Whether nobody else has come since a link was lost: a phone that has slept is back among the same people, and what these
 * have written meanwhile is for its owner, too. In a clinic, the doctor may have gone on with whoever was there.
 */
function isAmongTheSame(
  { attendance = {}, currentVisit }: RoomState,
  ownIds: readonly string[],
  { to, isCutOff }: Stay,
): boolean {
  if (!isCutOff || !to) return false
  const isOther = (stay: Stay) =>
    stay.from.id > to.id || (currentVisit !== undefined && (!stay.to || stay.to.id > to.id))
  return !Object.entries(attendance).some(([id, { stays }]) => !ownIds.includes(id) && stays.some(isOther))
}

interface Arrival {
  place: Place
  /** Their place, if it was still kept for them. */
  before: Place | null
  /** For whom they were called: a specialist reads what the patient has written before. */
  calledFor?: string | null
}

/** Somebody has come, or is back: what they could read before they still can, also on another page. */
export function noteArrival(
  live: Live,
  room: LiveRoom,
  state: RoomState,
  { place, before, calledFor }: Arrival,
) {
  if (place.standing && !place.isOfEventOnly) return
  const { attendance = {}, personKeys } = state
  const { participantId, name } = place.person
  const now = momentNow(live, state)
  const isTheirs = (id: string, { names }: Attendance) =>
    isOneGuest({ personKeys: personKeys[id] ?? [], names }, personKeys[participantId] ?? [], name)
  const own = Object.entries(attendance).filter(([id, one]) => isTheirs(id, one))
  const ownIds = own.map(([id]) => id)
  const isOfPatient = (id: string) =>
    !!calledFor && (id === calledFor || isSamePerson(personKeys[id], personKeys[calledFor]))
  const ofPatient = Object.entries(attendance).filter(([id]) => isOfPatient(id))
  const known = joined([...own, ...ofPatient].flatMap(([, { stays }]) => stays))
  const last = known.at(-1)
  // A page that is loaded anew, or has lost its link for a moment, was there all the time.
  const isKept = ownIds.some((id) => {
    const kept = id === participantId ? before : room.placeOf(id)
    return kept !== null && isExpected(kept, now.at)
  })
  const start = place.isOfEventOnly ? startOfEvent(state) : now
  const stays =
    last && (isKept || isAmongTheSame(state, ownIds, last))
      ? [...known.slice(0, -1), { from: last.from }]
      : [...known.map((stay) => ({ to: now, ...stay })), { from: start }]
  const names = new Set([...own.flatMap(([, one]) => one.names), name])
  const others = Object.entries(attendance).filter(([id, one]) => !isTheirs(id, one) || room.placeOf(id))
  state.attendance = {
    ...Object.fromEntries(others),
    [participantId]: { names: [...names], stays: stays.slice(-MOST_STAYS) },
  }
}

/** Somebody has gone, or lost the link; a night without power may lie between. */
export function noteDeparture(
  live: Live,
  state: RoomState,
  { person, isPageClosed }: Place,
  isCutOff: boolean,
) {
  const { participantId, disconnectedAt } = person
  const { [participantId]: known } = state.attendance ?? {}
  const last = known?.stays.at(-1)
  if (!known || !last) return
  const now = momentNow(live, state)
  const to = last.to ?? { ...now, at: Math.min(now.at, disconnectedAt ?? Infinity) }
  const stay: Stay = { from: last.from, to, ...(isCutOff && !isPageClosed && { isCutOff }) }
  state.attendance = {
    ...state.attendance,
    [participantId]: { ...known, stays: [...known.stays.slice(0, -1), stay] },
  }
}

export const isWithin = (stays: readonly Stay[], key: keyof Moment, value: Moment[keyof Moment]): boolean =>
  stays.some(({ from, to }) => from[key] <= value && (!to || value < to[key]))

/**
 * Whether somebody was in the room at a time, or runs it by their account and has to do with all that was in it. Null is
 * for those who run it from outside.
 */
export function wasThere(room: LiveRoom, participantId: string | null, at: number): boolean {
  if (participantId === null) return true
  const { state } = room
  const place = room.placeOfAnybody(participantId)
  if (state && place && isHostSince(state, place, at)) return true
  const stays = state?.attendance?.[participantId]?.stays
  // Whoever only watches, and people in sessions of earlier versions.
  return stays ? isWithin(stays, 'at', at) : (place?.cameAt ?? Infinity) <= at
}

/** Whether somebody had come by then, and perhaps gone: what is written to them alone waits for them. */
export function hadCome(room: LiveRoom, participantId: string, at: number): boolean {
  const first = room.state?.attendance?.[participantId]?.stays[0]
  return first ? first.from.at <= at : wasThere(room, participantId, at)
}
