/*
 * Turns stored affiliates and their ledger into the records that staff see, without changing
 * anything except defining the record kind for type changes. `showAffiliateDetail` starts from
 * `showAffiliateRecord` and adds three histories, each cut to the newest entries and accompanied
 * by its full count. `readAffiliateStats` sums referral balances across the program instead of for
 * one person. Histories, balances and counts are looked up by the affiliate's `userId`, not by the
 * id of the affiliate record.
 */
import type {
  AffiliateDetailRecord,
  AffiliateRecord,
  AffiliateStats,
  AffiliateTypeChange,
  CommissionEvent,
} from '@protocol/partners/affiliateAdmin'
import type { ReferralPaymentState } from '@protocol/partners/referrals'
import { USERS } from '../../accounts/users/users'
import { noneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import { CUSTOMER_PAYMENTS, type CustomerPayment, monthsPaidOf } from '../../partners/ledger/customerPayments'
import { balanceOf, BALANCES, lifetimeOf } from '../../partners/ledger/ledger'
import type { StoredAffiliate } from '../../partners/referrals/affiliates'
import { REFERRALS } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'
import { countAffiliates } from '../overview/rewardFigures'
import { accountNameOf } from './auditWords'

/** Each belongs to the affiliate whose type was changed. */
export const TYPE_CHANGES =
  recordKind<Pick<AffiliateTypeChange, 'oldType' | 'newType' | 'reason'>>('affiliate-type-change')

/**
 * The three histories and `metaOf` share this limit, so the reported number of returned entries
 * follows when it changes.
 */
const NEWEST = { descending: true, limit: 100 }
/**
 * A referral that has only signed up is no conversion yet. Lists and counts use the same condition
 * so that they agree.
 */
const HAS_PAID = noneOf(['signed_up'])

/**
 * The `Record` type makes the compiler demand an entry for each payment state. Maturing and
 * available commissions look the same to staff: both are pending.
 */
const PAYOUT_STATUS_OF: Record<ReferralPaymentState, string> = {
  Maturing: 'pending',
  Available: 'pending',
  Requested: 'requested',
  Paid: 'paid',
  Refunded: 'refunded',
  'Not earned': 'not_earned',
  'Awaiting Orvane': 'awaiting_orvane',
  'Paid by Orvane': 'paid_by_orvane',
}

/** An affiliate with the figures of their ledger. */
export function showAffiliateRecord(platform: Platform, affiliate: StoredAffiliate): AffiliateRecord {
  const {
    id,
    userId,
    affiliateType,
    participationLevel,
    shareSlug,
    isActive,
    customCommissionRate,
    createdAt,
  } = affiliate
  // Pending is whatever part of the lifetime earnings has not been paid: with 10,000 cents earned
  // and 4,000 paid, it is 6,000.
  const balance = balanceOf(platform, userId, 'referral')
  return {
    _id: id,
    userId: accountNameOf(platform, userId),
    affiliateType,
    participationLevel,
    shareSlug,
    pendingBalanceCents: lifetimeOf(balance) - balance.paid,
    lifetimeEarningsCents: lifetimeOf(balance),
    conversionCount: platform.records.of(REFERRALS).count({ ownerId: userId, status: HAS_PAID }),
    isActive,
    isBlocked: Boolean(platform.records.of(USERS).get(userId)?.staffBlock),
    customCommissionRate,
    createdAt,
  }
}

/** The program in figures. */
export function readAffiliateStats(platform: Platform): AffiliateStats {
  const sum = (pocket: 'maturing' | 'available' | 'reserved' | 'paid') =>
    platform.records.of(BALANCES).sum(pocket, { program: 'referral' })
  // Reserved money counts as pending, because it has not reached the `paid` pocket. Paid
  // commissions without an owner are added from the payments themselves, as no owner's balance can
  // be looked up for them.
  return {
    ...countAffiliates(platform),
    pendingCents: sum('maturing') + sum('available') + sum('reserved'),
    // Payments to deleted accounts are included.
    paidCents:
      sum('paid') +
      platform.records.of(CUSTOMER_PAYMENTS).sum('earnedCents', { ownerId: null, state: 'Paid' }),
  }
}

/**
 * A clawback reason takes precedence over the payment state, so a payment in state "Paid" that has
 * one shows as clawed back.
 */
const showCommission = (platform: Platform, payment: Stored<CustomerPayment>): CommissionEvent => ({
  _id: payment.id,
  monthNumber: payment.monthNumber,
  payoutStatus: payment.clawbackReason ? 'clawed_back' : PAYOUT_STATUS_OF[payment.state],
  commissionAmountCents: payment.earnedCents,
  customer: accountNameOf(platform, payment.customerId)?.name,
})

/**
 * Works out from the count alone whether a list was cut: a total of 250 gives 100 returned and
 * truncated, a total of 100 gives 100 and not truncated.
 */
function metaOf(total: number) {
  const returned = Math.min(total, NEWEST.limit)
  return { total, returned, truncated: returned < total }
}

/** An affiliate with the newest of their history. */
export function showAffiliateDetail(platform: Platform, affiliate: StoredAffiliate): AffiliateDetailRecord {
  const { records } = platform
  const ownerId = affiliate.userId
  const [referrals, payments, changes] = [
    records.of(REFERRALS),
    records.of(CUSTOMER_PAYMENTS),
    records.of(TYPE_CHANGES),
  ]
  // The conditions of each list are repeated in its count under `historyMeta`, so change both
  // together. `monthsPaid` takes a further query per conversion and leaves out refunded payments.
  // Commission events are ordered by payment date, so a payment recorded late still appears at its
  // own date.
  return {
    affiliate: showAffiliateRecord(platform, affiliate),
    conversions: referrals
      .list({ ownerId, status: HAS_PAID }, NEWEST)
      .map(({ id, customerId, tier, status }) => ({
        _id: id,
        subscriptionTier: tier,
        status,
        monthsPaid: monthsPaidOf(payments.list({ customerId, refundedAt: null })),
      })),
    commissionEvents: payments
      .list({ ownerId }, { ...NEWEST, orderBy: 'paidAt' })
      .map((payment) => showCommission(platform, payment)),
    typeChanges: changes.list({ ownerId }, NEWEST).map(({ id, oldType, newType, reason, createdAt }) => ({
      _id: id,
      oldType,
      newType,
      reason,
      createdAt,
    })),
    historyMeta: {
      conversions: metaOf(referrals.count({ ownerId, status: HAS_PAID })),
      commissionEvents: metaOf(payments.count({ ownerId })),
      typeChanges: metaOf(changes.count({ ownerId })),
    },
  }
}
