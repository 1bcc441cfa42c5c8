import type { ReferralPaymentState } from '@protocol/partners/referrals'
import { within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import { book, type Books } from './ledger'

/**
 * A customer's payment for the product, with the commission on it. Its owner is the referrer, or
 * null.
 */
export interface CustomerPayment {
  customerId: string
  /** A key of `SUBSCRIPTION_TIER_LABELS`. */
  tier: string
  isAnnual: boolean
  /** The first month that it pays for: 1 for the customer's first payment, 13 after an annual one. */
  monthNumber: number
  paidCents: number
  paidAt?: string
  earnedCents: number
  /** The referrer's rate when it was paid; payments of earlier versions have none. */
  commissionPercent?: number
  state: ReferralPaymentState
  maturesAt?: string
  /** The request that pays the commission out. */
  payoutId?: string
  refundedAt?: string
  /** Why staff took the commission back. */
  clawbackReason?: string
}

export const CUSTOMER_PAYMENTS = recordKind<CustomerPayment>('customer-payment', [
  ['ownerId', 'paidAt'],
  ['ownerId', 'state', 'paidAt'],
  ['customerId', 'paidAt'],
  ['state', 'maturesAt'],
  'payoutId',
])

/** How many months some payments have paid for. */
export const monthsPaidOf = (payments: readonly CustomerPayment[]): number =>
  payments.reduce((months, { isAnnual }) => months + (isAnnual ? 12 : 1), 0)

/** Makes the commissions available whose waiting time is over. */
export function matureCommissions(books: Books) {
  const payments = books.records.of(CUSTOMER_PAYMENTS)
  const due = payments.list({ state: 'Maturing', maturesAt: within({ before: books.clock.isoNow() }) })
  for (const { id, ownerId, earnedCents, maturesAt } of due) {
    books.records.transaction(() => {
      payments.update(id, { state: 'Available' })
      book(books, ownerId ?? '', {
        program: 'referral',
        amount: earnedCents,
        from: 'maturing',
        to: 'available',
        reason: 'matured',
        subjectId: id,
        at: maturesAt,
      })
    })
  }
}
