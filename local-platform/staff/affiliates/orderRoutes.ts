/*
 * Gathers payout runs, open requests and uncredited orders into one overview, previews payments
 * for chosen days, and lets super staff give an uncredited order a referrer. Assigning follows a
 * fixed order: the order, the reason and the referrer are checked, then the customer is tied to
 * the referrer, and only then are payments credited.
 */
import { listOf, textOf } from '@protocol/fields'
import {
  MAX_COMPARISONS,
  type ReferralOperations,
  type UncreditedOrder,
} from '@protocol/partners/affiliateAdmin'
import type { PayoutProgram } from '@protocol/partners/payouts'
import { belongsToOrvane } from '@protocol/partners/referrals'
import { text } from '@/lib/language/text'
import { type User, USERS } from '../../accounts/users/users'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import { badRequest, Refusal } from '../../ground/refusal'
import { noneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { arePayoutsEnabled } from '../../partners/ledger/catchUp'
import { CUSTOMER_PAYMENTS, type CustomerPayment } from '../../partners/ledger/customerPayments'
import { runFor } from '../../partners/ledger/payoutCalendar'
import { IS_OPEN, PAYOUTS } from '../../partners/ledger/payouts'
import { affiliateOf, commissionPercentOf } from '../../partners/referrals/affiliates'
import { creditPayment, refer, REFERRALS, tellOfCommission } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'
import { hasStaffRight, needOthers } from '../guard/staffRights'
import type { StaffCall, StaffRoutes } from '../guard/staffRoutes'
import { needConfirmedAddress } from '../users/staffUsers'
import { accountNameOf, auditNoteOn, needReason } from './auditWords'
import { listReviewRows } from './payoutReview'
import { previewPayments } from './previewPayments'

/**
 * `assignReferrer` repeats these three tests on a single order, so both places must change
 * together.
 */
const UNCREDITED = { ownerId: null, refundedAt: null, state: noneOf(['Paid']) }
/**
 * The list stops at 200 orders, while the `payments` figure in the overview counts all matches and
 * can be higher.
 */
const NEWEST_ORDERS = { orderBy: 'paidAt', descending: true, limit: 200 } as const

/**
 * `userId` carries the customer's name and email, or null once the account is deleted.
 */
const showOrder = (platform: Platform, payment: Stored<CustomerPayment>): UncreditedOrder => ({
  _id: payment.id,
  userId: accountNameOf(platform, payment.customerId),
  program: payment.tier === 'Whitelabel' ? 'whitelabel' : 'studio',
  amountCents: payment.paidCents,
  paidAt: payment.paidAt,
})

/** A run is reviewed after its window has closed, so it stays the current one while requests wait in it. */
function currentRun({ records, clock }: Platform, program: PayoutProgram) {
  const taking = runFor(program, clock.now())
  const waiting = records.of(PAYOUTS).list({ program, status: IS_OPEN })
  const today = clock.isoNow().slice(0, 10)
  // ISO days compare correctly as text. If new requests go into a run paid on the 25th and one
  // still waits in a run paid on the 15th, the earlier run is shown up to and including the 15th.
  return waiting.find(({ run }) => run && run.payDate >= today && run.payDate < taking.payDate)?.run ?? taking
}

function readOperations(platform: Platform, user: Stored<User>): ReferralOperations {
  const payments = platform.records.of(CUSTOMER_PAYMENTS)
  // These flags only inform the reader. The assign and preview routes demand the super right
  // themselves.
  const isSuper = hasStaffRight(user, 'super')
  return {
    runs: { referral: currentRun(platform, 'referral'), studio: currentRun(platform, 'studio') },
    requests: {
      referral: listReviewRows(platform, 'referral', user.id),
      studio: listReviewRows(platform, 'studio', user.id),
    },
    uncredited: payments.list(UNCREDITED, NEWEST_ORDERS).map((payment) => showOrder(platform, payment)),
    payments: payments.count(UNCREDITED),
    orders: payments.count({ state: 'Awaiting Orvane' }),
    payoutsEnabled: arePayoutsEnabled(platform),
    canReview: hasStaffRight(user, 'write'),
    canAssign: isSuper,
    previewEnabled: isSuper,
  }
}

/** An order is credited only once. Somebody who would get nothing for it now could not get it later. */
function needCommission(platform: Platform, referrerId: string) {
  const affiliate = affiliateOf(platform, referrerId)
  if (!belongsToOrvane(affiliate) && commissionPercentOf(affiliate) === 0)
    throw new Refusal(
      409,
      text('This referrer earns no commission now. Change that under “Affiliates”, then save again.'),
    )
}

/** Credits the order and its customer's later payments. Earlier ones stay uncredited until they are assigned too. */
function assignReferrer(platform: Platform, { staff, param, body }: StaffCall) {
  const { records } = platform
  const payments = records.of(CUSTOMER_PAYMENTS)
  const { ownerId, refundedAt, state, customerId, monthNumber, tier } = payments.need(param('id'))
  if (ownerId || refundedAt || state === 'Paid')
    throw new Refusal(409, text('This order is no longer uncredited.'))
  const reason = needReason(body)
  const referrer = records.of(USERS).find({ email: normalizeEmail(body.text('email')) })
  if (!referrer) throw badRequest(text('No account has this email address.'))
  needConfirmedAddress(referrer)
  needOthers(staff, referrer.id)
  if (referrer.id === customerId) throw badRequest(text('A customer cannot be their own referrer.'))
  needCommission(platform, referrer.id)
  // A customer whose account is gone is recorded as churned, with the tier taken from this order.
  const hasLeft = records.of(USERS).get(customerId) === null
  refer(platform, referrer.id, customerId, {
    isAssigned: true,
    ...(hasLeft && { status: 'churned', tier }),
  })
  // The stored referral decides whether the tie was made. If it names somebody else, the request
  // stops before a payment is credited.
  if (records.of(REFERRALS).find({ customerId })?.ownerId !== referrer.id)
    throw new Refusal(409, text('This customer already has another referrer.'))
  // If this order is for month 3 and the customer also has unowned payments for months 2 and 5,
  // those for 3 and 5 are credited and 2 is left.
  const credited = payments
    .list({ customerId })
    .filter((payment) => payment.monthNumber >= monthNumber && !payment.ownerId)
    .map((payment) => creditPayment(platform, payment, staff.user.id))
  // Only payments that now belong to this referrer count towards the message, and a sum of zero
  // sends none.
  const cents = credited.reduce(
    (sum, { ownerId: owner, earnedCents }) => sum + (owner === referrer.id ? earnedCents : 0),
    0,
  )
  if (cents > 0)
    tellOfCommission(platform, referrer.id, text('You were credited a commission'), { cents, reason })
  return auditNoteOn(platform, 'order', customerId, `Credited to ${referrer.email}: ${reason}`)
}

function needDays(body: Fields): string[] {
  const days = listOf(body.all.dates).map((day) => textOf(day))
  // A day must survive a round trip. Text that is no date gives an invalid `Date`, whose `toJSON`
  // is null, and 30 February either fails too or comes back as a different day.
  const isDay = (day: string) => new Date(`${day}T12:00Z`).toJSON()?.slice(0, 10) === day
  // An empty list passes, since `every` is true for it.
  if (days.length > MAX_COMPARISONS || !days.every(isDay)) throw badRequest(text('Choose up to three dates.'))
  return days
}

/** The overview of payout runs and uncredited orders, and what is done about the latter. */
export function orderRoutes(routes: StaffRoutes, platform: Platform) {
  routes.read('/operations', ({ staff }) => ({ data: readOperations(platform, staff.user) }))

  routes.change(
    'POST',
    '/uncredited/:id/referrer',
    { action: 'platform.affiliate.assign', right: 'super' },
    (call) => ({ audit: assignReferrer(platform, call) }),
  )

  routes.ask(
    '/payments-preview',
    ({ body }) => ({ success: true, data: previewPayments(platform, needDays(body)) }),
    'super',
  )
}
