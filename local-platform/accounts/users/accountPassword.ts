import type { Stored } from '../../ground/storage/records'
import { describePayees } from '../../partners/ledger/describePayees'
import type { Platform } from '../../platform'
import { describeConnections } from '../../services/connections/describeConnections'
import { closeChallenges } from '../second-factor/challenges'
import { forgetDevices } from '../second-factor/rememberedDevices'
import { isPassword } from './passwords'
import { sendSecurityNotice } from './securityNotices'
import { type User, USERS } from './users'

/**
 * Checks an account's password. Returns the account, or null if it is wrong or was replaced during
 * the check.
 * The check is slow, so the returned account is read after it. Use it before the next `await`, or
 * it may be outdated.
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

/**
 * Sets a new password and signs out everybody who knew the old one. Either all of it happens, or
 * nothing.
 */
export function replacePassword(
  platform: Platform,
  user: Stored<User>,
  passwordHash: string,
  { exceptSignInId, note = '' }: { exceptSignInId?: string; note?: string } = {},
) {
  const { records, signIns } = platform
  const { id: userId } = user
  records.transaction(() => {
    records.of(USERS).update(userId, { passwordHash })
    signIns.endAllOf(userId, 'revoked', { exceptId: exceptSignInId })
    forgetDevices(platform, userId)
    closeChallenges(platform, { userId })
    // An account's first password replaces none, so there is nothing to report.
    if (user.passwordHash) {
      const lines = [
        'Your password was changed, and other devices were signed out.',
        note,
        // Somebody who knew the old password may have made connections or changed payees.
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
