import { noneOf, within } from '../../ground/storage/conditions'
import { LEDGER_ENTRIES, toUnits } from '../../partners/ledger/ledger'
import { AFFILIATES } from '../../partners/referrals/affiliates'
import { REFERRALS } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'
import { startOfToday } from './usage'

/** The digital rewards that were issued today and this month. */
export function countIssuedRewards(platform: Platform) {
  const entries = platform.records.of(LEDGER_ENTRIES)
  const today = startOfToday(platform)
  const since = (from: string) => ({ program: 'studio', at: within({ from }) }) as const
  const issuedSince = (from: string) => toUnits(entries.sum('amount', { ...since(from), from: 'platform' }))
  return {
    today: issuedSince(today),
    // A withdrawal counts once it is paid, as it does among the costs.
    todayTransactions: entries.count({ ...since(today), reason: noneOf(['withdrawal', 'returned']) }),
    month: issuedSince(`${today.slice(0, 8)}01`),
  }
}

/** The referrers, and the referred customers who have paid. */
export const countAffiliates = ({ records }: Platform) => ({
  total: records.of(AFFILIATES).count(),
  active: records.of(AFFILIATES).count({ isActive: noneOf([false]) }),
  conversions: records.of(REFERRALS).count({ status: noneOf(['signed_up']) }),
})
