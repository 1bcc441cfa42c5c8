import type { AdmissionGrant } from '../doors/admissionGrants'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { attendeeIdOf } from './admissionTokens'

/**
 * The place in the room of somebody with a grant, also in its audience while their page is open. Whoever was only let in,
 * or has left, has none: no host sees them, or could put them out.
 */
export function placeByGrant(
  { platform }: Live,
  room: LiveRoom,
  { participantId }: Pick<AdmissionGrant, 'participantId'>,
): Place | null {
  const attendeeId = attendeeIdOf(platform, participantId)
  const watching = room.audience.isPresent(attendeeId) ? room.placeOfAnybody(attendeeId) : null
  return room.placeOf(participantId) ?? watching
}
