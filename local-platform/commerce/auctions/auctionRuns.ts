import { MINUTE_MS } from '@protocol/durations'
import type { ShownBid } from '@protocol/room/auctions'
import type { StageElement } from '@protocol/room/records'
import { type AuctionPayload, readAuction } from '@/elements/records/auction/auction'
import { auctionSessionIn, isAuctionOver } from '@/elements/records/auction/bidding'
import { text } from '@/lib/language/text'
import { noneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { runsRoomByAccount } from '../../live/rooms/roles'
import { Denied, notAllowed } from '../../live/socket/denied'
import type { RoomCaller } from '../../live/socket/roomCaller'
import type { Platform } from '../../platform'
import {
  areOfOneLot,
  BIDS,
  isWaitingForStream,
  dollarsOf,
  listNamesakes,
  pickAuctionSessionFields,
  type AuctionRun,
  AUCTION_RUNS,
  winnerOf,
} from './auctionRecords'
import { findWinOrder } from './auctionWins'

const SHOWN_BIDS = 3
const LOT_HAS_BIDS = text(
  'People have bid on this lot, so it stays as it is on stage. End its auction before you put up another.',
)

export const isoOf = (ms: number): string => new Date(ms).toISOString()

/** An auction element's data without what the room has written into it. */
export const termsOf = ({ name, data: { _auctionSession, _auctionBids, ...data } }: StageElement) =>
  readAuction({ name, ...data })

/**
 * Whether somebody runs the auction. A guest whom the host has made co-host is an ordinary bidder.
 */
export const isAuctioneer = ({ state, participant }: Pick<RoomCaller, 'state' | 'participant'>): boolean =>
  runsRoomByAccount(state, participant)

/** Opens a run that has not started. */
export const openRun = (
  { live, room, state }: RoomCaller,
  { elementId, terms }: Pick<AuctionRun, 'elementId' | 'terms'>,
) =>
  live.platform.records.of(AUCTION_RUNS).create({
    ownerId: room.ownerId,
    roomId: room.id,
    roomSessionId: state.sessionId,
    elementId,
    terms,
    status: 'scheduled',
    highestMinor: 0,
    highestBidder: null,
    highestBidderName: '',
    totalBids: 0,
    uniqueBidders: 0,
    timeExtensions: 0,
    startedAt: null,
    endsAt: null,
    originalEndTime: null,
    pausedAt: null,
    endedAt: null,
  })

export function awaitsPayment(platform: Platform, run: Stored<AuctionRun>): boolean {
  const status = findWinOrder(platform, run.id)?.order.paymentStatus ?? 'pending'
  return winnerOf(run) !== null && status === 'pending'
}

export const pauseRun = (
  { records, clock }: Platform,
  { id, pausedAt }: Stored<AuctionRun>,
  { waitsForStream }: Pick<AuctionRun, 'waitsForStream'> = {},
) =>
  records
    .of(AUCTION_RUNS)
    .update(id, { status: 'paused', pausedAt: pausedAt ?? clock.isoNow(), waitsForStream })

/**
 * Pauses other runs of the same lot, which the host has left in another room. Runs in rooms where a
 * colleague is present go on.
 */
export function pauseRunsLeftBehind(
  { live, participant }: RoomCaller,
  run: Stored<AuctionRun>,
): Stored<AuctionRun>[] {
  const isHeldByAnother = ({ roomId }: AuctionRun) => {
    const { state, participants } = live.rooms.byId(roomId) ?? {}
    return (
      state &&
      [...(participants?.values() ?? [])].some(
        (other) =>
          other.socket &&
          other.person.accountUserId !== participant.person.accountUserId &&
          isAuctioneer({ state, participant: other }),
      )
    )
  }
  return listNamesakes(live.platform, run, { status: 'active' })
    .filter((other) => areOfOneLot(run, other) && !isHeldByAnother(other))
    .map((other) => pauseRun(live.platform, other))
}

/**
 * Pauses the run of a lot that leaves its stage: nobody can bid there, so its time must not run
 * out.
 * If people have bid, the host gets a notice, because they may have said "Sold!" aloud.
 */
export function pauseRuns(
  { live, room, state }: Pick<RoomCaller, 'live' | 'room' | 'state'>,
  gone: readonly StageElement[],
): void {
  const { records, clock } = live.platform
  const shown = Object.values(state.stages).flatMap(({ elements }) => elements.map(({ id }) => id))
  for (const { id, type, data } of gone) {
    const session = type === 'auction' && !shown.includes(id) ? auctionSessionIn(data) : null
    const run = session && records.of(AUCTION_RUNS).get(session.id)
    const isRunning = run?.status === 'active' && Date.parse(run.endsAt ?? '') > clock.now()
    if (!run || !(isRunning || isWaitingForStream(run))) continue
    pauseRun(live.platform, run)
    const notice = { item: run.terms.item.name }
    if (run.totalBids > 0) room.tell('auction:lot-paused', notice, { to: 'managers', byAccount: true })
  }
}

const lotOf = ({ item: { name, description, images } }: AuctionPayload) =>
  JSON.stringify([name, description, images])

/**
 * Whether a paused run can't be continued: it is from an earlier session, or the element now has
 * another lot or price.
 */
const isLeft = (
  { status, roomSessionId, terms }: AuctionRun,
  now: AuctionPayload,
  sessionId: string,
): boolean =>
  status === 'paused' &&
  (roomSessionId !== sessionId || lotOf(terms) !== lotOf(now) || terms.starting_price !== now.starting_price)

/** Whether people are bidding on another lot than the one that the element shows now. */
const isForAnotherLot = ({ status, totalBids, terms }: AuctionRun, now: AuctionPayload): boolean =>
  status === 'active' && totalBids > 0 && lotOf(terms) !== lotOf(now)

/**
 * Returns the run for an auction that goes on stage or is edited: the open one, or else a new one.
 * An ended run stays through an edit. It also comes back in the same session while its winner
 * hasn't paid. With another name it is the next lot, and gets a new run.
 */
export function ensureAuctionSession(
  caller: RoomCaller,
  element: StageElement,
  isEdit: boolean,
): Stored<AuctionRun> {
  const { platform } = caller.live
  const { sessionId } = caller.state
  const runs = platform.records.of(AUCTION_RUNS)
  const terms = termsOf(element)
  const last = runs.find({ roomId: caller.room.id, elementId: element.id }, { descending: true })
  // All stages share one run. While people bid on a lot, only people who run the auction may show
  // it on another stage.
  const isOpen = last !== null && !isAuctionOver(last)
  const isOfSession = last?.roomSessionId === sessionId
  const isBidOn = isOpen && isOfSession && last.startedAt !== null
  if (isBidOn && !isAuctioneer(caller)) throw notAllowed()
  const hasOtherBids = last !== null && isForAnotherLot(last, terms)
  if (isBidOn && hasOtherBids) throw new Denied('lot_has_bids', LOT_HAS_BIDS)
  // An open run moves to the current session, even if it was first shown in an earlier one.
  const goesOn = isOpen && !hasOtherBids && !isLeft(last, terms, sessionId)
  if (goesOn) return runs.update(last.id, { terms, roomSessionId: sessionId })
  const isSameLot = isOfSession && last.terms.item.name === terms.item.name
  const stays = isSameLot && (isEdit || awaitsPayment(platform, last))
  if (!stays) return openRun(caller, { elementId: element.id, terms })
  // An edit can still change whether the winner is asked for a shipping address.
  const item = { ...last.terms.item, shippingRequired: terms.item.shippingRequired }
  return runs.update(last.id, { terms: { ...last.terms, item } })
}

function latestBids({ records }: Platform, { id, terms }: Stored<AuctionRun>): ShownBid[] {
  if (terms.auction_type === 'silent' || !terms.branding.showBidHistory) return []
  return records
    .of(BIDS)
    .list({ sessionId: id, status: noneOf(['void']) }, { descending: true, limit: SHOWN_BIDS })
    .map(({ bidNumber, amountMinor, paddle }) => ({
      bid_number: bidNumber,
      amount: dollarsOf(amountMinor),
      paddle,
    }))
}

/** What the room writes into an auction element about its run. */
export const auctionSlotsOf = (platform: Platform, run: Stored<AuctionRun>) => ({
  _auctionSession: pickAuctionSessionFields(run),
  _auctionBids: latestBids(platform, run),
})

/**
 * The changes that start a run. A paused one keeps its remaining time, but gets a new start time:
 * its lot may have been won in another room meanwhile.
 */
export function startOf({ status, terms, pausedAt, endsAt }: AuctionRun, nowMs: number): Partial<AuctionRun> {
  const fullEnd = isoOf(nowMs + terms.duration * MINUTE_MS)
  const started = { status: 'active', startedAt: isoOf(nowMs) } as const
  if (status !== 'paused') return { ...started, endsAt: fullEnd, originalEndTime: fullEnd }
  const leftMs = Date.parse(endsAt ?? '') - Date.parse(pausedAt ?? '')
  const goesOn = { ...started, pausedAt: null, waitsForStream: undefined }
  return { ...goesOn, endsAt: Number.isNaN(leftMs) ? fullEnd : isoOf(nowMs + leftMs) }
}

/** Ends a run; its leading bid has won if it reached the reserve. */
export function closeRun({ records, clock }: Platform, runId: string): Stored<AuctionRun> {
  return records.transaction(() => {
    const run = records.of(AUCTION_RUNS).update(runId, { status: 'ended', endedAt: clock.isoNow() })
    const leading = records.of(BIDS).find({ sessionId: runId, status: 'winning' })
    if (leading && winnerOf(run)) records.of(BIDS).update(leading.id, { status: 'won' })
    return run
  })
}
