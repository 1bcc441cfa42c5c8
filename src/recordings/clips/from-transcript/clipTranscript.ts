/*
 * Turns the transcript answer of a recording into uniform, time-ordered lines and turns chosen
 * lines into the draft of a clip. Loading normalises each segment and sorts the result; the range,
 * the gap test, the length check and the draft all build on that order. Lines are recognised by
 * reference, so a selection has to hold the very objects of the loaded list.
 */
import { MAX_CLIP_SECONDS, MIN_CLIP_SECONDS } from '@protocol/clips'
import { firstField, idText, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text, translate } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'
import type { Recording } from '../../record/recording'
import { recordingPath } from '../../record/recordingRequests'
import { speakerOf } from '../../transcript/transcriptLines'
import { type ClipDraft, rangeFields, type ShortFormPlatform } from '../clipRecord'
import { recordingStartMs, segmentsOfAnswer } from '../finder/recordingNotes'

/** One line of a transcript, as a piece of a clip. Times are seconds from the start of the recording. */
export interface ClipTranscriptEntry {
  text: string
  speaker_name: string
  topic: string
  start_time: number
  end_time: number
  timestamp: string
  is_key_moment: boolean
}

/**
 * Accepts several spellings and units for the times and settles on seconds. With startedAtMs
 * 1000000, a segment with timestampMs 1065000 and durationMs 4000 gets startMs 65000, so
 * start_time 65, then endMs 69000, so end_time 69.
 */
export function normalizeClipTranscriptEntry(raw: unknown, startedAtMs: number | null): ClipTranscriptEntry {
  const segment = recordOf(raw)
  // The first of the names that holds a number wins, so their order is a ranking. A 0 counts as
  // found, and undefined comes back when none fits, which lets the ?? chains below go on.
  const number = (...names: string[]) =>
    names.map((name) => numberOrNull(segment[name])).find((one) => one !== null)
  const saidAtMs = number('timestampMs', 'timestamp')
  // A moment on the clock is usable only together with the start of the recording; when either is
  // unknown the offset falls back to 0.
  const startMs =
    number('startMs') ?? (saidAtMs !== undefined && startedAtMs !== null ? saidAtMs - startedAtMs : 0)
  // A value already in seconds is taken as it is. A computed offset is held at 0 or more: a line
  // said 2 seconds before the recording began would otherwise start at -2.
  const start = number('start_time', 'startTime', 'start') ?? Math.max(0, startMs / 1000)
  // Without an end or a duration the line ends where it starts, with length 0. The computed end is
  // also kept from falling before the start.
  const endMs = number('endMs') ?? start * 1000 + (number('durationMs', 'duration_ms') ?? 0)
  return {
    text: idText(firstField(segment, 'text')),
    speaker_name: speakerOf(segment),
    topic: textOf(segment.topic),
    start_time: start,
    end_time: number('end_time', 'endTime', 'end') ?? Math.max(start, endMs / 1000),
    timestamp: textOf(segment.timestamp) || formatMinuteClock(start),
    is_key_moment: Boolean(segment.is_key_moment),
  }
}

/** The lines of a recording in the order of time. */
export async function fetchClipTranscript(
  recording: Recording,
  signal: AbortSignal,
): Promise<ClipTranscriptEntry[]> {
  const answer = await requestJson(recordingPath(recording.id, '/transcript'), {
    signal,
    fallbackText: text('Transcript request failed (HTTP {status})'),
  })
  const startedAtMs = recordingStartMs(recording)
  return segmentsOfAnswer(recordOf(answer))
    .map((segment) => normalizeClipTranscriptEntry(segment, startedAtMs))
    .toSorted((one, other) => one.start_time - other.start_time)
}

/** From the first start to the last end of the lines, which are in the order of time. */
export function rangeOfLines(lines: readonly ClipTranscriptEntry[]) {
  // The largest end is searched for because lines can overlap: 10 to 30 followed by 12 to 20 must
  // give 10 to 30, though the last line ends at 20. No lines give 0 to 0.
  const start = lines[0]?.start_time ?? 0
  return rangeFields(
    start,
    lines.reduce((end, line) => Math.max(end, line.end_time), start),
  )
}

/** Whether the clip of the selected lines also has others, which lie between them. Both are in the order of time. */
export function hasLinesBetween(
  lines: readonly ClipTranscriptEntry[],
  selected: readonly ClipTranscriptEntry[],
): boolean {
  // Compares the distance of the outer lines with their number. Selected places 2, 3 and 5 give 5
  // - 2 = 3, not less than 3 lines, so one lies between; places 2, 3 and 4 give 2, so none does.
  // An empty selection gives false.
  const [first, last] = [selected[0], selected.at(-1)]
  return first && last ? lines.indexOf(last) - lines.indexOf(first) >= selected.length : false
}

/** Why the lines make no clip; null when they do. */
export function findSelectionFault(lines: readonly ClipTranscriptEntry[]): string | null {
  // Measures the whole span, including unselected lines and pauses in between, since that is what
  // the clip covers. Both limits are themselves allowed lengths. The empty case comes before the
  // minimum so that it gets its own message.
  const length = rangeOfLines(lines).duration_seconds
  if (lines.length === 0) return translate('Please select at least one segment')
  if (length < MIN_CLIP_SECONDS)
    return translate('Selected segments are too short to create a clip. Try selecting a longer range.')
  if (length <= MAX_CLIP_SECONDS) return null
  return translate(
    'Selected segments span {minutes} min, which exceeds the {limit}-minute clip limit. Select a shorter range.',
    { minutes: Math.round(length / 60), limit: MAX_CLIP_SECONDS / 60 },
  )
}

export interface LineClipDetails {
  /**
   * May be blank: draftOfLines then builds a title from the name of the recording.
   */
  title: string
  platform: ShortFormPlatform
  /** Empty for none. */
  folderId: string
}

export const lineClipRatioOf = (platform: ShortFormPlatform) =>
  platform === 'youtube' || platform === 'tiktok' ? '9:16' : '16:9'

/**
 * Expects lines in the order of time, as both the description and the range rely on it. Topics
 * become tags once each and empty ones drop out, so 'Pricing', '' and 'Pricing' leave one tag.
 */
export const draftOfLines = (
  recording: Pick<Recording, 'id' | 'title'>,
  lines: readonly ClipTranscriptEntry[],
  { title, platform, folderId }: LineClipDetails,
): ClipDraft => ({
  recording_id: recording.id,
  folder_id: folderId || null,
  title: title.trim() || translate('Clip from {name}', { name: recording.title || translate('Recording') }),
  description: lines.map((line) => line.text).join(' '),
  ...rangeOfLines(lines),
  platform,
  aspect_ratio: lineClipRatioOf(platform),
  tags: [...new Set(lines.map(({ topic }) => topic).filter(Boolean))],
  status: 'pending',
})
