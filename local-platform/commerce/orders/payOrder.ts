import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { isUpAgain } from '../auctions/auctionRecords'
import { bookPaymentsOf } from '../payments/payments'
import { findShortage, PRODUCTS } from '../products/products'
import { sendOrderLetter } from './orderLetters'
import { type Order, ORDERS } from './orders'

/** Stores that an order's money has arrived and takes its pieces from the stock. Call it inside a transaction. */
function bookAsPaid({ records, clock }: Platform, order: Stored<Order>): Stored<Order> {
  const products = records.of(PRODUCTS)
  for (const { productId = '', quantity } of order.lines) {
    const product = products.get(productId)
    if (product?.trackInventory && product.stockCount !== null)
      products.update(productId, { stockCount: Math.max(0, product.stockCount - quantity) })
  }
  return records.of(ORDERS).update(order.id, {
    status: 'paid',
    paymentStatus: 'paid',
    paidAt: clock.isoNow(),
    isCaptured: order.paymentMethod === 'paypal' && order.paymentId !== undefined,
  })
}

function tellPaid(platform: Platform, order: Stored<Order>) {
  const { id: orderId, ownerId, roomId, totalMinor, currency, promises, paymentId } = order
  platform.events.announce('order.paid', ownerId ?? '', { orderId, roomId, totalMinor, currency })
  // Who pays the host directly may have left long ago: the mail is their only way to the downloads.
  if (promises.sendsReceipt || !paymentId) sendOrderLetter(platform, order, 'receipt')
}

/** The host says that the money of an order has reached them. */
export function markOrderPaid(platform: Platform, order: Stored<Order>): Stored<Order> {
  const paid = platform.records.together(() => bookAsPaid(platform, order))
  tellPaid(platform, paid)
  return paid
}

/** Lets orders follow what happens on their payment pages. */
export function followOrderPayments(platform: Platform): void {
  const orders = platform.records.of(ORDERS)
  bookPaymentsOf(platform, 'order', {
    book({ subjectId }, outcome) {
      if (outcome === 'paid') bookAsPaid(platform, orders.need(subjectId))
      else orders.update(subjectId, { status: outcome })
    },
    // An open order reserves nothing, or anybody could empty a shop without paying: who pays first gets the last piece.
    objectTo({ subjectId }) {
      if (isUpAgain(platform, subjectId)) return 'This auction was started again in the meantime'
      const short = findShortage(platform, orders.need(subjectId).lines)
      if (!short) return undefined
      return short.count > 0
        ? `Only ${short.count} left of ${short.name}`
        : `${short.name} has sold out in the meantime`
    },
  })
  platform.events.on('payment.settled', ({ data: { purpose, subjectId, outcome } }) => {
    if (purpose === 'order' && outcome === 'paid') tellPaid(platform, orders.need(String(subjectId)))
  })
}
