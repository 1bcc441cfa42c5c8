import { SIGN_INS } from '../../accounts/users/signIns'
import { isLeftToSpecialist } from '../clinic/visitDoor'
import type { LivePlatform } from '../live'
import { isSamePerson, type KnownPerson, personKeysOf } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Standing } from '../rooms/roomRecords'
import type { AdmissionGrant } from './admissionGrants'
import { refusalSinceEntry } from './describeEntrant'
import type { EntryRefusal } from './entryRefusal'
import { hasUid } from './mediaUidOwners'
import { hasLostSeat } from './registrationSeats'

/**
 * Whether the sign-in by which somebody came has ended. After a change of password, that browser
 * stays signed in by a new token. A copy of the old token is worth nothing in another browser. In
 * one that claims to be the same, it ends once its owner has come in by the new one.
 */
function hasSignedOut(
  { platform }: LivePlatform,
  { state }: LiveRoom,
  { signInId, signInRenewals = 0, device }: Pick<AdmissionGrant, 'signInId' | 'signInRenewals' | 'device'>,
): boolean {
  if (!signInId) return false
  const signIn = platform.records.of(SIGN_INS).get(signInId)
  if (signIn?.endedAt !== null) return true
  const { renewals = 0, renewedIn } = signIn
  const isCopy = !!renewedIn && device !== undefined && device !== renewedIn
  const latest = isCopy ? renewals : (state?.signInRenewals[signInId] ?? 0)
  return signInRenewals < latest
}

/**
 * Whether a grant doesn't stand for the person who is in the room under its id: their sign-in has ended, or it was never
 * theirs. After thousands of knocks, the door has forgotten in which browser an id first came.
 */
export function isOfFormerOwner(
  live: LivePlatform,
  room: LiveRoom,
  grant: KnownPerson & Pick<AdmissionGrant, 'signInId' | 'signInRenewals'>,
): boolean {
  const known = room.state?.personKeys[grant.participantId]
  return hasSignedOut(live, room, grant) || (known !== undefined && !isSamePerson(known, personKeysOf(grant)))
}

/** Why a grant no longer opens the room, or null if it does. */
export function grantFault(
  live: LivePlatform,
  room: LiveRoom,
  grant: AdmissionGrant,
  standing: Standing,
): EntryRefusal | 'GRANT_SPENT' | null {
  if (grant.roomId !== room.id || grant.sittingId !== room.sittingId) return 'GRANT_SPENT'
  if (hasLostSeat(room, grant) || !hasUid(live, room, grant) || isOfFormerOwner(live, room, grant))
    return 'GRANT_SPENT'
  if (standing && isLeftToSpecialist(live.platform, room, grant.accountUserId)) return 'GRANT_SPENT'
  // Before the session starts, only people who may start it have a grant.
  return room.state && refusalSinceEntry(live, room, { ...grant, standing })
}

/** Whether a grant still opens the room: its person may have been put out since, or the door shut before they came in. */
export const isGrantGood = (
  live: LivePlatform,
  room: LiveRoom,
  grant: AdmissionGrant,
  standing: Standing,
): boolean => grantFault(live, room, grant, standing) === null
