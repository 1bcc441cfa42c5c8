/*
 * Asks the model to score how well the words inside each clip window support its title, and keeps
 * the moments that score high enough. Moments are known to the model only by their place in the
 * list sent, so the prompt, the check of the verdicts and the final filter must all use that same
 * list. An answer is accepted as a whole or not at all: one bad or absent verdict rejects the
 * entire review.
 */
import { type AnyRecord, numberOf, recordOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { logger } from '@/lib/logging/logger'
import { CLIP_MODEL } from './findRequest'

const REVIEW_MAX_TOKENS = 2048
const MIN_SUPPORT_SCORE = 8
const REVIEW_WINDOW_CHARS = 550

interface Reviewed {
  title: string
  window_text: string
}

const ANSWER_SCHEMA = {
  type: 'object',
  required: ['verdicts'],
  properties: {
    verdicts: {
      type: 'array',
      items: {
        type: 'object',
        required: ['clip_index', 'support_score'],
        properties: {
          clip_index: { type: 'number', description: 'Index from the clip list.' },
          support_score: { type: 'number', description: '1-10.' },
          corrected_title: { type: 'string', description: 'Only when the title needed correcting.' },
        },
      },
    },
  },
}

/**
 * The number shown here is the one the model must return as `clip_index`. It counts from 0.
 */
const blockOf = ({ title, window_text: said }: Reviewed, index: number) => `Clip ${index}:
Title: ${title}
Transcript inside the clip window: "${said.slice(0, REVIEW_WINDOW_CHARS)}"`

const buildPrompt = (moments: readonly Reviewed[]) =>
  `You are a strict quality reviewer of short-form video clips. Judge only whether the transcript text inside each clip window directly supports its title.

${moments.map(blockOf).join('\n\n')}

Scoring:
- 8-10: the window text clearly delivers what the title promises.
- 4-7: it is only partly related, so the title oversells and must be rejected.
- 1-3: it is unrelated or mid-thought filler.

Only titles scoring ${MIN_SUPPORT_SCORE}-10 are safe to keep.
Return JSON only.`

/** The score of each moment by its place. Fails unless each has exactly one valid verdict. */
function readScores({ verdicts }: AnyRecord, count: number): Map<number, number> {
  if (!Array.isArray(verdicts)) throw new Error('AI clip relevance validation returned no verdicts.')
  const scores = new Map<number, number>()
  for (const verdict of verdicts.map(recordOf)) {
    // A verdict without a usable index falls back to -1 and so fails the range check below.
    const [index, score] = [numberOf(verdict.clip_index, -1), numberOf(verdict.support_score)]
    if (
      !Number.isInteger(index) ||
      index < 0 ||
      index >= count ||
      score < 1 ||
      score > 10 ||
      scores.has(index)
    )
      throw new Error('AI clip relevance validation returned malformed or duplicate verdicts.')
    scores.set(index, score)
  }
  // Indexes are distinct and in range by now, so an equal size proves that every moment was
  // judged. Two verdicts for three moments would fail here.
  if (scores.size !== count)
    throw new Error('AI clip relevance validation returned incomplete verdict coverage.')
  return scores
}

/** Keeps the moments whose words support their title. A review that fails lets none through. */
export async function reviewClipMoments<Moment extends Reviewed>(
  found: readonly Moment[],
): Promise<Moment[]> {
  // A moment without words gives the model nothing to judge and is dropped. Indexes count from
  // here on in this shorter list, not in `found`.
  const moments = found.filter((moment) => moment.window_text)
  // With nothing to judge, no request is sent.
  if (moments.length === 0) return []
  const answer = await apiClient.integrations.Core.InvokeLLM<AnyRecord>({
    prompt: buildPrompt(moments),
    max_tokens: REVIEW_MAX_TOKENS,
    response_json_schema: ANSWER_SCHEMA,
    model: CLIP_MODEL,
  }).catch((error: unknown) => {
    // The error is passed on after logging, so the caller can tell a failed review from one that
    // rejected everything.
    logger.warn('AI clip relevance validation unavailable; rejecting unvalidated clips.', error)
    throw error
  })
  const scores = readScores(recordOf(answer), moments.length)
  // Filtering keeps the order in which the moments came in.
  return moments.filter((_, index) => (scores.get(index) ?? 0) >= MIN_SUPPORT_SCORE)
}
