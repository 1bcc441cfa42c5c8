import { useQuery, useQueryClient, type QueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { timeValueOf } from '@protocol/room/questions'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { hostQuestionsClient, questionsKeyOf } from './questionsClient'

/** Lists are read again this often, in case a notice of the room was lost. */
export const QUESTIONS_RELOAD_MS = 5_000

/** Reads a room's lists after a change. A read that is under way may be older than the change, so another follows it. */
export async function reloadQuestions(queries: QueryClient, folderId: string): Promise<void> {
  const lists = { queryKey: questionsKeyOf(folderId) }
  const read = () => queries.invalidateQueries(lists, { cancelRefetch: false })
  // Several parts of a page hear the same notice: all look before any asks, and they share the request.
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

/** All questions of the session that this page is in, for those who run it. A list of another session is refused. */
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
    // What was asked stays on screen; a session that is over answers nothing more.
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
