/*
 * Finds stretches of a recording that are worth a clip by asking a language model, and returns
 * them as clip drafts. Each candidate in the answer is placed on the transcript or dropped, then
 * overlapping ones are thinned out, and what remains goes to a review. Start and end come from the
 * placed window, and the texts are tidied and shortened on the way. The abort signal is checked
 * between steps but not handed to the calls, so aborting discards a result rather than stopping a
 * running request.
 */
import { type AnyRecord, idText, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { recordingIdOf } from '../../record/recording'
import { type ClipDraft, rangeFields } from '../clipRecord'
import { buildFindRequest, MAX_AI_CLIP_SECONDS, MIN_AI_CLIP_SECONDS } from './findRequest'
import { type ClipLimits, groundClipCandidate, type GroundedWindow } from './grounding'
import { type SearchedRecording, durationOf } from './recordingNotes'
import { reviewClipMoments } from './reviewClipMoments'

const DEFAULT_CONTEXT_CHARS = 24_000
/**
 * Content budget in characters for the second and last attempt, after the first one failed over
 * its size.
 */
const RETRY_CONTEXT_CHARS = 9_000
/**
 * Measured against the shorter of two moments, so a short one lying inside a long one counts as
 * the same.
 */
const OVERLAP_RATIO = 0.6
const MAX_TAGS = 5

/** A stretch of a recording that is worth a clip. */
export interface ClipMoment extends ClipDraft {
  id: string
  emotional_arc: string
  quote: string
  hook: string
  value_prop: string
  /**
   * May be absent, since the model is not obliged to give it; the sorting then counts it as 0.
   */
  virality_score?: number
  grounded: GroundedWindow['grounded']
  window_text: string
}

export const limitsOf = ({ record }: SearchedRecording): ClipLimits => ({
  minDuration: MIN_AI_CLIP_SECONDS,
  maxDuration: MAX_AI_CLIP_SECONDS,
  sourceDuration: durationOf(record),
})

/**
 * Folds line breaks and runs of spaces into single spaces before measuring, so that only visible
 * text uses up the limit. A title of 100 characters under a limit of 80 comes back with at most
 * 79.
 */
function clean(value: unknown, longest: number): string {
  const text = textOf(value).replace(/\s+/g, ' ').trim()
  return text.length > longest ? text.slice(0, longest - 1).trimEnd() : text
}

/** The model's candidate as a moment; null when its quote cannot be placed on the transcript. */
function toClipMoment(
  candidate: AnyRecord,
  place: number,
  source: SearchedRecording,
  foundAtMs: number,
): ClipMoment | null {
  const window = groundClipCandidate(candidate, source.segments, limitsOf(source))
  if (!window) return null
  return {
    id: `ai-${foundAtMs}-${place}`,
    recording_id: recordingIdOf(source.record),
    title: clean(candidate.title, 80) || translate('Clip {number}', { number: place + 1 }),
    description: clean(candidate.description, 150) || translate('AI-selected clip moment.'),
    ...rangeFields(window.startSeconds, window.endSeconds),
    tags: listOf(candidate.tags)
      .map((tag) => idText(tag).trim().replace(/^#+/, '').trim())
      .filter(Boolean)
      .slice(0, MAX_TAGS),
    emotional_arc: clean(candidate.emotional_arc, 80),
    quote: clean(candidate.quote || candidate.transcript_quote, 160),
    hook: clean(candidate.hook, 90),
    value_prop: clean(candidate.value_prop, 130),
    virality_score: numberOrNull(candidate.virality_score) ?? undefined,
    grounded: window.grounded,
    window_text: window.windowText,
    platform: 'youtube',
    aspect_ratio: '16:9',
    status: 'pending',
  }
}

type Scored = Pick<
  ClipMoment,
  'start_time_seconds' | 'end_time_seconds' | 'duration_seconds' | 'virality_score'
>

function isSameStretch(one: Scored, other: Scored): boolean {
  // Negative when the two lie apart. For 10 to 40 and 25 to 45 the overlap is 15 seconds; the
  // shorter lasts 20, so 12 are enough and they count as the same stretch. With 35 to 55 it is
  // only 5, and both stay.
  const overlap =
    Math.min(one.end_time_seconds, other.end_time_seconds) -
    Math.max(one.start_time_seconds, other.start_time_seconds)
  return overlap >= OVERLAP_RATIO * Math.min(one.duration_seconds, other.duration_seconds)
}

/** The best first; of two moments that mostly overlap, the better one stays. */
export function dedupeOverlappingMoments<Moment extends Scored>(moments: readonly Moment[]): Moment[] {
  // Because the list is sorted by score first, each moment is compared only with kept ones that
  // score at least as high. Equal scores keep their given order.
  const kept: Moment[] = []
  for (const moment of moments.toSorted(
    (one, other) => (other.virality_score ?? 0) - (one.virality_score ?? 0),
  ))
    if (!kept.some((better) => isSameStretch(better, moment))) kept.push(moment)
  return kept
}

async function askForCandidates(source: SearchedRecording, signal: AbortSignal): Promise<unknown> {
  const ask = (budget: number) =>
    apiClient.integrations.Core.InvokeLLM<unknown>(buildFindRequest(source, budget))
  try {
    // The await matters: without it a rejected request would leave the function without passing
    // through the catch below.
    return await ask(DEFAULT_CONTEXT_CHARS)
  } catch (error) {
    // After an abort the failure no longer interests anyone, so it is neither thrown nor answered
    // with a second request.
    if (signal.aborted) return null
    // Only failures that hint at size are tried again, as a smaller context can help there. Others
    // go to the caller, as does a failure of the second attempt.
    if (!(error instanceof Error && /too long|cut off|invalid response/i.test(error.message))) throw error
    logger.warn('AI clip response was too large. Retrying with a smaller context.')
    return ask(RETRY_CONTEXT_CHARS)
  }
}

/** Asks the model for moments, places them on the transcript and has them reviewed. Null once `signal` has aborted. */
export async function findClipMoments(
  source: SearchedRecording,
  signal: AbortSignal,
): Promise<ClipMoment[] | null> {
  const answer = await askForCandidates(source, signal)
  if (signal.aborted) return null
  // One timestamp serves the whole search, and the candidate's place in the answer tells the ids
  // apart. Dropped candidates leave gaps in that numbering.
  const foundAtMs = Date.now()
  const moments = listOf(recordOf(answer).clips).flatMap(
    (candidate, index) => toClipMoment(recordOf(candidate), index, source, foundAtMs) ?? [],
  )
  // Overlaps go first, so the review gets only the better one of each such pair. The signal is
  // read once more afterwards because it may abort during the review.
  const reviewed = await reviewClipMoments(dedupeOverlappingMoments(moments))
  return signal.aborted ? null : reviewed
}
