import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Standing } from '../rooms/roomRecords'
import type { AdmissionGrant } from './admissionGrants'
import { refusalSinceEntry } from './describeEntrant'
import { hasLostSeat } from './registrationSeats'
import { isUidWithdrawn } from './mediaUidOwners'

/** Whether a grant still opens the room: its person may have been put out since, or the door shut before they came in. */
export function isGrantGood(live: Live, room: LiveRoom, grant: AdmissionGrant, standing: Standing): boolean {
  if (grant.roomId !== room.id || grant.sittingId !== room.sittingId || hasLostSeat(room, grant)) return false
  if (isUidWithdrawn(room, grant.agoraUid)) return false
  // Before the session starts, only those have a grant who may start it.
  return room.state === null || refusalSinceEntry(live, room, { ...grant, standing }) === null
}
