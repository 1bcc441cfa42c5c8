import type { AdmissionGrant } from '../doors/admissionGrants'
import { hasSignedOut } from '../doors/isGrantGood'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { attendeeIdOf } from './admissionTokens'

/**
 * The place in the room of somebody with a grant, also in its audience while their page is open. Whoever was only let in,
 * or has left, has none: no host sees them, or could put them out. Nor has whoever knew an account's old password, though its
 * owner is there under the same id.
 */
export function participantByGrant(
  live: LivePlatform,
  room: LiveRoom,
  grant: AdmissionGrant,
): Participant | null {
  if (hasSignedOut(live, room, grant)) return null
  const { platform } = live
  const { participantId } = grant
  const attendeeId = attendeeIdOf(platform, participantId)
  const watching = room.audience.isPresent(attendeeId) ? room.placeOfAnybody(attendeeId) : null
  return room.placeOf(participantId) ?? watching
}
