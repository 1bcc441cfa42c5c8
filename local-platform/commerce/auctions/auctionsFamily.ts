import { textOf } from '@protocol/fields'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { readAuction } from '@/elements/records/auction/auction'
import { isAuctionOver } from '@/elements/records/auction/bidding'
import { liveOf } from '../../live/live'
import { attendanceOf } from '../../live/people/recognise'
import type { Family, Platform, Seed } from '../../platform'
import { drawPicture } from '../../services/integrations/drawPicture'
import { entityKind } from '../../workspace/entities/entityRules'
import { ORDERS } from '../orders/orders'
import { PAYMENTS } from '../payments/payments'
import { BIDDERS, AUCTION_WINS, dollarsOf, isUpAgain, AUCTION_RUNS } from './auctionRecords'
import { closeRun } from './auctionRuns'
import { bidderIdIn, goOnAfterRestart, isBidder, publishRun, tellOfStanding } from './auctionsInRooms'
import { orderAfterSession, remindWinner } from './auctionWins'
import { withdrawBlockedLead } from './decideBid'
import { takeOverEarlierWins } from './earlierWins'
import { goOnWithWaiting, pauseOffAir } from './pauseOffAir'

/** Tells the winner and the hosts that an order was paid or refunded, if it is for an auction. */
function tellOfSale(platform: Platform, orderId: string, isNewlyPaid: boolean) {
  const win = platform.records.of(AUCTION_WINS).find({ orderId })
  if (!win) return
  const { roomId, winnerId } = win
  tellOfStanding(platform, roomId, winnerId)
  if (!isNewlyPaid) return
  const { customerName: customer, lines, totalMinor } = platform.records.of(ORDERS).need(orderId)
  const notice = { type: 'purchase', customer, product: lines[0]?.name, total: dollarsOf(totalMinor) }
  liveOf(platform)
    .rooms.byId(roomId)
    ?.tell('checkout:host-notice', notice, { to: 'managers', byAccount: true })
}

/**
 * Mails the winner a new payment page when the old one has ended. Winners who are still in the room
 * can open one there.
 */
function sendNewPayPage(platform: Platform, orderId: string) {
  const { records } = platform
  const win = records.of(AUCTION_WINS).find({ orderId })
  const run = win && records.of(AUCTION_RUNS).get(win.sessionId)
  if (!run || isUpAgain(platform, orderId)) return
  const { state, participants } = liveOf(platform).rooms.byId(win.roomId) ?? {}
  const isInRoom =
    state &&
    [...(participants?.values() ?? [])].some(({ person }) =>
      isBidder(state, person.participantId, win.winnerId),
    )
  if (!isInRoom) remindWinner(platform, run, records.of(ORDERS).need(orderId))
}

/**
 * Blocks a removed person's bids. Otherwise a joker's million would stay, and nobody could outbid
 * it.
 */
function blockRemoved(platform: Platform, roomId: string, participantId: string) {
  const { records } = platform
  const { state, participants } = liveOf(platform).rooms.byId(roomId) ?? {}
  if (!state || !participants) return
  const bidders = records.of(BIDDERS)
  // A host may also remove only the second page of somebody, who is then still in the room.
  const isStillHere = (bidderId: string) =>
    [...participants.values()].some(
      ({ socket, person }) =>
        socket && person.participantId !== participantId && isBidder(state, person.participantId, bidderId),
    )
  const names = attendanceOf(state, participantId)?.names ?? []
  // Several people may bid from one computer, so the name must match, too.
  const isTheirs = (bidderId: string, name: string) =>
    bidderIdIn(state, participantId) === bidderId ||
    (isBidder(state, participantId, bidderId) && names.some((one) => mayBeNamesOfOne(one, name)))
  for (const run of records.of(AUCTION_RUNS).list({ roomId, roomSessionId: state.sessionId })) {
    if (isAuctionOver(run)) continue
    for (const { id, userId, userName, terms } of bidders.list({ sessionId: run.id }))
      if (isTheirs(userId, userName) && !isStillHere(userId))
        bidders.update(id, { terms: { ...terms, status: 'blocked' } })
    const after = withdrawBlockedLead(platform, run)
    if (after !== run) publishRun(platform, after)
    tellOfStanding(platform, roomId)
  }
}

const SAMPLES = [
  {
    name: 'Signed print',
    item: { name: 'Harbour at Dawn', description: 'Signed print, number 3 of 25.', shippingRequired: true },
    reserve_price: 150,
    buy_now_price: 400,
  },
  {
    name: 'Charity dinner',
    auction_type: 'silent',
    item: { name: 'Dinner with the founders', description: 'An evening for two. All proceeds are donated.' },
    buy_now_price: 1_000,
  },
]

async function seedAuctions({ records, files }: Platform, { hostId: ownerId, isForChecks }: Seed) {
  if (!isForChecks) return
  for (const { item, ...sample } of SAMPLES) {
    const images = [files.urlOf(await files.save('item.svg', drawPicture(item.name, 600, 600), ownerId))]
    const data = readAuction({ ...sample, item: { ...item, images } })
    records.of(entityKind('element')).create({ ownerId, type: 'auction', name: sample.name, data })
  }
}

/**
 * The parts of auctions that don't belong to a room's requests: payments, and ending runs after a
 * restart.
 */
export const auctionsFamily: Family = {
  routes(_api, platform) {
    const { records, events } = platform
    events.on('order.paid', ({ data }) => tellOfSale(platform, String(data.orderId), true))
    events.on('payment.settled', ({ data: { purpose, outcome, subjectId, paymentId } }) => {
      // If the payment was refused with a reason, a new one would be refused, too.
      const isOpen = outcome !== 'paid' && !records.of(PAYMENTS).get(textOf(paymentId))?.objection
      if (purpose === 'order' && isOpen) sendNewPayPage(platform, String(subjectId))
    })
    events.on('order.refunded', ({ data }) => tellOfSale(platform, String(data.orderId), false))
    events.on('participant.left', ({ data: { reason, roomId, participantId } }) => {
      if (reason === 'removed_by_host' || reason === 'banned_by_host')
        blockRemoved(platform, textOf(roomId), textOf(participantId))
    })
    // When the host ends the session for all, nobody can bid any more. In a room that is only
    // empty, the auction goes on, because its host may come back.
    events.on('room.ending', ({ data }) => {
      const roomId = textOf(data.roomId)
      const room = liveOf(platform).rooms.byId(roomId)
      const roomSessionId = room?.state?.sessionId
      if (!roomSessionId) return
      goOnWithWaiting(platform, room)
      if (!data.isForAll) return
      for (const { id } of records.of(AUCTION_RUNS).list({ roomId, roomSessionId, status: 'active' }))
        closeRun(platform, id)
    })
    events.follow('room.ended', 'unpaid-auctions', ({ data }) => {
      const session = { roomId: textOf(data.roomId), roomSessionId: textOf(data.sessionId) }
      for (const run of records.of(AUCTION_RUNS).list({ ...session, status: 'ended' }))
        orderAfterSession(platform, run)
    })
    pauseOffAir(platform)
    takeOverEarlierWins(platform)
    for (const run of records.of(AUCTION_RUNS).list({ status: 'active' })) goOnAfterRestart(platform, run)
  },
  seed: seedAuctions,
}
