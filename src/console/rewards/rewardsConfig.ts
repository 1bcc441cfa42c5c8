import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { LOWEST_REWARD_PRICE, STANDARD_REWARD_RULES as STANDARD } from '@protocol/partners/rewards'
import { apiClient } from '@/lib/api/apiClient'
import { rewardsApi } from './rewardsApi'
import type { RewardsSummary } from './rewardsRecords'

export const REWARDS_CONFIG_DEFAULTS = {
  token_price_usd: LOWEST_REWARD_PRICE,
  min_withdrawal_usd: STANDARD.minWithdrawalUSD,
  host_reward: STANDARD.rates.host,
  invite_reward: STANDARD.rates.invite,
  attend_reward: STANDARD.rates.attend,
  first_event_bonus: 0.5,
  streak_bonus: STANDARD.weeklyStreakBonus,
}

/** Price and rates, under the names of the stored settings. */
export type RewardsConfig = typeof REWARDS_CONFIG_DEFAULTS & {
  weekly_streak_threshold?: number
  signup_bonus?: number
}

async function fetchRewardsConfig(): Promise<RewardsConfig> {
  const { success, rates, ...answer } = await rewardsApi.getConfig()
  if (success !== true) throw new Error('rewards config unavailable')
  return {
    ...REWARDS_CONFIG_DEFAULTS,
    token_price_usd: typeof answer.tokenPrice === 'number' ? answer.tokenPrice : LOWEST_REWARD_PRICE,
    min_withdrawal_usd:
      typeof answer.minWithdrawalUSD === 'number' ? answer.minWithdrawalUSD : STANDARD.minWithdrawalUSD,
    host_reward: rates?.host ?? STANDARD.rates.host,
    invite_reward: rates?.invite ?? STANDARD.rates.invite,
    attend_reward: rates?.attend ?? STANDARD.rates.attend,
    streak_bonus: answer.weeklyStreakBonus ?? STANDARD.weeklyStreakBonus,
    weekly_streak_threshold: answer.weeklyStreakThreshold ?? STANDARD.weeklyStreakThreshold,
    signup_bonus: answer.signupBonus ?? STANDARD.signupBonus,
  }
}

const settingsListToMap = (rows: readonly AnyRecord[]) =>
  new Map(rows.filter(({ key }) => key).map(({ key, value }) => [textOf(key), value]))

/** The stored configuration, under the nested setting, under the two flat ones. It never fails. */
async function loadRewardsConfigFromEntities(): Promise<RewardsConfig> {
  const { RewardsConfig: configs, Settings: settingRows } = apiClient.entities
  const [[stored], rows] = await Promise.all([
    configs.list().catch(() => []),
    settingRows.list().catch(() => []),
  ])
  const settings = settingsListToMap(rows)
  const nested = ['rewards_config', 'rewards', 'token_economics']
    .map((key) => settings.get(key))
    .find(Boolean)
  const config = { ...REWARDS_CONFIG_DEFAULTS, ...stored, ...recordOf(nested) }
  return {
    ...config,
    token_price_usd: numberOrNull(settings.get('token_price_usd')) ?? config.token_price_usd,
    min_withdrawal_usd: numberOrNull(settings.get('min_withdrawal_usd')) ?? config.min_withdrawal_usd,
  }
}

/** The server's configuration; when that cannot be had, the stored one. */
export const loadRewardsConfig = (): Promise<RewardsConfig> =>
  fetchRewardsConfig().catch(loadRewardsConfigFromEntities)

/** The configuration that all rewards screens share; the defaults until it is loaded. */
export const useRewardsConfig = (): RewardsConfig =>
  useQuery({ queryKey: ['rewards-config-shared'], queryFn: loadRewardsConfig, staleTime: 60_000 }).data ??
  REWARDS_CONFIG_DEFAULTS

/** In dollars: what one digital reward is worth, and the least that can be withdrawn. */
export interface RewardTerms {
  price: number
  minimum: number
}

/** The terms of a summary, and those of the configuration where it names none. */
export function useRewardTerms(summary?: RewardsSummary): RewardTerms {
  const config = useRewardsConfig()
  return {
    price: summary?.tokenPrice ?? config.token_price_usd,
    minimum: summary?.minWithdrawalUSD ?? config.min_withdrawal_usd,
  }
}
