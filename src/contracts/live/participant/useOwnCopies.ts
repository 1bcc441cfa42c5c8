import { useInfiniteQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { contractErrorCode } from '../../core/client/errors'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { spreadMs } from '../contractNews'
import { useContractNews } from '../useLiveContracts'

export const NOT_AUTHORIZED = 'live_recipient_not_authorized'

/** A participant's own copies in a session, a page at a time. Whoever isn't a signer has none, which is no failure. */
export function useOwnCopies(api: LiveContractsClient, sessionId: string, enabled: boolean) {
  const queryKey = ['own-contracts', sessionId]
  const [refreshMs] = useState(() => spreadMs(60_000, 90_000))
  const list = useInfiniteQuery({
    ...ASKED_ONCE,
    // What has come while the list was closed is read when it opens.
    staleTime: 0,
    queryKey,
    queryFn: ({ signal, pageParam: cursor }) => api.listOwnCopies({ signal, cursor }),
    initialPageParam: null as string | null,
    getNextPageParam: ({ nextCursor }) => nextCursor,
    enabled,
    refetchInterval: refreshMs,
    refetchOnWindowFocus: true,
  })
  const isRelevant = (news: { sessionId?: unknown }) => news.sessionId === sessionId
  useContractNews(queryKey, { sessionId, afterNewsMs: [500, 1000], isRelevant })
  return {
    list,
    copies: list.data?.pages.flatMap(({ copies }) => copies) ?? [],
    // A slow read under way goes on: over a slow network, a new one every few seconds would never end.
    refresh: () => void list.refetch({ cancelRefetch: false }),
    hasFailed:
      list.isError && ![NOT_AUTHORIZED, 'contracts_unavailable'].includes(contractErrorCode(list.error)),
  }
}

export type OwnCopies = ReturnType<typeof useOwnCopies>
