/*
 * Decides which recordings are offered for clipping, how each reads in the menu and what stands in
 * the way of a search. These are plain functions without state, computed anew from the recordings
 * and the loaded notes.
 */
import { text } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'
import { timeOf } from '../../record/playbackState'
import type { Recording } from '../../record/recording'
import { formatRecordingDate } from '../../record/recordingFormats'
import { limitsOf } from '../finder/findClipMoments'
import { hasClipCoverage } from '../finder/grounding'
import { type SearchedRecording, durationOf, recordingTypeOf } from '../finder/recordingNotes'

/**
 * Written in lower case because the type is lowered before the lookup.
 */
const TYPES_WITHOUT_VIDEO = new Set(['chat', 'transcript_only'])
const USUAL_TYPES = new Set(['general', 'agora_cloud'])

/** The recordings that can be clipped, each once, the newest first. */
export function listCandidates(recordings: readonly Recording[]): Recording[] {
  // A recording without a usable date counts as time 0 and so sorts behind the dated ones.
  const recordedAt = (recording: Recording) => timeOf(recording.recorded_at) ?? 0
  return recordings
    .filter((recording) => recording.id && !TYPES_WITHOUT_VIDEO.has(recordingTypeOf(recording).toLowerCase()))
    .filter(({ id }, place, all) => all.findIndex((other) => other.id === id) === place)
    .toSorted((one, other) => recordedAt(other) - recordedAt(one))
}

/** A recording in the menu: title, length, date and an unusual type. */
export function describeCandidate(recording: Recording): string {
  // The type is brought to lower case with underscores only for the comparison: 'General' is usual
  // and left out, while 'Screen_Share' is not and appears as 'Screen Share'. An unknown length,
  // like other empty parts, leaves no stray separator.
  const type = recordingTypeOf(recording)
  return [
    recording.title,
    durationOf(recording) > 0 && formatMinuteClock(durationOf(recording)),
    formatRecordingDate(recording.recorded_at, { includeWeekday: false }),
    !USUAL_TYPES.has(type.toLowerCase().replace(/[ -]+/g, '_')) && type.replaceAll('_', ' '),
  ]
    .filter(Boolean)
    .join(' • ')
}

/** Why no moments can be looked for, as an English sentence; null when they can. */
export function findBlockingReason(source: SearchedRecording | null, isLoading: boolean): string | null {
  // The order matters: before the notes arrive a source may look empty, so loading is reported
  // ahead of a missing transcript. Summary notes alone pass the emptiness test, but the coverage
  // test looks at the segments.
  if (!source) return text('There is no recording to clip yet.')
  if (isLoading) return text('Reading the recording transcript...')
  if (source.notesBlocks.length === 0 && source.segments.length === 0)
    return text("This recording has no transcript or summary yet, so we can't find clip moments.")
  return hasClipCoverage(source.segments, limitsOf(source))
    ? null
    : text('This recording needs enough timestamped transcript coverage before AI can create accurate clips.')
}
