/*
 * Answers the auction requests that people in a room send: bids, purchases, starting and ending,
 * rules for bidders, and payment of won lots. Most handlers are wrapped in `aboutRun`, which finds
 * the run, lets the handler check rights and act, then reads the run again and returns the
 * caller's standing. The elements on the stages only tell which run is meant; decisions rest on
 * the stored run. After a change, handlers publish the run or tell people of their standing, so
 * that open pages follow. Each handler has to check the caller's rights itself, since `aboutRun`
 * only makes sure that a run was found.
 */
import { isDeepStrictEqual } from 'node:util'
import { pickFields } from '@protocol/contracts/readers'
import { choiceOf, numberOf, recordOf } from '@protocol/fields'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import type { AuctionPayment, BidderView, BidderTerms, WonLot } from '@protocol/room/auctions'
import { HIGHEST_AUCTION_AMOUNT, readAuction } from '@/elements/records/auction/auction'
import {
  AUCTION_ROLES,
  auctionSessionIn,
  hasAuctionPermission,
  isAuctionOver,
  isGuestBidder,
} from '@/elements/records/auction/bidding'
import type { Stored } from '../../ground/storage/records'
import { breakoutOf } from '../../live/breakouts/breakoutAssignments'
import { noteEngagement } from '../../live/people/noteEngagement'
import { registrationIdIn } from '../../live/people/personKey'
import { attendanceOf } from '../../live/people/recognise'
import { runsRoom, runsRoomByAccount } from '../../live/rooms/roles'
import { Denied, notAllowed, notThere } from '../../live/socket/denied'
import { type Handlers, type RoomCaller, shortText } from '../../live/socket/roomCaller'
import { changeElementData } from '../../live/stage/elementHandlers'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { sellsInRoom } from '../account/payees'
import { BIDDERS, dollarsOf, isRunAgain, type AuctionRun, AUCTION_RUNS, winnerOf } from './auctionRecords'
import {
  awaitsPayment,
  closeRun,
  isAuctioneer,
  openRun,
  pauseRunsLeftBehind,
  startOf,
  termsOf,
} from './auctionRuns'
import { bidderIdIn, currentRun, endOnTime, isBidder, publishRun, tellOfStanding } from './auctionsInRooms'
import {
  findEarlierOrder,
  findWinOrder,
  listLeaders,
  listUnreachedWinners,
  refundSale,
  remindWinner,
  requestPayment,
  showSale,
} from './auctionWins'
import { bidderAt, bidderRows, setBidder } from './bidders'
import { decideBid, decidePurchase, withdrawBlockedLead } from './decideBid'

/**
 * A run that the caller has won in this session and that has left the stage. Null if the lot was
 * put up again since.
 */
function findWonRun(caller: RoomCaller, runId: string): Stored<AuctionRun> | null {
  const run = caller.live.platform.records.of(AUCTION_RUNS).get(runId)
  // The same room can have many sessions. A lot won in an earlier one is not found here.
  const isOfSession = run?.roomId === caller.room.id && run.roomSessionId === caller.state.sessionId
  return isOfSession && hasWon(caller, run) && !isRunAgain(caller.live.platform, run) ? run : null
}

function listWonLots(caller: RoomCaller): WonLot[] {
  const { platform } = caller.live
  const ofSession = {
    roomId: caller.room.id,
    roomSessionId: caller.state.sessionId,
    status: 'ended',
  } as const
  // The lookup for a later run comes last, so it is made only for lots that this caller has won
  // and not yet paid.
  return platform.records
    .of(AUCTION_RUNS)
    .list(ofSession)
    .filter((run) => hasWon(caller, run) && awaitsPayment(platform, run) && !isRunAgain(platform, run))
    .map(({ id, terms: { item }, highestMinor }) => ({
      sessionId: id,
      item: item.name,
      price: dollarsOf(highestMinor),
      needsAddress: item.shippingRequired,
    }))
}

/** The run on the caller's stage. People who run the room may name a run on any stage. */
function findRun({ live, state, participant }: RoomCaller, sessionId?: unknown): Stored<AuctionRun> | null {
  // The key '' is the main stage. Somebody in no breakout room gets it here, too.
  const own = state.stages[breakoutOf(state, participant)?.roomId ?? '']
  // Without a named run, the caller's own stage comes before the main one. Guests who name a run
  // are still held to these two stages.
  const stages =
    sessionId && runsRoom(state, participant) ? Object.values(state.stages) : [own, state.stages['']]
  const shown = stages
    .flatMap((stage) => stage?.elements ?? [])
    .flatMap(({ type, data }) => (type === 'auction' && auctionSessionIn(data)) || [])
    .find(({ id }) => !sessionId || id === sessionId)
  // The element holds only a public copy, so its id is used to get the run itself.
  return shown ? currentRun(live.platform, shown.id) : null
}

/** Paying money back is for those who may also refund an order. */
const mayRefund = (caller: RoomCaller): boolean =>
  runsRoom(caller.state, caller.participant) && sellsInRoom(caller)

function needAuctioneer(caller: RoomCaller) {
  if (!isAuctioneer(caller)) throw notAllowed()
}

/**
 * Decides who may see the sale in full and pay for it. An open run, or one below its reserve, has
 * no winner, so nobody passes.
 */
function hasWon({ state, id, participant }: RoomCaller, run: Stored<AuctionRun>): boolean {
  const winner = winnerOf(run)
  // The caller must first match the winning bidder's id. Only then does the account or the name
  // decide.
  if (winner === null || !isBidder(state, id, winner)) return false
  // Several people may use one computer, each under their own name. Only an account certainly
  // belongs to the winner.
  const names = attendanceOf(state, id)?.names ?? [participant.person.name]
  // A guest's id is not enough by itself, so a guest must also have a name that fits the highest
  // bidder's.
  const isTheirAccount = !isGuestBidder(winner) && bidderIdIn(state, id) === winner
  return isTheirAccount || names.some((name) => mayBeNamesOfOne(name, run.highestBidderName))
}

/**
 * For hosts who may see that a lot was sold and paid, but not the winner's address, email or
 * receipt.
 */
const withoutAddresses = (payment: AuctionPayment): AuctionPayment => ({
  ...payment,
  winner_email: '',
  shipping_address: null,
  receipt_url: undefined,
})

function standingOf(caller: RoomCaller, run: Stored<AuctionRun>): BidderView {
  const { platform } = caller.live
  // `isHost` and the registration id are taken out here, so that `own` does not carry them to the
  // page.
  const { isHost, registrationId: _, ...own } = bidderAt(caller, run)
  const isWinner = hasWon(caller, run)
  // A host sees a sale only once there is a winner. Other bidders learn neither the winner's name
  // nor the payment.
  const seesSale = isWinner || (isHost && winnerOf(run) !== null)
  const sale = seesSale ? findWinOrder(platform, run.id) : null
  const payment = sale ? showSale(platform, sale) : null
  const bidders = isHost ? bidderRows(caller, run) : null
  // Running the room is not enough to see personal data; it has to be by account. Other hosts get
  // the same rows with empty emails.
  const isShown = runsRoomByAccount(caller.state, caller.participant)
  return {
    isEnded: isAuctionOver(run),
    own,
    hasWon: isWinner,
    mayRefund: mayRefund(caller),
    ...(seesSale && { winnerName: run.highestBidderName }),
    ...(payment && { payment: isShown || isWinner ? payment : withoutAddresses(payment) }),
    ...(isHost && { earlierSale: findEarlierOrder(platform, run) }),
    ...(bidders && { bidders: isShown ? bidders : bidders.map((row) => ({ ...row, user_email: '' })) }),
  }
}

/** A request about a run on stage. It is answered with the asker's standing afterwards. */
const aboutRun =
  <Payload extends { sessionId: string }>(
    act: (caller: RoomCaller, run: Stored<AuctionRun>, payload: Payload) => { checkoutUrl?: string } | void,
  ) =>
  (payload: Payload, caller: RoomCaller) => {
    const runId = shortText(payload.sessionId, 64)
    // The second lookup lets winners pay for a lot after it has left the stage.
    const run = findRun(caller, runId) ?? findWonRun(caller, runId)
    if (!run) throw notThere()
    const more = act(caller, run, payload)
    // The run is read again because `act` may have changed it, and `run` still holds the values
    // from before.
    return {
      ok: true,
      ...more,
      standing: standingOf(caller, caller.live.platform.records.of(AUCTION_RUNS).need(run.id)),
    }
  }

function readTerms(sent: unknown, held: BidderTerms): BidderTerms {
  const { status, role_id, bid_limit, max_bid_amount } = recordOf(sent)
  // Keeps a limit between 0 and the highest auction amount: -5 becomes 0, and anything above the
  // maximum becomes the maximum.
  const limitOf = (value: unknown, fallback: number) =>
    Math.min(HIGHEST_AUCTION_AMOUNT, Math.max(0, numberOf(value, fallback)))
  // Fields that are missing or unknown keep the value held so far, so a page can send just what it
  // changes. The number of bids is rounded down, so 2.9 becomes 2.
  return {
    status: choiceOf(status, ['active', 'blocked'], held.status),
    role_id: AUCTION_ROLES.find(({ id }) => id === role_id)?.id ?? held.role_id,
    bid_limit: Math.floor(limitOf(bid_limit, held.bid_limit)),
    max_bid_amount: limitOf(max_bid_amount, held.max_bid_amount),
  }
}

function needSale({ live }: RoomCaller, run: Stored<AuctionRun>) {
  const sale = findWinOrder(live.platform, run.id)
  // A won run has no order until its winner has asked to pay, so reminding and refunding can end
  // here.
  if (!sale) throw notThere()
  return sale
}

/** The auction's terms as its element has them now. */
function termsOnStage({ state }: RoomCaller, { elementId, terms }: AuctionRun) {
  const elements = Object.values(state.stages).flatMap((stage) => stage.elements)
  const element = elements.find(({ id }) => id === elementId)
  // If the element has left every stage, the last run's own terms are used again.
  return element ? termsOf(element) : terms
}

/**
 * Only these fields are compared and copied from the library. Everything else in the terms stays
 * as it is on stage.
 */
const PRICES = [
  'starting_price',
  'reserve_price',
  'buy_now_price',
  'bid_increment',
  'increment_type',
] as const

/**
 * Before a run starts, takes over the prices from the library. They may have been corrected since
 * the lot went on stage.
 */
function withCurrentPrices({ live, room, state }: RoomCaller, run: Stored<AuctionRun>): Stored<AuctionRun> {
  const { records } = live.platform
  const stored = records.of(ELEMENTS).find({ id: run.elementId, ownerId: room.ownerId, type: 'auction' })
  const now = stored && readAuction({ name: stored.name, ...stored.data })
  // The element in the library may already hold the next lot.
  if (!now || run.startedAt || now.item.name !== run.terms.item.name) return run
  const prices = pickFields(now, PRICES)
  if (isDeepStrictEqual(prices, pickFields(run.terms, PRICES))) return run
  // One element can be on several stages, and each copy has to show the same prices as the run.
  for (const [scope, stage] of Object.entries(state.stages))
    for (const element of stage.elements)
      if (element.id === run.elementId) changeElementData(room, { scope, stage }, element, prices)
  return records.of(AUCTION_RUNS).update(run.id, { terms: { ...run.terms, ...prices } })
}

/** A new run of an ended auction. Whoever was blocked in the last one stays so. */
function openAgain(caller: RoomCaller, last: Stored<AuctionRun>): Stored<AuctionRun> {
  const run = openRun(caller, { elementId: last.elementId, terms: termsOnStage(caller, last) })
  const bidders = caller.live.platform.records.of(BIDDERS)
  for (const { ownerId, roomId, userId, userName, userEmail, terms } of bidders.list({ sessionId: last.id }))
    if (terms.status === 'blocked') {
      // Only the host's decision carries over. The figures start at zero, and no paddle is copied,
      // since a bidder gets one with the first bid in a run.
      const fresh = { totalBids: 0, highestMinor: 0 }
      bidders.create({ ...fresh, ownerId, roomId, userId, userName, userEmail, terms, sessionId: run.id })
    }
  return run
}

/** The auction on a stage. The room decides everything; a page only asks. */
export const auctionHandlers: Handlers = {
  'meeting-state:auction-bid': ({ amount, sessionId }, caller) => {
    const { platform } = caller.live
    const run = findRun(caller, shortText(sessionId, 64))
    // A bid without a run is answered as not accepted instead of failing, so this handler does not
    // use `aboutRun`.
    if (!run) return { ok: true, accepted: false, reason: 'not_active' }
    const bidder = bidderAt(caller, run)
    const result = decideBid(platform, run.id, bidder, numberOf(amount))
    if (result.accepted) {
      // Only an accepted bid counts as taking part, and only then is anybody told.
      noteEngagement(caller)
      // In a silent auction guests get no notice at all. Even empty notices could be counted.
      if (run.terms.auction_type === 'english')
        publishRun(platform, platform.records.of(AUCTION_RUNS).need(run.id))
      tellOfStanding(platform, run.roomId)
    }
    return { ok: true, ...result }
  },

  'auction:standing': aboutRun(() => {}),

  'auction:unreached-winners': (_, caller) => {
    needAuctioneer(caller)
    const { live, room, state } = caller
    // The leader may be null while nobody has bid, and null is never here.
    const isHere = (bidderId: string | null) =>
      bidderId !== null &&
      [...room.participants.values()].some(({ person }) => isBidder(state, person.participantId, bidderId))
    const session = { roomId: room.id, roomSessionId: state.sessionId, isHere }
    return {
      ok: true,
      winners: listUnreachedWinners(live.platform, session),
      leaders: listLeaders(live.platform, session),
    }
  },

  'auction:won-lots': (_, caller) => ({ ok: true, lots: listWonLots(caller) }),

  'auction:start': aboutRun((caller, shown) => {
    needAuctioneer(caller)
    // A second press on start must not set a new end time for a run that is already going.
    if (shown.status === 'active') return
    const { platform } = caller.live
    // An ended run is replaced by a new one and keeps its own result. Prices are refreshed before
    // `startOf`, because they are fixed from then on.
    const next = withCurrentPrices(caller, isAuctionOver(shown) ? openAgain(caller, shown) : shown)
    // Other runs are paused and published before this one becomes active.
    for (const left of pauseRunsLeftBehind(caller, next)) publishRun(platform, left)
    const run = platform.records.of(AUCTION_RUNS).update(next.id, startOf(next, platform.clock.now()))
    endOnTime(platform, run)
    publishRun(platform, run)
  }),

  'auction:end': aboutRun((caller, run) => {
    needAuctioneer(caller)
    // Ending an ended run does nothing, so the request can be repeated.
    if (!isAuctionOver(run)) publishRun(caller.live.platform, closeRun(caller.live.platform, run.id))
  }),

  'auction:buy-now': aboutRun((caller, run, sent: { sessionId: string; amount: number; item?: string }) => {
    const { platform } = caller.live
    const buyer = bidderAt(caller, run)
    // The purchase was already made, and only its answer was lost.
    if (hasWon(caller, run)) return
    if (!hasAuctionPermission(buyer, 'can_buy_now')) throw new Denied('blocked')
    // Until somebody bids, the host may put another item into the lot.
    const isOtherItem = sent.item !== undefined && sent.item !== run.terms.item.name
    // The item's name is compared first, so a buyer who still sees the former item does not buy
    // the new one. Only then does `decidePurchase` run, which may sell the lot.
    if (isOtherItem || !decidePurchase(platform, run.id, buyer, numberOf(sent.amount)))
      throw new Denied('not_sold')
    noteEngagement(caller)
    publishRun(platform, platform.records.of(AUCTION_RUNS).need(run.id))
  }),

  'auction:set-bidder': aboutRun(
    (caller, run, sent: { sessionId: string; userId: string; terms: unknown }) => {
      needAuctioneer(caller)
      const { platform } = caller.live
      // Terms can be set only for somebody in the list of bidders, not for any id that a page
      // sends.
      const row = bidderRows(caller, run).find(({ user_id }) => user_id === sent.userId)
      if (!row) throw notThere()
      setBidder(caller, run, row, (held) => readTerms(sent.terms, held))
      // Has to follow `setBidder`, because it acts on the new terms. It hands back the same object
      // if the lead stands, and then there is nothing to publish.
      const after = withdrawBlockedLead(platform, run)
      if (after !== run) publishRun(platform, after)
      tellOfStanding(platform, run.roomId, row.user_id)
    },
  ),

  'auction:request-payment': aboutRun((caller, run, sent) => {
    if (!hasWon(caller, run)) throw notAllowed()
    // The registration id comes after the sent fields, so it replaces whatever the page has put
    // there.
    const checkoutUrl = requestPayment(caller.live.platform, run, {
      ...sent,
      registrationId: registrationIdIn(caller.state.personKeys[caller.id]),
    })
    tellOfStanding(caller.live.platform, run.roomId)
    return { checkoutUrl }
  }),

  'auction:remind': aboutRun((caller, run) => {
    needAuctioneer(caller)
    // A false answer means that no reminder went out, and the host is told so.
    if (!remindWinner(caller.live.platform, run, needSale(caller, run).order)) throw new Denied('too_many')
  }),

  'auction:refund': aboutRun((caller, run) => {
    // Leading the auction is not enough here: the caller must run the room and also sell in it.
    if (!mayRefund(caller)) throw notAllowed()
    const { win, order } = needSale(caller, run)
    refundSale(caller.live.platform, order)
    tellOfStanding(caller.live.platform, run.roomId, win.winnerId)
  }),
}
