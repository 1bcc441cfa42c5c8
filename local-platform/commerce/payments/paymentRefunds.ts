import { numberOf } from '@protocol/fields'
import type { Platform } from '../../platform'
import { type PaymentRefund, PAYMENTS } from './payments'

const USUAL_WAIT_MS = 8_000

/** The sum of the refunds that have gone through. */
export const refundedMinorOf = (refunds: readonly { amountMinor: number; status: string }[]): number =>
  refunds.reduce((sum, { amountMinor, status }) => sum + (status === 'succeeded' ? amountMinor : 0), 0)

function enter({ records }: Platform, paymentId: string, refund: Omit<PaymentRefund, 'id'>): PaymentRefund {
  const { refunds, amountMinor, status } = records.of(PAYMENTS).need(paymentId)
  const promised = refunds.reduce((sum, one) => sum + (one.status === 'failed' ? 0 : one.amountMinor), 0)
  const isCovered =
    status === 'paid' && refund.amountMinor > 0 && refund.amountMinor <= amountMinor - promised
  const entry = { ...refund, id: `re_${records.nextId()}`, ...(!isCovered && { status: 'failed' as const }) }
  records.of(PAYMENTS).update(paymentId, { refunds: [...refunds, entry] })
  return entry
}

/**
 * The current refunds of a payment. The switch "payments.refunded-outside" {`amountMinor`}
 * simulates a seller who has refunded money at the service itself.
 */
export function readPaymentRefunds(platform: Platform, paymentId: string): readonly PaymentRefund[] {
  const { records, clock, faults } = platform
  const outside = faults.switched('payments.refunded-outside')
  if (outside) {
    faults.drop(outside)
    enter(platform, paymentId, { key: null, amountMinor: numberOf(outside.amountMinor), status: 'succeeded' })
  }
  const { refunds } = records.of(PAYMENTS).need(paymentId)
  const isDue = ({ status, dueMs = 0 }: PaymentRefund) => status === 'pending' && dueMs <= clock.now()
  if (!refunds.some(isDue)) return refunds
  const current = refunds.map((one) => (isDue(one) ? { ...one, status: 'succeeded' as const } : one))
  return records.of(PAYMENTS).update(paymentId, { refunds: current }).refunds
}

/**
 * Asks the service to refund money. It fails if less is left. Null means that no answer came: the
 * refund may have been made, so ask again with the same key.
 * The switch "payments.refund" sets the `outcome`: "pending" (for `waitMs`), "failed", "lost" (the
 * request never arrives) or "unanswered" (it is carried out).
 */
export function refundPayment(
  platform: Platform,
  paymentId: string,
  { key, amountMinor }: { key: string; amountMinor: number },
): PaymentRefund | null {
  const known = readPaymentRefunds(platform, paymentId).find((refund) => refund.key === key)
  if (known) return known
  const { outcome, waitMs } = platform.faults.switched('payments.refund') ?? {}
  if (outcome === 'lost') return null
  const status = outcome === 'pending' || outcome === 'failed' ? outcome : 'succeeded'
  const dueMs = status === 'pending' ? platform.clock.now() + numberOf(waitMs, USUAL_WAIT_MS) : undefined
  const refund = enter(platform, paymentId, { key, amountMinor, status, dueMs })
  return outcome === 'unanswered' ? null : refund
}
