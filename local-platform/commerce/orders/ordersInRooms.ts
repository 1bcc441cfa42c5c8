import { listOf, recordOf, textOf } from '@protocol/fields'
import { breakoutRoomOf } from '@/elements/records/selling/checkout'
import { isOrderPaid } from '@/elements/records/selling/commerce'
import { toMajorUnits } from '@/lib/minorUnits'
import type { Stored } from '../../ground/storage/records'
import { moveToOpenBreakout } from '../../live/breakouts/breakoutHandlers'
import { liveOf } from '../../live/live'
import { noteEngagement } from '../../live/people/noteEngagement'
import { registrationIdIn } from '../../live/people/personKey'
import { notThere } from '../../live/socket/denied'
import { type Handlers, shortText } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import { noteLastOffer } from './offeredCheckouts'
import { goodsOf, markTold, type Order, ORDERS } from './orders'

const MAX_FAILURES = 10

/**
 * Moves the buyer of a paid order to the breakout room that the checkout names, if they are in the
 * room and it is open.
 */
function moveBuyer(platform: Platform, order: Stored<Order>) {
  const action = order.promises.actions.find(({ type }) => type === 'move_to_breakout')
  if (!action || !order.roomId || !isOrderPaid(order)) return
  const live = liveOf(platform)
  const room = live.rooms.byId(order.roomId)
  const participant = room?.participantOf(order.buyerId)
  if (room && participant && markTold(platform, order.id, 'breakout'))
    moveToOpenBreakout(live, room, participant, breakoutRoomOf(action))
}

/**
 * Tells the hosts of the session in which an order was placed that it is paid, once for each type of
 * notice. Name, product and total come from the order, so that nobody announces a purchase that was
 * not made.
 */
function tellHosts(platform: Platform, order: Stored<Order>, type: string, more = {}) {
  const room = liveOf(platform).rooms.byId(order.roomId ?? '')
  const isOfSession = room?.state && Date.parse(order.createdAt) >= room.state.meetingStartedAt
  if (!isOfSession || !markTold(platform, order.id, `notice ${type}`)) return
  const notice = {
    type,
    orderId: order.id,
    customer: order.customerName,
    product: goodsOf(order) || 'Product',
    total: toMajorUnits(order.totalMinor, order.currency),
    currency: order.currency,
    timestamp: platform.clock.isoNow(),
    ...more,
  }
  room.tell('checkout:host-notice', notice, { to: 'managers', byAccount: true })
}

/** Carries out what the payment of an order causes in a live room. The buyer's page may be closed. */
export function followOrdersInRooms(platform: Platform): void {
  platform.events.on('room.ending', ({ data }) => {
    const room = liveOf(platform).rooms.byId(textOf(data.roomId))
    for (const { elements } of Object.values(room?.state?.stages ?? {}))
      if (room) noteLastOffer(platform, room, elements)
  })
  platform.events.on('order.paid', ({ data }) => {
    const order = platform.records.of(ORDERS).need(String(data.orderId))
    const isOfAuction = order.soldAt !== undefined
    // Auctions tell of their sales themselves.
    if (!isOfAuction) tellHosts(platform, order, 'purchase')
    moveBuyer(platform, order)
  })
}

function readFailure(sent: unknown) {
  const { type, label, message, vars } = recordOf(sent)
  const named = shortText(recordOf(vars).type, 60)
  const failure = {
    type: shortText(type, 60),
    label: shortText(label, 100),
    message: shortText(message, 200),
  }
  return { ...failure, ...(named && { vars: { type: named } }) }
}

/** What a buyer's page sends to its room. */
export const checkoutHandlers: Handlers = {
  'checkout:bind-order': ({ orderId }, caller) => {
    const { live, room, state, id } = caller
    const { platform } = live
    const orders = platform.records.of(ORDERS)
    const order = orders.get(shortText(orderId, 64))
    const isOfRoom = order?.roomId ? order.roomId === room.id : order?.ownerId === room.ownerId
    if (!order || !isOfRoom || (order.buyerId ?? id) !== id) throw notThere()
    const registrationId = registrationIdIn(state.personKeys[id])
    const bound = orders.update(order.id, { roomId: room.id, buyerId: id, registrationId })
    platform.events.announce('record.updated', bound.ownerId ?? '', { kind: ORDERS.name, id: bound.id })
    noteEngagement(caller)
    moveBuyer(platform, bound)
  },

  'checkout:host-notice': ({ orderId, notice }, { live: { platform }, room, id }) => {
    const order = platform.records.of(ORDERS).get(shortText(orderId, 64))
    if (order?.buyerId !== id || order.roomId !== room.id || !isOrderPaid(order)) throw notThere()
    const { type, failures } = recordOf(notice)
    if (type !== 'automation_unavailable') return tellHosts(platform, order, 'purchase')
    tellHosts(platform, order, type, { failures: listOf(failures).slice(0, MAX_FAILURES).map(readFailure) })
  },
}
