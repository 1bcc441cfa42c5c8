/*
 * Serves what referrers see of the program: their record, totals, payments and customers, and lets
 * them rename their link. Each route finds the signed-in earner first and uses that id as the
 * owner in its queries, so people read only their own rows. Totals come from the ledger, while the
 * lists come from the payment and referral records and are cut into pages by one shared reader.
 * The payout routes use the same summary to work out what can be requested, so a change to its
 * figures also changes payouts.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import {
  belongsToOrvane,
  formatSubscriptionTier,
  type OffsetPage,
  type ReferralPayment,
  type ReferralPaymentState,
  type ReferralProgramSummary,
  type ReferredCustomer,
} from '@protocol/partners/referrals'
import { USERS } from '../../accounts/users/users'
import { bodyOf, queryOf } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import { noneOf, oneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { arePayoutsEnabled, needEarner } from '../ledger/catchUp'
import { CUSTOMER_PAYMENTS, type CustomerPayment } from '../ledger/customerPayments'
import { balanceOf, lifetimeOf, toUnits } from '../ledger/ledger'
import { runFor, weekOf } from '../ledger/payoutCalendar'
import { listWeeks } from '../rewards/grants'
import { priceOf } from '../rewards/rewardPrice'
import {
  type Affiliate,
  affiliateOf,
  AFFILIATES,
  claimSlug,
  commissionPercentOf,
  showAffiliate,
  toSlug,
} from './affiliates'
import { type Referral, REFERRALS } from './commissions'

/** One visit by a referral link; its owner is the link's. */
export const CLICKS = recordKind<{ slug: string; destination: string }>('referral-click', ['slug'])

const PAGE_SIZE = 20
const WEEKS_IN_SUMMARY = 4

/** The page that a request's `offset` asks for, newest first. One row more is read to know whether others follow. */
export function readOffsetPage<Row>(
  request: FastifyRequest,
  read: (listing: { descending: true; skip: number; limit: number }) => Row[],
): OffsetPage<Row> {
  // A missing, negative, fractional or unreadable offset starts at the first row instead of
  // failing.
  const asked = queryOf(request).number('offset') ?? 0
  const offset = Number.isSafeInteger(asked) ? Math.max(0, asked) : 0
  // With 21 rows found, 20 are returned and `hasMore` is true. With exactly 20, it is false.
  const rows = read({ descending: true, skip: offset, limit: PAGE_SIZE + 1 })
  return { rows: rows.slice(0, PAGE_SIZE), offset, pageSize: PAGE_SIZE, hasMore: rows.length > PAGE_SIZE }
}

/** All figures of one referrer. */
export function summaryOf(platform: Platform, userId: string): ReferralProgramSummary {
  const { records, clock } = platform
  const cents = balanceOf(platform, userId, 'referral')
  const rewards = balanceOf(platform, userId, 'studio')
  const clicks = records.of(CLICKS).count({ ownerId: userId })
  // Customers assigned by staff are left out, because they made no click and would raise the
  // conversion rate. `isAssigned` is either true or absent, so the condition excludes true instead
  // of asking for false.
  const byLink = { ownerId: userId, status: 'active', isAssigned: noneOf([true]) } as const
  const payingCustomers = records.of(REFERRALS).count(byLink)
  // Commissions stay in cents, while rewards are added up in the ledger's own measure and
  // converted to units last. With 3 paying customers and 120 clicks the conversion rate is 0.025.
  // It is 0 without clicks, and at most 1 when there are fewer clicks than customers.
  return {
    affiliate: showAffiliate(affiliateOf(platform, userId)),
    commissions: {
      available: cents.available,
      maturing: cents.maturing,
      requestedOrPaid: cents.reserved + cents.paid,
      lifetime: lifetimeOf(cents),
    },
    rewards: {
      available: toUnits(rewards.available),
      rate: priceOf(platform).price,
      weekStart: weekOf(clock.now()),
      weeks: listWeeks(platform, userId, WEEKS_IN_SUMMARY),
      requestedOrPaid: toUnits(rewards.reserved + rewards.paid),
      lifetime: toUnits(lifetimeOf(rewards)),
    },
    runs: { referral: runFor('referral', clock.now()), studio: runFor('studio', clock.now()) },
    payoutsEnabled: arePayoutsEnabled(platform),
    clicks,
    payingCustomers,
    conversionRate: clicks === 0 ? 0 : Math.min(1, payingCustomers / clicks),
    earnOnJoin: true,
  }
}

/** Names are looked up each time and not copied, so that they disappear with a deleted account. */
const nameOf = ({ records }: Platform, userId: string) => records.of(USERS).get(userId)?.name ?? ''

/** The states of payments for which Orvane pays the referrer. */
export const STATES_BY_ORVANE: ReferralPaymentState[] = ['Awaiting Orvane', 'Paid by Orvane']

/**
 * `affiliate` must be the record of the payment's owner, because its rate and type fill in what
 * the payment doesn't store.
 */
function showPayment(
  platform: Platform,
  payment: Stored<CustomerPayment>,
  affiliate: Affiliate,
): ReferralPayment {
  const { id, paidAt, customerId, tier, monthNumber, paidCents, earnedCents, state } = payment
  const { maturesAt, clawbackReason } = payment
  const bought = { customer: nameOf(platform, customerId), plan: formatSubscriptionTier(tier) }
  // Calculated from whole cents, so a tenth of a percent is the limit of accuracy.
  const earnedPercent = earnedCents
    ? Number(((earnedCents / paidCents) * 100).toFixed(1))
    : commissionPercentOf(affiliate)
  // The stored rate comes first, since the referrer's rate may have changed after the payment.
  // Without one, 600 earned of 1999 paid cents gives 30.015, shown as 30. If nothing was earned,
  // the present rate is shown, which also avoids dividing by a payment of 0.
  const commissionPercent = payment.commissionPercent ?? earnedPercent
  const earned = { paidCents, earnedCents, commissionPercent }
  // A refunded payment with a stored rate earned its commission here, not at Orvane.
  const isByOrvane =
    STATES_BY_ORVANE.includes(state) ||
    (state === 'Refunded' && belongsToOrvane(affiliate) && payment.commissionPercent === undefined)
  const standing = { state, isByOrvane, maturesAt, clawbackReason }
  return { _id: id, date: paidAt, ...bought, monthNumber, ...earned, ...standing }
}

function showCustomer(platform: Platform, referral: Stored<Referral>): ReferredCustomer {
  const { ownerId, customerId, tier, status, nextRenewalAt } = referral
  // Payments are matched by customer and referrer together, so one that was not credited to this
  // referrer doesn't count. Refunded payments still count as payments, but their earnings were set
  // to 0 if the commission could be cancelled.
  const payments = platform.records.of(CUSTOMER_PAYMENTS)
  return {
    _id: customerId,
    customer: nameOf(platform, customerId),
    plan: tier ? formatSubscriptionTier(tier) : '',
    status,
    // A renewal that did not come when it was due is no longer expected.
    nextRenewalAt: nextRenewalAt && nextRenewalAt > platform.clock.isoNow() ? nextRenewalAt : undefined,
    payments: payments.count({ customerId, ownerId }),
    earnedCents: payments.sum('earnedCents', { customerId, ownerId }),
    isByOrvane: payments.count({ customerId, ownerId, state: oneOf(STATES_BY_ORVANE) }) > 0,
  }
}

/** What a referrer reads of their links and customers. */
export function programRoutes(api: FastifyInstance, platform: Platform) {
  const { records } = platform

  // Reading can also write: affiliateOf enrolls somebody at their first request, and applies a
  // waiting payout method once nothing is open.
  api.get('/affiliate/me', (request) => ({
    data: showAffiliate(affiliateOf(platform, needEarner(platform, request).id)),
  }))

  api.get('/affiliate/program', (request) => ({
    data: summaryOf(platform, needEarner(platform, request).id),
  }))

  api.patch('/affiliate/link', (request) => {
    const { id, userId } = affiliateOf(platform, needEarner(platform, request).id)
    // A name made only of signs or of letters outside a to z leaves an empty slug, which is
    // refused here.
    const wanted = toSlug(bodyOf(request).text('name'))
    if (!wanted) throw badRequest('Use letters or digits in the name of your link.')
    // The result may differ from the wanted name, so the claimed one is saved and returned.
    // Earlier names stay reserved for this user, who can go back to them without a number being
    // added.
    const shareSlug = claimSlug(platform, userId, wanted)
    return { data: showAffiliate(records.of(AFFILIATES).update(id, { shareSlug })) }
  })

  api.get('/affiliate/payments', (request) => {
    const ownerId = needEarner(platform, request).id
    const query = queryOf(request)
    const [status, customerId] = [query.text('status'), query.text('customer')]
    // An empty status and "All statuses" both mean no filter. `ownerId` always stays in the match,
    // so another referrer's customer id finds nothing.
    const match = {
      ownerId,
      ...(status && status !== 'All statuses' && { state: status as ReferralPaymentState }),
      ...(customerId && { customerId }),
    }
    // Sorted by the date that the rows show, which can differ from when the payment was recorded.
    const page = readOffsetPage(request, (listing) =>
      records.of(CUSTOMER_PAYMENTS).list(match, { ...listing, orderBy: 'paidAt' }),
    )
    // Read once for the page, because all its rows belong to this owner.
    const affiliate = affiliateOf(platform, ownerId)
    return { data: { ...page, rows: page.rows.map((row) => showPayment(platform, row, affiliate)) } }
  })

  api.get('/affiliate/customers', (request) => {
    const ownerId = needEarner(platform, request).id
    // Unlike the paying customers in the summary, this list includes those assigned by staff and
    // those who have not paid or have left.
    const page = readOffsetPage(request, (listing) => records.of(REFERRALS).list({ ownerId }, listing))
    return { data: { ...page, rows: page.rows.map((row) => showCustomer(platform, row)) } }
  })
}
