import type { RewardActivity } from '@protocol/partners/rewards'
import type { Translate } from '@/lib/language/translate'
import { formatTokenAmount } from '../rewardAmounts'
import type { RewardsConfig } from '../rewardsConfig'

/** How often somebody would do each thing in a week. */
export type Pace = Record<RewardActivity, number>

export const rateOf = (config: RewardsConfig, activity: RewardActivity): number =>
  config[`${activity}_reward`]

/**
 * What a pace earns in digital rewards, and after how many weeks the balance can be withdrawn: 0
 * for at once, or for never.
 */
export function projectEarnings(pace: Pace, config: RewardsConfig, available = 0) {
  const weekly =
    pace.host * config.host_reward + pace.invite * config.invite_reward + pace.attend * config.attend_reward
  const weeklyUsd = weekly * config.token_price_usd
  // The quotient is rounded before `ceil`: 3.0000000001 weeks are three, not four.
  const missingUsd = Math.max(0, config.min_withdrawal_usd - available * config.token_price_usd)
  const weeks = weeklyUsd > 0 ? Math.ceil(Number((missingUsd / weeklyUsd).toFixed(6))) : 0
  return { weekly, monthly: weekly * 4.33, yearly: weekly * 52, weeks }
}

/** The advice for a pace: the first that applies. */
export function tipFor(t: Translate, pace: Pace, config: RewardsConfig, available = 0): string {
  const { weekly, weeks } = projectEarnings(pace, config, available)
  if (pace.host === 0) return `💡 ${t('Host events to maximize earnings')}`
  if (pace.invite < 4) return `💡 ${t('Inviting more people raises your earnings quickly')}`
  if (weeks === 0) return `✅ ${t("You're eligible to withdraw!")}`
  if (weekly < 10)
    return t('Keep building your activity to reach {amount} faster!', {
      amount: `$${formatTokenAmount(config.min_withdrawal_usd, 0)}`,
    })
  return `🔥 ${weeks === 1 ? t("You're on track to withdraw in 1 week") : t("You're on track to withdraw in {count} weeks", { count: weeks })}`
}
