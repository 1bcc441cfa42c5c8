import { type CartPrice, priceLinesOf } from '@/elements/records/selling/cartPrice'
import type { OnboardingMessage, PostPurchaseAction } from '@/elements/records/selling/checkout'
import {
  type CommerceOrder,
  isOrderPaid,
  type OrderRefund,
  type OrderStatus,
  type PaymentProvider,
  type PaymentStatus,
  type PublicOrder,
  type RecurringInterval,
  type RefundStatus,
} from '@/elements/records/selling/commerce'
import { toMajorUnits } from '@/lib/minorUnits'
import { digestOf } from '../../ground/oneTimeSecrets'
import { notFound } from '../../ground/refusal'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { CHARGED_ONCE, PAYMENTS, sessionIdOf } from '../payments/payments'

interface OrderLine {
  productId?: string
  name: string
  type: string
  image: string
  quantity: number
  priceMinor: number
  /** Set for what is paid again. */
  interval?: RecurringInterval
  downloadUrl: string
}

/** What the checkout promised when the order was placed; later edits of the element change none of it. */
export interface Promises {
  sellerName: string
  supportEmail: string
  /** What the seller calls the tax. */
  taxLabel?: string
  /** The chosen way of shipping. */
  shippingName?: string
  downloadUrl: string
  redirectUrl?: string
  sendsReceipt: boolean
  actions: readonly PostPurchaseAction[]
  onboardingMessage?: OnboardingMessage | null
}

/** The latest request for a refund. */
export interface RefundAttempt {
  id: string
  startedAt: string
  amountMinor: number
  status: RefundStatus
  /** The payment service's name for it; absent until the service has answered. */
  refundId?: string
}

export interface Order extends CartPrice {
  orderNumber: string
  /** Recognizes a repeated request. */
  requestDigest?: string
  status: OrderStatus
  paymentStatus: PaymentStatus
  paymentMethod: PaymentProvider
  lines: readonly OrderLine[]
  customerName: string
  customerEmail: string
  answers: readonly { label: string; value: string }[]
  promises: Promises
  roomId?: string
  /** The participant whose page placed it. */
  buyerId?: string
  /**
   * The registration with which the buyer joined the room. The receipt may go to another address.
   */
  registrationId?: string
  /** Absent where the buyer pays the host directly. */
  paymentId?: string
  stripeAccountId?: string
  /** PayPal has taken the money, though it may not have cleared. */
  isCaptured?: boolean
  paidAt?: string
  /**
   * When the sale was agreed, if that was before the order was created. An auction's lot may only
   * be billed after the meeting.
   */
  soldAt?: string
  refundedMinor: number
  refunds: readonly OrderRefund[]
  refundAttempt?: RefundAttempt
  /** PayPal says that some of it was refunded there, but not how much. */
  isBalanceUnconfirmed?: boolean
  /** The mails and notices that have gone out: none goes twice. */
  told: readonly string[]
}

export const ORDERS = recordKind<Order>('order', [
  'requestDigest',
  ['ownerId', 'roomId'],
  ['roomId', 'createdAt'],
])

export const soldAtOf = ({ soldAt, createdAt }: Pick<Stored<Order>, 'soldAt' | 'createdAt'>): string =>
  soldAt ?? createdAt

/** A secret that proves who placed an order. */
export const sessionOfOrder = (platform: Platform, { id, paymentId, paymentMethod }: Stored<Order>): string =>
  paymentId && paymentMethod !== 'manual'
    ? sessionIdOf(platform, paymentMethod, paymentId)
    : `mo_${platform.seals.fingerprint('order', id)}`

/** The order of a buyer who names it and its session. */
export function needOwnOrder(platform: Platform, orderId: string, session: string): Stored<Order> {
  const order = platform.records.of(ORDERS).get(orderId)
  if (!order || digestOf(sessionOfOrder(platform, order)) !== digestOf(session))
    throw notFound('This order does not exist.')
  return order
}

/** A line's name, which says of a subscription that it is one. */
export const lineName = ({ name, interval }: OrderLine): string => (interval ? `${name} (${interval})` : name)

/** What buyer and seller have to know about the payment. */
export const paymentNoticeOf = ({ lines, paymentMethod }: Pick<Order, 'lines' | 'paymentMethod'>) =>
  paymentMethod === 'stripe' && lines.some(({ interval }) => interval) ? CHARGED_ONCE : undefined

function shippingRowOf(name: string | undefined, amountMinor: number) {
  // Shown although it is free, because the seller must know that the buyer will collect it.
  if (name) return [{ label: `Shipping (${name})`, amountMinor }]
  return amountMinor > 0 ? [{ label: 'Shipping', amountMinor }] : []
}

/** The rows of an order's bill, without the total. */
export const billOf = ({ lines, discountMinor, taxMinor, shippingMinor, promises }: Order) => [
  ...lines.map((line) => ({
    label: `${lineName(line)} × ${line.quantity}`,
    amountMinor: line.priceMinor * line.quantity,
  })),
  ...[
    { label: 'Discount', amountMinor: -discountMinor },
    { label: promises.taxLabel || 'Tax', amountMinor: taxMinor },
  ].filter(({ amountMinor }) => amountMinor !== 0),
  ...shippingRowOf(promises.shippingName, shippingMinor),
]

/** What was ordered, in one phrase for the person who packs it. */
export const goodsOf = ({ lines }: Order): string =>
  lines.map(({ name, quantity }) => (quantity > 1 ? `${name} × ${quantity}` : name)).join(', ')

/** Records that a message about an order was sent. Returns false if it was sent before. */
export function markTold({ records }: Platform, orderId: string, what: string): boolean {
  const { told } = records.of(ORDERS).need(orderId)
  if (!told.includes(what)) records.of(ORDERS).update(orderId, { told: [...told, what] })
  return !told.includes(what)
}

/**
 * Whether an order with a payment page can also be paid directly to the seller. That is only so for
 * auctions, because the winner owes the money until it is paid. Other orders end with their payment
 * page.
 */
export const canBePaidDirectly = ({ paymentId, paymentStatus, soldAt }: Order): boolean =>
  paymentStatus === 'pending' && paymentId !== undefined && soldAt !== undefined

const captureIdOf = ({ isCaptured, paymentId }: Order) => (isCaptured ? `cap_${paymentId}` : undefined)

function providerFields(platform: Platform, order: Stored<Order>): Partial<CommerceOrder> {
  if (!order.paymentId) return {}
  const session = sessionOfOrder(platform, order)
  if (order.paymentMethod === 'paypal')
    return {
      paypalOrderId: session,
      paypalCaptureId: captureIdOf(order),
      paypalAccount: platform.records.of(PAYMENTS).get(order.paymentId)?.payee,
    }
  return {
    stripeCheckoutSessionId: session,
    stripePaymentIntentId: order.paidAt && `pi_${order.paymentId}`,
    stripeRefundAccountId: order.refundAttempt && order.stripeAccountId,
  }
}

/** After a failed payment the order counts as failed, although the buyer may try again. */
const paymentStatusOf = ({ status, paymentStatus }: Order) =>
  paymentStatus === 'pending' && (status === 'failed' || status === 'cancelled') ? status : paymentStatus

/** An order as its seller sees it. */
export function showOrder(platform: Platform, order: Stored<Order>): CommerceOrder {
  const { id, orderNumber, status, paymentMethod, currency, refundAttempt: attempt } = order
  const { customerName, customerEmail, answers, createdAt, paidAt, refunds } = order
  return {
    _id: id,
    orderNumber,
    status,
    paymentStatus: paymentStatusOf(order),
    paymentMethod,
    currency,
    ...priceLinesOf(order),
    notice: paymentNoticeOf(order),
    shippingName: order.promises.shippingName,
    refundedAmount: toMajorUnits(order.refundedMinor, currency),
    items: order.lines.map(({ name, quantity, priceMinor, image, interval }) => ({
      name,
      quantity,
      image,
      interval,
      price: toMajorUnits(priceMinor, currency),
    })),
    customerName,
    customerEmail,
    answers,
    createdAt,
    paidAt,
    canBePaidDirectly: canBePaidDirectly(order),
    ...providerFields(platform, order),
    refunds,
    refundStatus: attempt?.status,
    refundId: attempt?.refundId,
    refundAttemptId: attempt?.id,
    refundAttemptStartedAt: attempt?.startedAt,
    refundRequestMinor: attempt?.amountMinor,
  }
}

/** An order as its buyer sees it. */
export function showPublicOrder(order: Stored<Order>): PublicOrder {
  const { id, orderNumber, status, paymentStatus, currency, promises } = order
  const oncePaid = <Gift>(gift: Gift) => (isOrderPaid(order) && gift) || undefined
  return {
    orderId: id,
    orderNumber,
    status,
    paymentStatus,
    total: toMajorUnits(order.totalMinor, currency),
    customer_name: order.customerName,
    customer_email: order.customerEmail,
    items: order.lines.map(({ name, quantity, priceMinor, type, downloadUrl }) => ({
      name,
      quantity,
      type,
      price: toMajorUnits(priceMinor, currency),
      download_url: oncePaid(downloadUrl),
    })),
    downloadUrl: oncePaid(promises.downloadUrl),
    redirectUrl: oncePaid(promises.redirectUrl),
    automations: oncePaid({ actions: promises.actions, onboardingMessage: promises.onboardingMessage }),
    paypalCaptureId: captureIdOf(order),
  }
}
