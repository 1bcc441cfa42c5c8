import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { timeValueOf } from '@protocol/room/questions'
import { audienceQuestionsClient, questionsKeyOf } from '../questionsClient'
import { QUESTIONS_RELOAD_MS, useReloadOnQaChange } from '../useWebinarQuestionsQuery'
import {
  combineQuestions,
  readLocalQuestions,
  stampLocalQuestions,
  watchLocalQuestions,
  type LocalQaQuestion,
} from './localQuestions'

interface ListOptions {
  isEnabled: boolean
  /** The attendee has not started watching, so the server's list is not shown. */
  isWaiting: boolean
  /** Who looks at the list. */
  askerId: string
  viewerAdmissionToken?: string
}

/** The questions that an attendee sees: the shared ones and their own. */
export function useAudienceQuestions(
  folderId: string,
  { isEnabled, isWaiting, askerId, viewerAdmissionToken }: ListOptions,
) {
  useReloadOnQaChange(folderId, isEnabled)
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: [...questionsKeyOf(folderId), 'audience'],
    queryFn: ({ signal }) => audienceQuestionsClient.list(folderId, { signal, viewerAdmissionToken }),
    enabled: isEnabled,
    staleTime: 0,
    retry: false,
    refetchInterval: QUESTIONS_RELOAD_MS,
  })
  const list = isWaiting ? undefined : data
  const sessionStart = timeValueOf(list?.sessionStartedAt)
  useEffect(() => {
    if (sessionStart) stampLocalQuestions(folderId, sessionStart)
  }, [folderId, sessionStart])
  // As text: with an unchanged store, this must return an equal value each time.
  const copies = useSyncExternalStore(watchLocalQuestions, () => JSON.stringify(readLocalQuestions(folderId)))
  const questions = useMemo(
    () =>
      combineQuestions(JSON.parse(copies) as LocalQaQuestion[], list?.questions ?? [], {
        sessionStart,
        askerId,
      }),
    [copies, list, sessionStart, askerId],
  )
  return { questions, isLoaded: !!list, isError, isFetching, refetch }
}
