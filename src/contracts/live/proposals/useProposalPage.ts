/*
 * Reads one page of proposals through the room's client and adds what the popover needs to act on
 * it: an error text, a reload and a way to mark the page read. The connection state gates all of
 * these. New versions, opening or closing, and an interval each lead to a read, while the last
 * answer stays on show.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { textOf } from '@protocol/fields'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useLastAnswer } from '@/lib/api/useLastAnswer'
import { useTranslation } from '@/lib/language/translate'
import type { ContractProposalPage } from '@/realtime/room/client/actions/RoomActions'
import { useMeetingState } from '@/realtime/room/useMeetingState'

const EMPTY_PAGE: ContractProposalPage = { proposals: [], unreadCount: 0, nextCursor: null }
const REFRESH_MS = { open: 15_000, closed: 60_000 }

/**
 * One page of the room's proposals, kept current. It stays as it is while the room reconnects, and
 * until the next one has come.
 */
export function useProposalPage(scope: string | null, cursor: unknown, isOpen: boolean) {
  const t = useTranslation()
  const { isSettled, isConnected, version, list, markRead } = useMeetingState((room) => ({
    isSettled: room.socketStartedAt !== null && !room.isReconnecting,
    isConnected: room.isConnected,
    version: room.contractProposalVersion,
    list: room.listContractProposals,
    markRead: room.markContractProposalsRead,
  }))
  // Both are needed: a room that is reconnecting, or hasn't started its socket, isn't asked.
  const isLive = isSettled && isConnected
  const query = useQuery({
    ...ASKED_ONCE,
    // What has come while the room reconnected is read at once.
    staleTime: 0,
    queryKey: ['contract-proposals', scope, cursor],
    // A room without a list function gives the empty page, since a query function may not resolve
    // to undefined.
    queryFn: async () => (await list?.(scope, cursor)) ?? EMPTY_PAGE,
    enabled: isLive,
    refetchInterval: isOpen ? REFRESH_MS.open : REFRESH_MS.closed,
  })
  const { data, error, isPending: isLoading, refetch } = query
  // The cursor isn't passed here, so paging within a scope keeps the old page until the new one
  // arrives.
  const page = useLastAnswer(data, scope) ?? EMPTY_PAGE

  // refetch runs even on a disabled query, so the connection has to be checked here again.
  const reload = () => void (isLive && refetch())
  const readNews = useEffectEvent(reload)
  useEffect(() => readNews(), [version, isOpen])

  const marking = useAction(
    async () => {
      // Sends the ids of the page on show, so proposals the user hasn't been shown here aren't
      // marked.
      await markRead?.(
        scope,
        page.proposals.map(({ id }) => textOf(id)),
      )
      // Awaited so that the action stays busy, and its button disabled, until the new unread marks
      // have been read.
      await refetch()
    },
    { failed: t('Could not mark proposals as read.') },
  )
  const failure = error ? describeFailure(t, error, t('Could not load proposals.')) : ''
  // While the room reconnects isSettled is false, so this message is kept for a connection that is
  // down without a reconnection under way.
  const isCutOff = isSettled && !isConnected
  return {
    ...page,
    isLoading,
    error: isCutOff ? t('Reconnecting — proposals will recover when you rejoin.') : failure,
    reload,
    markPageRead: isLive && !marking.isBusy && !isLoading ? () => void marking.run() : undefined,
  }
}
