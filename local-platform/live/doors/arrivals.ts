import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Entrant } from './entryRefusal'

/** How long the door counts on somebody whom it has let in; the page joins the room within seconds. */
const ARRIVAL_MS = 30_000

const isComing = ({ platform }: Live, { arrivals }: LiveRoom, participantId: string): boolean =>
  (arrivals.get(participantId) ?? 0) > platform.clock.now()

/** Whether somebody is in the room, in its audience, or was let in a moment ago. */
export const isHereOrComing = (live: Live, room: LiveRoom, participantId: string): boolean =>
  room.placeOfAnybody(participantId) !== null || isComing(live, room, participantId)

export function expectArrival({ platform }: Live, { arrivals }: LiveRoom, participantId: string) {
  const now = platform.clock.now()
  for (const [id, until] of arrivals) if (until <= now) arrivals.delete(id)
  arrivals.set(participantId, now + ARRIVAL_MS)
}

/** Whether the room takes this person, also when many knock at once. Its hosts and those who were inside always fit. */
export function hasPlaceFor(
  live: Live,
  room: LiveRoom,
  participantId: string,
  { isManager, isSpeaker, isAdmitted }: Pick<Entrant, 'isManager' | 'isSpeaker' | 'isAdmitted'>,
): boolean {
  if (
    isManager ||
    isSpeaker ||
    isAdmitted ||
    room.placeOf(participantId) ||
    isComing(live, room, participantId)
  )
    return true
  const coming = [...room.arrivals.keys()].filter((id) => !room.placeOf(id) && isComing(live, room, id))
  return room.places.size + coming.length < (room.state?.hostControls.maxParticipants ?? Infinity)
}
