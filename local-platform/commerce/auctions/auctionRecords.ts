import type {
  AuctionParticipant,
  AuctionSession,
  AuctionShippingAddress,
  AuctionStatus,
  BidderTerms,
} from '@protocol/room/auctions'
import { type AuctionPayload, UNNAMED_AUCTION } from '@/elements/records/auction/auction'
import { centsOf, isAuctionOver } from '@/elements/records/auction/bidding'
import { toMajorUnits } from '@/lib/minorUnits'
import { containing, type Match, within } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'

/** One run of an auction in one room. */
export interface AuctionRun {
  roomId: string
  /** The session of the room in which it was opened. */
  roomSessionId: string
  elementId: string
  /**
   * The element's settings when it last went on stage. The run needs them to end, even if the
   * element is gone.
   */
  terms: AuctionPayload
  status: AuctionStatus
  /** 0 before the first bid. */
  highestMinor: number
  highestBidder: string | null
  highestBidderName: string
  totalBids: number
  uniqueBidders: number
  timeExtensions: number
  startedAt: string | null
  endsAt: string | null
  originalEndTime: string | null
  pausedAt: string | null
  /** Paused only until its live stream is on air again. */
  waitsForStream?: boolean
  endedAt: string | null
}

export interface Bid {
  roomId: string
  sessionId: string
  userId: string
  userName: string
  paddle: number
  amountMinor: number
  bidType: 'bid' | 'buy_now'
  /** "void": its bidder was blocked. */
  status: 'winning' | 'outbid' | 'won' | 'void'
  bidNumber: number
}

export interface Bidder {
  roomId: string
  sessionId: string
  userId: string
  userName: string
  userEmail: string
  terms: BidderTerms
  totalBids: number
  highestMinor: number
  /** The bidder's number, given with their first bid. */
  paddle?: number
  /** The registration with which they joined the room, whatever address they enter. */
  registrationId?: string
}

/** The order that the winner of a run has to pay. Each run has at most one. */
export interface AuctionWin {
  roomId: string
  sessionId: string
  winnerId: string
  shippingAddress: AuctionShippingAddress | null
  orderId: string
}

export const AUCTION_RUNS = entityKind<AuctionRun>('auction-session')
export const BIDS = entityKind<Bid>('auction-bid')
export const BIDDERS = entityKind<Bidder>('auction-participant')
export const AUCTION_WINS = entityKind<AuctionWin>('auction-payment')

/** Whether a run goes on by itself, when its live stream is on air again. */
export const isWaitingForStream = ({ status, waitsForStream }: AuctionRun): boolean =>
  status === 'paused' && waitsForStream === true

/** What a host decides about a bidder. */
export const BIDDER_TERMS = ['status', 'role_id', 'bid_limit', 'max_bid_amount'] as const

export const dollarsOf = (minor: number): number => toMajorUnits(minor, 'USD')

export const isReserveMet = ({ terms, highestMinor }: AuctionRun): boolean =>
  highestMinor >= centsOf(terms.reserve_price ?? 0)

/** Who has won a run; null while it is open, and when no bid reached the reserve. */
export const winnerOf = (run: AuctionRun): string | null =>
  isAuctionOver(run) && isReserveMet(run) ? run.highestBidder : null

/** Whether an order is for a lot that has been put up again since. */
export function isUpAgain({ records }: Pick<Platform, 'records'>, orderId: string): boolean {
  const win = records.of(AUCTION_WINS).find({ orderId })
  const run = win && records.of(AUCTION_RUNS).get(win.sessionId)
  return !!run && isRunAgain({ records }, run)
}

/**
 * All runs of lots with the same name, in any room. A shop may have thousands of runs, so call this
 * only once.
 */
export const listNamesakes = (
  { records }: Pick<Platform, 'records'>,
  { ownerId, terms }: Stored<AuctionRun>,
  match: Match<AuctionRun> = {},
): Stored<AuctionRun>[] =>
  records
    .of(AUCTION_RUNS)
    .list({ ownerId, ...match, terms: containing(JSON.stringify(terms.item.name)) })
    .filter((other) => other.terms.item.name === terms.item.name)

/**
 * Whether two runs with the same name are of the same lot.
 * The host may have created the element again, so its id may differ. But two elements in the same
 * session are two lots, and an unnamed lot can be anything.
 */
export const areOfOneLot = (one: Stored<AuctionRun>, other: Stored<AuctionRun>): boolean =>
  other.id !== one.id &&
  (other.elementId === one.elementId ||
    (other.roomSessionId !== one.roomSessionId && one.terms.item.name !== UNNAMED_AUCTION))

/**
 * Whether a run's lot was put up again since. The new winner then gets it. The host had to confirm
 * this.
 */
export function isRunAgain(
  platform: Pick<Platform, 'records'>,
  run: Stored<AuctionRun>,
  namesakes?: readonly Stored<AuctionRun>[],
): boolean {
  const { endedAt } = run
  if (!endedAt) return false
  const others = namesakes ?? listNamesakes(platform, run, { startedAt: within({ from: endedAt }) })
  return others.some((other) => areOfOneLot(run, other) && (other.startedAt ?? '') >= endedAt)
}

/**
 * The public copy of a run, which is stored in its element. In a silent auction, the room hides the
 * figures from guests.
 */
export const pickAuctionSessionFields = (run: Stored<AuctionRun>): AuctionSession => ({
  id: run.id,
  auction_id: run.elementId,
  element_id: run.elementId,
  status: run.status,
  current_price: dollarsOf(run.highestMinor) || run.terms.starting_price,
  highest_bid: dollarsOf(run.highestMinor) || null,
  total_bids: run.totalBids,
  unique_bidders: run.uniqueBidders,
  time_extensions: run.timeExtensions,
  reserve_met: run.terms.reserve_price ? isReserveMet(run) : null,
  started_at: run.startedAt,
  ends_at: run.endsAt,
  ended_at: run.endedAt,
  original_end_time: run.originalEndTime,
})

export const showBidder = (bidder: Stored<Bidder>): AuctionParticipant => ({
  ...bidder.terms,
  id: bidder.id,
  user_id: bidder.userId,
  user_name: bidder.userName,
  user_email: bidder.userEmail,
  total_bids: bidder.totalBids,
  highest_bid: dollarsOf(bidder.highestMinor),
  paddle: bidder.paddle,
})
