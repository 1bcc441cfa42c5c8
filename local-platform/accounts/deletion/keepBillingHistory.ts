import { CUSTOMER_PAYMENTS } from '../../partners/ledger/customerPayments'
import { PAYOUTS } from '../../partners/ledger/payouts'
import { endPayoutAlerts } from '../../partners/ledger/systemAlerts'
import { keepLinksOf } from '../../partners/referrals/affiliates'
import { REFERRALS } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'

/**
 * Keeps the payments of customers when the account that earned from them is deleted. A deleted
 * customer's subscription ends.
 */
export function keepBillingHistory(platform: Platform) {
  const { events, records } = platform
  events.on('account.deleting', ({ ownerId: userId }) => {
    const [payments, referrals] = [records.of(CUSTOMER_PAYMENTS), records.of(REFERRALS)]
    const isOnItsWay = (payoutId = '') => !!records.of(PAYOUTS).get(payoutId)?.submittedAt
    records.transaction(() => {
      endPayoutAlerts(platform, userId, 'The account was deleted.')
      for (const { id, state, payoutId } of payments.list({ ownerId: userId })) {
        // A commission that was sent stays booked, so nobody else earns it again.
        const isSent = state === 'Paid' || (state === 'Requested' && isOnItsWay(payoutId))
        payments.update(id, {
          ownerId: null,
          ...(isSent ? { state: 'Paid' } : { state: 'Not earned', earnedCents: 0 }),
          maturesAt: undefined,
          payoutId: undefined,
        })
      }
      for (const { id } of referrals.list({ customerId: userId }))
        referrals.update(id, { status: 'churned', nextRenewalAt: undefined })
      keepLinksOf(platform, userId)
    })
  })
}
