import { useEffect, useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { askAgain } from '@/lib/async/askAgain'
import { text } from '@/lib/language/text'
import type { ContractProposalPage } from '@/realtime/room/client/actions/RoomActions'
import { useMeetingState } from '@/realtime/room/useMeetingState'

const EMPTY_PAGE: ContractProposalPage = { proposals: [], unreadCount: 0, nextCursor: null }
const PAUSE_MS = { open: 15_000, closed: 60_000 }
const RECONNECTING = text('Reconnecting — proposals will recover when you rejoin.')

const sentenceOf = (error: unknown, fallback: string) => textOf(recordOf(error).message) || fallback

/** One page of the room's proposals, kept current. It stays as it is while the room reconnects. */
export function useProposalPage(scope: string | null, cursor: unknown, isOpen: boolean) {
  const { isSettled, isConnected, version, list, markRead } = useMeetingState((room) => ({
    isSettled: room.socketStartedAt !== null && !room.isReconnecting,
    isConnected: room.isConnected,
    version: room.contractProposalVersion,
    list: room.listContractProposals,
    markRead: room.markContractProposalsRead,
  }))
  const [loaded, setLoaded] = useState<{
    scope: string | null
    cursor: unknown
    page: ContractProposalPage
  }>()
  const [error, setError] = useState('')
  const [isMarking, setMarking] = useState(false)
  const [reloads, setReloads] = useState(0)
  const isLive = isSettled && isConnected
  const reload = () => setReloads((count) => count + 1)

  useEffect(() => {
    if (!isLive || !list) return undefined
    const life = new AbortController()
    const pauseMs = isOpen ? PAUSE_MS.open : PAUSE_MS.closed
    askAgain({
      signal: life.signal,
      ask: () => list(scope, cursor),
      onAnswer(page) {
        setLoaded({ scope, cursor, page })
        setError('')
        return pauseMs
      },
      onFailure(failure) {
        setError(sentenceOf(failure, text('Could not load proposals.')))
        return pauseMs
      },
    })
    return () => life.abort()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each new version and each reload asks at once
  }, [isLive, list, scope, cursor, isOpen, version, reloads])

  const page = loaded?.scope === scope ? loaded.page : EMPTY_PAGE
  const isLoading = !error && (loaded?.scope !== scope || loaded.cursor !== cursor)

  async function markPageRead() {
    setMarking(true)
    const ids = page.proposals.map(({ id }) => textOf(id))
    await markRead?.(scope, ids).then(reload, (failure: unknown) =>
      setError(sentenceOf(failure, text('Could not mark proposals as read.'))),
    )
    setMarking(false)
  }

  return {
    ...page,
    isLoading,
    error: isSettled && !isConnected ? RECONNECTING : error,
    reload,
    markPageRead: isLive && !isMarking && !isLoading ? () => void markPageRead() : undefined,
  }
}
