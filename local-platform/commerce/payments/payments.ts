import { text } from '@/lib/language/text'
import { digestOf } from '../../ground/oneTimeSecrets'
import { notFound } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { findStripeAccount } from '../account/paymentAccount'

/** Told to sellers and buyers of a subscription, because this replacement of the payment services renews nothing. */
export const CHARGED_ONCE = text('A card is charged once for a subscription, which does not renew by itself.')

/** One refund in the books of the payment service. */
export interface PaymentRefund {
  id: string
  /**
   * The key of the request. The same key never refunds twice. Null if the refund was made at the
   * service itself.
   */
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
  /** The family that asks for the money, and the id of its record. */
  purpose: string
  subjectId: string
  currency: string
  amountMinor: number
  /** What the payment page lists; the amounts add up to `amountMinor`. */
  lines: readonly { label: string; amountMinor: number }[]
  /** Who is paid, as the page names them. */
  payee: string
  /** What else the page says. */
  notice?: string
  /**
   * The seller's Stripe account that receives the money. When they disconnect it, the payment page
   * ends.
   */
  account?: string
  /** The deadline for the payment. Missing if the price doesn't expire. */
  untilMs?: number
}

export type PaymentOutcome = 'paid' | 'failed' | 'cancelled'

/** One payment, as the local replacement of the payment services stores it. */
export interface Payment extends Omit<PaymentRequest, 'ownerId'> {
  /**
   * PayPal payments pass through "approved" (by the buyer, but not taken yet), and may stay "held"
   * (taken, but not cleared).
   */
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

/**
 * A payment's secret name, which only its buyer and seller know. It is derived from the id and
 * never stored.
 */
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
 * Sets how the records of a purpose follow their payments. `book` runs once in the transaction that
 * ends a payment, and once before if PayPal holds the money. Mails and notices must wait for the
 * event "payment.settled".
 */
export function bookPaymentsOf(platform: Platform, purpose: string, keeper: Bookkeeper): void {
  bookkeepers.set(platform, (bookkeepers.get(platform) ?? new Map<string, Bookkeeper>()).set(purpose, keeper))
}

const isSettled = ({ status }: Payment): boolean => ['paid', 'failed', 'cancelled'].includes(status)

/**
 * Whether a payment comes too late: its deadline has passed, or the seller's account was
 * disconnected. Money that PayPal took in time may still clear.
 */
export function isTooLate(platform: Platform, payment: Stored<Payment>): boolean {
  const { status, untilMs = Infinity, account, ownerId } = payment
  if (status !== 'open' && status !== 'approved') return false
  return untilMs < platform.clock.now() || (!!account && account !== findStripeAccount(platform, ownerId))
}

/**
 * Ends a payment, or marks it as held by PayPal. Late payments are cancelled. Later calls don't
 * change the outcome.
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
  // PayPal has already taken held money from the buyer, so the seller can't refuse it any more.
  const takesMoney = before.status !== 'held' && (wanted === 'paid' || wanted === 'held')
  const objection = takesMoney ? keeper?.objectTo?.(before) : undefined
  const outcome = objection ? 'failed' : wanted
  const payment = records.transaction(() => {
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
