/*
 * Answers the requests with which sellers read their orders, mark them as paid or completed,
 * refund them and see their sales figures. The routes first work out which orders the caller may
 * reach and search only among these. Orders that are read then pass through `current`, which
 * follows up held payments and pending refunds, so even a GET request can change records. Changes
 * by hand go through `changeStatus`, and the figures are added up in turns to let other requests
 * in between.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { OrderStatus } from '@/elements/records/selling/commerce'
import { text } from '@/lib/language/text'
import type { Caller } from '../../accounts/users/callers'
import { bodyOf, queryOf, type IdRequest } from '../../ground/http/fields'
import { letOthersWork } from '../../ground/inPieces'
import { badRequest, forbidden, notFound, Refusal } from '../../ground/refusal'
import { containing, type Match, within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { findRoomRecord } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { mayLookInto, reachBesideVisits } from '../../workspace/rooms/pastMeetings'
import { needPermission, needRoom } from '../../workspace/rooms/roomAccess'
import { needSeller } from '../account/paymentAccount'
import { checkRefunds, refundOrder, retryRefund } from '../orders/orderRefunds'
import { canBePaidDirectly, type Order, ORDERS, showOrder } from '../orders/orders'
import { markOrderPaid } from '../orders/payOrder'
import { SalesFigures } from '../orders/salesFigures'
import { endUnpaidNotice } from '../orders/tellOfUnpaidOrder'
import { capturePayment, PAYMENTS } from '../payments/payments'
import { findShortage } from '../products/products'

const USUAL_PAGE = 50
const LARGEST_PAGE = 5000
/** How many orders are read before other requests get their turn. */
const ORDERS_IN_A_TURN = 500

function changeStatus(platform: Platform, order: Stored<Order>, wanted: string): Stored<Order> {
  // The refusal carries the order as it stands, so that the page can show its real state.
  const refuse = (message: string) => new Refusal(409, message, { data: showOrder(platform, order) })
  if (wanted === 'check_refund') return checkRefunds(platform, order)
  if (wanted === 'paid') {
    // An order with a payment can be marked by hand only if it can be paid directly. Without a
    // payment, an order that is no longer pending comes back unchanged, so marking it twice does
    // no harm.
    const isOwed = canBePaidDirectly(order)
    if (order.paymentId && !isOwed) throw refuse(text('Only the payment service can confirm this payment.'))
    if (order.status !== 'pending' && !isOwed) return order
    // The stock is checked only now, so an order that needs no change is never refused for a
    // shortage.
    const short = findShortage(platform, order.lines)
    if (short)
      throw refuse(text('There is not enough left of a product in this order. Raise its stock first.'))
    // The notice ends after the order is marked. If marking throws, the notice stays.
    const paid = markOrderPaid(platform, order)
    endUnpaidNotice(platform, order)
    return paid
  }
  if (wanted !== 'completed') throw badRequest('An order can be marked "paid" or "completed".')
  // A completed order may be completed again, which leaves its status the same.
  if (order.status !== 'paid' && order.status !== 'completed')
    throw refuse(text('Only paid orders can be completed.'))
  return platform.records.of(ORDERS).update(order.id, { status: 'completed' })
}

/** Orders, refunds and figures, for those who sell. */
export function sellerRoutes(api: FastifyInstance, platform: Platform) {
  const { callers, records } = platform
  const orders = records.of(ORDERS)
  const payments = records.of(PAYMENTS)
  /**
   * In a clinic, people who bought something during a visit are patients, so only some callers may
   * see these orders.
   */
  function ordersInReach(caller: Caller): Match<Stored<Order>> {
    const { accountId: ownerId } = needSeller(caller)
    return { ownerId, ...reachBesideVisits(platform, caller) }
  }
  const receipt = (order: Stored<Order>) => ({ success: true, data: showOrder(platform, order) })

  // An order out of the caller's reach gets the same answer as one that doesn't exist.
  function needOrder(request: IdRequest): Stored<Order> {
    const order = orders.find({ ...ordersInReach(callers.need(request)), id: request.params.id })
    if (!order) throw notFound('This order does not exist.')
    return order
  }

  /** The order after checking whether a pending payment or refund has gone through. */
  function current(order: Stored<Order>): Stored<Order> {
    // Looks for money that the buyer has handed over but that isn't booked as paid yet.
    const payment = order.isCaptured && !order.paidAt ? payments.get(order.paymentId ?? '') : null
    if (payment?.status === 'held') {
      capturePayment(platform, payment)
      // Settling the payment changes the stored order and not the object at hand, so it is read
      // again.
      return orders.need(order.id)
    }
    const { status, refundId } = order.refundAttempt ?? {}
    return status === 'pending' && refundId ? checkRefunds(platform, order) : order
  }

  api.get('/commerce/orders', (request) => {
    const reach = ordersInReach(callers.need(request))
    const query = queryOf(request)
    // Lets people search for a number as it is often written: "#1042" looks for "1042".
    const search = query.text('search').trim().replace(/^#/, '')
    const status = query.text('status') as OrderStatus | ''
    const anyOf = ['orderNumber', 'customerName', 'customerEmail'].map((field) => ({
      [field]: containing(search),
    }))
    // Without a limit the page has 50 orders. 0 becomes 1, 20.9 becomes 20 and 9000 becomes 5000.
    const limit = Math.min(LARGEST_PAGE, Math.max(1, Math.floor(query.number('limit') ?? USUAL_PAGE)))
    const match = { ...reach, ...(status && { status }), ...(search && { anyOf }) }
    // One order more than asked for shows whether others follow. With a limit of 50, finding 51
    // sets `hasMore`, and the extra one is cut off before `current` would follow it up.
    const found = orders.list(match, { descending: true, limit: limit + 1 })
    const data = found.slice(0, limit).map((order) => showOrder(platform, current(order)))
    return { success: true, data, hasMore: found.length > limit }
  })

  api.get('/commerce/orders/:id', (request: IdRequest) => receipt(current(needOrder(request))))

  api.patch('/commerce/orders/:id', (request: IdRequest) =>
    receipt(changeStatus(platform, needOrder(request), bodyOf(request).text('status'))),
  )

  api.post('/commerce/orders/:id/refunds', (request: IdRequest) => {
    const order = needOrder(request)
    // A missing amount is passed on as 0, while a missing `seenRefundedMinor` stays missing.
    const body = bodyOf(request)
    return receipt(
      refundOrder(platform, order, body.number('amountMinor') ?? 0, body.number('seenRefundedMinor')),
    )
  })

  api.post('/commerce/orders/:id/refunds/retry', (request: IdRequest) =>
    receipt(retryRefund(platform, needOrder(request), bodyOf(request).text('retryAttemptId'))),
  )

  /** Everybody who runs a room may see its figures. */
  function scopeOf(request: FastifyRequest) {
    const caller = callers.need(request)
    const eventId = queryOf(request).text('eventId')
    // Without an event, the figures cover the orders that the caller would also find in the list.
    // With one, the permission for the room decides instead, and the caller need not be a seller.
    if (!eventId) return ordersInReach(caller)
    needPermission(caller, 'studio.manageSession')
    const room = needRoom(platform, caller, findRoomRecord(platform, eventId)?.id ?? '')
    if (!mayLookInto(platform, caller, room.id)) throw forbidden()
    return { ownerId: caller.accountId, roomId: room.id }
  }

  api.get('/commerce/analytics', async (request) => {
    const figures = new SalesFigures()
    const listing = { descending: true, limit: ORDERS_IN_A_TURN }
    // Reads one turn in a transaction of its own and returns the id to go on from, or undefined at
    // the end. The scope is worked out anew each time, so a caller who loses access in between is
    // stopped.
    const addOlder = (than?: string) =>
      records.transaction(() => {
        // Continuing below the last id, and not after a number of orders, keeps the place when new
        // orders arrive between two turns.
        const match = { ...scopeOf(request), ...(than && { id: within({ before: than }) }) }
        const found = orders.list(match, listing).map(current)
        for (const order of found) figures.add(order)
        // A turn that isn't full is the last. 1200 orders take turns of 500, 500 and 200, while
        // exactly 500 need a second turn that finds nothing.
        return found.length < ORDERS_IN_A_TURN ? undefined : found.at(-1)?.id
      })
    // The pause lies between the transactions, so none stays open while others work.
    for (let oldest = addOlder(); oldest; oldest = addOlder(oldest)) await letOthersWork()
    return { success: true, data: figures.summary }
  })
}
