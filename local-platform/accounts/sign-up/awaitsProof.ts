import { TEMPLATES } from '../../contracts/library/templates'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { hasPartToTake, holdsShareLink } from '../invites/invitedAccounts'
import { needsProofToInvite } from '../invites/mailLimits'
import { factorsOf } from '../second-factor/factors'
import { hasProvedAddress } from '../users/provedAddress'
import type { User } from '../users/users'

/**
 * What an account can't get, do or keep until it has proved its address. Null if there is nothing,
 * and then no page asks for the proof.
 */
export function awaitsProof(
  platform: Platform,
  user: Stored<User>,
): 'invitation' | 'contract' | 'guests' | 'follow-up' | 'second-factor' | 'share-link' | null {
  const { email, id: ownerId } = user
  const { records } = platform
  if (hasProvedAddress(user)) return null
  if (hasPartToTake(platform, email)) return 'invitation'
  if (records.of(TEMPLATES).find({ ownerId })) return 'contract'
  if (needsProofToInvite(platform, user)) return 'guests'
  if (records.of(entityKind('follow-up-campaign')).find({ ownerId })) return 'follow-up'
  if (factorsOf(platform, ownerId)) return 'second-factor'
  return holdsShareLink(platform, email) ? 'share-link' : null
}
