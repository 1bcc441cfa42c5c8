import { hasProvedAddress } from '../users/provedAddress'
import type { User } from '../users/users'
import { TEMPLATES } from '../../contracts/library/templates'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { shareLinksIn } from '../../events/campaigns/campaignRecords'
import { holding } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { ROOMS } from '../../workspace/rooms/roomRecord'

/** What an account cannot have or do before it has proved its address; null when there is nothing, and nobody asks it to. */
export function awaitsProof(
  platform: Pick<Platform, 'records'>,
  user: Stored<User>,
): 'invitation' | 'contract' | null {
  const { email, id: ownerId } = user
  const { records } = platform
  if (hasProvedAddress(user)) return null
  const isInvited =
    records.of(WEBINAR_ROLES).find({ email }) ??
    shareLinksIn(platform).find({ holderEmail: email, status: 'active' }) ??
    records.of(ROOMS).find({ coHostInvites: holding([email]) })
  if (isInvited) return 'invitation'
  return records.of(TEMPLATES).find({ ownerId }) ? 'contract' : null
}
