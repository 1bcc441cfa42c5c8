import { numberOrNull } from '@protocol/fields'
import { LOWEST_REWARD_PRICE } from '@protocol/partners/rewards'
import { text } from '@/lib/language/text'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Books } from '../ledger/ledger'

/** What the price source said of RLY, in dollars. The newest counts. */
const QUOTES = recordKind<{ rawPrice: number }>('reward-price')

/** The one price that all screens count with, and when it was fetched. */
export function priceOf({ records }: Books): { price: number; updatedAt?: string } {
  const quote = records.of(QUOTES).find({}, { descending: true })
  return { price: Math.max(LOWEST_REWARD_PRICE, quote?.rawPrice ?? 0), updatedAt: quote?.createdAt }
}

/**
 * Fetches the price. The switch "rewards.price" replaces its source and sets `usd`. Without it, the
 * price doesn't change.
 */
export function syncPrice(platform: Platform) {
  const rawPrice = numberOrNull(platform.faults.switched('rewards.price')?.usd)
  if (rawPrice === null)
    return { updated: false, price: priceOf(platform).price, reason: text('no price source is connected') }
  platform.records.of(QUOTES).create({ rawPrice })
  return { updated: true, price: priceOf(platform).price, rawPrice }
}
