import type { Platform } from '../../platform'
import { type Stay, staysOf } from '../people/stays'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected } from '../rooms/place'
import { isDoorShut } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { isEventOverForAll } from '../session/isEventOver'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'

/** Everybody whose link breaks may be away for this long. */
const BROKEN_LINK_MS = 3 * 60_000

/** How long two people were there at the same time. */
function timeTogether(ofOne: readonly Stay[], ofOther: readonly Stay[]): number {
  const endOf = ({ to }: Stay) => to?.at ?? Infinity
  const overlaps = ofOne.flatMap((one) =>
    ofOther.map((other) => Math.min(endOf(one), endOf(other)) - Math.max(one.from.at, other.from.at)),
  )
  return overlaps.filter((ms) => ms > 0).reduce((sum, ms) => sum + ms, 0)
}

/**
 * Whether somebody has been away for too long to come back through a shut door without knocking. Hosts let in one guest after
 * the other, and an earlier one's laptop would wake up in the next talk. So guests may be away for as long as they were
 * together with each of those who are there now.
 */
function isAwayForLong({ clock }: Platform, room: LiveRoom, participantId: string): boolean {
  const { state, places } = room
  // A clinic's visits have no talks, and rules of their own.
  if (state?.sessionType !== 'meeting' || !state.talks || !isDoorShut(state)) return false
  const now = clock.now()
  const present = [...places.values()]
  const guests = present.filter((place) => !place.standing && isExpected(place, now))
  // Nobody else could let them in.
  const isHostThere = present.some((place) => runsRoom(state, place))
  if (guests.length === 0 || !isHostThere) return false
  const stays = staysOf(state, participantId)
  const ends = stays.flatMap(({ to }) => to ?? [])
  const left = ends.toSorted((one, other) => other.at - one.at)[0]
  if (!left || ends.length < stays.length) return false
  // A host has let them in since, and they are on their way.
  const isLetInAgain = [...waitingRoomOf(room).entries.values()].some(
    ({ decision, enteredAs }) =>
      enteredAs === participantId && decision?.admitted && (decision.eventId ?? '') > left.id,
  )
  const together = guests.map(({ person }) => timeTogether(stays, staysOf(state, person.participantId)))
  return !isLetInAgain && now - left.at > Math.max(BROKEN_LINK_MS, Math.min(...together))
}

/** What has ended for somebody who is gone: the event that had let them in, or the talk, for others are there by now. */
export function endedFor(platform: Platform, room: LiveRoom, participantId: string): 'event' | 'talk' | null {
  if (room.placeOf(participantId)) return null
  if (isEventOverForAll(platform, room)) return 'event'
  return isAwayForLong(platform, room, participantId) ? 'talk' : null
}
