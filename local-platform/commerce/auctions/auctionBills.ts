/*
 * Keeps the bill that the winner of an auction run pays, from the first request through reminders
 * to a refund. Amounts stay in minor units on the bill and become dollars only in the letter and
 * in the public view. The bill points to its latest payment by `paymentId`, and paying, refunding
 * and showing it go through that link. A refund may stay open, so `refundBill` books what is known
 * at once, and `currentBill` later asks for the outcome and books it. Both find the same refund by
 * a key made from the bill's id and its count of failed refunds.
 */
import { type AnyRecord, cutText, recordOf, trimmedTextOf } from '@protocol/fields'
import type { AuctionPayment, AuctionShippingAddress } from '@protocol/room/auctions'
import { isUsableEmail } from '@/elements/records/selling/paymentMethods'
import { letter } from '../../ground/letters'
import type { Stored } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { Platform } from '../../platform'
import { takesCards } from '../account/paymentAccount'
import { readPaymentRefunds, refundPayment } from '../payments/paymentRefunds'
import { openPayment, type PaymentRefund, PAYMENTS, paymentUrlOf, sessionIdOf } from '../payments/payments'
import { type Bill, BILLS, dollarsOf, type Run } from './auctionRecords'

/**
 * Runs of whitespace, line breaks included, become one space, so a name or an item title stays on
 * one line in the reminder's subject and text.
 */
const line = (value: unknown, longest = 200) => cutText(trimmedTextOf(value), longest).replace(/\s+/g, ' ')

function needAddress(sent: unknown): AuctionShippingAddress {
  const { name, line1, line2, city, state, postal_code } = recordOf(sent)
  const needed = { name: line(name), line1: line(line1), city: line(city), postal_code: line(postal_code) }
  // Only name, first line, city and postal code must be filled in. The second line and the state
  // may stay empty, as they are added after this check.
  if (Object.values(needed).includes('')) throw new Denied('invalid')
  return { ...needed, line2: line(line2), state: line(state) }
}

/** The page on which a bill is paid: the one that is still open, else a new one. None without a card account. */
function payPageOf(platform: Platform, { terms, ownerId }: Stored<Run>, bill: Stored<Bill>, payee: string) {
  const { records } = platform
  const last = records.of(PAYMENTS).get(bill.paymentId ?? '')
  // An open payment is used again, so asking twice or sending a reminder does not leave two open
  // pages for one bill.
  if (last?.status === 'open') return paymentUrlOf(platform, last)
  // Undefined means that there is no page to pay on. The bill still stands, and the reminder then
  // goes out without a link.
  if (!ownerId || !terms.payment_methods.includes('card') || !takesCards(platform, ownerId)) return undefined
  const { id: subjectId, amountMinor, itemName } = bill
  const payment = openPayment(platform, {
    ownerId,
    provider: 'stripe',
    purpose: 'auction',
    subjectId,
    currency: 'USD',
    amountMinor,
    lines: [{ label: itemName, amountMinor }],
    payee,
  })
  // Without this link the next call would open another payment, and a refund would find nothing to
  // pay back.
  records.of(BILLS).update(bill.id, { paymentId: payment.id })
  return paymentUrlOf(platform, payment)
}

/** Makes the winner's one bill over the winning amount, or corrects its details, and answers where it is paid. */
export function requestPayment(platform: Platform, run: Stored<Run>, sent: AnyRecord, payee: string) {
  const bills = platform.records.of(BILLS)
  // Built and checked before anything is stored, so a bad address or email leaves no bill behind.
  const details = {
    winnerName: line(sent.name) || run.highestBidderName,
    winnerEmail: line(sent.email, 320),
    shippingAddress: run.terms.item.shippingRequired ? needAddress(sent.address) : null,
  }
  if (!isUsableEmail(details.winnerEmail)) throw new Denied('invalid')
  return platform.records.together(() => {
    const known = bills.find({ sessionId: run.id })
    // Once a bill has left "pending", its name and address are fixed, and there is nothing more to
    // pay.
    if (known && known.status !== 'pending') return undefined
    // A repeated request changes only the winner's details. Amount, item name and winner stay as
    // they were when the bill was made.
    const bill = known
      ? bills.update(known.id, details)
      : bills.create({
          ...details,
          ownerId: run.ownerId,
          roomId: run.roomId,
          sessionId: run.id,
          winnerId: run.highestBidder ?? '',
          amountMinor: run.highestMinor,
          itemName: line(run.terms.item.name),
          status: 'pending',
          failedRefunds: 0,
          isRefundPending: false,
        })
    return payPageOf(platform, run, bill, payee)
  })
}

/**
 * The same key stands for the same attempt. Bill "b1" uses "auction b1 0" until that refund fails,
 * then "auction b1 1", so a new attempt is not taken for the failed one.
 */
const refundKeyOf = ({ id, failedRefunds }: Stored<Bill>) => `auction ${id} ${failedRefunds}`

/** A bill reads "refunded" only once the service has paid the money back. Without an answer the refund is open. */
function bookRefund({ records, clock }: Platform, bill: Stored<Bill>, refund: PaymentRefund | null) {
  // Without an answer the count stays as it is, so asking again repeats the same key. A failure
  // closes the attempt and raises the count. The bill's status changes only on success.
  return records.of(BILLS).update(bill.id, {
    isRefundPending: !refund || refund.status === 'pending',
    ...(refund?.status === 'failed' && { failedRefunds: bill.failedRefunds + 1 }),
    ...(refund?.status === 'succeeded' && { status: 'refunded', refundedAt: clock.isoNow() }),
  })
}

/** The bill of a run, with what has become of a refund that was open. */
export function currentBill(platform: Platform, runId: string): Stored<Bill> | null {
  const bill = platform.records.of(BILLS).find({ sessionId: runId })
  if (!bill?.isRefundPending || !bill.paymentId) return bill
  // The key holds the current count, so an earlier refund that failed is not taken for the open
  // one.
  const refund = readPaymentRefunds(platform, bill.paymentId).find(({ key }) => key === refundKeyOf(bill))
  return refund && refund.status !== 'pending' ? bookRefund(platform, bill, refund) : bill
}

/** Pays a bill back, once however often it is asked for. */
export function refundBill(platform: Platform, bill: Stored<Bill>): void {
  const { status, paymentId, amountMinor } = bill
  if (status === 'refunded') return
  if (status !== 'completed' || !paymentId) throw new Denied('not_paid')
  const after = platform.records.together(() =>
    bookRefund(platform, bill, refundPayment(platform, paymentId, { key: refundKeyOf(bill), amountMinor })),
  )
  // Thrown only after the raised count has been booked, so that the next try gets a new key. A
  // refund that is still pending passes without an error.
  if (after.failedRefunds > bill.failedRefunds) throw new Denied('refund_failed')
}

/** Reminds the winner, with the way to the payment page where there is one. */
export function remindWinner(platform: Platform, run: Stored<Run>, bill: Stored<Bill>, payee: string): void {
  // Checked first because `payPageOf` may open a new payment, which a bill that is already settled
  // must not get.
  if (bill.status !== 'pending') throw new Denied('not_pending')
  const address = payPageOf(platform, run, bill, payee)
  platform.outbox.send(
    letter({
      to: bill.winnerEmail,
      subject: `Payment Reminder: ${bill.itemName}`,
      lines: [
        `Hi ${bill.winnerName},`,
        `This is a reminder to complete your payment for "${bill.itemName}" that you won at auction.`,
        `Amount due: $${dollarsOf(bill.amountMinor).toFixed(2)}`,
        'Please complete your payment at your earliest convenience.',
        'Thank you!',
      ],
      links: address ? [{ label: 'Complete Payment', address }] : [],
    }),
  )
}

/**
 * The fields about a charge appear only with both a payment and a time of payment, so a bill
 * settled without a card shows no receipt.
 */
export function showBill(platform: Platform, bill: Stored<Bill>): AuctionPayment {
  const { paymentId, paidAt, refundedAt } = bill
  return {
    auction_session_id: bill.sessionId,
    winner_id: bill.winnerId,
    winner_name: bill.winnerName,
    winner_email: bill.winnerEmail,
    amount: dollarsOf(bill.amountMinor),
    // The winner pays the bid and nothing else.
    processing_fee: 0,
    tax_amount: 0,
    shipping_amount: 0,
    currency: 'USD',
    item_name: bill.itemName,
    status: bill.status,
    payment_method_type: paymentId ? 'card' : 'manual',
    shipping_address: bill.shippingAddress,
    payment_requested_at: bill.createdAt,
    refund_pending: bill.isRefundPending,
    ...(paidAt &&
      paymentId && {
        paid_at: paidAt,
        stripe_charge_id: `ch_${paymentId}`,
        receipt_url: `${platform.origin}/api/outside/receipt/${sessionIdOf(platform, 'stripe', paymentId)}`,
      }),
    ...(refundedAt && { refunded_at: refundedAt, refund_reason: 'Host initiated refund' }),
  }
}
