import { isViewerId } from '@protocol/room/viewers'
import { type Company, extend, isOfVisit } from '../clinic/currentVisit'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import { runsRoom } from '../rooms/roles'
import type { Entrant } from './identifyEntrant'
import { personKeysOf } from './personKey'

/**
 * Hosts who stay in their room may see one guest after the other. Whoever comes once all guests before them have left begins
 * a talk of their own; who joins others, or comes back, is in theirs. Call it before the guest has a place.
 */
export function noteGuest(
  live: Live,
  { room, grant, standing }: Pick<Entrant, 'room' | 'grant' | 'standing'>,
  name: string,
) {
  const { state, places } = room
  // A clinic's visits follow each other by rules of their own.
  const isVisit = live.rooms.find(room.id)?.record.kind === 'visit'
  if (!state || isVisit || standing) return
  const now = Math.max(live.platform.clock.now(), (state.messages.at(-1)?.serverTs ?? 0) + 1)
  const personKeys = personKeysOf(grant)
  const { talks = [] } = state
  const talk = talks.at(-1)
  if (state.sessionType !== 'meeting') {
    if (!talk || isForAllWhoCome(talk)) return
    live.nextTalkBegins.emit(room)
    state.talks = [...talks, { since: now, personKeys: [], names: [] }]
    return
  }
  const isJoined = [...places.values()].some((place) => !place.standing && isExpected(place, now))
  if (talk && (isJoined || isOfVisit(talk, personKeys, name))) {
    state.talks = [...talks.slice(0, -1), extend(talk, personKeys, name)]
    return
  }
  if (talk) live.nextTalkBegins.emit(room)
  // The first guest also gets what was prepared.
  state.talks = [...talks, { since: talk ? now : 0, personKeys, names: [name] }]
}

/** A webinar is one talk, also after a call in the same session. */
const isForAllWhoCome = ({ personKeys }: Company) => personKeys.length === 0

const isGuestThere = ({ standing, socket }: Place) => !standing && socket !== null

/**
 * Whether something was written in a talk in which somebody was; who runs the room was in all of them. Whoever only watches
 * a meeting is in the talk that goes on.
 */
export function isOfTheirTalk(room: LiveRoom, participantId: string | null, writtenAt: number): boolean {
  const { state } = room
  const talk = state?.talks?.findLast(({ since }) => since <= writtenAt)
  if (!state || !talk || participantId === null) return true
  if (isViewerId(participantId)) {
    const { cameAt = Infinity } = room.placeOfAnybody(participantId) ?? {}
    const goesOn = talk === state.talks?.at(-1) && [...room.places.values()].some(isGuestThere)
    return state.sessionType !== 'meeting' || writtenAt >= cameAt || goesOn
  }
  const place = room.placeOf(participantId)
  if (isForAllWhoCome(talk) || (place && runsRoom(state, place))) return true
  return isOfVisit(talk, state.personKeys[participantId] ?? [], place?.person.name ?? '')
}
