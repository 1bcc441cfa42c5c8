import { type QueryKey, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { readAgain } from '../core/client/readAgain'
import { onContractNews } from './contractNews'

interface News {
  sessionId: string
  /** How long to wait after the room's news. */
  afterNewsMs: readonly [least: number, most: number]
  /** Narrows the news of the session further. */
  isRelevant?: (news: AnyRecord) => boolean
}

interface LiveContractsQuery<Answer> extends News {
  queryKey: QueryKey
  queryFn: (context: { signal: AbortSignal }) => Promise<Answer>
  enabled?: boolean
  /** False where the next news or the next turn of the timer is soon enough after a failure. */
  retry?: false
  /** How old an answer may get. */
  refreshMs: number
}

/** The pause after a failed read: 1.5 s, doubling up to 10 s. */
export const retryPauseMs = (failures: number) => Math.min(10_000, 1500 * 2 ** (failures - 1))

/** Options of a query that is repeated until there is an answer. */
export const ASKED_UNTIL_ANSWERED = {
  ...ASKED_ONCE,
  retry: true,
  retryDelay: (failures: number) => retryPauseMs(failures + 1),
} as const

/** Has a query read again after the room's news of a session's contracts. */
export function useContractNews(
  queryKey: QueryKey,
  { sessionId, afterNewsMs: [leastMs, mostMs], isRelevant = () => true }: News,
) {
  const cache = useQueryClient()
  const refresh = useEffectEvent(() => void readAgain(cache, queryKey))
  const concerns = useEffectEvent(isRelevant)
  useEffect(() => {
    const life = new AbortController()
    const news = { signal: life.signal, sessionId, afterNewsMs: [leastMs, mostMs] } as const
    onContractNews({ ...news, isRelevant: (one) => concerns(one) }, () => refresh())
    return () => life.abort()
  }, [sessionId, leastMs, mostMs])
}

/** What the API says of a session's contracts: read again after the room's news, and by a timer. */
export function useLiveContracts<Answer>({
  refreshMs,
  sessionId,
  afterNewsMs,
  isRelevant,
  ...query
}: LiveContractsQuery<Answer>) {
  useContractNews(query.queryKey, { sessionId, afterNewsMs, isRelevant })
  return useQuery({
    ...ASKED_UNTIL_ANSWERED,
    ...query,
    staleTime: refreshMs,
    refetchInterval: refreshMs,
    refetchOnWindowFocus: true,
  })
}
