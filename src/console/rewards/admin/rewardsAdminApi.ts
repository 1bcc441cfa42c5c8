import { useQuery } from '@tanstack/react-query'
import { listOf, recordOf, textOf } from '@protocol/fields'
import type { KeyHeader } from '@/components/actions/useSendOnce'
import { apiClient } from '@/lib/api/apiClient'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { normalizeRewardsBalance, readTransaction, readWithdrawal } from '../rewardsRecords'

const BASE = '/admin/rewards'
const WITHDRAWALS_POLL_MS = 30_000

const decide = (id: string, verdict: string, body: object) =>
  requestJson(`${BASE}/withdrawals/${encodeURIComponent(id)}/${verdict}`, { method: 'POST', body })

export const approveWithdrawal = (id: string, processorNotes: string) =>
  decide(id, 'approve', { processorNotes })

export const rejectWithdrawal = (id: string, rejectionReason: string) =>
  decide(id, 'reject', { rejectionReason })

export const syncRewardPrice = () =>
  requestJson<{ updated?: boolean; price: number; rawPrice?: number; reason?: string }>(
    `${BASE}/sync-price`,
    {
      method: 'POST',
      fallbackText: text('Sync failed ({status})'),
    },
  )

/** A positive amount credits, a negative one debits. */
export const adjustBalance = (body: { userId: string; amount: number; reason: string }, headers: KeyHeader) =>
  requestJson(`${BASE}/adjust`, {
    method: 'POST',
    body,
    headers,
    fallbackText: text('Adjustment failed ({status})'),
  })

/** A list of the page: it is read again whenever its tab is shown. */
const useList = <Rows>(key: string, queryFn: () => Promise<Rows>) =>
  useQuery({ queryKey: [key], queryFn, staleTime: 0 })

/** Staff send rewards by this list, so an open one soon shows what a colleague has sent meanwhile. */
export const useWithdrawals = () =>
  useQuery({
    queryKey: ['admin-reward-withdrawals'],
    queryFn: async () =>
      listOf((await requestJson(`${BASE}/withdrawals?limit=200`)).requests).map(readWithdrawal),
    staleTime: 0,
    refetchInterval: WITHDRAWALS_POLL_MS,
    refetchOnWindowFocus: true,
  })

/** As many as the API gives: search and export work on what is here. */
export const MAX_TRANSACTIONS = 5_000

export const useAllTransactions = () =>
  useList('all-transactions', async () =>
    (await apiClient.entities.TokenTransaction.list('-created_date', MAX_TRANSACTIONS)).map(readTransaction),
  )

function readUser(raw: unknown) {
  const { id, full_name: fullName, name, email, role } = recordOf(raw)
  return {
    id: textOf(id),
    label: textOf(fullName) || textOf(name) || textOf(email),
    email: textOf(email),
    role: textOf(role),
  }
}

/** `label` is the name, else the address. */
export type RewardsUser = ReturnType<typeof readUser>

export const useAllUsers = () =>
  useList('all-users', async () => (await apiClient.entities.User.list()).map(readUser))

/** Balances by the id of their user. */
export const useAllBalances = () =>
  useList('all-balances', async () => {
    const rows = await apiClient.entities.UserTokenBalance.list()
    return new Map(rows.map((row) => [textOf(row.user_id), normalizeRewardsBalance(row)]))
  })
