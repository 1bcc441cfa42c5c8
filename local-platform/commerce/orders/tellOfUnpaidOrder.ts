/*
 * Lets a seller know that an order paid to them directly waits for their confirmation. It adds a
 * notification unless an unread one is there, then tries the sellers present in the order's room,
 * and turns to a mail only if none of them was reached. The counterpart removes the notifications
 * again once the seller has no such order left.
 */
import { text } from '@/lib/language/text'
import { formatInEnglish, toMajorUnits } from '@/lib/minorUnits'
import { mayMailAccount, mayTellOf } from '../../accounts/invites/mailLimits'
import { USERS } from '../../accounts/users/users'
import { letter } from '../../ground/letters'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { isConnected } from '../../live/people/presence'
import { runsRoomByAccount } from '../../live/rooms/roles'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { sellsInRoom } from '../account/payees'
import { billOf, goodsOf, type Order, ORDERS } from './orders'

/**
 * Adding, counting and removing the notifications all go by this type, so the three must keep
 * using the same value.
 */
const TYPE = 'order_unpaid'
/**
 * Used as it stands in the notification and appended to an origin in the mail, so it has to start
 * with a slash.
 */
const ORDERS_PATH = '/Dashboard?tab=orders'

/** Removes the seller's notification when no order waits for their confirmation any more. */
export function endUnpaidNotice({ records }: Platform, order: Stored<Order>): void {
  const ownerId = order.ownerId ?? ''
  // Orders for which a payment page was opened carry a payment id and don't count as waiting. The
  // count reads the stored orders, so a change to `order` must be stored before this runs, or it
  // still counts as waiting.
  const isWaiting = { ownerId, status: 'pending', paymentId: null } as const
  if (records.of(ORDERS).count(isWaiting) === 0)
    records.of(entityKind('notification')).removeWhere({ ownerId, type: TYPE })
}

/**
 * Tells those in the room who may mark the order as paid: a colleague who only helps to run the room
 * can't open the orders. Returns whether one of them was there.
 */
function tellRoom(platform: Platform, order: Stored<Order>): boolean {
  const live = liveOf(platform)
  const room = live.rooms.byId(order.roomId ?? '')
  const state = room?.state
  // Without a room that has a state nobody can be told live, and false sends the caller on to the
  // mail.
  if (!room || !state) return false
  const notice = {
    type: 'unpaid',
    customer: order.customerName,
    product: goodsOf(order),
    total: toMajorUnits(order.totalMinor, order.currency),
    currency: order.currency,
  }
  // All three conditions must hold. A seller who has lost the connection is left out, so they
  // don't keep the mail from being sent.
  const sellers = [...room.participants.values()].filter(
    (participant) =>
      isConnected(participant) &&
      runsRoomByAccount(state, participant) &&
      sellsInRoom({ live, room, participant }),
  )
  for (const seller of sellers) room.tellOne(seller, 'checkout:host-notice', notice)
  return sellers.length > 0
}

/**
 * Tells the seller of an order that is paid to them directly. Only they can see the money arrive,
 * and the buyer waits for their confirmation.
 */
export function tellOfUnpaidOrder(platform: Platform, order: Stored<Order>): void {
  const { records, outbox } = platform
  const seller = records.of(USERS).get(order.ownerId ?? '')
  if (!seller) return
  const unread = { ownerId: seller.id, type: TYPE, read: false }
  // Three orders in a row leave a single notification as long as it is unread. Once it has been
  // read, the next order adds a new one.
  if (records.of(entityKind('notification')).count(unread) === 0)
    notify(platform, seller.id, {
      type: TYPE,
      title: text('Orders wait for your confirmation'),
      message: text('Mark each order as paid once its money has reached you.'),
      actionUrl: ORDERS_PATH,
    })
  if (tellRoom(platform, order)) return
  // The first limit has a key of its own for each seller. When a limit stops the mail, the
  // notification above still stands.
  if (!mayTellOf(platform, `orders ${seller.id}`) || !mayMailAccount(platform, seller.id)) return
  const buyer = order.customerName || 'Somebody'
  const { name: fromName, origin } = homeOf(platform, seller.email)
  outbox.send(
    letter({
      to: seller.email,
      fromName,
      subject: `Order #${order.orderNumber} waits for its payment`,
      lines: order.customerEmail
        ? [
            `${buyer} has ordered from you, and pays you directly.`,
            'Mark the order as paid once the money has reached you. The buyer then gets a receipt.',
          ]
        : [
            `${buyer} has bought from you and left no email address, so nobody has told them how to pay.`,
            'Please get in touch with them, and mark the order as paid once the money has reached you.',
          ],
      bill: [
        ...billOf(order).map(
          ({ label, amountMinor }) => [label, formatInEnglish(amountMinor, order.currency)] as const,
        ),
        ['Total', formatInEnglish(order.totalMinor, order.currency)],
      ],
      links: [{ label: 'Open your orders', address: `${origin}${ORDERS_PATH}` }],
    }),
  )
}
