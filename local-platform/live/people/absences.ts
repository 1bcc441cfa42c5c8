import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import type { RoomState } from '../rooms/roomState'
import { isSamePerson } from './personKey'

/** A time in which a guest was out, and others spoke with the hosts. */
export interface Absence {
  from: number
  to: number
}

const otherGuestsIn = ({ places }: LiveRoom, place: Place) =>
  [...places.values()].filter((other) => other !== place && other.standing === null)

/** A guest has left the room, and has no place there any more. */
export function noteGone(room: LiveRoom, state: RoomState, place: Place, at: number) {
  if (place.standing || otherGuestsIn(room, place).length === 0) return
  state.leftOthersAt = { ...state.leftOthersAt, [place.person.participantId]: at }
}

const shared = (some: readonly Absence[], others: readonly Absence[]): Absence[] =>
  some
    .flatMap((one) =>
      others.map(({ from, to }) => ({ from: Math.max(one.from, from), to: Math.min(one.to, to) })),
    )
    .filter(({ from, to }) => from < to)

/** Whoever joins others reads what these do: nothing that all of them have missed. */
function absencesOfThoseThere(
  room: LiveRoom,
  { absences = {} }: RoomState,
  place: Place,
): readonly Absence[] {
  const theirs = otherGuestsIn(room, place).map(({ person }) => absences[person.participantId] ?? [])
  return theirs.length > 0 ? theirs.reduce(shared) : []
}

/**
 * A guest has come, perhaps back. Hosts may have let in the next client while the one before was still there: what was
 * written while they were out again is not for them. Whoever finds the others still there is of their company, and
 * reads on; in a clinic, the others may be another patient.
 */
export function noteBack(
  { platform }: Live,
  room: LiveRoom,
  state: RoomState,
  place: Place,
  isVisit: boolean,
) {
  if (place.standing) return
  const { leftOthersAt = {}, absences = {}, personKeys, messages } = state
  const { participantId } = place.person
  const isThem = (id: string) => isSamePerson(personKeys[id], personKeys[participantId])
  // Also in a new tab, while the place of the former one is still kept.
  const own = Object.keys(absences)
    .filter(isThem)
    .flatMap((id) => absences[id] ?? [])
  const note = (missed: readonly Absence[]) => {
    const each = new Map(missed.map((one) => [one.from, one]))
    if (each.size > 0) state.absences = { ...absences, [participantId]: [...each.values()] }
  }
  const formerId = Object.keys(leftOthersAt).findLast(isThem)
  if (formerId === undefined) {
    const isOwn = (other: Place) => other !== place && isThem(other.person.participantId)
    const isNewTab = [...room.places.values()].some(isOwn)
    return note(isNewTab ? own : [...own, ...absencesOfThoseThere(room, state, place)])
  }
  const { [formerId]: from = 0, ...others } = leftOthersAt
  const to = Math.max(platform.clock.now(), (messages.at(-1)?.serverTs ?? 0) + 1)
  const isCompany = !isVisit && otherGuestsIn(room, place).some((other) => isExpected(other, to))
  state.leftOthersAt = others
  note(isCompany ? own : [...own, { from, to }])
}

export const wasAway = ({ state }: LiveRoom, participantId: string, at: number): boolean =>
  (state?.absences?.[participantId] ?? []).some(({ from, to }) => from <= at && at < to)

/** Since when nobody in the room has missed anything. */
export const allThereSince = ({ state }: LiveRoom): number =>
  Math.max(0, ...Object.values(state?.absences ?? {}).flatMap((ofOne) => ofOne.map(({ to }) => to)))
