import type { Platform } from '../../platform'
import { timeTogether } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { isDoorShut } from '../rooms/rights'
import { BACK_WITHIN_MS, isEventOverForAll } from '../session/isEventOver'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'

/**
 * Whether others are behind a shut door by now. Hosts let the next guest in while the one before says goodbye, whose laptop
 * would wake up in that talk: whoever has lost the link may be away for as long as they were together with those who are
 * there now.
 */
function isAmongOthers({ clock }: Platform, room: LiveRoom, participantId: string): boolean {
  const { state } = room
  const stays = state?.attendance?.[participantId]?.stays ?? []
  const left = stays.at(-1)?.to
  const awayMs = left ? clock.now() - left.at : 0
  if (!state || !left || awayMs <= BACK_WITHIN_MS || !isDoorShut(state)) return false
  // A host has let them in since, and they are on their way.
  const isLetInAgain = [...waitingRoomOf(room).entries.values()].some(
    ({ decision, enteredAs }) =>
      enteredAs === participantId && decision?.admitted && (decision.eventId ?? '') > left.id,
  )
  const togetherMs = isLetInAgain ? null : timeTogether(room, stays, clock.now())
  return togetherMs !== null && awayMs > togetherMs
}

/** What has ended for somebody who is gone: the event that had let them in, or the talk, for others are there by now. */
export function endedFor(platform: Platform, room: LiveRoom, participantId: string): 'event' | 'talk' | null {
  if (room.placeOf(participantId)) return null
  if (isEventOverForAll(platform, room)) return 'event'
  return isAmongOthers(platform, room, participantId) ? 'talk' : null
}
