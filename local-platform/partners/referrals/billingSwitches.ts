/*
 * Plays the part of a billing service by turning faults that carry a known switch into a payment,
 * a refund or a cancellation. The listener runs whenever the faults change: it drops a matching
 * fault, finds the customer by email and hands the fault to the act as its details.
 */
import { numberOf, textOf } from '@protocol/fields'
import { USERS } from '../../accounts/users/users'
import type { Fault } from '../../ground/faults'
import type { Platform } from '../../platform'
import { AGENCIES } from '../agency/agencies'
import { CUSTOMER_PAYMENTS } from '../ledger/customerPayments'
import { recordPayment, REFERRALS, refundCustomerPayment } from './commissions'

type Act = (platform: Platform, customerId: string, details: Fault) => void

/** Each names its customer by `email`, and acts once. */
const SWITCHES: Record<string, Act> = {
  'billing.paid': (platform, customerId, { cents, tier, isAnnual }) => {
    // A negative amount counts as 0 and fractions are rounded, so -5 becomes 0 and 1999.6 becomes
    // 2000.
    const { id } = recordPayment(platform, {
      customerId,
      paidCents: Math.max(0, Math.round(numberOf(cents))),
      tier: textOf(tier) || 'Business',
      isAnnual: isAnnual === true,
      paidAt: platform.clock.isoNow(),
    })
    platform.events.announce('record.created', customerId, { kind: CUSTOMER_PAYMENTS.name, id })
  },
  'billing.refunded': (platform, customerId) => {
    const payments = platform.records.of(CUSTOMER_PAYMENTS)
    // Payments already refunded are skipped, so a second refund switch reaches the next older
    // payment.
    const newest = payments.find({ customerId, refundedAt: null }, { descending: true })
    if (newest) refundCustomerPayment(platform, newest.id)
  },
  'billing.cancelled': ({ records }, customerId) => {
    // Payments and commissions stay as they are. A later credited payment makes the referral
    // active again.
    const referral = records.of(REFERRALS).find({ customerId })
    if (referral) records.of(REFERRALS).update(referral.id, { status: 'churned', nextRenewalAt: undefined })
    const agency = records.of(AGENCIES).find({ ownerId: customerId })
    if (agency) records.of(AGENCIES).update(agency.id, { status: 'cancelled' })
  },
}

/** The product isn't sold on this machine. Tests use switches instead of a billing service. */
export function followBillingSwitches(platform: Platform) {
  const { faults, records } = platform
  faults.onChange(() => {
    for (const fault of faults.list()) {
      // Only own keys count, so that a switch called "toString" doesn't find an inherited
      // function.
      const act = Object.hasOwn(SWITCHES, fault.switch ?? '') ? SWITCHES[fault.switch ?? ''] : undefined
      if (!act) continue
      // Dropped before the act, so one that throws isn't repeated at the next change.
      faults.drop(fault)
      const customer = records.of(USERS).find({ email: textOf(fault.email) })
      if (customer) act(platform, customer.id, fault)
    }
  })
}
