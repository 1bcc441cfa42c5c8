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
export interface Run {
  roomId: string
  /** The session of the room in which it was opened. */
  roomSessionId: string
  elementId: string
  /** As the element last went on stage: a run also ends by them when it is no longer there. */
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
  /** Given with the first bid. */
  paddle?: number
  /** By which they were in the room, whatever address they leave. */
  registrationId?: string
}

/** What the winner of a run owes: an order like any other. There is one for each run at most. */
export interface AuctionWin {
  roomId: string
  sessionId: string
  winnerId: string
  shippingAddress: AuctionShippingAddress | null
  orderId: string
}

export const RUNS = entityKind<Run>('auction-session')
export const BIDS = entityKind<Bid>('auction-bid')
export const BIDDERS = entityKind<Bidder>('auction-participant')
export const AUCTION_WINS = entityKind<AuctionWin>('auction-payment')

/** What a host decides about a bidder. */
export const BIDDER_TERMS = ['status', 'role_id', 'bid_limit', 'max_bid_amount'] as const

export const dollarsOf = (minor: number): number => toMajorUnits(minor, 'USD')

export const isReserveMet = ({ terms, highestMinor }: Run): boolean =>
  highestMinor >= centsOf(terms.reserve_price ?? 0)

/** Who has won a run; null while it is open, and when no bid reached the reserve. */
export const winnerOf = (run: Run): string | null =>
  isAuctionOver(run) && isReserveMet(run) ? run.highestBidder : null

/** Whether an order is for a lot that has been put up again since. */
export function isUpAgain({ records }: Pick<Platform, 'records'>, orderId: string): boolean {
  const win = records.of(AUCTION_WINS).find({ orderId })
  const run = win && records.of(RUNS).get(win.sessionId)
  return !!run && isRunAgain({ records }, run)
}

/** All runs of lots with the same name, in whichever room. A shop has thousands of others: ask once. */
export const listNamesakes = (
  { records }: Pick<Platform, 'records'>,
  { ownerId, terms }: Stored<Run>,
  match: Match<Run> = {},
): Stored<Run>[] =>
  records
    .of(RUNS)
    .list({ ownerId, ...match, terms: containing(JSON.stringify(terms.item.name)) })
    .filter((other) => other.terms.item.name === terms.item.name)

/**
 * Whether two runs, which are namesakes, are of the same lot. Its host may have made the element anew; but what is up beside
 * it in the same session is one more of its kind, and what nobody has named can be anything.
 */
export const areOfOneLot = (one: Stored<Run>, other: Stored<Run>): boolean =>
  other.id !== one.id &&
  (other.elementId === one.elementId ||
    (other.roomSessionId !== one.roomSessionId && one.terms.item.name !== UNNAMED_AUCTION))

/** Whether a run's lot has been put up again since: whoever wins it now gets it. Its host was asked before that. */
export function isRunAgain(
  platform: Pick<Platform, 'records'>,
  run: Stored<Run>,
  namesakes?: readonly Stored<Run>[],
): boolean {
  const { endedAt } = run
  if (!endedAt) return false
  const others = namesakes ?? listNamesakes(platform, run, { startedAt: within({ from: endedAt }) })
  return others.some((other) => areOfOneLot(run, other) && (other.startedAt ?? '') >= endedAt)
}

/** The copy of a run that its element carries. The room seals a silent auction's figures for guests. */
export const pickAuctionSessionFields = (run: Stored<Run>): AuctionSession => ({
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
