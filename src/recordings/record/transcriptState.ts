/*
 * Derives from a server record, and from the answers to transcript and notes requests, whether a
 * transcription failed, whether work is still expected, and why notes are absent.
 * `getTranscriptFailure` reads the record alone; `describeTranscriptFailure` then adds what the
 * page really shows. `isRecordingStillWorking` combines playback, overlays, transcript and notes,
 * and `getTranscriptState` falls back on it when no status word has settled the question. Nothing
 * is stored here, but results depend on `serverNow()`, so the same record can read differently
 * later.
 */
import { type AnyRecord, listOf, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import {
  type AnyRecording,
  getCompositeRenderState,
  getRecordingPlaybackState,
  timeOf,
  wordOf,
} from './playbackState'

/** How long a requested transcript is waited for. */
const TRANSCRIPT_REQUEST_WINDOW_MS = 10_800_000

/**
 * With one of these reasons, a "partial" answer is not taken for live captions.
 */
const NEVER_LIVE_ONLY = [
  'storage_read_failed',
  'transcript_sources_unresolved',
  'transcript_snapshot_pending',
]

/** What went wrong with a transcription, and what is shown in spite of it. */
export interface TranscriptFailure {
  /** "read_failed" is set by a page whose request for the saved transcript failed. */
  state: 'failed' | 'retrying' | 'read_failed'
  kind?: string | null
  reason?: string | null
  /**
   * In milliseconds, and set only along with "retrying".
   */
  nextRetryAt?: number
  /**
   * Taken from the record at first; `describeTranscriptFailure` replaces it with whether the words
   * on screen come from a saved transcript.
   */
  hasSavedTranscript?: boolean
  hasDisplayedWords?: boolean
  isLiveTranscript?: boolean
  isSnapshotPending?: boolean
  readOnly?: boolean
}

/** What the server says of a transcript beside its lines. */
export interface TranscriptFacts {
  availability?: string | null
  reason?: string | null
  source?: string | null
  /**
   * A boolean here outweighs source, reason and availability.
   */
  isLiveTranscript?: boolean | null
}

const transcriptStatusOf = (recording: AnyRecord) =>
  wordOf(recording, 'transcriptStatus', 'transcript_status')

/**
 * An explicit flag wins, even a false one beside a stored key. The key is looked at only when the
 * flag is no boolean.
 */
const recordingHasSavedTranscript = (recording: AnyRecording): boolean =>
  typeof recording?.hasSavedTranscript === 'boolean'
    ? recording.hasSavedTranscript
    : trimmedTextOf(recordOf(recording?.transcriptFinal).key) !== ''

/** A transcription that has failed or waits for its next try; null for any other. */
export function getTranscriptFailure(recording: AnyRecording): TranscriptFailure | null {
  const status = transcriptStatusOf(recording ?? {})
  const failure = recordOf(recording?.transcriptFailure)
  const facts = {
    kind: textOf(failure.kind) || null,
    reason: textOf(failure.reason) || null,
    hasSavedTranscript: recordingHasSavedTranscript(recording),
  }
  if (status === 'failed') return { state: 'failed', ...facts }
  const nextRetryAt = timeOf(failure.nextRetryAt)
  // "recording" without a readable retry time is ordinary work, not a failure, and gives null.
  return status === 'recording' && nextRetryAt !== null ? { state: 'retrying', nextRetryAt, ...facts } : null
}

/** Whether the words of an answer are live captions and no saved transcript. */
function isLiveTranscriptOnly(recording: AnyRecording, answer: TranscriptFacts | null | undefined): boolean {
  if (!answer) return false
  if (typeof answer.isLiveTranscript === 'boolean') return answer.isLiveTranscript
  if (answer.source === 'database' || NEVER_LIVE_ONLY.includes(answer.reason ?? '')) return false
  // "partial" alone is ambiguous, so it means live captions only if the record knows of no saved
  // transcript.
  return (
    answer.reason === 'live_transcript_only' ||
    (!recordingHasSavedTranscript(recording) && answer.availability === 'partial')
  )
}

interface ShownTranscript {
  transcriptResult?: TranscriptFacts | null
  transcriptLoading?: boolean
  transcriptReadError?: unknown
  segmentCount?: number
  readOnly?: boolean
}

/** The failure of a recording's transcription, with what the page shows of its words. */
export function describeTranscriptFailure(
  recording: AnyRecording,
  {
    transcriptResult,
    transcriptLoading,
    transcriptReadError,
    segmentCount = 0,
    readOnly = false,
  }: ShownTranscript = {},
): TranscriptFailure | null {
  const failure = getTranscriptFailure(recording)
  if (!failure) return null
  // An answer without segments, or one still loading or failed, shows no words; then both the live
  // and the saved flag below are false.
  const hasDisplayedWords =
    !transcriptLoading && !transcriptReadError && Boolean(transcriptResult) && segmentCount > 0
  const isLiveTranscript = hasDisplayedWords && isLiveTranscriptOnly(recording, transcriptResult)
  const isSnapshotPending = transcriptResult?.reason === 'transcript_snapshot_pending'
  const hasSavedTranscript = hasDisplayedWords && !isLiveTranscript && !isSnapshotPending
  // The spread must come first: it carries the record's own `hasSavedTranscript`, which the value
  // computed here has to override.
  return { ...failure, hasDisplayedWords, isLiveTranscript, isSnapshotPending, hasSavedTranscript, readOnly }
}

/** Whether notes hold a summary or one of their lists. */
export const notesHaveContent = (notes: AnyRecord | null | undefined): boolean =>
  Boolean(typeof notes?.summary === 'string' ? notes.summary.trim() : notes?.summary) ||
  ['keyPoints', 'actionItems', 'decisions', 'topics'].some((list) => listOf(notes?.[list]).length > 0)

/**
 * A storage key is enough, since the record may then lack the notes' text itself.
 */
const hasSummaryContent = (recording: AnyRecord) =>
  notesHaveContent(recording) || Boolean(recording.notesS3Key || recording.notes_s3_key)

/**
 * Waits three hours from the request. A readable retry time extends this, because
 * `getTranscriptFailure` then returns "retrying"; without either, an old "recording" status no
 * longer counts as work.
 */
function isTranscriptUnderWay(recording: AnyRecord): boolean {
  const requestedAt = timeOf(recording.transcriptRequestedAt)
  const isRecent = requestedAt !== null && serverNow() - requestedAt < TRANSCRIPT_REQUEST_WINDOW_MS
  return (
    transcriptStatusOf(recording) === 'recording' && (isRecent || getTranscriptFailure(recording) !== null)
  )
}

/** Whether upload, processing, overlays, transcript or notes are still expected to change the recording. */
export function isRecordingStillWorking(recording: AnyRecording): boolean {
  if (!recording) return false
  // Asked before playback, so overlays being drawn count as work even if playback has failed.
  if (getCompositeRenderState(recording).busy) return true
  const playback = getRecordingPlaybackState(recording)
  if (playback.isFailed) return false
  if (playback.isProcessing || playback.state === 'delayed' || isTranscriptUnderWay(recording)) return true
  // From here on, only the recording's age keeps the wait alive: after 90 minutes a "none" or
  // "pending" that never changes stops counting. A record without a readable date stays inside the
  // window.
  if (!playback.isWithinProcessingWindow) return false
  const awaitsTranscript =
    recording.transcriptWorkState !== 'no_speech' &&
    !recordingHasSavedTranscript(recording) &&
    ['none', 'recording', 'partial'].includes(transcriptStatusOf(recording))
  const notesWork = [
    wordOf(recording, 'summaryStatus', 'summary_status'),
    wordOf(recording, 'notesStatus', 'notes_status'),
  ]
  // A leftover "pending" is ignored once there is a summary, a list or a notes key.
  const awaitsNotes =
    !hasSummaryContent(recording) && notesWork.some((word) => word === 'pending' || word === 'generating')
  return awaitsTranscript || awaitsNotes
}

export type NotesState = 'insufficient_speech' | 'processing' | 'failed' | 'unavailable'

/** Why no AI notes are shown. */
export function getTranscriptState(
  recording: AnyRecording,
  notesAnswer: AnyRecord | null | undefined,
): NotesState {
  const [stored, answer] = [recording ?? {}, notesAnswer ?? {}]
  const availability = wordOf(answer, 'availability')
  // Too little speech is reported as "unavailable" with a reason, so it must be picked out before
  // the plain availability words are returned.
  if (
    availability === 'unavailable' &&
    ['no_speech', 'insufficient_speech'].includes(wordOf(answer, 'reason'))
  )
    return 'insufficient_speech'
  if (availability === 'processing' || availability === 'failed' || availability === 'unavailable')
    return availability

  // Both spellings in the answer are tried before the stored record, so a fresh "failed" beats a
  // stored "generating".
  const firstWord = (...names: string[]) =>
    [answer, stored].flatMap((record) => names.map((name) => wordOf(record, name))).find(Boolean) ?? ''
  const summaryStatus = firstWord('summaryStatus', 'summary_status')
  const notesStatus = firstWord('notesStatus', 'notes_status')
  const either = (word: string) => summaryStatus === word || notesStatus === word
  if (summaryStatus === 'insufficient_speech' || stored.transcriptWorkState === 'no_speech')
    return 'insufficient_speech'
  // The order matters when the two differ: summary "failed" with notes "generating" reads
  // "processing", and summary "completed" with notes "pending" reads "unavailable".
  if (either('generating')) return 'processing'
  if (either('failed')) return 'failed'
  if (either('completed')) return 'unavailable'
  // Without this line, a failed transcription whose notes are still "pending" would read
  // "processing" until the window closes.
  if (!recordingHasSavedTranscript(stored) && transcriptStatusOf(stored) === 'failed') return 'unavailable'
  // The merged words are put over the record's own, so a "pending" known only from the answer also
  // counts as work.
  return recording && isRecordingStillWorking({ ...recording, summaryStatus, notesStatus })
    ? 'processing'
    : 'unavailable'
}
