/*
 * Asks a language model for variants of a clip and turns its answer into drafts that can be saved
 * as clips. The prompt and the answer schema describe what is wanted, but the answer is still
 * checked: each variation passes through readVariation, which drops those with an unusable range
 * or an unrequested platform or length. What remains gets an id for selection in the dialog. Fewer
 * drafts than requested, or none, is therefore a normal result that callers must handle.
 */
import { type AnyRecord, choiceOf, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import {
  CLIP_PLATFORMS,
  type ClipDraft,
  rangeFields,
  type RepurposedClip,
  type ShortFormPlatform,
} from '../clipRecord'

/**
 * Leaves room at both ends of the source clip for times that the model has rounded.
 */
const RANGE_TOLERANCE_SECONDS = 1
const MAX_TOKENS = 8192

/**
 * Sets the cards' order and the lengths ticked at first. The prompt also spells these numbers out
 * in its text, so a change has to be made there as well.
 */
export const REPURPOSE_DURATIONS = [15, 30, 60] as const

export interface RepurposeChoice {
  durations: readonly number[]
  platforms: readonly ShortFormPlatform[]
}

/** One proposed variant of a clip. */
export interface RepurposeDraft {
  /**
   * Serves only to tell drafts apart in the dialog; it isn't part of the clip that is saved.
   */
  id: string
  clip: ClipDraft
  /** NaN when the model named none. */
  targetSeconds: number
  hookStrategy: string
  cta: string
}

/**
 * Used for the label beside each platform and for the draft itself, so both show the same ratio.
 */
export const repurposeRatioOf = (platform: ShortFormPlatform) => (platform === 'linkedin' ? '16:9' : '9:16')

const [STRING, NUMBER] = [{ type: 'string' }, { type: 'number' }]

/**
 * Only the fields a draft can't do without are required. The schema doesn't limit platforms,
 * lengths or times to the chosen values; readVariation does that.
 */
const ANSWER_SCHEMA = {
  type: 'object',
  required: ['variations'],
  properties: {
    variations: {
      type: 'array',
      items: {
        type: 'object',
        required: ['platform', 'duration_target', 'title', 'start_time', 'end_time'],
        properties: {
          platform: STRING,
          duration_target: NUMBER,
          title: STRING,
          description: STRING,
          start_time: NUMBER,
          end_time: NUMBER,
          hashtags: { type: 'array', items: STRING },
          hook_strategy: STRING,
          cta: STRING,
        },
      },
    },
  },
}

/**
 * Platforms are requested by id, because readVariation compares the answer with ids. Line breaks
 * in the description are collapsed so that it stays one entry of the list. Hashtags are wanted
 * without "#", which the draft's summary puts in front.
 */
const buildPrompt = (clip: RepurposedClip, { durations, platforms }: RepurposeChoice) =>
  `You are a multi-platform content optimization expert. Repurpose this clip into ${durations.length} lengths for ${platforms.length} platforms.

Source Clip:
- Title: ${clip.title}
- Description: ${clip.description.replace(/\s+/g, ' ')}
- Duration: ${clip.duration_seconds}s
- Start: ${clip.start_time_seconds}s
- End: ${clip.end_time_seconds}s
- Original Platform: ${clip.platform}
- Tags: ${clip.tags.join(', ')}

Target Durations: ${durations.map((seconds) => `${seconds}s`).join(', ')}
Target Platforms: ${platforms.map((id) => CLIP_PLATFORMS[id].name).join(', ')}

Create one optimized version for each combination of duration and platform.

DURATION ADAPTATION:
- 15s: a condensed hook only (pattern interrupt, curiosity gap, best quote)
- 30s: hook plus core value (problem to solution, or the key insight)
- 60s: a full story arc (hook, tension, payoff)

PLATFORM OPTIMIZATION:
- YouTube Shorts: curiosity-driven titles, an educational angle ("How to", "X things")
- Instagram Reels: lifestyle and aesthetic, aspirational, aware of trends
- TikTok: raw and authentic, riding trends, endings that invite comments
- LinkedIn: professional value, career relevance, thought leadership

Give for each variation:
- platform: its id (${platforms.join(', ')})
- duration_target: 15, 30 or 60
- title: at most 100 characters
- description: at most 150 characters
- start_time and end_time: chosen inside the clip
- hashtags: 5 to 8 trending hashtags of the platform, without the "#" sign
- hook_strategy: what makes the first 2 seconds compelling
- cta: a call to action for the platform

CRITICAL: start_time and end_time must lie between ${clip.start_time_seconds} and ${clip.end_time_seconds} seconds, with the end after the start. Each variation takes the best segment for its combination, close to its duration target.`

/** A variation as a draft; null when it lies outside the source clip or was not asked for. */
export function readVariation(
  variation: AnyRecord,
  source: RepurposedClip,
  { durations, platforms }: RepurposeChoice,
): Omit<RepurposeDraft, 'id'> | null {
  // A time without a usable number becomes NaN, fails both comparisons in isRange and so drops the
  // variation.
  const [start, end] = [numberOf(variation.start_time, NaN), numberOf(variation.end_time, NaN)]
  const targetSeconds = numberOf(variation.duration_target, NaN)
  const platform = choiceOf(variation.platform, platforms, null)
  const { start_time_seconds: from, end_time_seconds: to } = source
  // For a source from 10 to 70, a start of 9.4 and an end of 70.8 pass, while an end of 71.5
  // doesn't. The check is skipped when the source has no proper range of its own.
  const isOutside =
    to > from && (start < from - RANGE_TOLERANCE_SECONDS || end > to + RANGE_TOLERANCE_SECONDS)
  // A missing target is accepted, but a named one must be among the chosen lengths. It is compared
  // with the target only, not with the real length of the range.
  const isWantedLength = Number.isNaN(targetSeconds) || durations.includes(targetSeconds)
  const isRange = start >= 0 && end > start
  if (!platform || !isRange || isOutside || !isWantedLength) return null
  // Accepted times are passed on as they are, not trimmed to the source: the 70.8 above stays
  // 70.8.
  return {
    targetSeconds,
    hookStrategy: textOf(variation.hook_strategy),
    cta: textOf(variation.cta),
    clip: {
      recording_id: source.recording_id,
      title: textOf(variation.title),
      description: textOf(variation.description),
      ...rangeFields(start, end),
      platform,
      aspect_ratio: repurposeRatioOf(platform),
      tags: listOf(variation.hashtags).map(textOf).filter(Boolean),
      status: 'pending',
    },
  }
}

/** Asks the model for a variant of the clip in every chosen length and for every chosen platform. */
export async function prepareRepurposeDrafts(
  source: RepurposedClip,
  choice: RepurposeChoice,
): Promise<RepurposeDraft[]> {
  // A rejected request isn't caught here, so the caller sees it.
  const answer = await apiClient.integrations.Core.InvokeLLM<unknown>({
    prompt: buildPrompt(source, choice),
    max_tokens: MAX_TOKENS,
    response_json_schema: ANSWER_SCHEMA,
  })
  // An empty array in place of null makes flatMap skip the variation. Ids are given after that, so
  // the index has no gaps; it separates drafts of one answer, and the time separates one answer
  // from the next. Two variations for the same platform and length are both kept.
  return listOf(recordOf(answer).variations)
    .flatMap((variation) => readVariation(recordOf(variation), source, choice) ?? [])
    .map((draft, index) => ({ ...draft, id: `variation-${Date.now()}-${index}` }))
}
