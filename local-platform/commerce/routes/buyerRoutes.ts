import type { FastifyInstance, FastifyRequest } from 'fastify'
import { idText, recordOf, textOf } from '@protocol/fields'
import { quoteOf } from '@/elements/records/selling/cartPrice'
import type { CheckoutQuote, StartedOrder } from '@/elements/records/selling/commerce'
import { hasRecurringItems } from '@/elements/records/selling/paymentMethods'
import { text } from '@/lib/language/text'
import { toMajorUnits } from '@/lib/minorUnits'
import { networkOf } from '../../ground/effort'
import { bodyOf, queryOf, type IdRequest } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { countTry, RateLimit } from '../../ground/http/rateLimit'
import { notFound, Refusal, tooManyTries } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { maySell, takesCards } from '../account/paymentAccount'
import { isOffered } from '../orders/offeredCheckouts'
import { needOwnOrder, type Order, ORDERS, sessionOfOrder, showPublicOrder } from '../orders/orders'
import { isPayPalAvailable, placeOrder, type Road } from '../orders/placeOrder'
import { readCart } from '../orders/readCart'
import {
  capturePayment,
  CHARGED_ONCE,
  isTooLate,
  PAYMENTS,
  paymentUrlOf,
  settlePayment,
} from '../payments/payments'

const PATH = '/commerce/public'

/**
 * Runs a request with a discount code, and limits wrong codes. Right codes don't count. In a full
 * hall many people mistype the code of the day, so equal wrong codes count once.
 */
function guardCodes({ clock, events }: Platform) {
  const limit = new RateLimit(clock.now, { allowed: 50, windowMs: 10 * 60_000 })
  const known = new RateLimit(clock.now, { allowed: 1, windowMs: 10 * 60_000 })
  events.on('platform.reset', () => [limit, known].forEach((one) => one.clear()))
  return <Answer>(request: FastifyRequest, work: () => Answer): Answer => {
    const { sent } = bodyOf(request)
    const code = textOf(sent.discountCode).trim().toUpperCase()
    if (!code) return work()
    const key = `${networkOf(request.ip)} ${idText(sent.elementId)}`
    const seconds = limit.waitSeconds(key)
    if (seconds > 0)
      throw tooManyTries(seconds, text('Too many wrong codes. Please wait a few minutes.'), 'TOO_MANY_CODES')
    try {
      return work()
    } catch (error) {
      const isWrong = error instanceof Refusal && error.details.code === 'DISCOUNT_REFUSED'
      if (isWrong && known.allow(`${key} ${code}`)) limit.count(key)
      throw error
    }
  }
}

/** So that a buyer who has ordered anew doesn't also pay on the page that they have left open. */
function endPaymentPage(platform: Platform, { paymentId = '' }: Order): void {
  if (platform.records.of(PAYMENTS).get(paymentId)?.status === 'open')
    settlePayment(platform, paymentId, 'cancelled')
}

/** The routes for buyers. They need no account: the order's secret identifies them. */
export function buyerRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records } = platform
  const payments = records.of(PAYMENTS)
  const orders = records.of(ORDERS)
  const withCode = guardCodes(platform)

  api.get(`${PATH}/payment-availability`, (request) => {
    const caller = callers.find(request)
    const stripe = caller !== null && takesCards(platform, caller.accountId)
    const paypal = isPayPalAvailable(platform)
    return { success: true, data: { paypal, stripe, subscriptionNotice: CHARGED_ONCE } }
  })

  api.post(`${PATH}/quote`, (request) => {
    const { sent } = bodyOf(request)
    const { ownerId, checkout, lines, priced } = withCode(request, () => readCart(platform, sent))
    // Someone may have corrected a payment link since the checkout went on stage.
    const paymentMethods = isOffered(platform, sent) ? checkout.paymentMethods : undefined
    const isByCard = takesCards(platform, ownerId)
    const offersCards =
      isByCard && checkout.paymentMethods.some(({ type, enabled }) => enabled && type === 'stripe')
    const notice = offersCards && hasRecurringItems(lines) ? CHARGED_ONCE : undefined
    const quote: CheckoutQuote = { ...quoteOf(lines, priced), paymentMethods, takesCards: isByCard, notice }
    return { success: true, data: quote }
  })

  // People in a full hall share one network and buy within minutes. Nobody sells to ten such halls
  // a day.
  const orderTries = [
    new RateLimit(platform.clock.now, { allowed: 2_000, windowMs: 10 * 60_000 }),
    new RateLimit(platform.clock.now, { allowed: 10_000, windowMs: 24 * 3_600_000 }),
  ]
  // Free orders are mailed at once, and the address may be a stranger's. Only free orders count for
  // this limit.
  const freeOrdersTo = new RateLimit(platform.clock.now, { allowed: 20, windowMs: 10 * 60_000 })
  platform.events.on('platform.reset', () => [...orderTries, freeOrdersTo].forEach((limit) => limit.clear()))

  const start = (road: Road) => (request: FastifyRequest) => {
    const { sent } = bodyOf(request)
    for (const limit of orderTries) countTry(limit, networkOf(request.ip))
    if (!isOffered(platform, sent)) throw notFound(text('This checkout is no longer available.'))
    const mayGive = ({ customerEmail }: Order) => customerEmail && countTry(freeOrdersTo, customerEmail)
    const { orderId, session: itsSession } = recordOf(sent.replaces)
    const replaced = orderId ? needOwnOrder(platform, idText(orderId), textOf(itsSession)) : null
    const order = withCode(request, () => placeOrder(platform, road, sent, mayGive))
    // A repeated request gets the same order again.
    if (replaced && replaced.id !== order.id) endPaymentPage(platform, replaced)
    const session = sessionOfOrder(platform, order)
    const data: StartedOrder = {
      orderId: order.id,
      orderNumber: order.orderNumber,
      total: toMajorUnits(order.totalMinor, order.currency),
      checkoutUrl: order.paymentId && paymentUrlOf(platform, payments.need(order.paymentId)),
      ...(road === 'paypal' ? { paypalOrderId: session } : { sessionId: session }),
    }
    return { success: true, data }
  }
  api.post(`${PATH}/create-checkout-session`, OPEN_TO_VISITORS, start('stripe'))
  api.post(`${PATH}/create-paypal-order`, OPEN_TO_VISITORS, start('paypal'))
  api.post(`${PATH}/create-manual-order`, OPEN_TO_VISITORS, start('direct'))

  function needPayPalPayment(request: FastifyRequest) {
    const body = bodyOf(request)
    const { paymentId, paymentMethod } = needOwnOrder(
      platform,
      body.text('orderId'),
      body.text('paypalOrderId'),
    )
    if (!paymentId || paymentMethod !== 'paypal') throw notFound('This order does not exist.')
    return payments.need(paymentId)
  }

  api.post(`${PATH}/capture-paypal-order`, OPEN_TO_VISITORS, (request) => {
    const { subjectId, objection } = capturePayment(platform, needPayPalPayment(request))
    if (objection)
      throw new Refusal(409, text('This order can no longer be paid. You have not been charged.'), {
        code: 'CHECKOUT_REFUSED',
      })
    return { success: true, data: showPublicOrder(orders.need(subjectId)) }
  })

  api.post(`${PATH}/cancel-paypal-order`, OPEN_TO_VISITORS, (request) => {
    const { id, status, subjectId } = needPayPalPayment(request)
    if (status !== 'held') settlePayment(platform, id, 'cancelled')
    return { success: true, data: showPublicOrder(orders.need(subjectId)) }
  })

  api.get(`${PATH}/orders/:id/payment-status`, (request: IdRequest) => {
    const { id, paymentId = '' } = needOwnOrder(platform, request.params.id, queryOf(request).text('session'))
    const payment = payments.get(paymentId)
    // The payment page says that it is too late. The order is cancelled here, so that the buyer
    // isn't sent there again.
    if (payment && isTooLate(platform, payment)) settlePayment(platform, paymentId, 'cancelled')
    // Takes approved money here, because a buyer who goes straight back to the event may never load
    // the return page.
    else if (payment) capturePayment(platform, payment)
    const order = orders.need(id)
    const data = { ...showPublicOrder(order), isShopClosed: !maySell(platform, order.ownerId) }
    return { success: true, data }
  })
}
