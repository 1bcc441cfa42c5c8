import type { AdmissionGrant } from '../doors/admissionGrants'
import { isOfFormerOwner } from '../doors/isGrantGood'
import type { LivePlatform } from '../live'
import { isOutOfSight } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { attendeeIdOf } from './admissionTokens'

/**
 * The participant behind a grant, in the room or, while their page is open, in its audience. Null
 * for people who have not come in yet or have left: hosts don't see them, and could not put them
 * out. Null also after the grant's sign-in has ended, though the account's owner may be there under
 * the same id.
 */
export function participantByGrant(
  live: LivePlatform,
  room: LiveRoom,
  grant: AdmissionGrant,
): Participant | null {
  if (isOfFormerOwner(live, room, grant)) return null
  const { platform } = live
  const { participantId } = grant
  const participant = room.participantOf(participantId)
  if (participant) return isOutOfSight(room, participant) ? null : participant
  return room.audience.seatOf(attendeeIdOf(platform, participantId), participantId)?.participant ?? null
}
