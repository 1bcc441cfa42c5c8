import { text } from '@/lib/language/text'
import type { Caller } from '../../accounts/users/callers'
import { isClosed } from '../../accounts/users/closedAccounts'
import { type User, USERS } from '../../accounts/users/users'
import { forbidden } from '../../ground/refusal'
import { noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { LEDGER_ENTRIES } from '../../partners/ledger/ledger'
import type { StoredPayout } from '../../partners/ledger/payouts'
import type { Platform } from '../../platform'
import { hasStaffRight } from './staffRights'

/**
 * Whether this staff member has given the payee rewards, a commission or its rate. A colleague must
 * then approve the payout, because the account may be another one of their own. False if no
 * colleague is left who could.
 */
export function isOwnGift({ records }: Platform, userId: string, payout: StoredPayout): boolean {
  const { ownerId, program } = payout
  const gifts = records
    .of(LEDGER_ENTRIES)
    .list({ ownerId, program, reason: oneOf(['adjustment', 'commission']), from: 'platform' })
    .map(({ staffId }) => staffId)
  if (!gifts.includes(userId)) return false
  const staff = records.of(USERS).list({ adminRole: noneOf([null]) })
  const couldApprove = (one: Stored<User>) =>
    hasStaffRight(one, 'write') && !isClosed(one) && one.id !== ownerId && !gifts.includes(one.id)
  return staff.some(couldApprove)
}

export function needNotOwnGift(platform: Platform, { user }: Caller, payout: StoredPayout): void {
  if (isOwnGift(platform, user.id, payout))
    throw forbidden(
      text('You have decided on what this member earned. A colleague has to approve the payout.'),
    )
}
