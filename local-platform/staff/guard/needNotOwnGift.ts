import { text } from '@/lib/language/text'
import type { Caller } from '../../accounts/users/callers'
import { forbidden } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import { LEDGER_ENTRIES } from '../../partners/ledger/ledger'
import type { StoredPayout } from '../../partners/ledger/payouts'
import type { Platform } from '../../platform'
import { listStaffWith } from './staffRights'

/**
 * Whether this staff member has given the payee rewards, a commission or its rate. A colleague must
 * then approve the payout, because the account may be another one of their own. False if no
 * colleague is left who could.
 */
export function isOwnGift(platform: Platform, userId: string, payout: StoredPayout): boolean {
  const { ownerId, program } = payout
  const gifts = platform.records
    .of(LEDGER_ENTRIES)
    .list({ ownerId, program, reason: oneOf(['adjustment', 'commission']), from: 'platform' })
    .map(({ staffId }) => staffId)
  if (!gifts.includes(userId)) return false
  return listStaffWith(platform, 'write').some(({ id }) => id !== ownerId && !gifts.includes(id))
}

export function needNotOwnGift(platform: Platform, { user }: Caller, payout: StoredPayout): void {
  if (isOwnGift(platform, user.id, payout))
    throw forbidden(
      text('You have decided on what this member earned. A colleague has to approve the payout.'),
    )
}
