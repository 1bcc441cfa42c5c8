import { type AnyRecord, isRecord, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { matchesSearch } from '@/lib/matchesSearch'
import { type AnyRecording, firstFilledText } from '../record/playbackState'
import { recordingIdOf } from '../record/recording'
import { formatTranscriptClock, formatTranscriptSeconds } from '../record/recordingFormats'
import { isRecordingStillWorking, type TranscriptFacts } from '../record/transcriptState'

/** One line of a transcript as the server gives it: `text`, `startMs`, `endMs`, `speakerName`, or older names. */
export type TranscriptSegment = AnyRecord

/** A saved line, which prefers `timestamp_seconds` and its own `timestamp` label. */
export type TranscriptEntry = AnyRecord

/** A line as it is shown. */
export interface TranscriptLine {
  /** Its place in the whole transcript. */
  index: number
  speaker: string
  text: string
  /** Seconds from the start of the recording. */
  time: number | null
  label: string
}

export const speakerOf = (segment: TranscriptSegment): string =>
  firstFilledText(segment, 'speakerName', 'speaker_name', 'speaker')

function secondsOf(ms: unknown): number | null {
  const known = numberOrNull(ms)
  return known === null ? null : known / 1000
}

export const segmentStartSeconds = (segment: TranscriptSegment): number | null =>
  secondsOf(segment.startMs) ?? numberOrNull(segment.timestamp_seconds)

export function segmentEndSeconds(segment: TranscriptSegment): number | null {
  const start = segmentStartSeconds(segment)
  const [from, to] = [numberOrNull(segment.startSeconds), numberOrNull(segment.endSeconds)]
  return (
    secondsOf(segment.endMs) ?? (start === null || from === null || to === null ? null : start + to - from)
  )
}

const clockOf = ({ startMs }: AnyRecord) =>
  typeof startMs === 'number' ? formatTranscriptClock(startMs) : ''

const lineOfSegment = (segment: TranscriptSegment, index: number): TranscriptLine => ({
  index,
  speaker: speakerOf(segment),
  text: textOf(segment.text),
  time: segmentStartSeconds(segment),
  label: clockOf(segment) || textOf(segment.timestamp),
})

function lineOfEntry(entry: TranscriptEntry, index: number): TranscriptLine {
  const seconds = numberOrNull(entry.timestamp_seconds)
  return {
    index,
    speaker: firstFilledText(entry, 'speaker_name', 'speakerName'),
    text: textOf(entry.text),
    time: seconds ?? secondsOf(entry.startMs),
    label:
      textOf(entry.timestamp) || clockOf(entry) || (seconds === null ? '' : formatTranscriptSeconds(seconds)),
  }
}

/** The lines to show: the entries when there are any, else the segments. */
export const buildTranscriptLines = (
  segments: readonly TranscriptSegment[],
  entries: readonly TranscriptEntry[] = [],
): TranscriptLine[] => (entries.length > 0 ? entries.map(lineOfEntry) : segments.map(lineOfSegment))

/** The lines whose text or speaker holds the query; all for a blank one. */
export const searchTranscript = (
  lines: readonly TranscriptLine[],
  query: string,
): readonly TranscriptLine[] => lines.filter((line) => matchesSearch(query, line.text, line.speaker))

/** The place of the line that is being spoken; -1 for none. */
export const findActiveLine = (lines: readonly TranscriptLine[], position: number): number =>
  Number.isFinite(position) && position >= 0
    ? lines.findLastIndex(({ time }) => time !== null && time <= position)
    : -1

export interface TranscriptResult extends TranscriptFacts {
  segments: TranscriptSegment[]
  next_action: string | null
  retry_after_seconds: number | null
}

/** Reads the answer to a transcript request. One with neither lines nor an availability is a failure. */
export function readTranscriptAnswer(answer: unknown): TranscriptResult {
  const top = recordOf(answer)
  const field = (name: string) => top[name] ?? recordOf(top.transcript)[name]
  const segments = field('segments') ?? recordOf(top.data).segments
  const isLive = field('isLiveTranscript')
  if (!Array.isArray(segments) && !field('availability'))
    throw new Error(firstFilledText(top, 'error', 'message') || text('Unexpected transcript response'))
  return {
    segments: Array.isArray(segments) ? segments.filter(isRecord) : [],
    availability: textOf(field('availability')) || null,
    reason: textOf(field('reason')) || null,
    source: textOf(field('source')) || null,
    isLiveTranscript: typeof isLive === 'boolean' ? isLive : null,
    next_action: textOf(field('next_action')) || null,
    retry_after_seconds: numberOrNull(field('retry_after_seconds')),
  }
}

/** How soon a recording or transcript that is still made is asked for again, unless the server says it. */
export const REPLAY_TRANSCRIPT_POLL_MS = 15_000

/** How soon a transcript is asked for again; false when nothing more is to come. */
export function transcriptRefreshMs(
  result: TranscriptResult | undefined,
  recording: AnyRecord,
): number | false {
  const { availability, retry_after_seconds: seconds, segments = [] } = result ?? {}
  if (availability === 'ready' || availability === 'no_speech') return false
  if (availability && seconds) return seconds * 1000
  const isAwaited = availability ? ['processing', 'partial'].includes(availability) : segments.length === 0
  return isAwaited && isRecordingStillWorking(recording) && REPLAY_TRANSCRIPT_POLL_MS
}

const NOTHING: readonly never[] = []

/** A list of lines or messages, unless it belongs to another recording than the one that was asked for. */
export function isolateRecordingData<Item>(
  list: readonly Item[] | null | undefined,
  id: string | null | undefined,
  recording: AnyRecording,
): readonly Item[] {
  const loadedId = recordingIdOf(recording)
  const isOfOther = id && loadedId && loadedId !== id
  return isOfOther ? NOTHING : (list ?? NOTHING)
}
