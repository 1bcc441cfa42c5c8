/*
 * Turns the figures of a set of clips into one prompt for a language model and reads its answer
 * back as typed trends. Each clip becomes a block of text, the blocks are joined above a fixed
 * list of questions, and a schema sent along names the fields wanted back. The answer arrives
 * untyped, so the field readers shape its values before a caller gets them.
 */
import { listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import type { ClipFigures } from './clipAnalytics'

/**
 * Ten itself is enough: only a lower total is turned away.
 */
export const FEWEST_VIEWS_FOR_TRENDS = 10

const STRING = { type: 'string' }
const listOfRecords = (properties: object) => ({ type: 'array', items: { type: 'object', properties } })

const ANSWER_SCHEMA = {
  type: 'object',
  properties: {
    trending_topics: listOfRecords({
      topic: STRING,
      engagement_score: { type: 'number' },
      why_trending: STRING,
    }),
    platform_insights: listOfRecords({ platform: STRING, best_for: STRING, avg_performance: STRING }),
    recommendations: { type: 'array', items: STRING },
    key_patterns: STRING,
  },
}

/**
 * A completion of null prints as N/A, while a real 0 prints as 0.0%, so the model can tell unknown
 * from none. Line breaks in a description are folded into spaces to keep it on its own list line.
 */
const blockOf = ({ clip, views, shares, completion, replays }: ClipFigures) => `Clip: "${clip.title}"
  - Tags: ${clip.tags.join(', ') || 'None'}
  - Platform: ${clip.platform}
  - Views: ${views}
  - Shares: ${shares}
  - Avg Completion: ${completion === null ? 'N/A' : `${completion.toFixed(1)}%`}
  - Replays: ${replays}
  - Description: ${clip.description.replace(/\s+/g, ' ') || 'N/A'}`

const buildPrompt = (clips: readonly ClipFigures[]) =>
  `Analyze these clip performance metrics and identify trending topics and patterns.

${clips.map(blockOf).join('\n\n')}

Identify:
1. Which topics or themes get the most engagement (high completion rates, replays)?
2. Which platforms perform best for which content types?
3. Which patterns separate high-performing from low-performing clips?
4. Which content recommendations would improve overall engagement?
5. Are there trending hashtags or topics?

Be specific and actionable.`

/** Asks the model what the watched clips have in common. Null while there are too few views to say. */
export async function analyzeClipTrends(totalViews: number, clips: readonly ClipFigures[]) {
  // Returns before any request is made, also when the total is high enough but there is no clip to
  // describe.
  if (totalViews < FEWEST_VIEWS_FOR_TRENDS || clips.length === 0) return null
  const request = { prompt: buildPrompt(clips), response_json_schema: ANSWER_SCHEMA }
  const answer = recordOf(await apiClient.integrations.Core.InvokeLLM<unknown>(request))
  const records = (name: string) => listOf(answer[name]).map(recordOf)
  // The snake_case names read here must match those in ANSWER_SCHEMA. A score may be null, and
  // empty recommendations are dropped.
  return {
    topics: records('trending_topics').map((one) => ({
      topic: textOf(one.topic),
      score: numberOrNull(one.engagement_score),
      why: textOf(one.why_trending),
    })),
    platforms: records('platform_insights').map((one) => ({
      platform: textOf(one.platform),
      bestFor: textOf(one.best_for),
      performance: textOf(one.avg_performance),
    })),
    recommendations: listOf(answer.recommendations).map(textOf).filter(Boolean),
    patterns: textOf(answer.key_patterns),
  }
}

export type ClipTrends = NonNullable<Awaited<ReturnType<typeof analyzeClipTrends>>>
