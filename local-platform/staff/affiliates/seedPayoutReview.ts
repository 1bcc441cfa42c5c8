/*
 * Plays out referrals from sign-up to payout request, so that staff have sample requests to look
 * at. `requestOf` creates an affiliate and a customer, links them, records past payments, matures
 * the commissions and requests the whole available balance. Each step builds on the one before, so
 * their order matters. The three calls then differ in rate, number of months and what happens to
 * the request afterwards.
 */
import { createHash } from 'node:crypto'
import { DAY_MS } from '@protocol/durations'
import { seedPerson } from '../../accounts/users/seedPerson'
import { CUSTOMER_PAYMENTS, matureCommissions } from '../../partners/ledger/customerPayments'
import { balanceOf } from '../../partners/ledger/ledger'
import { PAYOUTS, requestPayout } from '../../partners/ledger/payouts'
import { raiseAlert } from '../../partners/ledger/systemAlerts'
import { type Affiliate, affiliateOf, AFFILIATES } from '../../partners/referrals/affiliates'
import { recordPayment, refer, refundCustomerPayment } from '../../partners/referrals/commissions'
import type { Platform } from '../../platform'

const PAYMENT = { tier: 'Whitelabel', isAnnual: false, paidCents: 29_900 }

/** Requests that wait for staff, made by the ledger's own rules: one in a run, one outside all runs, one under a hold. */
export function seedPayoutReview(platform: Platform, hostId: string) {
  const { records, clock } = platform
  const person = seedPerson(platform, hostId)

  function requestOf(name: string, customerName: string, months: number, fields: Partial<Affiliate> = {}) {
    const { id } = person(name, { ownsWorkspace: true })
    // Hashing the name gives the same 40 hex digits at each run, so a person keeps their wallet.
    const wallet = `0x${createHash('sha256').update(name).digest('hex').slice(0, 40)}`
    const setUp = { method: 'rally', wallet, referralWallet: wallet } as const
    // Comes before the payments, so that a custom rate is already set when they are recorded.
    // `fields` is spread last and can override the payout settings.
    records.of(AFFILIATES).update(affiliateOf(platform, id).id, { ...setUp, ...fields })
    const email = `${customerName.toLowerCase().replace(' ', '.')}@customers.example.com`
    const customerId = person(customerName, { email }).id
    refer(platform, id, customerId)
    // Counts down so that the oldest payment is recorded first: with 6 months, they lie 182, 152
    // and so on down to 32 days back.
    for (let month = months; month > 0; month -= 1) {
      const paidAt = clock.isoIn(-(month * 30 + 2) * DAY_MS)
      recordPayment(platform, { ...PAYMENT, customerId, paidAt })
    }
    matureCommissions(platform)
    // Read only after maturing, because the request takes what is available at that moment.
    const amount = balanceOf(platform, id, 'referral').available
    const terms = { amount, valueCents: amount, feeCents: null, destination: wallet }
    return requestPayout(platform, id, { ...terms, program: 'referral', method: 'rally' })
  }

  requestOf('Ravi Chandra', 'Lena Fischer', 6, { customCommissionRate: 0.07 })
  // Clearing `run` on the finished request takes it out of its payout run.
  records.of(PAYOUTS).update(requestOf('Wanda Kowalski', 'Omar Haddad', 5).id, { run: undefined })
  const held = requestOf('Hollis Grant', 'Sofia Rossi', 4)
  // The refund must follow the request, since the payment is found by the `payoutId` of that
  // request.
  refundCustomerPayment(platform, records.of(CUSTOMER_PAYMENTS).find({ payoutId: held.id })?.id ?? '')

  raiseAlert(platform, {
    type: 'self_referral_attempt',
    message: 'Wanda Kowalski opened her own referral link before a purchase.',
    data: {},
  })
  raiseAlert(platform, {
    type: 'recording_deletion_incomplete',
    message: 'A deleted recording left a file behind.',
    data: { recordingId: records.nextId(), error: 'EBUSY: resource busy or locked' },
  })
}
