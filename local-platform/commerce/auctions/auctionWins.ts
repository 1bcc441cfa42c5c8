import { type AnyRecord, cutText, recordOf, trimmedTextOf } from '@protocol/fields'
import type {
  AuctionPayment,
  AuctionShippingAddress,
  LeadingBidder,
  UnreachedWinner,
} from '@protocol/room/auctions'
import { isOrderPaid } from '@/elements/records/selling/commerce'
import { isUsableEmail } from '@/elements/records/selling/paymentMethods'
import { formatInEnglish } from '@/lib/minorUnits'
import { delayMail } from '../../accounts/invites/mailLimits'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { letter } from '../../ground/letters'
import { cleanPersonName } from '../../ground/personName'
import type { Stored } from '../../ground/storage/records'
import { Denied } from '../../live/socket/denied'
import type { Platform } from '../../platform'
import { takesCards } from '../account/paymentAccount'
import { envelopeOf, withContact } from '../orders/orderLetters'
import { checkRefunds, refundOrder, retryRefund } from '../orders/orderRefunds'
import { type Order, ORDERS } from '../orders/orders'
import { createOrder, openOrderPayment } from '../orders/placeOrder'
import { tellOfUnpaidOrder } from '../orders/tellOfUnpaidOrder'
import { isTooLate, PAYMENTS, paymentUrlOf, sessionIdOf } from '../payments/payments'
import {
  areOfOneLot,
  type AuctionWin,
  BIDDERS,
  BIDS,
  AUCTION_WINS,
  dollarsOf,
  isReserveMet,
  isRunAgain,
  isWaitingForStream,
  listNamesakes,
  type AuctionRun,
  AUCTION_RUNS,
  winnerOf,
} from './auctionRecords'

/** A bill with its order. */
interface WinOrder {
  win: Stored<AuctionWin>
  order: Stored<Order>
}

const line = (value: unknown, longest = 200) => cutText(trimmedTextOf(value), longest).replace(/\s+/g, ' ')

function needAddress(sent: unknown): AuctionShippingAddress {
  const { name, line1, line2, city, state, postal_code } = recordOf(sent)
  const needed = { name: line(name), line1: line(line1), city: line(city), postal_code: line(postal_code) }
  if (Object.values(needed).includes('')) throw new Denied('invalid')
  return { ...needed, line2: line(line2), state: line(state) }
}

/** The winner's address in the form in which the order shows it to the seller. */
export function answersWith(address: AuctionShippingAddress | null): Order['answers'] {
  if (!address) return []
  const { name, line1, line2, city, state, postal_code } = address
  const lines = [name, line1, line2, [city, state, postal_code].filter(Boolean).join(' ')]
  return [{ label: 'Shipping Address', value: lines.filter(Boolean).join('\n') }]
}

/**
 * Whether an earlier winner has paid for this lot, or could still pay until it is put up again.
 * Hosts are asked about this before they start the run.
 */
export function findEarlierOrder(platform: Platform, run: Stored<AuctionRun>): 'open' | 'paid' | undefined {
  if (run.status === 'active') return undefined
  const namesakes = listNamesakes(platform, run)
  const sales = namesakes
    .filter(
      (other) =>
        areOfOneLot(run, other) && winnerOf(other) !== null && !isRunAgain(platform, other, namesakes),
    )
    .map(({ id, elementId }) => ({ elementId, order: findWinOrder(platform, id)?.order }))
  // If the host has created the auction again, they sell another copy. So a paid order only counts
  // for the same element.
  const isPaid = sales.some(
    ({ elementId, order }) => elementId === run.elementId && order && isOrderPaid(order),
  )
  if (isPaid) return 'paid'
  // During the meeting, a winner who hasn't asked to pay yet has no order.
  const mayBePaid = sales.some(({ order }) => !order || order.paymentStatus === 'pending')
  return mayBePaid ? 'open' : undefined
}

/** The winner's order. The state of a pending refund is updated first. */
export function findWinOrder(platform: Platform, runId: string): WinOrder | null {
  const win = platform.records.of(AUCTION_WINS).find({ sessionId: runId })
  const order = win && platform.records.of(ORDERS).get(win.orderId)
  if (!order) return null
  return { win, order: order.refundAttempt?.status === 'pending' ? checkRefunds(platform, order) : order }
}

/** The page on which a winner pays: the one that is still open, else a new one. None without a card account. */
function payPageOf(platform: Platform, { terms, ownerId }: Stored<AuctionRun>, order: Stored<Order>) {
  const payments = platform.records.of(PAYMENTS)
  const last = payments.get(order.paymentId ?? '')
  const isOpen = last?.status === 'open'
  if (isOpen && !isTooLate(platform, last)) return paymentUrlOf(platform, last)
  if (!ownerId || !terms.payment_methods.includes('card') || !takesCards(platform, ownerId)) return undefined
  // Cancelled first, so that a winner who still has the old page open can't end the order with it.
  if (isOpen) payments.update(last.id, { status: 'cancelled' })
  const { paymentId = '' } = openOrderPayment(platform, order, 'stripe', order.promises.sellerName)
  return paymentUrlOf(platform, payments.need(paymentId))
}

type Buyer = Pick<Order, 'customerName' | 'customerEmail' | 'registrationId'>

export function openSale(platform: Platform, run: Stored<AuctionRun>, buyer: Buyer) {
  const { item } = run.terms
  const { highestMinor: priceMinor } = run
  const ownerId = run.ownerId ?? ''
  const bid = platform.records.of(BIDS).find({ sessionId: run.id, status: 'won' })
  return createOrder(platform, {
    ...buyer,
    ownerId,
    roomId: run.roomId,
    soldAt: bid?.createdAt,
    currency: 'USD',
    // The winner pays only the bid, without tax and shipping.
    subtotalMinor: priceMinor,
    discountMinor: 0,
    taxMinor: 0,
    shippingMinor: 0,
    totalMinor: priceMinor,
    paymentMethod: 'manual',
    lines: [
      {
        name: line(item.name),
        type: item.shippingRequired ? 'physical' : 'service',
        image: item.images[0] ?? '',
        quantity: 1,
        priceMinor,
        downloadUrl: '',
      },
    ],
    answers: [],
    promises: {
      sellerName: senderName(platform.records.of(USERS).get(ownerId)),
      supportEmail: '',
      downloadUrl: '',
      sendsReceipt: true,
      actions: [],
    },
  })
}

/** Makes the winner's one order over the winning amount, or corrects its details, and returns where it is paid. */
export function requestPayment(
  platform: Platform,
  run: Stored<AuctionRun>,
  { registrationId, ...sent }: AnyRecord & Pick<Buyer, 'registrationId'>,
) {
  const { records } = platform
  const buyer = {
    customerName: cleanPersonName(sent.name, 200) || run.highestBidderName,
    customerEmail: line(sent.email, 320),
    registrationId,
  }
  const shippingAddress = run.terms.item.shippingRequired ? needAddress(sent.address) : null
  if (!isUsableEmail(buyer.customerEmail)) throw new Denied('invalid')
  const known = findWinOrder(platform, run.id)
  if (known && known.order.paymentStatus !== 'pending') return undefined
  return records.transaction(() => {
    const { win, order } = known ?? billWinner(platform, run, buyer)
    records.of(AUCTION_WINS).update(win.id, { shippingAddress })
    const answers = answersWith(shippingAddress)
    return payPageOf(platform, run, records.of(ORDERS).update(order.id, { ...buyer, answers }))
  })
}

function billWinner(platform: Platform, run: Stored<AuctionRun>, buyer: Buyer): WinOrder {
  const { records, events } = platform
  const { ownerId, roomId, id: sessionId, highestBidder } = run
  return records.transaction(() => {
    const order = openSale(platform, run, buyer)
    const bill = { ownerId, roomId, sessionId, winnerId: highestBidder ?? '', shippingAddress: null }
    events.announce('record.created', ownerId ?? '', { kind: ORDERS.name, id: order.id })
    return { order, win: records.of(AUCTION_WINS).create({ ...bill, orderId: order.id }) }
  })
}

/**
 * Called when the meeting has ended, because winners can no longer ask to pay on the stage. Creates
 * the order for the host and mails the winner, if their address is known.
 */
export function orderAfterSession(platform: Platform, run: Stored<AuctionRun>): void {
  const winnerId = winnerOf(run)
  if (!winnerId || isRunAgain(platform, run)) return
  const sale = findWinOrder(platform, run.id)
  if (sale) {
    // The page may have closed while they were looking for their card.
    const { paymentStatus, customerEmail } = sale.order
    if (paymentStatus === 'pending' && isUsableEmail(customerEmail)) remindWinner(platform, run, sale.order)
    return
  }
  const bidder = platform.records.of(BIDDERS).find({ sessionId: run.id, userId: winnerId })
  const customerEmail = bidder?.userEmail ?? ''
  const { registrationId } = bidder ?? {}
  const buyer = { customerName: run.highestBidderName, customerEmail, registrationId }
  const { order } = billWinner(platform, run, buyer)
  if (isUsableEmail(customerEmail)) remindWinner(platform, run, order)
  // Without a payment page, the money goes directly to the seller, who has to confirm it.
  const billed = platform.records.of(ORDERS).need(order.id)
  if (!billed.paymentId) tellOfUnpaidOrder(platform, billed)
}

interface AuctionSessionInRoom {
  roomId: string
  roomSessionId: string
  isHere: (bidderId: string | null) => boolean
}

/**
 * Winners who can't be reached after the session, because they have neither paid nor left an
 * address.
 */
export function listUnreachedWinners(
  platform: Platform,
  { isHere, ...session }: AuctionSessionInRoom,
): UnreachedWinner[] {
  const { records } = platform
  const isUnreached = (run: Stored<AuctionRun>) => {
    const userId = winnerOf(run)
    if (!userId || isRunAgain(platform, run)) return false
    const { paymentStatus = 'pending', customerEmail } = findWinOrder(platform, run.id)?.order ?? {}
    const email = customerEmail ?? records.of(BIDDERS).find({ sessionId: run.id, userId })?.userEmail
    return paymentStatus === 'pending' && !email
  }
  return records
    .of(AUCTION_RUNS)
    .list({ ...session, status: 'ended' })
    .filter(isUnreached)
    .map((run) => ({
      name: run.highestBidderName,
      item: line(run.terms.item.name),
      isHere: isHere(winnerOf(run)),
    }))
}

/** The leading bidders of lots that are still open. They win if the host ends the session now. */
export function listLeaders(
  platform: Platform,
  { isHere, ...session }: AuctionSessionInRoom,
): LeadingBidder[] {
  const { records } = platform
  return records
    .of(AUCTION_RUNS)
    .list(session)
    .filter((run) => run.status === 'active' || isWaitingForStream(run))
    .filter((run) => run.highestBidder !== null && isReserveMet(run))
    .map(({ id: sessionId, highestBidder, highestBidderName: name, highestMinor, terms }) => ({
      name,
      item: line(terms.item.name),
      isHere: isHere(highestBidder),
      price: dollarsOf(highestMinor),
      hasAddress: !!records.of(BIDDERS).find({ sessionId, userId: highestBidder ?? '' })?.userEmail,
    }))
}

/** Pays a winner back what is left of their money, once however often it is asked for. */
export function refundSale(platform: Platform, order: Stored<Order>): void {
  const { status, totalMinor, refundedMinor, refundAttempt: attempt } = order
  if (status === 'refunded') return
  if (!isOrderPaid(order)) throw new Denied('not_paid')
  const after =
    attempt?.status === 'pending'
      ? retryRefund(platform, order, attempt.id)
      : refundOrder(platform, order, totalMinor - refundedMinor, refundedMinor)
  if (after.refundAttempt?.status === 'failed') throw new Denied('refund_failed')
}

/**
 * Mails the winner a reminder, with a link to the payment page if there is one. Returns false if
 * they have got too many mails: the address was typed by the winner and may be a stranger's.
 */
export function remindWinner(platform: Platform, run: Stored<AuctionRun>, order: Stored<Order>): boolean {
  if (order.paymentStatus !== 'pending') throw new Denied('not_pending')
  if (delayMail(platform, order.ownerId, normalizeEmail(order.customerEmail)) > 0) return false
  const address = payPageOf(platform, run, order)
  const itemName = line(run.terms.item.name)
  const envelope = envelopeOf(withContact(platform, order))
  const lacksAddress = run.terms.item.shippingRequired && order.answers.length === 0 && envelope.replyTo
  platform.outbox.send(
    letter({
      ...envelope,
      subject: `Payment Reminder: ${itemName}`,
      lines: [
        `Hi ${order.customerName},`,
        `This is a reminder to complete your payment for "${itemName}" that you won at auction.`,
        `Amount due: ${formatInEnglish(order.totalMinor, order.currency)}`,
        address
          ? 'Please complete your payment at your earliest convenience.'
          : 'You pay the host directly, who will tell you how.',
        'If you have paid the host already, you can ignore this email.',
        ...(lacksAddress ? ['Please answer this email with your delivery address.'] : []),
        'Thank you!',
      ],
      links: address ? [{ label: 'Complete Payment', address }] : [],
    }),
  )
  return true
}

export function showSale(platform: Platform, { win, order }: WinOrder): AuctionPayment {
  const { paymentId, paidAt, refunds, refundAttempt } = order
  const isRefunded = order.status === 'refunded'
  const paymentStatus = isOrderPaid(order) ? 'completed' : 'pending'
  const refund = refunds.findLast(({ status }) => status === 'succeeded')
  return {
    auction_session_id: win.sessionId,
    winner_id: win.winnerId,
    winner_name: order.customerName,
    winner_email: order.customerEmail,
    amount: dollarsOf(order.totalMinor),
    processing_fee: 0,
    tax_amount: 0,
    shipping_amount: 0,
    currency: order.currency,
    item_name: order.lines[0]?.name ?? '',
    status: isRefunded ? 'refunded' : paymentStatus,
    payment_method_type: paymentId ? 'card' : 'manual',
    shipping_address: win.shippingAddress,
    payment_requested_at: win.createdAt,
    refund_pending: refundAttempt?.status === 'pending',
    refunded_amount: dollarsOf(order.refundedMinor),
    ...(paidAt && { paid_at: paidAt }),
    ...(paidAt &&
      paymentId && {
        stripe_charge_id: `ch_${paymentId}`,
        receipt_url: `${platform.origin}/api/outside/receipt/${sessionIdOf(platform, 'stripe', paymentId)}`,
      }),
    ...(isRefunded && { refunded_at: refund?.createdAt, refund_reason: 'Host initiated refund' }),
  }
}
