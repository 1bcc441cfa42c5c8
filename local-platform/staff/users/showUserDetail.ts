/*
 * Gathers what the staff detail page shows of one account into a single object: the list row,
 * money, notes, sign-ins and usage. It takes a user who has already been looked up, so an unknown
 * id has to be refused before the call. Some parts are awaited and the others read in between, so
 * the result is not a snapshot of one moment.
 */
import { textOf } from '@protocol/fields'
import type { PlatformAdminUserDetail } from '@protocol/staff'
import { SIGN_INS } from '../../accounts/users/signIns'
import type { User } from '../../accounts/users/users'
import type { Stored } from '../../ground/storage/records'
import { balanceOf } from '../../partners/ledger/ledger'
import { rewardsBalanceOf } from '../../partners/rewards/rewardRoutes'
import { listTransactions } from '../../partners/rewards/transactions'
import type { Platform } from '../../platform'
import { companyOf } from '../../workspace/account/workspaces'
import { countHoldings, countListedRooms, listLiveRooms, readFeatureUsage } from '../overview/usage'
import { listValidSessions, showUserRow, STAFF_NOTES } from './staffUsers'

/**
 * Limits the login history and the token activity; the notes have no such limit.
 */
const MAX_LISTED = 20

/** All that staff see of one account. */
export async function showUserDetail(
  platform: Platform,
  user: Stored<User>,
): Promise<PlatformAdminUserDetail> {
  const { records } = platform
  const tokenBalance = rewardsBalanceOf(platform, user.id)
  // The page shows their sum: 500 maturing, 200 available and 100 reserved become 800 cents owed.
  const { maturing, available, reserved } = balanceOf(platform, user.id, 'referral')
  const liveRooms = listLiveRooms(platform).filter(({ ownerId }) => ownerId === user.id).length
  const rooms = await countListedRooms(platform, user.id)
  const logins = records.of(SIGN_INS).list({ userId: user.id }, { descending: true, limit: MAX_LISTED })
  const notes = records.of(STAFF_NOTES).list({ ownerId: user.id }, { descending: true })
  // Fields written after a spread replace those of the same name, so the row and the holdings must
  // stay first.
  return {
    user: {
      ...showUserRow(user),
      username: textOf(user.username),
      phone: textOf(user.phone),
      companyName: companyOf(platform, user.id),
      isAdmin: Boolean(user.adminRole),
      owedCommissionCents: maturing + available + reserved,
      counts: { ...(await countHoldings(platform, user.id)), rooms, liveRooms, tokenBalance },
    },
    notes: notes.map(({ id, note, author, createdAt }) => ({ id, note, author, createdAt })),
    loginHistory: logins.map(({ id, method, createdAt, ip, userAgent }) => ({
      id,
      method,
      loginAt: createdAt,
      ipAddress: ip,
      userAgent,
    })),
    recentTokenActivity: listTransactions(platform, user.id, MAX_LISTED),
    activeSessions: listValidSessions(platform, user.id),
    featureUsage: await readFeatureUsage(platform, user.id),
  }
}
