import { DAY_MS } from '@protocol/durations'
import {
  belongsToOrvane,
  getAffiliateCommissionRate,
  type ReferralPaymentState,
} from '@protocol/partners/referrals'
import { text } from '@/lib/language/text'
import { formatInEnglish } from '@/lib/minorUnits'
import { Refusal } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { CUSTOMER_PAYMENTS, type CustomerPayment, monthsPaidOf } from '../ledger/customerPayments'
import { book, type Books, type Pocket } from '../ledger/ledger'
import { alertOfSentCommission, holdPayout, PAYOUTS } from '../ledger/payouts'
import { affiliateOf, commissionPercentOf } from './affiliates'

/** A referred customer. The record belongs to the referrer. */
export interface Referral {
  customerId: string
  /** "signed_up" until the first payment. */
  status: 'signed_up' | 'active' | 'churned'
  tier?: string
  nextRenewalAt?: string
  /** Staff have assigned the referrer. The customer didn't come by a link. */
  isAssigned?: true
}

export const REFERRALS = recordKind<Referral>('referral', ['customerId', ['ownerId', 'status']])

/** Says who sent a customer. The first referrer stays, and nobody refers themselves. */
export function refer(
  { records }: Books,
  referrerId: string,
  customerId: string,
  how: Partial<Pick<Referral, 'isAssigned' | 'status' | 'tier'>> = {},
) {
  const referrals = records.of(REFERRALS)
  if (referrerId === customerId || referrals.find({ customerId })) return
  referrals.create({ ownerId: referrerId, customerId, status: 'signed_up', ...how })
}

const daysAfter = (time: string, days: number) => new Date(Date.parse(time) + days * DAY_MS).toISOString()

/**
 * Credits an uncredited payment to the customer's referrer, if there is one. `staffId` is the staff
 * member who assigned them.
 */
export function creditPayment(
  books: Books,
  payment: Stored<CustomerPayment>,
  staffId?: string,
): Stored<CustomerPayment> {
  const { records } = books
  const { id, customerId, tier, isAnnual, paidCents, paidAt = payment.createdAt } = payment
  const referral = records.of(REFERRALS).find({ customerId })
  const ownerId = referral?.ownerId
  const isSettled = payment.ownerId || payment.refundedAt || payment.state === 'Paid'
  if (!referral || !ownerId || isSettled) return payment
  return records.transaction(() => {
    const payments = records.of(CUSTOMER_PAYMENTS)
    const nextRenewalAt = daysAfter(paidAt, isAnnual ? 365 : 30)
    // Staff can credit an old payment, whose subscription has ended or been renewed since.
    const isOutdated =
      staffId && (referral.status === 'churned' || (referral.nextRenewalAt ?? '') > nextRenewalAt)
    if (!isOutdated) records.of(REFERRALS).update(referral.id, { status: 'active', tier, nextRenewalAt })
    const affiliate = affiliateOf(books, ownerId)
    if (belongsToOrvane(affiliate)) return payments.update(id, { ownerId, state: 'Awaiting Orvane' })
    const amount = affiliate.isActive ? Math.round(paidCents * getAffiliateCommissionRate(affiliate)) : 0
    const commissionPercent = commissionPercentOf(affiliate)
    if (amount === 0) return payments.update(id, { ownerId, commissionPercent })
    const commission = {
      program: 'referral',
      from: 'platform',
      to: 'maturing',
      reason: 'commission',
    } as const
    const decidedBy = staffId ?? affiliate.rateSetBy
    book(books, ownerId, { ...commission, amount, subjectId: id, at: paidAt, staffId: decidedBy })
    const maturesAt = daysAfter(paidAt, isAnnual ? 60 : 30)
    const earned = { earnedCents: amount, commissionPercent }
    return payments.update(id, { ownerId, ...earned, state: 'Maturing', maturesAt })
  })
}

/** Books what a customer has paid for the product. */
export function recordPayment(
  books: Books,
  payment: Pick<CustomerPayment, 'customerId' | 'tier' | 'isAnnual' | 'paidCents' | 'paidAt'>,
): Stored<CustomerPayment> {
  const payments = books.records.of(CUSTOMER_PAYMENTS)
  const monthNumber = monthsPaidOf(payments.list({ customerId: payment.customerId })) + 1
  return books.records.transaction(() =>
    creditPayment(books, payments.create({ ...payment, monthNumber, earnedCents: 0, state: 'Not earned' })),
  )
}

const POCKET_OF_STATE: Partial<Record<ReferralPaymentState, Pocket>> = {
  Maturing: 'maturing',
  Available: 'available',
  Requested: 'reserved',
}

/** Takes a commission out of the ledger, and holds the request that counted on it. False once it was sent. */
function cancelCommission(books: Books, payment: Stored<CustomerPayment>): boolean {
  const { id, ownerId, state, earnedCents: amount, payoutId } = payment
  // The payout may be gone, with the account that got it.
  if (state === 'Paid') return false
  const payouts = books.records.of(PAYOUTS)
  const payout = payoutId ? payouts.get(payoutId) : null
  if (payout && payout.status !== 'pending') return false
  const from = POCKET_OF_STATE[state]
  if (!from || !ownerId) return true
  book(books, ownerId, {
    program: 'referral',
    amount,
    from,
    to: 'platform',
    reason: 'cancelled',
    subjectId: id,
  })
  if (payout) holdPayout(books, payout, amount)
  return true
}

/** A customer got a payment back. A commission that was already sent stays with the referrer. */
export function refundCustomerPayment(books: Books, id: string) {
  const payments = books.records.of(CUSTOMER_PAYMENTS)
  books.records.transaction(() => {
    const payment = payments.need(id)
    const isCancelled = cancelCommission(books, payment)
    if (!isCancelled) alertOfSentCommission(books, payment)
    const refundedAt = books.clock.isoNow()
    payments.update(id, { refundedAt, ...(isCancelled && { state: 'Refunded', earnedCents: 0 }) })
  })
}

/** Tells a referrer behind their bell what staff have done about their commission, and why. */
export function tellOfCommission(
  books: Books,
  userId: string,
  title: string,
  { cents, reason }: { cents: number; reason: string },
) {
  const message = `${formatInEnglish(cents, 'USD')} · ${reason}`
  const actionUrl = '/Dashboard?tab=referrals-rewards'
  notify(books, userId, { type: 'referral_commission', title, message, actionUrl })
}

/** Staff take back a commission that nobody has requested yet. */
export function clawBack(books: Books, id: string, clawbackReason: string) {
  const payments = books.records.of(CUSTOMER_PAYMENTS)
  books.records.transaction(() => {
    const payment = payments.need(id)
    if (payment.state !== 'Maturing' && payment.state !== 'Available')
      throw new Refusal(409, 'Only a pending commission can be taken back.')
    cancelCommission(books, payment)
    payments.update(id, { state: 'Not earned', earnedCents: 0, clawbackReason })
    const taken = { cents: payment.earnedCents, reason: clawbackReason }
    tellOfCommission(books, payment.ownerId ?? '', text('A commission was taken back'), taken)
  })
}
