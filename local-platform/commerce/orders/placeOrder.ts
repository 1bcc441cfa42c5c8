import {
  type AnyRecord,
  cutText,
  idText,
  isRecord,
  numberOrNull,
  recordOf,
  textOf,
  trimmedTextOf,
} from '@protocol/fields'
import { actionsToRun, fieldsFor } from '@/elements/records/selling/checkout'
import { isOrderPaid, type PaymentProvider } from '@/elements/records/selling/commerce'
import {
  checkBuyerAnswer,
  checkPaymentMethodReadiness,
  hasPayPalCheckoutLink,
  isUsableEmail,
  METHOD_IS_UNAVAILABLE,
  payPalSellerOf,
  ticksOf,
} from '@/elements/records/selling/paymentMethods'
import { text } from '@/lib/language/text'
import { isWebAddress } from '@/lib/links/parseUrl'
import { toMinorUnits } from '@/lib/minorUnits'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { digestOf } from '../../ground/oneTimeSecrets'
import { cleanPersonName } from '../../ground/personName'
import { badRequest, naming, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { needPaymentAccount } from '../account/paymentAccount'
import { isTooLate, openPayment, PAYMENTS } from '../payments/payments'
import { isCheckoutOnStage } from './offeredCheckouts'
import { billOf, type Order, ORDERS, paymentNoticeOf, type Promises } from './orders'
import { cancelWhenTooLate, markOrderPaid } from './payOrder'
import { CART_CHANGED, type PricedRequest, readCart } from './readCart'
import { tellOfUnpaidOrder } from './tellOfUnpaidOrder'

/** How the money travels: through a payment service, or straight to the host, who then marks the order paid. */
export type Road = 'stripe' | 'paypal' | 'direct'

const FIRST_ORDER_NUMBER = 1001

/**
 * How long a buyer may take to pay. Otherwise people could keep payment pages with today's prices
 * and codes.
 */
const PRICE_HOLDS_MS = 24 * 3_600_000

/** Whether the platform's PayPal checkout is there; the switch "paypal.unavailable" takes it away. */
export const isPayPalAvailable = ({ faults }: Platform): boolean => !faults.switched('paypal.unavailable')

const webAddress = (address = '') => (isWebAddress(address) ? address.trim() : '')

function readBuyer({ checkout, lines }: PricedRequest, sent: AnyRecord) {
  const formFields = fieldsFor(checkout, lines)
  const given = { ...recordOf(sent.answers), ...recordOf(sent.customer) }
  for (const field of formFields) {
    const answer = given[field.name]
    if (!checkBuyerAnswer(field, answer)) continue
    const fault = trimmedTextOf(answer)
      ? text('{field}: Enter a valid email address.')
      : text('{field}: This field is required.')
    throw badRequest(...naming(fault, { field: field.label }))
  }
  const answers = formFields
    .filter(({ name }) => name !== 'name' && name !== 'email')
    .map(({ name, label }) => ({
      label,
      value: given[name] === true ? '✓' : cutText(trimmedTextOf(given[name]), 2000),
    }))
  return {
    customerName: cleanPersonName(given.name, 200),
    customerEmail: isUsableEmail(given.email) ? normalizeEmail(trimmedTextOf(given.email)) : '',
    answers: answers.filter(({ value }) => value),
  }
}

/**
 * The checkout's payment method for a `road`, if the host offers it and this cart can be paid with
 * it.
 */
function needMethod(platform: Platform, { checkout, lines }: PricedRequest, road: Road, tag: unknown) {
  const isDirect = road === 'direct'
  const directProvider = tag === 'paypal' ? 'paypal' : 'manual'
  const provider: PaymentProvider = isDirect ? directProvider : road
  const method = checkout.paymentMethods.find(({ type, enabled }) => enabled && type === provider)
  // With a link of the host's own, PayPal is paid directly.
  const isOnRoad = method && (provider !== 'paypal' || hasPayPalCheckoutLink(method) === isDirect)
  if (!isOnRoad) throw badRequest(METHOD_IS_UNAVAILABLE)
  if (road === 'paypal') {
    const facts = { paypalAvailable: isPayPalAvailable(platform), items: lines }
    const readiness = checkPaymentMethodReadiness(method, {}, facts)
    if (!readiness.ready) throw badRequest(readiness.reason)
  }
  return { provider, method }
}

function promisesOf({ records }: Platform, { ownerId, checkout, priced }: PricedRequest): Promises {
  const { branding, confirmation, pricing, automationEnabled, automationConfig } = checkout
  return {
    sellerName: senderName(records.of(USERS).get(ownerId), branding.companyName),
    supportEmail: isUsableEmail(branding.supportEmail) ? branding.supportEmail.trim() : '',
    taxLabel: cutText(pricing.taxLabel.trim(), 100),
    shippingName: cutText(priced.shippingName, 100),
    downloadUrl: webAddress(confirmation.downloadUrl),
    redirectUrl: confirmation.redirectUrl,
    sendsReceipt: confirmation.emailReceiptEnabled,
    actions: automationEnabled ? actionsToRun(automationConfig) : [],
    onboardingMessage: automationEnabled ? automationConfig.onboardingMessage : null,
  }
}

/** What an order has from the start, whoever asks for it. */
const FRESH = {
  status: 'pending',
  paymentStatus: 'pending',
  refundedMinor: 0,
  refunds: [],
  told: [],
} as const

type NewOrder = Omit<Order, keyof typeof FRESH | 'orderNumber'> & { ownerId: string }

/** Stores an order that is yet to be paid. Orders are never removed, so their count never repeats a number. */
export function createOrder({ records }: Platform, fields: NewOrder): Stored<Order> {
  const orders = records.of(ORDERS)
  const orderNumber = String(FIRST_ORDER_NUMBER + orders.count({ ownerId: fields.ownerId }))
  return orders.create({ ...fields, ...FRESH, orderNumber })
}

/** Opens a page on which an order is paid. A later one stands for the order from then on. */
export function openOrderPayment(
  platform: Platform,
  order: Stored<Order>,
  provider: 'stripe' | 'paypal',
  payee: string,
  untilMs?: number,
): Stored<Order> {
  const { id: subjectId, currency, totalMinor: amountMinor } = order
  const ownerId = order.ownerId ?? ''
  const account = provider === 'stripe' ? needPaymentAccount(platform, ownerId) : undefined
  const payment = openPayment(platform, {
    ownerId,
    provider,
    purpose: 'order',
    subjectId,
    currency,
    amountMinor,
    lines: billOf(order),
    notice: paymentNoticeOf({ ...order, paymentMethod: provider }),
    payee,
    account,
    untilMs,
  })
  cancelWhenTooLate(platform, payment)
  return platform.records.of(ORDERS).update(subjectId, {
    status: 'pending',
    paymentMethod: provider,
    paymentId: payment.id,
    stripeAccountId: account,
  })
}

/**
 * The room that an order names, if it is the seller's or has that checkout on stage. A paid order
 * is announced in this room and can move the buyer to a breakout room, so orders from a stranger's
 * shop must not count.
 */
function roomOfSale(platform: Platform, ownerId: string, { eventId, elementId }: AnyRecord) {
  const room = findRoomRecord(platform, idText(eventId))
  if (!room || room.ownerId === ownerId) return room?.id
  return isCheckoutOnStage(platform, room.id, idText(elementId)) ? room.id : undefined
}

/** Called before a free order is completed. If it throws, the order isn't stored. */
type MayGive = (order: Order) => unknown

function storeOrder(
  platform: Platform,
  road: Road,
  sent: AnyRecord,
  mayGive: MayGive,
  requestDigest?: string,
): Stored<Order> {
  const cart = readCart(platform, sent)
  const { ownerId, checkout, lines } = cart
  const { price, shippingName } = cart.priced
  const seenTotal = numberOrNull(sent.expectedTotal)
  const seenCurrency = textOf(sent.expectedCurrency)
  const isOtherTotal = seenTotal !== null && toMinorUnits(seenTotal, price.currency) !== price.totalMinor
  const isOtherCurrency = seenCurrency !== '' && seenCurrency !== price.currency
  const code = 'CHECKOUT_PRICE_CHANGED'
  if (isOtherTotal || isOtherCurrency)
    throw new Refusal(409, text('The price has changed. Please check your cart before you pay.'), { code })
  const seenNames = isRecord(sent.expectedNames) ? sent.expectedNames : null
  // The host may have put another product into a line, or another way of shipping, at the same price.
  const isOtherProduct = seenNames && lines.some(({ id, name }) => seenNames[id] !== name)
  const seenShipping = sent.expectedShipping ?? shippingName
  const seenTicks = Object.entries(recordOf(sent.expectedTicks))
  const ticks = ticksOf(checkout.formFields, recordOf(sent.answers))
  const isOtherTick = seenTicks.some(([name, words]) => name in ticks && ticks[name] !== words)
  if (isOtherProduct || isOtherTick || seenShipping !== shippingName)
    throw new Refusal(409, CART_CHANGED, { code })
  // Free orders count as paid at once. They need no payment page and no confirmation by the host.
  const method = price.totalMinor === 0 ? null : needMethod(platform, cart, road, sent.paymentMethod)
  const order = createOrder(platform, {
    ...price,
    ...readBuyer(cart, sent),
    ownerId,
    requestDigest,
    paymentMethod: method?.provider ?? 'manual',
    lines: lines.map(({ productId, name, type, image, quantity, ...line }) => ({
      productId,
      name,
      type,
      image,
      quantity,
      priceMinor: toMinorUnits(line.price, price.currency),
      interval: line.isRecurring ? line.recurringInterval : undefined,
      downloadUrl: type === 'digital' ? webAddress(line.download_url) : '',
    })),
    promises: promisesOf(platform, cart),
    roomId: roomOfSale(platform, ownerId, sent),
  })
  if (!method) {
    mayGive(order)
    return markOrderPaid(platform, order)
  }
  if (road === 'direct') return order
  const payee = road === 'paypal' ? payPalSellerOf(method.method) : order.promises.sellerName
  return openOrderPayment(platform, order, road, payee, platform.clock.now() + PRICE_HOLDS_MS)
}

/** Whether an order can no longer be paid. */
function isOver(platform: Platform, { status, paymentId = '' }: Order): boolean {
  const payment = platform.records.of(PAYMENTS).get(paymentId)
  return status === 'cancelled' || status === 'failed' || (payment !== null && isTooLate(platform, payment))
}

/**
 * Creates an order with its payment. A repeated request gets the same order, as long as that can be
 * paid: pages send the same request when a buyer comes back to a cart.
 */
export function placeOrder(
  platform: Platform,
  road: Road,
  sent: AnyRecord,
  mayGive: MayGive = () => {},
): Stored<Order> {
  const { records, events } = platform
  const requestId = idText(sent.requestId)
  const requestDigest = requestId ? digestOf(`${road} ${idText(sent.elementId)} ${requestId}`) : undefined
  const known = requestDigest && records.of(ORDERS).find({ requestDigest }, { descending: true })
  if (known && !isOver(platform, known)) return known
  const order = records.transaction(() => storeOrder(platform, road, sent, mayGive, requestDigest))
  events.announce('record.created', order.ownerId ?? '', { kind: ORDERS.name, id: order.id })
  if (road === 'direct' && !isOrderPaid(order)) tellOfUnpaidOrder(platform, order)
  return order
}
