/*
 * Sorts recorded customer payments into four verdicts and totals them, reading the ledger without
 * changing it. `previewPayments` has `judge` decide on each payment once and merges the verdict
 * into it. The same judged list then goes to `sumUp`, first whole and then cut off at each
 * requested day, so more days cost no further lookups of referrers or rates.
 */
import { TZDate } from '@date-fns/tz'
import {
  type PaymentsPreview,
  PREVIEW_TIME_ZONE,
  type PreviewFigures,
} from '@protocol/partners/affiliateAdmin'
import { belongsToOrvane, getAffiliateCommissionRate } from '@protocol/partners/referrals'
import type { Stored } from '../../ground/storage/records'
import { CUSTOMER_PAYMENTS, type CustomerPayment } from '../../partners/ledger/customerPayments'
import type { Books } from '../../partners/ledger/ledger'
import { AFFILIATES } from '../../partners/referrals/affiliates'
import { REFERRALS } from '../../partners/referrals/commissions'
import { STATES_BY_ORVANE } from '../../partners/referrals/programRoutes'

/** What a catch-up would make of one payment. */
type Verdict =
  | { is: 'alreadyRecorded' | 'excluded' | 'unresolved' }
  | { is: 'additional'; referrerId: string; cents: number }

/**
 * The order of the checks decides: a payment with earnings counts as already recorded even if it
 * also has a refund date.
 */
function judge({ records }: Books, payment: Stored<CustomerPayment>): Verdict {
  if (payment.earnedCents > 0) return { is: 'alreadyRecorded' }
  // Orvane pays for these, even if their referrer has left it since.
  const isByOrvane = STATES_BY_ORVANE.includes(payment.state)
  if (payment.refundedAt || payment.clawbackReason || isByOrvane) return { is: 'excluded' }
  // The referrer named on the payment wins. The referral of the customer is asked only if the
  // payment names none.
  const referrerId =
    payment.ownerId ?? records.of(REFERRALS).find({ customerId: payment.customerId })?.ownerId
  const affiliate = referrerId && records.of(AFFILIATES).find({ userId: referrerId })
  if (!affiliate) return { is: 'unresolved' }
  // Rounds to whole cents: 29,900 at a rate of 0.07 gives 2,093, while 4 at 0.1 gives 0 and is
  // excluded below.
  const cents = Math.round(payment.paidCents * getAffiliateCommissionRate(affiliate))
  const earns = affiliate.isActive && !belongsToOrvane(affiliate) && cents > 0
  return earns ? { is: 'additional', referrerId, cents } : { is: 'excluded' }
}

/**
 * The additional payments have no count of their own here: they are `payments` less the other
 * three verdicts.
 */
function sumUp(payments: readonly (CustomerPayment & Verdict)[]): PreviewFigures {
  const count = (verdict: Verdict['is']) => payments.filter(({ is }) => is === verdict).length
  const additional = payments.filter((payment) => payment.is === 'additional')
  return {
    payments: payments.length,
    people: new Set(payments.map(({ customerId }) => customerId)).size,
    referrersAddingCommission: new Set(additional.map(({ referrerId }) => referrerId)).size,
    additionalCommissionCents: additional.reduce((sum, { cents }) => sum + cents, 0),
    alreadyRecorded: count('alreadyRecorded'),
    excluded: count('excluded'),
    unresolved: count('unresolved'),
  }
}

/**
 * Noon in UTC only serves to split the day into year, month and date. `TZDate` reads these as
 * local midnight, so in a zone five hours behind UTC the day starts at 05:00 UTC.
 */
function startOf(day: string): number {
  const noon = new Date(`${day}T12:00Z`)
  return new TZDate(noon.getUTCFullYear(), noon.getUTCMonth(), noon.getUTCDate(), PREVIEW_TIME_ZONE).getTime()
}

/**
 * The commission that recorded payments would add at today's rates: for all of them, and for those
 * from each day on.
 */
export function previewPayments(books: Books, days: readonly string[]): PaymentsPreview {
  // The order by `paidAt` survives the filter below, so the first and last dated payments are the
  // earliest and the latest.
  const payments = books.records
    .of(CUSTOMER_PAYMENTS)
    .list({}, { orderBy: 'paidAt' })
    .map((payment) => ({ ...payment, ...judge(books, payment) }))
  const dated = payments.filter(({ paidAt }) => paidAt)
  // There is no upper end, so the comparisons overlap: a payment of the 20th counts for the 10th
  // and for the 15th. Payments without a date count in the overall figures alone.
  const since = (fromMs: number) => dated.filter(({ paidAt = '' }) => Date.parse(paidAt) >= fromMs)
  return {
    ...sumUp(payments),
    comparisons: days.map((date) => ({ date, ...sumUp(since(startOf(date))) })),
    coverage: {
      earliestPaymentAt: dated[0]?.paidAt,
      latestPaymentAt: dated.at(-1)?.paidAt,
      paymentsWithoutDate: payments.length - dated.length,
    },
  }
}
