import { digestOf } from '../../ground/oneTimeSecrets'
import { notFound } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { findStripeAccount } from '../account/paymentAccount'

/** One refund in the books of the payment service. */
export interface PaymentRefund {
  id: string
  /** Of the request that made it: the same key never refunds twice. Null for one made at the service itself. */
  key: string | null
  amountMinor: number
  status: 'pending' | 'succeeded' | 'failed'
  /** When a pending one goes through. */
  dueMs?: number
}

/** What is asked of a buyer. */
export interface PaymentRequest {
  /** The seller's account. */
  ownerId: string
  provider: 'stripe' | 'paypal'
  /** Which family wants the money, and for which of its records. */
  purpose: string
  subjectId: string
  currency: string
  amountMinor: number
  /** What the payment page lists; the amounts add up to `amountMinor`. */
  lines: readonly { label: string; amountMinor: number }[]
  /** Who is paid, as the page names them. */
  payee: string
  /** The seller's account at Stripe into which the money goes. Its page ends when they disconnect that. */
  account?: string
  /** Until when it can be paid; absent where its price holds for good. */
  untilMs?: number
}

export type PaymentOutcome = 'paid' | 'failed' | 'cancelled'

/** One payment in the books of the stand-in for card payments and PayPal. */
export interface Payment extends Omit<PaymentRequest, 'ownerId'> {
  /** PayPal's pass "approved" (by the buyer, not taken yet) and may rest at "held" (taken, not cleared). */
  status: 'open' | 'approved' | 'held' | PaymentOutcome
  refunds: readonly PaymentRefund[]
  /** Why the seller would not take the money. */
  objection?: string
}

export const PAYMENTS = recordKind<Payment>('payment', [])

/** Asks the payment service for a page on which somebody can pay. */
export const openPayment = ({ records }: Platform, request: PaymentRequest): Stored<Payment> =>
  records.of(PAYMENTS).create({ ...request, status: 'open', refunds: [] })

const SESSION = /^(?:cs|pp)_([0-9a-f]{24})/

/** The name of a payment that only its buyer and its seller know. It is worked out anew each time, never stored. */
export const sessionIdOf = ({ seals }: Platform, provider: Payment['provider'], paymentId: string): string =>
  `${provider === 'stripe' ? 'cs' : 'pp'}_${paymentId}${seals.fingerprint('payment', paymentId).slice(0, 24)}`

/** The payment that a session id names; null for a wrong one. */
function findPayment(platform: Platform, sessionId: string): Stored<Payment> | null {
  const payment = platform.records.of(PAYMENTS).get(SESSION.exec(sessionId)?.[1] ?? '')
  const isRight =
    payment && digestOf(sessionIdOf(platform, payment.provider, payment.id)) === digestOf(sessionId)
  return isRight ? payment : null
}

export function needPayment(platform: Platform, sessionId: string): Stored<Payment> {
  const payment = findPayment(platform, sessionId)
  if (!payment) throw notFound('This payment does not exist.')
  return payment
}

/** The page on which a payment is made. */
export const paymentUrlOf = (platform: Platform, { provider, id }: Stored<Payment>): string =>
  `${platform.origin}/api/outside/pay/${sessionIdOf(platform, provider, id)}`

interface Bookkeeper {
  book: (payment: Stored<Payment>, outcome: PaymentOutcome | 'held') => void
  /** Asked just before money is taken; a sentence lets the payment fail instead. */
  objectTo?: (payment: Stored<Payment>) => string | undefined
}

const bookkeepers = new WeakMap<Platform, Map<string, Bookkeeper>>()

/**
 * Says how the records of a purpose follow their payments. `book` runs once for each payment, in the transaction that
 * ends it, and once before that if PayPal holds the money; mails and notices wait for the event "payment.settled".
 */
export function bookPaymentsOf(platform: Platform, purpose: string, keeper: Bookkeeper): void {
  bookkeepers.set(platform, (bookkeepers.get(platform) ?? new Map<string, Bookkeeper>()).set(purpose, keeper))
}

const isSettled = ({ status }: Payment): boolean => ['paid', 'failed', 'cancelled'].includes(status)

/**
 * Whether it is too late to pay: what it costs may have changed by now, or the account that it pays into was a colleague's who
 * has left. What PayPal has taken in time may still clear.
 */
export function isTooLate(platform: Platform, payment: Stored<Payment>): boolean {
  const { status, untilMs = Infinity, account, ownerId } = payment
  if (status !== 'open' && status !== 'approved') return false
  return untilMs < platform.clock.now() || (!!account && account !== findStripeAccount(platform, ownerId))
}

/**
 * Ends a payment, or lets PayPal hold it; one that comes too late is cancelled. The first outcome stands, whatever is
 * pressed afterwards.
 */
export function settlePayment(
  platform: Platform,
  paymentId: string,
  asked: PaymentOutcome | 'held',
): Stored<Payment> {
  const { records, events } = platform
  const before = records.of(PAYMENTS).need(paymentId)
  if (isSettled(before) || before.status === asked) return before
  const wanted = isTooLate(platform, before) ? 'cancelled' : asked
  const { ownerId, purpose, subjectId } = before
  const keeper = bookkeepers.get(platform)?.get(purpose)
  // What PayPal holds was taken from the buyer already: it is too late to sell to somebody else.
  const takesMoney = before.status !== 'held' && (wanted === 'paid' || wanted === 'held')
  const objection = takesMoney ? keeper?.objectTo?.(before) : undefined
  const outcome = objection ? 'failed' : wanted
  const payment = records.together(() => {
    const settled = records.of(PAYMENTS).update(paymentId, { status: outcome, objection })
    keeper?.book(settled, outcome)
    return settled
  })
  if (outcome !== 'held')
    events.announce('payment.settled', ownerId ?? '', { paymentId, purpose, subjectId, outcome })
  return payment
}

/** Takes the money that a buyer has approved at PayPal. Any other payment is answered as it is. */
export function capturePayment(platform: Platform, payment: Stored<Payment>): Stored<Payment> {
  if (payment.status !== 'approved' && payment.status !== 'held') return payment
  return settlePayment(platform, payment.id, platform.faults.switched('paypal.held') ? 'held' : 'paid')
}
