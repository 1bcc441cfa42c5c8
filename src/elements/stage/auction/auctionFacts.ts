import type { BidderView, ShownBid } from '@protocol/room/auctions'
import type { StageElement } from '@protocol/room/records'
import { readAuction } from '../../records/auction/auction'
import { auctionSessionIn, centsOf, isAuctionOver, minimumBidCents } from '../../records/auction/bidding'

/** Where an auction stands, from its element alone. */
export function auctionFacts({ name, data }: StageElement) {
  const auction = readAuction({ name, ...data })
  const session = auctionSessionIn(data)
  const status = session?.status ?? 'scheduled'
  const isEnded = isAuctionOver({ status })
  const highestCents = centsOf(session?.highest_bid ?? 0)
  return {
    auction,
    /** Null in a preview. */
    session,
    status,
    isActive: status === 'active',
    isEnded,
    isSealed: auction.auction_type === 'silent' && !isEnded,
    isSold: isEnded && highestCents > 0 && session?.reserve_met !== false,
    price: session?.current_price ?? auction.starting_price,
    highestCents,
    minimum: minimumBidCents(auction, highestCents) / 100,
    latestBids: (Array.isArray(data._auctionBids) ? data._auctionBids : []) as readonly ShownBid[],
  }
}

export type AuctionFacts = ReturnType<typeof auctionFacts>

/** The room never names the leader. This person leads if their own bid is the highest. */
export const isLeading = ({ isSealed, highestCents }: AuctionFacts, standing: BidderView | null) =>
  !isSealed && highestCents > 0 && centsOf(standing?.own.highest_bid ?? 0) === highestCents
