import type { Platform } from '../../platform'
import type { Stay } from '../people/stays'
import { EARLY_MS, lengthOf, overlapOf } from '../people/timesTogether'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import { isDoorShut } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { BACK_WITHIN_MS, isEventOverForAll } from '../session/isEventOver'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'

/**
 * How long a guest of a meeting was there with the guests who are there now, or may be back by themselves; null while there
 * are none. Also whom the host has made co-host is one. An interpreter, or a host's own tablet, may stay from one guest to the
 * next, so one alone doesn't count beside others. Two of a group do, whoever has come since.
 */
function timeTogether({ state, places }: LiveRoom, stays: readonly Stay[], now: number): number | null {
  const others = [...places.values()].filter((place) => !place.standing && isExpected(place, now))
  if (others.length === 0) return null
  const staysThere = ({ person }: Place) => state?.attendance?.[person.participantId]?.stays ?? []
  const [longest = 0, second = longest] = others
    .map((other) => overlapOf(stays, staysThere(other)))
    .toSorted((one, other) => other - one)
  return second
}

/** When somebody was there, also by what they have brought along to another page. */
const staysOf = ({ attendance = {} }: RoomState, participantId: string) =>
  Object.entries(attendance).flatMap(([id, { otherIds, stays }]) =>
    id === participantId || otherIds?.includes(participantId) ? stays : [],
  )

/**
 * Whether others are behind a shut door by now. Hosts let the next guest in while the one before says goodbye, whose laptop
 * would wake up in that talk: whoever has lost the link may be away for as long as they were together with those who are
 * there now. Members of a group have some minutes at least: they were with the others for most of their time, or came early.
 */
function isAmongOthers({ clock }: Platform, room: LiveRoom, participantId: string): boolean {
  const { state, places } = room
  // A clinic's visits have no talks, and rules of their own.
  if (state?.sessionType !== 'meeting' || !state.talks || !isDoorShut(state)) return false
  const isHostThere = [...places.values()].some((place) => runsRoom(state, place))
  // Nobody else could let them in.
  if (!isHostThere) return false
  const stays = staysOf(state, participantId)
  const ends = stays.flatMap(({ to }) => to ?? [])
  const left = ends.toSorted((one, other) => other.at - one.at)[0]
  if (!left || ends.length < stays.length) return false
  // A host has let them in since, and they are on their way.
  const isLetInAgain = [...waitingRoomOf(room).entries.values()].some(
    ({ decision, enteredAs }) =>
      enteredAs === participantId && decision?.admitted && (decision.eventId ?? '') > left.id,
  )
  const togetherMs = isLetInAgain ? null : timeTogether(room, stays, clock.now())
  if (togetherMs === null) return false
  const beforeMs = lengthOf(stays) - togetherMs
  const isOfGroup = beforeMs < Math.max(togetherMs, EARLY_MS)
  return clock.now() - left.at > Math.max(togetherMs, isOfGroup ? BACK_WITHIN_MS : 0)
}

/** What has ended for somebody who is gone: the event that had let them in, or the talk, for others are there by now. */
export function endedFor(platform: Platform, room: LiveRoom, participantId: string): 'event' | 'talk' | null {
  if (room.placeOf(participantId)) return null
  if (isEventOverForAll(platform, room)) return 'event'
  return isAmongOthers(platform, room, participantId) ? 'talk' : null
}
