/*
 * Turns usage counts into dollar estimates, using the reported prices where they are above zero
 * and the usual ones otherwise. Cost follows the rewards issued and not the net change.
 */
import { numberOf } from '@protocol/fields'
import {
  type DailyRewardCostRow,
  type PlatformCosts,
  USUAL_STORAGE_RATE_USD,
} from '@protocol/staffOperations'

const USUAL_REWARD_PRICE_USD = 0.4
const GB = 1024 ** 3

/**
 * Zero and negative values take the fallback too, so an unset price doesn't make usage look free.
 */
const positiveOr = (value: unknown, fallback: number) => (numberOf(value) > 0 ? numberOf(value) : fallback)

/** How many digital rewards a row has issued. */
export const issuedOf = ({ issued, amount }: DailyRewardCostRow): number => issued ?? Math.max(0, amount)

/** What the platform's usage is worth in dollars. */
export function estimateCosts(costs: PlatformCosts) {
  const rewardPrice = positiveOr(costs.tokenPriceUsd, USUAL_REWARD_PRICE_USD)
  const storageRate = positiveOr(costs.storageRatePerGbUsd, USUAL_STORAGE_RATE_USD)
  const storageBytes = numberOf(costs.storageBytes)
  const rewardsOf = (rows: readonly DailyRewardCostRow[] = []) => {
    // Take one row with issued 5 and amount 3, and another with amount -2 and no issued figure.
    // They count as 5 and 0, so issued is 5 and net is 1. At a price of 0.4 the cost is 2 dollars.
    const issued = rows.reduce((sum, row) => sum + issuedOf(row), 0)
    return { issued, net: rows.reduce((sum, { amount }) => sum + amount, 0), cost: issued * rewardPrice }
  }
  // Bytes are divided by 1024 cubed before the rate applies, so 5 of those units cost five times
  // the rate.
  return {
    rewardPrice,
    storageRate,
    storageBytes,
    storageCost: (storageBytes / GB) * storageRate,
    today: rewardsOf(costs.tokensToday),
    month: rewardsOf(costs.tokensMonth),
  }
}
