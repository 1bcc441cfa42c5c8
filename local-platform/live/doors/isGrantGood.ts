import { SIGN_INS } from '../../accounts/users/signIns'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Standing } from '../rooms/roomRecords'
import type { AdmissionGrant } from './admissionGrants'
import { refusalSinceEntry } from './describeEntrant'
import type { EntryRefusal } from './entryRefusal'
import { hasLostSeat } from './registrationSeats'
import { hasUid } from './mediaUidOwners'

/**
 * An account's place in a room ends with the sign-in that took it, as after a change of password. The browser in which that
 * was changed stays signed in by a new token: once its person has come in by that, whoever has a copy of the old one is out.
 */
export function hasSignedOut(
  { platform }: Live,
  { state }: LiveRoom,
  { signInId, signInRenewals = 0 }: Pick<AdmissionGrant, 'signInId' | 'signInRenewals'>,
): boolean {
  if (!signInId) return false
  const isOfOldToken = signInRenewals < (state?.signInRenewals?.[signInId] ?? 0)
  return isOfOldToken || platform.records.of(SIGN_INS).get(signInId)?.endedAt !== null
}

/** Why a grant opens the room no more; null while it does. */
export function grantFault(
  live: Live,
  room: LiveRoom,
  grant: AdmissionGrant,
  standing: Standing,
): EntryRefusal | 'GRANT_SPENT' | null {
  if (grant.roomId !== room.id || grant.sittingId !== room.sittingId) return 'GRANT_SPENT'
  if (hasLostSeat(room, grant) || !hasUid(live, room, grant) || hasSignedOut(live, room, grant))
    return 'GRANT_SPENT'
  // Before the session starts, only those have a grant who may start it.
  return room.state && refusalSinceEntry(live, room, { ...grant, standing })
}

/** Whether a grant still opens the room: its person may have been put out since, or the door shut before they came in. */
export const isGrantGood = (live: Live, room: LiveRoom, grant: AdmissionGrant, standing: Standing): boolean =>
  grantFault(live, room, grant, standing) === null
