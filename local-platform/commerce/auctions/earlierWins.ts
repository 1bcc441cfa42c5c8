import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { withRefunds } from '../orders/orderRefunds'
import { ORDERS } from '../orders/orders'
import { readPaymentRefunds } from '../payments/paymentRefunds'
import { PAYMENTS } from '../payments/payments'
import { type AuctionWin, AUCTION_WINS, AUCTION_RUNS } from './auctionRecords'
import { answersWith, openSale } from './auctionWins'

/**
 * The form in which earlier versions stored what a winner owes: with its own payment and without an
 * order.
 */
interface EarlierWin extends Omit<AuctionWin, 'orderId'> {
  winnerName: string
  winnerEmail: string
  paymentId?: string
  /** Also set where the host was paid directly. */
  paidAt?: string
  refundedAt?: string
}

/** Gives such bills an order, by which they are paid, listed and refunded as all others. Nobody is told of it again. */
export function takeOverEarlierWins(platform: Platform): void {
  const { records } = platform
  records.transaction(() => {
    for (const stored of records.of(AUCTION_WINS).list({ orderId: null })) {
      const bill = stored as unknown as Stored<EarlierWin>
      const run = records.of(AUCTION_RUNS).get(bill.sessionId)
      if (!run) continue
      const { winnerName: customerName, winnerEmail: customerEmail, paidAt } = bill
      const order = openSale(platform, run, { customerName, customerEmail })
      const payment = records.of(PAYMENTS).get(bill.paymentId ?? '')
      if (payment) records.of(PAYMENTS).update(payment.id, { purpose: 'order', subjectId: order.id })
      const refunds = (payment && paidAt ? readPaymentRefunds(platform, payment.id) : []).map(
        ({ id: refundId, amountMinor, status }) =>
          ({
            refundId,
            amountMinor,
            status,
            provider: 'stripe',
            buyerEmail: 'sent',
            createdAt: bill.refundedAt ?? bill.updatedAt,
          }) as const,
      )
      records.of(ORDERS).update(order.id, {
        answers: answersWith(bill.shippingAddress),
        ...(payment && { paymentMethod: payment.provider, paymentId: payment.id }),
        ...(paidAt && { status: 'paid', paymentStatus: 'paid', paidAt }),
        ...withRefunds(order, refunds),
      })
      records.of(AUCTION_WINS).update(bill.id, { orderId: order.id })
    }
  })
}
