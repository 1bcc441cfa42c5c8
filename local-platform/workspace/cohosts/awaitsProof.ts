import { hasProvedAddress } from '../../accounts/users/provedAddress'
import type { User } from '../../accounts/users/users'
import { WEBINAR_ROLES } from '../../events/schedule/storeSession'
import { shareLinksIn } from '../../events/campaigns/campaignRecords'
import { holding } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { ROOMS } from '../rooms/roomRecord'

/** Whether something was given to the address of an account that has yet to prove it: only then is it asked to. */
export function awaitsProof(platform: Pick<Platform, 'records'>, user: User): boolean {
  const { email } = user
  const { records } = platform
  return (
    !hasProvedAddress(user) &&
    (records.of(WEBINAR_ROLES).find({ email }) !== null ||
      shareLinksIn(platform).find({ holderEmail: email, status: 'active' }) !== null ||
      records.of(ROOMS).find({ coHostInvites: holding([email]) }) !== null)
  )
}
