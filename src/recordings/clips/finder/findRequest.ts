/*
 * Builds the request that asks the language model for clip moments in a recording. The prompt
 * joins the recording's title, length, type and content with a fixed set of rules, and a JSON
 * schema describes the answer. The content is limited by a budget from the caller; if the whole
 * prompt still comes out too long, it is built a second time with less content. The clip length
 * limits are exported because the search also applies them when it places candidates, which keeps
 * the question and the check in step.
 */
import { firstFilledText } from '../../record/playbackState'
import { buildContentSection } from './promptBudget'
import { type SearchedRecording, durationOf, recordingTypeOf } from './recordingNotes'

export const CLIP_MODEL = 'glm-5.3-flash'
export const MIN_AI_CLIP_SECONDS = 15
export const MAX_AI_CLIP_SECONDS = 60

/**
 * A request to the model, not a guarantee: the search takes however many clips the answer holds.
 */
const CLIP_MOMENT_COUNT = 5
const PLATFORM_MAX_SECONDS = 600
const MAX_PROMPT_CHARS = 30_000
/**
 * The least content budget for the second build. It takes precedence over the prompt limit, so
 * that some of the recording is still offered.
 */
const MIN_CONTEXT_CHARS = 900
const FIND_MAX_TOKENS = 8192
const RANGE = `${MIN_AI_CLIP_SECONDS}-${MAX_AI_CLIP_SECONDS}`

/**
 * The lengths asked for here go with the limits that toClipMoment applies, 80 characters for the
 * title and 150 for the description. Change them together, or good text gets cut.
 */
const RULES = `Clip Length Requirements:
- Minimum: ${MIN_AI_CLIP_SECONDS} seconds
- Maximum: ${MAX_AI_CLIP_SECONDS} seconds
- Target range: ${RANGE} seconds

Selection Priorities:
1. One complete, self-contained idea from the recording's key themes. Never start or end mid-thought.
2. Emotional peaks or shifts, with 3-5 seconds before the peak for context.
3. Quotable, self-contained statements.
4. Useful insight.
5. Strong clip mechanics: a hook in the first 2 seconds, curiosity, payoff and a natural ending.

Grounding rules (mandatory):
- Take start_time and end_time from the [Ns] markers. Never invent times for parts that are not in the transcript.
- transcript_quote is the exact words copied from the transcript lines inside the clip window. Do not paraphrase or summarise.
- The title describes only what is said inside that window.

Output rules:
- Return JSON only, without markdown or commentary.
- Use seconds for start_time and end_time.
- Each clip lasts ${RANGE} seconds, and never over ${PLATFORM_MAX_SECONDS} seconds.
- Keep the title under 80 characters, the description under 150 (one clear sentence about what the moment is) and each tag under 24.
- No long reasoning, and no transcript excerpts beyond transcript_quote.`

/**
 * Each field listed here is also required, because the schema takes its required names from these
 * keys. The virality_score is added outside for that reason and stays optional.
 */
const CANDIDATE_FIELDS = {
  title: { type: 'string', description: 'Hook-first title, 80 characters max.' },
  description: { type: 'string', description: 'One sentence value proposition, 150 characters max.' },
  start_time: { type: 'number', description: 'Start time in seconds, taken from a [Ns] transcript marker.' },
  end_time: { type: 'number', description: 'End time in seconds, taken from a [Ns] transcript marker.' },
  transcript_quote: {
    type: 'string',
    description:
      'The exact sentence(s) copied VERBATIM from the transcript lines inside this clip window. Do not paraphrase.',
  },
  tags: { type: 'array', items: { type: 'string' }, description: '3 to 5 short tags without hash symbols.' },
}

/**
 * The search reads only clips from the answer; summary is required of the model but not used
 * there.
 */
const ANSWER_SCHEMA = {
  type: 'object',
  required: ['clips', 'summary'],
  properties: {
    clips: {
      type: 'array',
      items: {
        type: 'object',
        required: Object.keys(CANDIDATE_FIELDS),
        properties: {
          ...CANDIDATE_FIELDS,
          virality_score: { type: 'number', description: 'Number from 1 to 10.' },
        },
      },
    },
    summary: { type: 'string', description: 'One short sentence about selection strategy.' },
  },
}

function buildPrompt({ record, segments, notesBlocks }: SearchedRecording, budget: number): string {
  // Rounded once, before it is split, so both figures in the prompt agree: 125.6 becomes 126 and
  // reads as 2 minutes 6s, 126 in total.
  const seconds = Math.round(durationOf(record))
  return `You are an expert video content strategist. Analyse this recording and identify exactly ${CLIP_MOMENT_COUNT} strong short-form clip moments for YouTube.

Recording Context:
- Title: ${firstFilledText(record, 'title', 'name', 'roomName').slice(0, 200)}
- Duration: ${Math.floor(seconds / 60)} minutes ${seconds % 60}s (${seconds} total seconds)
- Recording Type: ${recordingTypeOf(record)}${buildContentSection(notesBlocks, budget, segments)}

${RULES}`
}

/** The question to the model, with at most `budget` characters of the recording's content. */
export function buildFindRequest(source: SearchedRecording, budget: number) {
  // The budget covers only the content, while title and rules add to it, so the full length is
  // known only after building. With a budget of 24,000 and a prompt of 32,000 characters the
  // excess is 2,000, and the second build gets 22,000.
  const prompt = buildPrompt(source, budget)
  const excess = prompt.length - MAX_PROMPT_CHARS
  return {
    prompt: excess > 0 ? buildPrompt(source, Math.max(MIN_CONTEXT_CHARS, budget - excess)) : prompt,
    max_tokens: FIND_MAX_TOKENS,
    response_json_schema: ANSWER_SCHEMA,
    model: CLIP_MODEL,
  }
}
