import { dueKind } from '../../ground/dueWork'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { maySell } from '../account/paymentAccount'
import { isUpAgain } from '../auctions/auctionRecords'
import {
  bookPaymentsOf,
  capturePayment,
  isTooLate,
  type Payment,
  PAYMENTS,
  settlePayment,
} from '../payments/payments'
import { findShortage, PRODUCTS } from '../products/products'
import { sendPromisedLetters, sendRefusalLetter } from './orderLetters'
import { type Order, ORDERS } from './orders'

/**
 * Checks regularly whether money that PayPal holds has cleared. The buyer waits for the receipt,
 * and nobody else may open the order.
 */
const CLEARING = dueKind<{ paymentId: string }>('payment-clearing')
const BETWEEN_LOOKS_MS = 3_600_000

/**
 * Takes the money that a buyer has approved at PayPal. Usually the page after the approval does it,
 * or the event's. But a buyer may close both at once.
 */
const APPROVAL = dueKind<{ paymentId: string }>('payment-approval')
const TAKEN_AFTER_MS = 5 * 60_000

export const takeApproved = ({ due }: Platform, paymentId: string) =>
  due.add(APPROVAL, { paymentId }, { afterMs: TAKEN_AFTER_MS })

/**
 * Cancels an unpaid order after its deadline, so that the seller doesn't wait for money that can't
 * come.
 */
const LAPSE = dueKind<{ paymentId: string }>('payment-lapse')

export function cancelWhenTooLate({ due, clock }: Platform, { id, untilMs }: Stored<Payment>): void {
  if (untilMs !== undefined) due.add(LAPSE, { paymentId: id }, { afterMs: untilMs - clock.now() + 1 })
}

/** Takes what was ordered from the stock (-1), or puts it back (1). */
export function moveStock({ records }: Platform, { lines }: Order, direction: -1 | 1) {
  const products = records.of(PRODUCTS)
  for (const { productId = '', quantity } of lines) {
    const product = products.get(productId)
    if (product?.trackInventory && product.stockCount !== null)
      products.update(productId, { stockCount: Math.max(0, product.stockCount + direction * quantity) })
  }
}

/**
 * Records that PayPal has taken the money but not cleared it yet. The products are reserved for
 * this buyer from now on.
 */
function bookAsCaptured(platform: Platform, order: Stored<Order>, paymentId: string) {
  moveStock(platform, order, -1)
  platform.due.add(CLEARING, { paymentId }, { afterMs: BETWEEN_LOOKS_MS })
  platform.records.of(ORDERS).update(order.id, { isCaptured: true })
}

/** Stores that an order's money has arrived. Call it inside a transaction. */
function bookAsPaid(platform: Platform, order: Stored<Order>): Stored<Order> {
  const { records, clock } = platform
  if (!order.isCaptured) moveStock(platform, order, -1)
  return records.of(ORDERS).update(order.id, {
    status: 'paid',
    paymentStatus: 'paid',
    paidAt: clock.isoNow(),
    isCaptured: order.paymentMethod === 'paypal' && order.paymentId !== undefined,
  })
}

function tellPaid(platform: Platform, order: Stored<Order>) {
  const { id: orderId, ownerId, roomId, totalMinor, currency } = order
  platform.events.announce('order.paid', ownerId ?? '', { orderId, roomId, totalMinor, currency })
  sendPromisedLetters(platform, order)
}

/** The host confirms that the money has arrived. The payment page of the order is closed. */
export function markOrderPaid(platform: Platform, order: Stored<Order>): Stored<Order> {
  const { records } = platform
  const paid = records.transaction(() => {
    if (!order.paymentId) return bookAsPaid(platform, order)
    // Cancelled directly in the record: `settlePayment` would tell the buyer and the order that the
    // payment was cancelled.
    records.of(PAYMENTS).update(order.paymentId, { status: 'cancelled' })
    const direct = { paymentMethod: 'manual', paymentId: undefined, stripeAccountId: undefined } as const
    return bookAsPaid(platform, records.of(ORDERS).update(order.id, direct))
  })
  tellPaid(platform, paid)
  return paid
}

/** Lets orders follow what happens on their payment pages. */
export function followOrderPayments(platform: Platform): void {
  const orders = platform.records.of(ORDERS)
  bookPaymentsOf(platform, 'order', {
    book({ id, subjectId }, outcome) {
      if (outcome === 'paid') bookAsPaid(platform, orders.need(subjectId))
      else if (outcome === 'held') bookAsCaptured(platform, orders.need(subjectId), id)
      else orders.update(subjectId, { status: outcome })
    },
    // Open orders reserve nothing, because anybody could then empty a shop without paying. The
    // first who pays gets the last piece.
    objectTo({ subjectId, ownerId }) {
      if (!maySell(platform, ownerId)) return 'The seller cannot take payments at the moment'
      if (isUpAgain(platform, subjectId)) return 'This auction was started again in the meantime'
      const { lines } = orders.need(subjectId)
      const products = platform.records.of(PRODUCTS)
      const withdrawn = lines.find(({ productId }) => productId && !products.get(productId)?.isActive)
      if (withdrawn) return `${withdrawn.name} is no longer on sale`
      const short = findShortage(platform, lines)
      if (!short) return undefined
      return short.count > 0
        ? `Only ${short.count} left of ${short.name}`
        : `${short.name} has sold out in the meantime`
    },
  })
  platform.due.handle(APPROVAL, ({ paymentId }) => {
    const payment = platform.records.of(PAYMENTS).get(paymentId)
    if (payment?.status !== 'approved') return
    const { subjectId, objection } = capturePayment(platform, payment)
    if (objection) sendRefusalLetter(platform, orders.need(subjectId), objection)
  })
  platform.due.handle(CLEARING, ({ paymentId }) => {
    const payment = platform.records.of(PAYMENTS).get(paymentId)
    if (payment && capturePayment(platform, payment).status === 'held')
      platform.due.add(CLEARING, { paymentId }, { afterMs: BETWEEN_LOOKS_MS })
  })
  platform.due.handle(LAPSE, ({ paymentId }) => {
    const payment = platform.records.of(PAYMENTS).get(paymentId)
    if (payment && isTooLate(platform, payment)) settlePayment(platform, paymentId, 'cancelled')
  })
  platform.events.on('payment.settled', ({ data: { purpose, subjectId, outcome } }) => {
    if (purpose === 'order' && outcome === 'paid') tellPaid(platform, orders.need(String(subjectId)))
  })
}
