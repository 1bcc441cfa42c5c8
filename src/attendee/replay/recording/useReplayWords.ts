/*
 * Loads the transcript, summary and chat of the watched part and shapes them for their panels.
 * Each is a query of its own built by wordsQuery, so one can fail or load without holding up the
 * others. The owner's actions post a request and then invalidate everything under REPLAY_KEY,
 * which rereads the recording too. Changed statuses in that recording give the three queries new
 * keys, and so a fresh read.
 */
import { keepPreviousData, useQuery, useQueryClient, type UseQueryResult } from '@tanstack/react-query'
import { type AnyRecord, trimmedTextOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { requestJson } from '@/lib/api/requestJson'
import { useTranslation } from '@/lib/language/translate'
import { recordingIdOf } from '@/recordings/record/recording'
import { recordingPath } from '@/recordings/record/recordingRequests'
import {
  describeTranscriptFailure,
  isRecordingStillWorking,
  type TranscriptFailure,
} from '@/recordings/record/transcriptState'
import { transcriptRefreshMs } from '@/recordings/transcript/transcriptLines'
import {
  fetchReplayChat,
  fetchReplayNotes,
  fetchReplayTranscript,
  type PartRequest,
  type Replay,
  type ReplaySource,
} from './replayRequests'

/** The start of the key of every query of the page. */
export const REPLAY_KEY = ['replay'] as const

/**
 * One shared array, so that panels get the same reference on every render while there is no data.
 */
const NOTHING: readonly AnyRecord[] = []

/** The query for a transcript, notes or chat. It runs again when a status of the part changes. */
function wordsQuery<Words>(
  kind: string,
  fetchWords: (part: PartRequest) => Promise<Words>,
  source: ReplaySource,
  recording: AnyRecord,
) {
  const { status, transcriptStatus, summaryStatus, notesStatus } = recording
  const partId = recordingIdOf(recording)
  // The statuses are in the key only to force a new read: when transcriptStatus changes, the key
  // does too. The earlier words stay as a placeholder until the new ones arrive, so the panel does
  // not go blank.
  return {
    queryKey: [...REPLAY_KEY, kind, source, partId, [status, transcriptStatus, summaryStatus, notesStatus]],
    queryFn: ({ signal }: { signal: AbortSignal }) => fetchWords({ source, partId, signal }),
    placeholderData: keepPreviousData,
  }
}

/** Asks the server for work on the part, then reads the page anew. */
function useOwnerAction(recording: AnyRecord, work: string, failed: string) {
  const cache = useQueryClient()
  async function ask() {
    // Must finish before the invalidation, or the reread could still bring the old status. If it
    // throws, nothing is invalidated and the failure goes to useAction.
    await requestJson(recordingPath(recordingIdOf(recording), `/${work}`), {
      method: 'POST',
      fallbackText: '',
    })
    // Matches by prefix, so the recording, transcript, notes and chat are all marked stale. The
    // promise settles after the active ones have been fetched again.
    await cache.invalidateQueries({ queryKey: REPLAY_KEY })
  }
  return useAction(ask, { failed })
}

function useTranscript(source: ReplaySource, { recording, isOwner }: Replay) {
  const t = useTranslation()
  const { data, isPending, isError, isFetching, refetch } = useQuery({
    ...wordsQuery('transcript', fetchReplayTranscript, source, recording),
    // The delay is worked out anew from the latest answer, and false ends the polling.
    refetchInterval: ({ state }) => transcriptRefreshMs(state.data, recording),
  })
  const retranscribe = useOwnerAction(recording, 'retranscribe', t('Failed to start transcription'))
  // After a failed reread the query still holds its earlier data, so segments that were already
  // shown stay next to the failure.
  const segments = data?.segments ?? NOTHING
  // In these cases a retry just reads the transcript again. Starting a new transcription would be
  // no answer to a failed read.
  const onlyReloads = isError || data?.next_action === 'reload'
  const shown = { transcriptResult: data, transcriptLoading: isPending, segmentCount: segments.length }
  const failure: TranscriptFailure | null = isError
    ? { state: 'read_failed' }
    : describeTranscriptFailure(recording, { ...shown, readOnly: !isOwner })
  // Null for a viewer, who can therefore reload but not start a transcription. Where neither
  // applies, onRetry is undefined.
  const transcribeAgain = isOwner ? retranscribe.run : null
  const retry = onlyReloads ? refetch : transcribeAgain
  return {
    segments,
    failure,
    recordingId: recordingIdOf(recording),
    loading: isPending,
    processing: isRecordingStillWorking(recording),
    availability: data?.availability,
    reason: data?.reason,
    isLiveTranscript: data?.isLiveTranscript,
    nextAction: isError ? 'reload' : data?.next_action,
    onRetry: retry ? () => void retry() : undefined,
    retrying: onlyReloads ? isFetching : retranscribe.isBusy,
  }
}

/** A state of the notes, stored in their own record or the recording's, in either spelling. */
const readNotesWord = (recording: AnyRecord, notes: AnyRecord | null | undefined, ...names: string[]) =>
  [notes ?? {}, recording]
    .flatMap((record) => names.map((name) => trimmedTextOf(record[name])))
    .find(Boolean) ?? ''

function useSummary(source: ReplaySource, { recording, isOwner }: Replay) {
  const t = useTranslation()
  const notesQuery = useQuery(wordsQuery('notes', fetchReplayNotes, source, recording))
  const { data: notes, isPending } = notesQuery
  const generate = useOwnerAction(recording, 'generate-notes', t('Failed to generate summary'))
  // The notes' own record is asked before the recording, each in both spellings, and the first
  // filled value wins. A 'done' in the notes thus outweighs a 'failed' in the recording.
  const hasFailed = readNotesWord(recording, notes, 'notesStatus', 'notes_status').toLowerCase() === 'failed'
  const reason = readNotesWord(recording, notes, 'notesFailureReason', 'notes_failure_reason')
  // An error from the generate request just made goes first. Otherwise the stored reason is shown,
  // to the owner alone and only while the status is failed.
  const summary = {
    notes,
    session: recording,
    loading: isPending,
    onGenerate: isOwner ? () => void generate.run() : undefined,
    generating: generate.isBusy,
    generateError: generate.error || (isOwner && hasFailed ? reason : ''),
  }
  return { summary, failedRead: failedReadOf(notesQuery) }
}

/** Only a failed first read counts: after that, the earlier answer stays in use. */
const failedReadOf = ({ isLoadingError, isFetching, refetch }: UseQueryResult) =>
  isLoadingError ? { onRetry: refetch, isRetrying: isFetching } : undefined

/** Transcript, summary and chat of the watched part, as their panels take them. Only the owner gets actions. */
export function useReplayWords(source: ReplaySource, replay: Replay) {
  const transcript = useTranscript(source, replay)
  const { summary, failedRead } = useSummary(source, replay)
  const chat = useQuery(wordsQuery('chat', fetchReplayChat, source, replay.recording))
  // isLoading is true only while a first read is running, so rereading the chat does not bring the
  // loading state back.
  return {
    transcript,
    summary,
    chat: chat.data ?? NOTHING,
    isChatLoading: chat.isLoading,
    failedReads: { summary: failedRead, chat: failedReadOf(chat) },
  }
}
