import {
  type AnyRecord,
  isRecord,
  listOf,
  numberOf,
  numberOrNull,
  textOf,
  trimmedTextOf,
} from '@protocol/fields'
import { firstFilledText } from '../../record/playbackState'

/** One line of a transcript, ready for work with times. Those count in seconds from the recording's start. */
export interface PreparedSegment {
  startSeconds: number | null
  endSeconds: number | null
  speaker: string
  text: string
}

type TimedSegment = PreparedSegment & { startSeconds: number }

const MAX_SEGMENT_OFFSET_SECONDS = 86_400
const MAX_OFFSET_MS = MAX_SEGMENT_OFFSET_SECONDS * 1000
/** A stamp above this counts milliseconds, a smaller one seconds. */
const FIRST_MS_STAMP = 100_000_000_000
const CLOCK = /^\d{1,2}(:\d{1,2}){0,2}(\.\d+)?$/
const NEXT_START_END_SECONDS = 12
const WORDS_PER_SECOND = 2.5
const CJK_CHARS_PER_SECOND = 4
const CJK_CHARACTERS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/gu

export const countCjkCharacters = (text: string): number => text.match(CJK_CHARACTERS)?.length ?? 0

const isTimed = (segment: PreparedSegment): segment is TimedSegment => segment.startSeconds !== null

function relativeTimeOf(line: AnyRecord): [start: number, end?: number] | [] {
  const [startMs, endMs] = [numberOf(line.startMs, -1), numberOf(line.endMs)]
  if (startMs >= 0 && startMs <= MAX_OFFSET_MS)
    return [startMs / 1000, endMs > startMs ? endMs / 1000 : undefined]
  const stamp = numberOrNull(line.timestamp) ?? -1
  if (stamp >= 0 && stamp <= MAX_OFFSET_MS) return [stamp / 1000]
  const clock = trimmedTextOf(line.timestamp)
  if (CLOCK.test(clock)) return [clock.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)]
  const time = numberOf(line.time, -1)
  return time >= 0 && time <= MAX_SEGMENT_OFFSET_SECONDS ? [time] : []
}

/** For lines with a date and time: how far into the recording each lies. */
function absoluteOffsetsOf(lines: readonly AnyRecord[], recordingStartMs: number): (number | null)[] {
  const stamps = lines.map((line) => numberOrNull(line.timestamp) ?? numberOf(line.time))
  const absolute = stamps.filter((stamp) => stamp > MAX_OFFSET_MS)
  const [first = 0] = absolute
  if (absolute.length < 2) return []
  const smallest = absolute.reduce((one, other) => Math.min(one, other))
  const base = recordingStartMs > 0 && recordingStartMs <= smallest ? recordingStartMs : smallest
  const offsetOf = (stamp: number) => (stamp - base) / (first > FIRST_MS_STAMP ? 1000 : 1)
  if (absolute.some((stamp) => offsetOf(stamp) > MAX_SEGMENT_OFFSET_SECONDS)) return []
  return stamps.map((stamp) => (stamp > MAX_OFFSET_MS ? offsetOf(stamp) : null))
}

const wordsOf = (line: AnyRecord) => firstFilledText(line, 'text', 'content').trim()

/** The lines that hold words: the timed ones in their order, then the others. */
export function prepareTranscriptSegments(
  rawLines: unknown,
  { recordingStartMs }: { recordingStartMs?: number | null } = {},
): PreparedSegment[] {
  const lines = listOf(rawLines)
    .map((line) => (isRecord(line) ? line : { text: textOf(line) }))
    .filter(wordsOf)
  const offsets = absoluteOffsetsOf(lines, recordingStartMs ?? 0)
  const segments = lines.map((line, index): PreparedSegment => {
    const [startSeconds = offsets[index] ?? null, endSeconds = null] = relativeTimeOf(line)
    const speaker = firstFilledText(line, 'speakerName', 'speaker').trim()
    return { startSeconds, endSeconds, speaker, text: wordsOf(line) }
  })
  return [
    ...segments.filter(isTimed).toSorted((one, other) => one.startSeconds - other.startSeconds),
    ...segments.filter((segment) => !isTimed(segment)),
  ]
}

/** A timed line with its ends. */
export interface PlacedLine extends Pick<PreparedSegment, 'speaker' | 'text'> {
  start: number
  /** What the transcript or the length of the recording says. */
  knownEnd: number | null
  /** The known end, else an estimate; null when there is nothing to estimate it from. */
  end: number | null
}

function estimateEnd({ startSeconds, text }: TimedSegment, nextStart = startSeconds): number | null {
  const gap = nextStart - startSeconds
  if (gap <= 0) return null
  const spoken =
    countCjkCharacters(text) / CJK_CHARS_PER_SECOND || text.split(/\s+/).length / WORDS_PER_SECOND
  return gap <= NEXT_START_END_SECONDS || spoken >= gap ? nextStart : startSeconds + spoken
}

/** The timed lines, each with its known and its estimated end. */
export function placeLines(segments: readonly PreparedSegment[], sourceDuration = 0): PlacedLine[] {
  return segments.filter(isTimed).map((segment, index, timed) => {
    const { startSeconds: start, endSeconds, speaker, text } = segment
    const next = timed[index + 1]
    const knownEnd = endSeconds ?? (!next && sourceDuration > start ? sourceDuration : null)
    return { speaker, text, start, knownEnd, end: knownEnd ?? estimateEnd(segment, next?.startSeconds) }
  })
}
