import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { describePayees } from '../../partners/ledger/describePayees'
import { describeConnections } from '../../services/connections/describeConnections'
import { closeChallenges } from '../second-factor/challenges'
import { forgetDevices } from '../second-factor/rememberedDevices'
import { isPassword } from './passwords'
import { sendSecurityNotice } from './securityNotices'
import { type User, USERS } from './users'

/**
 * Whether somebody typed the password of an account: answers the account as it is after the check, which takes its
 * time, or null. A password that was replaced meanwhile is a wrong one. Whatever it opens must happen before the next
 * wait.
 */
export async function provePassword(
  { records }: Pick<Platform, 'records'>,
  known: Stored<User> | null,
  typed: string,
): Promise<Stored<User> | null> {
  const isRight = await isPassword(typed, known?.passwordHash)
  const user = known && records.of(USERS).get(known.id)
  return isRight && user?.passwordHash === known?.passwordHash ? user : null
}

/** Sets a new password, and whoever knew the old one is out: all of it, or nothing. */
export function replacePassword(
  platform: Platform,
  user: Stored<User>,
  passwordHash: string,
  { exceptSignInId, note = '' }: { exceptSignInId?: string; note?: string } = {},
) {
  const { records, signIns } = platform
  const { id: userId } = user
  records.together(() => {
    records.of(USERS).update(userId, { passwordHash })
    signIns.endAllOf(userId, 'revoked', { exceptId: exceptSignInId })
    forgetDevices(platform, userId)
    closeChallenges(platform, { userId })
    // The first password of an account replaces nothing.
    if (user.passwordHash) {
      const lines = [
        'Your password was changed, and other devices were signed out.',
        note,
        // Somebody who knew the old password may have made the connection.
        describeConnections(platform, userId),
        describePayees(platform, user),
      ]
      sendSecurityNotice(platform, user, {
        subject: 'Your password was changed',
        lines: lines.filter(Boolean),
      })
    }
  })
}
