import { choiceOf, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { overDefaults } from '../overDefaults'

/** What is up for bids. */
export interface AuctionItem {
  name: string
  description: string
  /** The first is its picture. */
  images: string[]
  category: string
  estimatedValue: number
  deliveryMethod: string
  shippingRequired: boolean
}

/** The data of an auction element. Amounts are US dollars. */
export interface AuctionPayload {
  name: string
  description: string
  /** "english": open, rising bids; "silent": sealed until the end. */
  auction_type: 'english' | 'silent'
  item: AuctionItem
  starting_price: number
  reserve_price: number | null
  bid_increment: number
  /** "percentage": the increment counts in hundredths of the current price. */
  increment_type: 'fixed' | 'percentage'
  buy_now_price: number | null
  /** In minutes. */
  duration: number
  /** A bid within `extension_threshold` seconds of the end adds `extension_time` seconds. */
  extend_on_bid: boolean
  extension_time: number
  extension_threshold: number
  quantity: number
  /** Of "card", "tokens" and "crypto". */
  payment_methods: string[]
  accept_tokens: boolean
  token_discount: number
  token_rewards: typeof TOKEN_REWARDS
  branding: typeof BRANDING
  /** `notifyBeforeEndTime` is in minutes. */
  notifications: typeof NOTIFICATIONS
}

/** The name of an auction or an item that the host left unnamed. */
export const UNNAMED_AUCTION = 'Auction'

/** No price or bid may be higher. */
export const HIGHEST_AUCTION_AMOUNT = 999_999
export const LONGEST_AUCTION_MINUTES = 1_440

const TOKEN_REWARDS = { bidderReward: 25, winnerBonus: 100, participationReward: 10, multiplier: 1 }
const BRANDING = {
  primaryColor: '#8B5CF6',
  accentColor: '#10B981',
  showBidHistory: true,
  showParticipantCount: true,
}
const NOTIFICATIONS = {
  notifyOnOutbid: true,
  notifyBeforeEnd: true,
  notifyBeforeEndTime: 2,
  notifyOnWin: true,
  notifyOnLose: true,
}
const PLAIN_FIELDS = {
  description: '',
  extend_on_bid: true,
  extension_time: 30,
  extension_threshold: 60,
  quantity: 1,
  accept_tokens: true,
  token_discount: 10,
}

const positiveUpTo = (highest: number, value: unknown) =>
  numberOf(value) > 0 ? Math.min(highest, numberOf(value)) : null
const amountOf = (value: unknown) => positiveUpTo(HIGHEST_AUCTION_AMOUNT, value)
const textsOf = (value: unknown) => listOf(value).map(textOf).filter(Boolean)

/** An auction from stored data; what is missing takes its default, so without data it is a new one. */
export function readAuction(data?: unknown): AuctionPayload {
  const stored = recordOf(data)
  const item = recordOf(stored.item)
  const name = textOf(stored.name) || textOf(item.name) || UNNAMED_AUCTION
  const startingPrice = amountOf(stored.starting_price) ?? 100
  const itemDefaults = {
    description: 'Live auction item',
    category: 'service',
    estimatedValue: startingPrice * 2,
    deliveryMethod: '',
    shippingRequired: false,
  }
  return {
    ...overDefaults(PLAIN_FIELDS, stored),
    name,
    auction_type: choiceOf(stored.auction_type, ['english', 'silent'], 'english'),
    item: {
      ...overDefaults(itemDefaults, item),
      name: textOf(item.name) || name,
      images: textsOf(item.images),
    },
    starting_price: startingPrice,
    reserve_price: amountOf(stored.reserve_price),
    bid_increment: amountOf(stored.bid_increment) ?? Math.max(10, Math.round(startingPrice * 0.1)),
    increment_type: choiceOf(stored.increment_type, ['fixed', 'percentage'], 'fixed'),
    buy_now_price: amountOf(stored.buy_now_price),
    duration: positiveUpTo(LONGEST_AUCTION_MINUTES, stored.duration) ?? 15,
    payment_methods: Array.isArray(stored.payment_methods) ? textsOf(stored.payment_methods) : ['card'],
    token_rewards: overDefaults(TOKEN_REWARDS, stored.token_rewards),
    branding: overDefaults(BRANDING, stored.branding),
    notifications: overDefaults(NOTIFICATIONS, stored.notifications),
  }
}

/** A copy of an auction that accepts only the ways to pay which this build offers. */
export function normalizeAuctionPaymentMethods(
  auction: AuctionPayload,
  offered: { tokenRewardsEnabled: boolean; cryptoPaymentsEnabled: boolean },
): AuctionPayload {
  const kept = textsOf(auction.payment_methods)
    .filter((method) => method !== 'tokens' || offered.tokenRewardsEnabled)
    .filter((method) => method !== 'crypto' || offered.cryptoPaymentsEnabled)
  return {
    ...auction,
    payment_methods: kept.length > 0 ? kept : ['card'],
    ...(!offered.tokenRewardsEnabled && {
      accept_tokens: false,
      token_discount: 0,
      token_rewards: { bidderReward: 0, winnerBonus: 0, participationReward: 0, multiplier: 1 },
    }),
  }
}
