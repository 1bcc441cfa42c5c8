import { type QueryClient, useQuery } from '@tanstack/react-query'
import { listOf } from '@protocol/fields'
import type { RewardRules, WeeklyRewardsPage } from '@protocol/partners/rewards'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { queryOf } from '@/lib/api/answers'
import { requestJson } from '@/lib/api/requestJson'
import { readSummary, readTransaction, readWithdrawal } from './rewardsRecords'

/** The rules and the price as the server tells them. */
export interface ServerRewardsConfig extends Partial<RewardRules> {
  success?: boolean
  tokenPrice?: number
  /** Absent before the first sync. */
  tokenPriceUpdatedAt?: string
}

/** What users ask about their own digital rewards. */
export const rewardsApi = {
  getConfig: () => requestJson<ServerRewardsConfig>('/rewards/config'),
  getSummary: async () => readSummary(await requestJson('/rewards/balance', { mustBeJson: true })),
  getTransactions: async (limit: number) =>
    listOf((await requestJson(`/rewards/transactions?limit=${limit}`)).transactions).map(readTransaction),
  getMyWithdrawals: async () =>
    listOf((await requestJson('/rewards/withdrawals')).requests).map(readWithdrawal),
  requestWithdrawal: (body: { amount: number; walletAddress: string }, headers: KeyHeader) =>
    requestJson('/rewards/withdrawals', { method: 'POST', body, headers }),
  getWeeklyRewards: (before: string | null) =>
    requestJson<WeeklyRewardsPage>(`/rewards/weekly${queryOf({ before })}`, { mustBeJson: true }),
}

/** The signed-in user's balance with its price, badges and next goals. */
export const useRewardsSummary = ({ refetchInterval }: { refetchInterval?: number } = {}) =>
  useQuery({
    queryKey: ['rewards-balance'],
    queryFn: rewardsApi.getSummary,
    staleTime: 30_000,
    refetchInterval,
  })

const OWN_REWARDS_KEYS = [
  'rewards-balance',
  'rewards-withdrawals-mine',
  'rewards-transactions',
  'studio-rewards-weekly',
]

/** After a payout request, from whichever screen: all that shows the balance reads it again. */
export const refreshOwnRewards = (cache: QueryClient) =>
  Promise.all(OWN_REWARDS_KEYS.map((key) => cache.invalidateQueries({ queryKey: [key] })))
