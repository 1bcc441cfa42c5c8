import { isOrderPaid, type OrderRefund, REFUND_RETRY_LIMIT_MS } from '@/elements/records/selling/commerce'
import { text } from '@/lib/language/text'
import { delayMail } from '../../accounts/invites/mailLimits'
import { dueKind } from '../../ground/dueWork'
import { Refusal } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { needPaymentAccount } from '../account/paymentAccount'
import { readPaymentRefunds, refundedMinorOf, refundPayment } from '../payments/paymentRefunds'
import type { PaymentRefund } from '../payments/payments'
import { sendRefundLetter } from './orderLetters'
import { type Order, ORDERS, type RefundAttempt, showOrder } from './orders'
import { moveStock } from './payOrder'

type StoredOrder = Stored<Order>

/** Every refusal carries the order as it stands, for the page to show in place of its stale copy. */
const refuse = (platform: Platform, order: StoredOrder, status: number, code: string, message: string) =>
  new Refusal(status, message, { code, data: showOrder(platform, order) })

/** The changes of an order's sums and states that follow from its refunds. */
export function withRefunds(order: Order, refunds: readonly OrderRefund[]): Partial<Order> {
  const refundedMinor = refundedMinorOf(refunds)
  if (refundedMinor === 0) return { refunds }
  return refundedMinor >= order.totalMinor
    ? { refunds, refundedMinor, status: 'refunded', paymentStatus: 'refunded' }
    : { refunds, refundedMinor, paymentStatus: 'partially_refunded' }
}

function storeRefunds(platform: Platform, order: StoredOrder, changes: Partial<Order>): StoredOrder {
  const isSame = JSON.stringify({ ...order, ...changes }) === JSON.stringify(order)
  // Without a change nothing is stored, so that orders can be read while the disk is full.
  if (isSame) return order
  const stored = platform.records.of(ORDERS).update(order.id, changes)
  // Products of a completed order were handed over, so they don't return to the stock.
  if (stored.status === 'refunded' && order.status !== 'refunded' && order.status !== 'completed')
    moveStock(platform, order, 1)
  const amountMinor = stored.refundedMinor - order.refundedMinor
  const isNewlyUnconfirmed = stored.isBalanceUnconfirmed && !order.isBalanceUnconfirmed
  if (amountMinor > 0 || isNewlyUnconfirmed)
    platform.events.announce('order.refunded', order.ownerId ?? '', { orderId: order.id, amountMinor })
  return stored
}

function tellBuyer(platform: Platform, order: StoredOrder, amountMinor: number): OrderRefund['buyerEmail'] {
  if (!order.customerEmail) return 'not_owed'
  // A host could refund a payment cent by cent, and fill the buyer's mailbox.
  if (delayMail(platform, order.ownerId, order.customerEmail, { isNew: false, isOwed: true }) > 0)
    return 'failed'
  try {
    sendRefundLetter(platform, order, amountMinor)
    return 'sent'
  } catch (error) {
    console.error('A buyer could not be told of a refund:', error)
    return 'failed'
  }
}

/** Whether the seller has refunded at the payment service, and not here. */
const isFromOutside = ({ key }: PaymentRefund) => key === null

/** Whether the buyer knows of a refund. Mails them once it has gone through. */
function tellOnce(platform: Platform, order: StoredOrder, refund: PaymentRefund, known?: OrderRefund) {
  if (isFromOutside(refund)) return 'not_owed'
  const isNews = refund.status === 'succeeded' && !known?.buyerEmail
  return isNews ? tellBuyer(platform, order, refund.amountMinor) : known?.buyerEmail
}

const isTooOld = ({ clock }: Platform, { paymentMethod }: Order, { startedAt }: RefundAttempt) =>
  clock.now() - Date.parse(startedAt) >
  REFUND_RETRY_LIMIT_MS[paymentMethod === 'paypal' ? 'paypal' : 'stripe']

/** Brings an order in step with the books of the payment service, and mails the buyer about what has gone through. */
export function checkRefunds(platform: Platform, order: StoredOrder): StoredOrder {
  const { paymentId, paymentMethod: provider, refundAttempt: attempt } = order
  if (!paymentId || !order.paidAt) return order
  const booked = readPaymentRefunds(platform, paymentId)
  // For a partial refund that was made at PayPal itself, PayPal doesn't tell the amount.
  const isBalanceUnconfirmed =
    provider === 'paypal' && booked.some(isFromOutside) && refundedMinorOf(booked) < order.totalMinor
  const refunds = booked
    .filter((refund) => !isBalanceUnconfirmed || !isFromOutside(refund))
    .map((refund): OrderRefund => {
      const known = order.refunds.find(({ refundId }) => refundId === refund.id)
      return {
        refundId: refund.id,
        amountMinor: refund.amountMinor,
        status: refund.status,
        provider,
        buyerEmail: tellOnce(platform, order, refund, known),
        createdAt: known?.createdAt ?? platform.clock.isoNow(),
      }
    })
  const answered = booked.find(({ key }) => key === attempt?.id)
  // The service doesn't know this request, and it is too old to be sent again.
  const hasExpired = attempt?.status === 'pending' && !answered && isTooOld(platform, order, attempt)
  const current =
    attempt && answered ? { ...attempt, status: answered.status, refundId: answered.id } : attempt
  return storeRefunds(platform, order, {
    ...withRefunds(order, refunds),
    ...(isBalanceUnconfirmed && { paymentStatus: 'partially_refunded' }),
    isBalanceUnconfirmed,
    refundAttempt: hasExpired ? undefined : current,
  })
}

/** Checks an order again when a pending refund should have gone through. */
const REFUND_CHECK = dueKind<{ orderId: string }>('refund-check')
/** Where earlier versions stored these checks. */
const COMING_REFUNDS = recordKind<{ orderId: string; dueAt: number }>('coming-refund')

/**
 * Checks pending refunds at their time, so that the buyer and all reports learn of them even if the
 * host doesn't open the order.
 */
export function awaitRefunds(platform: Platform): void {
  platform.due.handle(REFUND_CHECK, ({ orderId }) => {
    const latest = platform.records.of(ORDERS).get(orderId)
    if (latest) checkRefunds(platform, latest)
  })
  platform.due.adopt(COMING_REFUNDS, REFUND_CHECK, ({ orderId }) => ({ orderId }))
}

/**
 * When a refund without an answer is checked again. It may have been made, and the host may never
 * ask.
 */
const UNANSWERED_CHECK_MS = 3_600_000

/** Sends a stored attempt to the payment service. Without an answer the order stays "pending", unconfirmed. */
function sendAttempt(platform: Platform, order: StoredOrder, paymentId: string, attempt: RefundAttempt) {
  const answer = refundPayment(platform, paymentId, { key: attempt.id, amountMinor: attempt.amountMinor })
  const { status = 'pending', dueMs = platform.clock.now() + UNANSWERED_CHECK_MS } = answer ?? {}
  if (status === 'pending')
    platform.due.add(REFUND_CHECK, { orderId: order.id }, { afterMs: dueMs - platform.clock.now() })
  return answer ? checkRefunds(platform, order) : order
}

function needRefundable(
  platform: Platform,
  order: StoredOrder,
  amountMinor: number,
  seenMinor: number | null,
) {
  const leftMinor = order.totalMinor - order.refundedMinor
  const no = (status: number, code: string, message: string) => refuse(platform, order, status, code, message)
  if (seenMinor !== order.refundedMinor)
    throw no(
      409,
      'REFUND_STALE',
      text('This order was refunded in the meantime. Check the new figures and try again.'),
    )
  if (order.refundAttempt?.status === 'pending')
    throw no(409, 'REFUND_PENDING', text('A refund of this order is still pending.'))
  if (!isOrderPaid(order)) throw no(409, 'REFUND_NOT_PAID', text('Only paid orders can be refunded.'))
  if (!Number.isInteger(amountMinor) || amountMinor <= 0)
    throw no(400, 'REFUND_INVALID', text('Enter an amount to refund.'))
  if (amountMinor > leftMinor)
    throw no(400, 'REFUND_TOO_LARGE', text('That is more than is left on this order.'))
  if (order.isCaptured && (amountMinor !== order.totalMinor || order.isBalanceUnconfirmed))
    throw no(400, 'REFUND_PAYPAL_FULL_ONLY', text('PayPal orders can only be refunded in full here.'))
}

/** Gives money back: through the payment service, or, where the host was paid directly, only in the books. */
export function refundOrder(
  platform: Platform,
  stored: StoredOrder,
  amountMinor: number,
  seenMinor: number | null,
) {
  const order = checkRefunds(platform, stored)
  needRefundable(platform, order, amountMinor, seenMinor)
  const attempt = { id: platform.records.nextId(), startedAt: platform.clock.isoNow(), amountMinor }
  if (!order.paymentId) {
    const { id: refundId, startedAt: createdAt } = attempt
    const entry = {
      refundId,
      createdAt,
      amountMinor,
      status: 'succeeded',
      provider: 'manual',
      buyerEmail: 'not_owed',
    } as const
    const changes = withRefunds(order, [...order.refunds, entry])
    return storeRefunds(platform, order, { ...changes, refundAttempt: { ...attempt, status: 'manual' } })
  }
  if (order.paymentMethod === 'stripe') needPaymentAccount(platform, order.ownerId ?? '')
  // Stored before the service is asked: whatever happens next, no second refund can start.
  const refundAttempt = { ...attempt, status: 'pending' } as const
  return sendAttempt(
    platform,
    storeRefunds(platform, order, { refundAttempt }),
    order.paymentId,
    refundAttempt,
  )
}

/** Sends an unconfirmed attempt again under its own key, so that it can only ever refund once. */
export function retryRefund(platform: Platform, stored: StoredOrder, attemptId: string): StoredOrder {
  if (stored.refundAttempt?.id !== attemptId)
    throw refuse(
      platform,
      stored,
      409,
      'REFUND_ATTEMPT_UNKNOWN',
      text('This refund request is no longer open.'),
    )
  const order = checkRefunds(platform, stored)
  const { refundAttempt: attempt, paymentId } = order
  const isUnconfirmed = attempt?.status === 'pending' && !attempt.refundId
  return isUnconfirmed && paymentId ? sendAttempt(platform, order, paymentId, attempt) : order
}
