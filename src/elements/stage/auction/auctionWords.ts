import { numberOf } from '@protocol/fields'
import type { AuctionBidResult } from '@protocol/room/auctions'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, type Translate } from '@/lib/language/translate'
import { formatPlaybackTime } from '@/lib/time/formats'

/** Dollars, with cents where there are some: "$1,250", "$12.50". */
export function formatAuctionMoney(given: unknown): string {
  const amount = numberOf(given)
  const digits = Number.isInteger(amount) ? 0 : 2
  return amount.toLocaleString(getIntlLocale('en-US'), {
    style: 'currency',
    currency: 'USD',
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })
}

export const formatAuctionCountdown = (seconds: number): string => formatPlaybackTime(seconds)

const REFUSALS = new Map([
  ['minimum', text('Minimum bid is {amount}')],
  ['outbid', text('Someone bid first. The minimum is now {amount}.')],
  ['blocked', text('You do not have permission to place bids')],
  ['bid_limit', text('You have reached your bid limit ({limit})')],
  ['max_amount', text('Bid exceeds your maximum allowed amount ({amount})')],
  ['already_leading', text('You are already the highest bidder')],
  ['not_active', text('This auction is not running.')],
  ['ended', text('This auction has ended.')],
  ['invalid', text('This amount is too high.')],
])

/** Whether the room refused the bid. A bid without an answer may still be accepted later. */
export const isRefused = ({ reason = '' }: AuctionBidResult): boolean => REFUSALS.has(reason)

/** Why a bid failed. If the room gave no reason, the bid may still have been accepted. */
export const formatBidError = (t: Translate, { reason = '', amount = 0 }: AuctionBidResult): string =>
  t(REFUSALS.get(reason) ?? text('Failed to place bid. Please try again.'), {
    amount: formatAuctionMoney(amount),
    limit: amount,
  })
