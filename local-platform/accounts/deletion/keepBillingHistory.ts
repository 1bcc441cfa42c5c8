import { CUSTOMER_PAYMENTS } from '../../partners/ledger/customerPayments'
import { REFERRALS } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'

/** What customers have paid outlives the account that earned from it, and a deleted customer renews no more. */
export function keepBillingHistory({ events, records }: Platform) {
  events.on('account.deleting', ({ ownerId: userId }) => {
    const [payments, referrals] = [records.of(CUSTOMER_PAYMENTS), records.of(REFERRALS)]
    records.together(() => {
      for (const { id } of payments.list({ ownerId: userId })) {
        payments.update(id, {
          ownerId: null,
          state: 'Not earned',
          earnedCents: 0,
          maturesAt: undefined,
          payoutId: undefined,
        })
      }
      for (const { id } of referrals.list({ customerId: userId }))
        referrals.update(id, { status: 'churned', nextRenewalAt: undefined })
    })
  })
}
