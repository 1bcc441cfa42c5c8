import { findColleague } from '../../accounts/users/colleagues'
import type { Platform } from '../../platform'
import type { RefusalCode } from '../refusals'
import { hasSigned, haveSignersSigned, whyCannotSign } from './copyLife'
import type { Copy, Party } from './copyRecord'

/**
 * The colleague who has left the team before signing a copy. Nobody can sign in their place, so it can't
 * be completed unless they come back.
 */
export const findLeaver = (platform: Platform, copy: Copy): Party | undefined =>
  copy.parties.find(
    ({ roleId, userId }) =>
      userId !== undefined && !hasSigned(copy, roleId) && !findColleague(platform, copy.ownerId, userId),
  )

/** The same, while signers have still to sign: they would do so in vain. */
export const findLostSigner = (platform: Platform, copy: Copy): Party | undefined =>
  haveSignersSigned(copy) ? undefined : findLeaver(platform, copy)

/** Why this role cannot sign now, or would sign in vain; null when it can. */
export function whyCannotSignNow(platform: Platform, copy: Copy, roleId: string): RefusalCode | null {
  const reason = whyCannotSign(copy, roleId, platform.clock.now())
  const isOpen = reason === null || reason === 'waiting_for_other_signers'
  return isOpen && findLostSigner(platform, copy) ? 'signer_has_left' : reason
}
