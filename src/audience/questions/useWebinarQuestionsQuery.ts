import { useQuery, useQueryClient, type QueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { timeValueOf } from '@protocol/room/questions'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { hostQuestionsClient, questionsKeyOf } from './questionsClient'

/** Lists are read again this often, in case a notice of the room was lost. */
export const QUESTIONS_RELOAD_MS = 5_000

/** Reads a room's lists after a change. A running request may miss it, so another one follows. */
export async function reloadQuestions(queries: QueryClient, folderId: string): Promise<void> {
  const lists = { queryKey: questionsKeyOf(folderId) }
  const read = () => queries.invalidateQueries(lists, { cancelRefetch: false })
  // Several parts of a page get the same notice. All check first, and then share one request.
  await (queries.isFetching(lists) > 0 ? read() : Promise.resolve())
  await read()
}

/** Reads a room's lists again whenever the room says that its questions have changed. */
export function useReloadOnQaChange(folderId: string, isActive: boolean): void {
  const queries = useQueryClient()
  const socket = useMeetingState((room) => room.socket)
  useEffect(() => {
    if (!isActive || !socket) return undefined
    const reload = (notice?: { folderId?: string }) => {
      if (String(notice?.folderId ?? folderId) === folderId) void reloadQuestions(queries, folderId)
    }
    socket.on('meeting-state:qa-changed', reload)
    return () => void socket.off('meeting-state:qa-changed', reload)
  }, [queries, socket, folderId, isActive])
}

/** All questions of this page's session, for those who run it. Rejects another session's list. */
export function useWebinarQuestionsQuery(folderId: string, { enabled = true } = {}) {
  const queries = useQueryClient()
  const startedAt = useMeetingState((room) => room.socketStartedAt)
  const hasEnded = useMeetingState((room) => room.isMeetingEnded)
  const isActive = enabled && !!folderId && !!startedAt
  useReloadOnQaChange(folderId, isActive)
  useEffect(() => {
    if (!isActive && folderId) queries.removeQueries({ queryKey: questionsKeyOf(folderId) })
  }, [queries, folderId, isActive])
  return useQuery({
    queryKey: isActive ? [...questionsKeyOf(folderId), startedAt] : ['webinar-questions-off', folderId],
    // After the session's end, the questions stay on screen, but the server answers no longer.
    enabled: isActive && !hasEnded,
    staleTime: 0,
    refetchInterval: QUESTIONS_RELOAD_MS,
    async queryFn({ signal }) {
      const { sessionStartedAt, questions } = await hostQuestionsClient.list(folderId, signal)
      if (timeValueOf(sessionStartedAt) !== startedAt)
        throw new Error('Q&A list is from a different meeting than this tab')
      return questions
    },
  })
}
