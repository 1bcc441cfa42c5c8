import { pickFields } from '@protocol/contracts/readers'
import type { AuctionBidResult, AuctionParticipant, BidRefusal } from '@protocol/room/auctions'
import { HIGHEST_AUCTION_AMOUNT } from '@/elements/records/auction/auction'
import {
  centsOf,
  checkBidEligibility,
  isAuctionOver,
  isBuyNowOffered,
  minimumBidCents,
} from '@/elements/records/auction/bidding'
import { noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import {
  type Bid,
  type Bidder,
  BIDDER_TERMS,
  BIDDERS,
  BIDS,
  dollarsOf,
  isReserveMet,
  type AuctionRun,
  AUCTION_RUNS,
} from './auctionRecords'
import { closeRun, isoOf } from './auctionRuns'

/**
 * The most bids in a run. Each is stored, and in a silent auction a bid needn't be higher than the
 * last one.
 */
const MAX_BIDS = 1_000

/** Who bids: their row, and whether they run the room. */
export type Bidding = AuctionParticipant & Pick<Bidder, 'registrationId'> & { isHost: boolean }

const refuse = (reason: BidRefusal, amount?: number): AuctionBidResult => ({
  accepted: false,
  reason,
  amount,
})

/** The record of a bidder, made when it is first needed. */
export function ensureAuctionParticipant(
  { records }: Platform,
  { id: sessionId, ownerId, roomId }: Stored<AuctionRun>,
  {
    user_id: userId,
    user_name: userName,
    user_email: userEmail,
    total_bids: totalBids,
    ...row
  }: AuctionParticipant,
): Stored<Bidder> {
  const bidders = records.of(BIDDERS)
  const fresh = {
    ownerId,
    roomId,
    userName,
    userEmail,
    terms: pickFields(row, BIDDER_TERMS),
    totalBids,
    highestMinor: 0,
  }
  return bidders.find({ sessionId, userId }) ?? bidders.create({ ...fresh, sessionId, userId })
}

/** A late open bid moves the end. A sealed one does not: that would tell of it. */
function extensionOf({ terms, endsAt, timeExtensions }: AuctionRun, nowMs: number): Partial<AuctionRun> {
  const endMs = Date.parse(endsAt ?? '')
  const addedMs = Math.min(3_600, terms.extension_time) * 1_000
  const isLate = endMs - nowMs < terms.extension_threshold * 1_000
  const extendsRun = terms.extend_on_bid && terms.auction_type === 'english' && isLate && addedMs > 0
  return extendsRun ? { endsAt: isoOf(endMs + addedMs), timeExtensions: timeExtensions + 1 } : {}
}

/** Books a bid. Of two equal sealed bids the earlier one leads. */
function book(
  platform: Platform,
  run: Stored<AuctionRun>,
  who: Bidding,
  bid: Pick<Bid, 'amountMinor' | 'bidType'>,
) {
  const { records } = platform
  const { id: sessionId, ownerId, roomId } = run
  const bidder = ensureAuctionParticipant(platform, run, who)
  const { userId, paddle = run.uniqueBidders + 1 } = bidder
  const { user_name: userName, registrationId } = who
  const bids = records.of(BIDS)
  const leads = bid.bidType === 'buy_now' || bid.amountMinor > run.highestMinor
  const overtaken = leads ? bids.find({ sessionId, status: 'winning' }) : null
  if (overtaken) bids.update(overtaken.id, { status: 'outbid' })
  const bidNumber = run.totalBids + 1
  const status = leads ? 'winning' : 'outbid'
  bids.create({ ...bid, ownerId, roomId, sessionId, userId, userName, paddle, bidNumber, status })
  records.of(BIDDERS).update(bidder.id, {
    userName,
    registrationId,
    paddle,
    totalBids: bidder.totalBids + 1,
    highestMinor: Math.max(bidder.highestMinor, bid.amountMinor),
  })
  return records.of(AUCTION_RUNS).update(sessionId, {
    totalBids: bidNumber,
    uniqueBidders: Math.max(run.uniqueBidders, paddle),
    ...(leads && { highestMinor: bid.amountMinor, highestBidder: userId, highestBidderName: userName }),
    ...(bid.bidType === 'bid' && extensionOf(run, platform.clock.now())),
  })
}

function refusalOf(run: AuctionRun, who: Bidding, amount: number): AuctionBidResult | null {
  if (run.status !== 'active') return refuse(isAuctionOver(run) ? 'ended' : 'not_active')
  if (!(amount > 0 && amount <= HIGHEST_AUCTION_AMOUNT)) return refuse('invalid')
  if (who.total_bids >= MAX_BIDS) return refuse('bid_limit', MAX_BIDS)
  const eligibility = checkBidEligibility(who, who.total_bids, amount)
  return eligibility.allowed ? null : refuse(eligibility.reason, eligibility.amount)
}

/** Decides one bid against the price that stands, in one transaction. */
export function decideBid(platform: Platform, runId: string, who: Bidding, amount: number): AuctionBidResult {
  return platform.records.transaction(() => {
    const run = platform.records.of(AUCTION_RUNS).need(runId)
    const refusal = refusalOf(run, who, amount)
    if (refusal) return refusal
    const isOpen = run.terms.auction_type === 'english'
    if (isOpen && run.highestBidder === who.user_id) return refuse('already_leading')
    const [amountMinor, minimum] = [centsOf(amount), minimumBidCents(run.terms, run.highestMinor)]
    if (amountMinor < minimum) return refuse('outbid', dollarsOf(minimum))
    book(platform, run, who, { amountMinor, bidType: 'bid' })
    return { accepted: true, amount: dollarsOf(amountMinor) }
  })
}

/**
 * Removes the bids of blocked bidders for good. Hosts also use this to remove a mistyped bid. If
 * such a bid led, the highest remaining one leads now.
 */
export function withdrawBlockedLead(platform: Platform, run: Stored<AuctionRun>): Stored<AuctionRun> {
  const { records } = platform
  const sessionId = run.id
  const blocked = records
    .of(BIDDERS)
    .list({ sessionId })
    .flatMap(({ userId, terms }) => (terms.status === 'blocked' ? userId : []))
  if (isAuctionOver(run) || blocked.length === 0) return run
  const bids = records.of(BIDS)
  return records.transaction(() => {
    const left = { sessionId, status: noneOf(['void']) }
    for (const { id } of bids.list({ ...left, userId: oneOf(blocked) })) bids.update(id, { status: 'void' })
    for (const { id } of records.of(BIDDERS).list({ sessionId, userId: oneOf(blocked) }))
      records.of(BIDDERS).update(id, { highestMinor: 0 })
    if (!blocked.includes(run.highestBidder ?? '')) return run
    const highest = bids.find(left, { orderBy: 'amountMinor', descending: true })
    // Of two equal sealed bids the earlier one leads.
    const next = highest && bids.find({ ...left, amountMinor: highest.amountMinor })
    if (next) bids.update(next.id, { status: 'winning' })
    const { amountMinor: highestMinor = 0, userId: highestBidder = null, userName = '' } = next ?? {}
    return records
      .of(AUCTION_RUNS)
      .update(sessionId, { highestMinor, highestBidder, highestBidderName: userName })
  })
}

/**
 * Sells the lot to the first person who pays the buy-now price, and ends the run. Returns whether
 * the caller got it. Bid limits don't count here, because the host has set this price.
 */
export function decidePurchase(platform: Platform, runId: string, who: Bidding, amount: number): boolean {
  const runs = platform.records.of(AUCTION_RUNS)
  return platform.records.transaction(() => {
    const run = runs.need(runId)
    const amountMinor = centsOf(run.terms.buy_now_price ?? 0)
    const isOffered = isBuyNowOffered(run.terms, run.highestMinor) && centsOf(amount) === amountMinor
    if (run.status !== 'active' || !isOffered) return false
    const sold = book(platform, run, who, { amountMinor, bidType: 'buy_now' })
    // The host has set the buy-now price, so a higher reserve price must not prevent the sale.
    if (!isReserveMet(sold)) runs.update(runId, { terms: { ...sold.terms, reserve_price: null } })
    closeRun(platform, runId)
    return true
  })
}
