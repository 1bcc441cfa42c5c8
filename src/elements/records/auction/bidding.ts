import { isRecord } from '@protocol/fields'
import type { AuctionParticipant, AuctionSession, BidderTerms } from '@protocol/room/auctions'
import { text } from '@/lib/language/text'
import { toMinorUnits } from '@/lib/minorUnits'
import type { AuctionPayload } from './auction'

/** Dollars as whole cents, in which all amounts of an auction are compared. */
export const centsOf = (dollars: number): number => toMinorUnits(dollars, 'USD')

export const isAuctionOver = ({ status }: { status: string }): boolean =>
  status === 'ended' || status === 'completed'

/** The run that an element's data carries; null until the room has opened one. */
export const auctionSessionIn = ({ _auctionSession: session }: Record<string, unknown>) =>
  isRecord(session) ? (session as unknown as AuctionSession) : null

type Steps = Pick<AuctionPayload, 'auction_type' | 'starting_price' | 'bid_increment' | 'increment_type'>

/** The bid increment at this price, in cents. */
export const bidStepCents = (
  { bid_increment: step, increment_type: type }: Steps,
  priceCents: number,
): number =>
  Math.max(1, type === 'percentage' ? Math.ceil((priceCents * centsOf(step)) / 10_000) : centsOf(step))

/** The lowest valid bid, in cents. In a silent auction it never rises: that would reveal bids. */
export const minimumBidCents = (auction: Steps, highestCents: number): number =>
  auction.auction_type === 'silent' || highestCents === 0
    ? centsOf(auction.starting_price)
    : highestCents + bidStepCents(auction, highestCents)

/** "Buy now" ends when the open bids have reached its price. */
export const isBuyNowOffered = (
  { buy_now_price: price, auction_type: type }: Pick<AuctionPayload, 'buy_now_price' | 'auction_type'>,
  highestCents: number,
): boolean => !!price && (type === 'silent' || highestCents < centsOf(price))

/** The roles that a host can give to bidders. */
export const AUCTION_ROLES = [
  { id: 'bidder', name: text('Bidder'), description: text('Can bid and buy now'), color: '#10b981' },
  { id: 'observer', name: text('Observer'), description: text('Can only watch'), color: '#94a3b8' },
] as const

export const USUAL_BIDDER_TERMS: BidderTerms = {
  status: 'active',
  role_id: 'bidder',
  bid_limit: 0,
  max_bid_amount: 0,
}

type Flag =
  `can_${'place_bid' | 'buy_now' | 'start_auction' | 'end_auction' | 'assign_roles' | 'block_bidders'}`

/** Somebody at an auction; `isHost` for all who run the room. */
export type AuctionSubject = BidderTerms & { isHost: boolean }

/** The host holds every flag; whoever may bid may also buy now. */
export const hasAuctionPermission = ({ isHost, status, role_id }: AuctionSubject, flag: Flag): boolean =>
  isHost || (['can_place_bid', 'can_buy_now'].includes(flag) && status === 'active' && role_id === 'bidder')

type Eligibility =
  | { allowed: true }
  | { allowed: false; reason: 'blocked' | 'bid_limit' | 'max_amount'; amount?: number }

/** Whether somebody may bid that many dollars; a refusal for a limit carries the limit. */
export function checkBidEligibility(bidder: AuctionSubject, placedBids: number, amount: number): Eligibility {
  const { bid_limit: limit, max_bid_amount: most } = bidder
  if (!hasAuctionPermission(bidder, 'can_place_bid')) return { allowed: false, reason: 'blocked' }
  if (limit > 0 && placedBids >= limit) return { allowed: false, reason: 'bid_limit', amount: limit }
  if (most > 0 && centsOf(amount) > centsOf(most))
    return { allowed: false, reason: 'max_amount', amount: most }
  return { allowed: true }
}

/** Somebody in the room. */
export interface PossibleBidder {
  id: string
  name?: string | null
  email?: string | null
  accountUserId?: string | null
}

/** An account is one bidder on all of its devices. */
export const bidderIdOf = ({ id, accountUserId }: PossibleBidder): string => accountUserId || `guest:${id}`

export const isGuestBidder = (bidderId: string): boolean => bidderId.startsWith('guest:')

/** The row of somebody who has no record in an auction. */
export const newBidderRow = (person: PossibleBidder): AuctionParticipant => ({
  ...USUAL_BIDDER_TERMS,
  id: null,
  user_id: bidderIdOf(person),
  user_name: person.name || 'Participant',
  user_email: person.email ?? '',
  total_bids: 0,
  _synthetic: true,
})

/** One row for each bidder: the records first, then those in the room who have none. */
export function mergeAuctionParticipants(
  auctionParticipants: readonly AuctionParticipant[],
  meetingParticipants: readonly PossibleBidder[],
): AuctionParticipant[] {
  const rows = new Map(auctionParticipants.map((row) => [row.user_id, row]))
  for (const person of meetingParticipants) {
    const row = rows.get(bidderIdOf(person)) ?? newBidderRow(person)
    rows.set(row.user_id, { ...row, participantId: person.id })
  }
  return [...rows.values()]
}
