/*
 * Reads a recording part's transcript, notes and chat through one shared query hook and shapes
 * each for the panel that shows it. The part's statuses are in the query key, so a status change
 * starts a new read while the previous words stay on screen. Two actions write: one asks for a new
 * transcription, the other for new notes. Both post to the API, call applyAnswer and have the
 * words read again.
 */
import { keepPreviousData, useQuery, useQueryClient, type UseQueryResult } from '@tanstack/react-query'
import { type AnyRecord, isRecord, listOf, recordOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { isViewOnly, recordingIdOf } from '../record/recording'
import { recordingDetailRequest, recordingPath } from '../record/recordingRequests'
import {
  describeTranscriptFailure,
  isRecordingStillWorking,
  notesHaveContent,
  type TranscriptFailure,
} from '../record/transcriptState'
import {
  isolateRecordingData,
  readTranscriptAnswer,
  transcriptRefreshMs,
} from '../transcript/transcriptLines'
import type { RecordingParts } from './useRecordingParts'

/**
 * The notes may lie at the top of the answer, under data, or be data itself, tried in that order.
 * The steps use ??, so an empty notes object at the top still wins over anything under data.
 */
const readNotes = (answer: AnyRecord): AnyRecord =>
  recordOf(answer.notes ?? recordOf(answer.data).notes ?? answer.data)

/**
 * Entries that are not records are dropped, so the chat panel can read fields of each message.
 */
const readChat = (answer: AnyRecord): AnyRecord[] =>
  listOf(answer.messages ?? recordOf(answer.data).messages).filter(isRecord)

/** A part's transcript, notes or chat, read again whenever a status of the part changes. */
function useWords<Words>(
  part: AnyRecord,
  kind: 'transcript' | 'notes' | 'chat',
  read: (answer: AnyRecord) => Words,
  refreshMs?: (words: Words | undefined, part: AnyRecord) => number | false,
) {
  const id = recordingIdOf(part)
  // The statuses come last in the key, so the shorter key of kind and id matches the cached words
  // of every status. While a new key loads, keepPreviousData stands in and isPending stays false.
  // It would do the same across two ids, which is why the hook has to be mounted anew for another
  // part.
  return useQuery({
    queryKey: [
      `recording-${kind}`,
      id,
      [part.status, part.transcriptStatus, part.summaryStatus, part.notesStatus],
    ],
    // Passing the signal on lets the query cancel a request whose result nobody waits for any
    // more.
    queryFn: async ({ signal }) =>
      read(await recordingDetailRequest(recordingPath(id, `/${kind}`), { signal })),
    placeholderData: keepPreviousData,
    // Without refreshMs this ends as false, which means no polling. Before the first answer
    // state.data is undefined, so refreshMs has to accept that.
    refetchInterval: ({ state }) => refreshMs?.(state.data, part) ?? false,
  })
}

/** How to try again after a failed request; undefined where there is something to show. */
const failedReadOf = ({ data, errorUpdateCount, isFetching, refetch }: UseQueryResult<unknown>) =>
  data === undefined && errorUpdateCount > 0 ? { onRetry: refetch, isRetrying: isFetching } : undefined

function useTranscript(part: AnyRecord, applyAnswer: RecordingParts['applyAnswer']) {
  const t = useTranslation()
  const id = recordingIdOf(part)
  const { data, isPending, isError, error, refetch } = useWords(
    part,
    'transcript',
    readTranscriptAnswer,
    transcriptRefreshMs,
  )
  const segments = isolateRecordingData(data?.segments, id, part)
  // After a failed read, or when the answer itself asks for a reload, trying again just reads. In
  // the other cases it first orders a new transcription.
  const onlyReloads = isError || data?.next_action === 'reload'
  const retry = useAction(
    async () => {
      // The post and applyAnswer come before the read, so that the read finds the new state. If
      // either rejects, the read is skipped and the action fails. A failing refetch does not
      // reject by default; it shows up as isError.
      if (!onlyReloads)
        await applyAnswer(
          await recordingDetailRequest(recordingPath(id, '/retranscribe'), { method: 'POST' }),
        )
      await refetch()
    },
    { failed: t('Failed to start transcription') },
  )
  const readOnly = isViewOnly(part)
  const shown = {
    transcriptResult: data,
    transcriptLoading: isPending,
    transcriptReadError: error,
    segmentCount: segments.length,
    readOnly,
  }
  // A failed read outranks what the part's own status would say. This also holds when an earlier
  // answer is still cached: the segments stay and the failure is read_failed.
  const failure: TranscriptFailure | null = isError
    ? { state: 'read_failed' }
    : describeTranscriptFailure(part, shown)
  // A viewer without the right to change the part still gets onRetry when it merely reloads. If it
  // would post a new transcription, they get undefined.
  return {
    segments,
    failure,
    loading: isPending,
    processing: isRecordingStillWorking(part),
    availability: data?.availability,
    reason: data?.reason,
    isLiveTranscript: data?.isLiveTranscript,
    nextAction: isError ? 'reload' : data?.next_action,
    onRetry: onlyReloads || !readOnly ? () => void retry.run() : undefined,
    retrying: retry.isBusy,
  }
}

function useSummary(part: AnyRecord, applyAnswer: RecordingParts['applyAnswer']) {
  const t = useTranslation()
  const cache = useQueryClient()
  const id = recordingIdOf(part)
  const reading = useWords(part, 'notes', readNotes)
  async function generateRecordingNotes() {
    // Leaves out the statuses on purpose: as a prefix it reaches the notes cached under each
    // status of this part.
    const queryKey = ['recording-notes', id]
    const notes = readNotes(
      await recordingDetailRequest(recordingPath(id, '/generate-notes'), { method: 'POST' }),
    )
    // An answer without content is neither cached nor announced, so it cannot blank notes that are
    // already shown.
    if (notesHaveContent(notes)) {
      cache.setQueriesData({ queryKey }, notes)
      toast.success(t('Summary generated.'))
    }
    // Runs whether or not the answer had notes, so the panel ends with what the server holds. The
    // action finishes when both the notes and the part have been dealt with.
    await Promise.all([cache.invalidateQueries({ queryKey }), applyAnswer()])
  }
  const generate = useAction(generateRecordingNotes, { failed: t('Failed to generate summary') })
  return {
    failedRead: failedReadOf(reading),
    panel: {
      notes: reading.data,
      session: part,
      loading: reading.isPending,
      onGenerate: isViewOnly(part) ? undefined : () => void generate.run(),
      generating: generate.isBusy,
      generateError: generate.error,
    },
  }
}

/** Transcript, summary and chat of a part, as their panels take them. Mount it anew for another part. */
export function useRecordingWords(part: AnyRecord, { applyAnswer }: RecordingParts) {
  const summary = useSummary(part, applyAnswer)
  const chat = useWords(part, 'chat', readChat)
  // The chat uses isLoading, which is true only during a running first fetch, while the other two
  // use isPending, which also covers a first read that is paused.
  return {
    transcript: useTranscript(part, applyAnswer),
    summary: summary.panel,
    chat: isolateRecordingData(chat.data, recordingIdOf(part), part),
    isChatLoading: chat.isLoading,
    failedReads: { summary: summary.failedRead, chat: failedReadOf(chat) },
  }
}

export type RecordingWords = ReturnType<typeof useRecordingWords>
