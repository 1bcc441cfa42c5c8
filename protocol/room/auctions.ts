/** What pages and room say to each other about an auction. Amounts are US dollars, times ISO 8601. */

export type AuctionStatus = 'scheduled' | 'active' | 'paused' | 'ended' | 'completed'

/** One run of an auction as its element carries it in `_auctionSession`. It never names the leader. */
export interface AuctionSession {
  id: string
  auction_id: string
  element_id: string
  status: AuctionStatus
  /** These five are missing while a silent auction is sealed. */
  current_price?: number
  highest_bid?: number | null
  total_bids?: number
  unique_bidders?: number
  /** These five fields are missing while a silent auction runs. */
  reserve_met?: boolean | null
  time_extensions: number
  started_at: string | null
  ends_at: string | null
  ended_at: string | null
  original_end_time: string | null
}

/** One of the latest bids of an open auction, in `_auctionBids`. The room knows bidders by their numbers. */
export interface ShownBid {
  bid_number: number
  amount: number
  paddle: number
}

export type BidRefusal =
  | 'outbid'
  | 'not_active'
  | 'ended'
  | 'blocked'
  | 'already_leading'
  | 'bid_limit'
  | 'max_amount'
  | 'invalid'

/**
 * `amount` is the accepted bid. If the reason is "outbid" it is the new minimum, if a limit was
 * exceeded, that limit.
 */
export interface AuctionBidResult {
  accepted: boolean
  amount?: number
  reason?: string
}

/** What a host has decided about a bidder. A limit of 0 means no limit. */
export interface BidderTerms {
  status: 'active' | 'blocked'
  role_id: string
  bid_limit: number
  max_bid_amount: number
}

/** A row of the bidder list. */
export interface AuctionParticipant extends BidderTerms {
  /** Null for somebody in the room who has no record yet. */
  id: string | null
  user_id: string
  user_name: string
  user_email: string
  total_bids: number
  highest_bid?: number
  paddle?: number
  /** While they are in the room. */
  participantId?: string
  _synthetic?: true
}

export interface AuctionShippingAddress {
  name: string
  line1: string
  line2?: string
  city: string
  state: string
  postal_code: string
}

/** What the winner owes, as they and those who run the room see it. */
export interface AuctionPayment {
  auction_session_id: string
  winner_id: string
  winner_name: string
  winner_email: string
  /** The winning bid and the three parts below. */
  amount: number
  processing_fee: number
  tax_amount: number
  shipping_amount: number
  currency: string
  item_name: string
  status: 'pending' | 'processing' | 'completed' | 'refunded'
  /** "manual": the host takes no cards, and settles with the winner. */
  payment_method_type: 'card' | 'manual'
  shipping_address: AuctionShippingAddress | null
  payment_requested_at: string
  paid_at?: string
  payment_method_brand?: string
  payment_method_last4?: string
  stripe_charge_id?: string
  receipt_url?: string
  /** The payment service has a refund and has not confirmed it yet. */
  refund_pending?: boolean
  /** What has gone back so far. */
  refunded_amount?: number
  refunded_at?: string
  refund_reason?: string
}

/** What one person may know of a run, beyond its public copy. */
export interface BidderView {
  isEnded: boolean
  own: AuctionParticipant
  hasWon: boolean
  /**
   * For people who run the auction: whether an earlier winner has paid for the lot, or can still
   * pay until it starts again.
   */
  earlierSale?: 'open' | 'paid'
  /** These two: for the winner and those who run the room. */
  winnerName?: string
  payment?: AuctionPayment
  /** For people whose account lets them run the room. */
  bidders?: AuctionParticipant[]
  mayRefund: boolean
}

/** What a page may ask about the auction on its stage, besides bidding. Each answer holds the asker's standing. */
export interface AuctionRequests {
  'auction:standing': object
  'auction:start': object
  'auction:end': object
  /** The price that the buyer saw, and the name of the item. */
  'auction:buy-now': { amount: number; item?: string }
  'auction:set-bidder': { userId: string; terms: Partial<BidderTerms> }
  'auction:request-payment': { name: string; email: string; address?: AuctionShippingAddress }
  'auction:remind': object
  'auction:refund': object
}

/** A winner of this session who has neither paid nor left an address: once it is over, nobody can reach them. */
export interface UnreachedWinner {
  name: string
  item: string
  /** Whether they are in the room, where they can be asked to pay. */
  isHere: boolean
}

/**
 * The leading bidder of a lot that is still open. They win it if the session ends for everybody
 * now.
 */
export interface LeadingBidder extends UnreachedWinner {
  price: number
  hasAddress: boolean
}

/** A lot that somebody has won in this session and has yet to pay. */
export interface WonLot {
  sessionId: string
  item: string
  price: number
  needsAddress: boolean
}

/** What is asked about a session's auctions together. */
interface SessionAuctionRequests {
  /** By hosts, before they end it. */
  'auction:unreached-winners': {
    payload: { meetingId?: string }
    answer: { ok: boolean; winners: readonly UnreachedWinner[]; leaders: readonly LeadingBidder[] }
  }
  /** By a page that has been reloaded. */
  'auction:won-lots': { payload: { meetingId?: string }; answer: { ok: boolean; lots: readonly WonLot[] } }
}

/** All of them as requests of the room. */
export type AuctionRoomRequests = SessionAuctionRequests & {
  [Name in keyof AuctionRequests]: {
    payload: AuctionRequests[Name] & { meetingId?: string; sessionId: string }
    answer: { ok: boolean; standing: BidderView; checkoutUrl?: string }
  }
}
