import { SIGN_INS } from '../../accounts/users/signIns'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Standing } from '../rooms/roomRecords'
import type { AdmissionGrant } from './admissionGrants'
import { refusalSinceEntry } from './describeEntrant'
import type { EntryRefusal } from './entryRefusal'
import { hasLostSeat } from './registrationSeats'
import { hasUid } from './mediaUidOwners'

/** An account's place in a room ends with the sign-in that took it, as after a change of password. */
export function hasSignedOut({ platform }: Live, { signInId }: Pick<AdmissionGrant, 'signInId'>): boolean {
  const signIn = signInId ? platform.records.of(SIGN_INS).get(signInId) : undefined
  return signIn !== undefined && signIn?.endedAt !== null
}

/** Why a grant opens the room no more; null while it does. */
export function grantFault(
  live: Live,
  room: LiveRoom,
  grant: AdmissionGrant,
  standing: Standing,
): EntryRefusal | 'GRANT_SPENT' | null {
  if (grant.roomId !== room.id || grant.sittingId !== room.sittingId) return 'GRANT_SPENT'
  if (hasLostSeat(room, grant) || !hasUid(live, room, grant) || hasSignedOut(live, grant))
    return 'GRANT_SPENT'
  // Before the session starts, only those have a grant who may start it.
  return room.state && refusalSinceEntry(live, room, { ...grant, standing })
}

/** Whether a grant still opens the room: its person may have been put out since, or the door shut before they came in. */
export const isGrantGood = (live: Live, room: LiveRoom, grant: AdmissionGrant, standing: Standing): boolean =>
  grantFault(live, room, grant, standing) === null
