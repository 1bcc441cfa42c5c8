/*
 * Builds the requests for creating, remixing and reviewing a preset. Each joins its prompt lines
 * through promptOf and adds a JSON schema for the answer, a token limit and a temperature. The
 * schemas are assembled from small helpers fed with the protocol's key lists, so a feature,
 * category or permission added there reaches them without an edit here. These functions only
 * return plain objects; sending them and reading the answers is up to the caller.
 */
import {
  COMMERCE_FEATURES,
  CORE_FEATURES,
  PERMISSION_LEVELS,
  PRESET_CATEGORIES,
  PRESET_PERMISSIONS,
  type RoomPreset,
} from '@protocol/presets/roomPreset'
import { PRESET_LAYOUTS } from '../presetLabels'

/**
 * TEXT, FLAG, LAYOUT and LEVEL are single objects that many schemas share by reference, so none of
 * them may be changed in place.
 */
const TEXT = { type: 'string' }
const FLAG = { type: 'boolean' }
const oneOf = (choices: readonly string[]) => ({ type: 'string', enum: choices })
/**
 * Names no required properties, so under JSON Schema rules an answer may lack any of them and
 * still match. Whoever reads the answer has to allow for gaps.
 */
const record = (properties: object) => ({ type: 'object', properties })
const list = (properties: object) => ({ type: 'array', items: record(properties) })
/**
 * Gives every key the same value schema: table(['a', 'b'], FLAG) describes an object with two
 * booleans, a and b.
 */
const table = (keys: readonly string[], value: object) =>
  record(Object.fromEntries(keys.map((key) => [key, value])))

/**
 * Taken from the layouts that the dashboard has labels for, so the schema offers the model no
 * layout that couldn't be shown by name.
 */
const LAYOUT = oneOf(PRESET_LAYOUTS.map(({ id }) => id))
const LEVEL = oneOf(PERMISSION_LEVELS)
/**
 * A bare map of properties, not yet a schema. That lets each request spread it and add a field of
 * its own before wrapping it: `reasoning` for a new preset, `changes` for a remix.
 */
const PRESET = {
  name: TEXT,
  description: TEXT,
  category: oneOf(PRESET_CATEGORIES),
  layout: LAYOUT,
  core_features: table(CORE_FEATURES, FLAG),
  commerce_features: table(COMMERCE_FEATURES, FLAG),
  permissions: table(PRESET_PERMISSIONS, LEVEL),
  advanced_settings: record({
    max_participants: { type: 'integer' },
    mute_on_entry: FLAG,
    auto_record_on_start: FLAG,
  }),
}

/**
 * Opens the creating and remixing prompts. The review prompt has its own opening line, as it
 * judges a preset and doesn't design one.
 */
const ARCHITECT =
  'You are a creative room preset architect for Halvo, a live streaming and video conferencing platform for professionals, creators and enterprises. Design opinionated, specific presets in which every choice has a reason.'
/**
 * Left out of the review prompt, which spells out the core feature names in a list instead.
 */
const SNAKE_CASE = 'Use snake_case keys only, such as q_and_a, screen_share and waiting_room.'
const JSON_ONLY =
  'Answer with a single valid JSON object and nothing else: no markdown, no code blocks, no text before or after it.'

/**
 * Puts the JSON instruction last in every prompt. Each argument becomes a line, which is why free
 * text such as the wish or a description has its whitespace collapsed first.
 */
const promptOf = (...lines: string[]) => [...lines, JSON_ONLY].join('\n')

/**
 * Returns separate lines to be spread into promptOf. A description of "Calm\n\ntalks" becomes
 * "Calm talks" and stays on its line, while an empty one is sent as "No description".
 */
const describeSource = ({ name, category, description, layout, core_features }: RoomPreset) => [
  `Name: ${name}`,
  `Category: ${category}`,
  `Description: ${description.replaceAll(/\s+/g, ' ') || 'No description'}`,
  `Layout: ${layout}`,
  `Core features: ${JSON.stringify(core_features)}`,
]

/** Asks the model for a preset that fits the host's words. */
export const creationRequest = (wish: string) => ({
  prompt: promptOf(
    ARCHITECT,
    `Request: "${wish.trim().replaceAll(/\s+/g, ' ')}"`,
    '- Give it a memorable name that does not just repeat the request.',
    '- Write a description that sells the experience and says who thrives in it.',
    '- Choose the best layout for the use case; do not default to gallery.',
    '- Switch on only the features that serve the purpose.',
    '- Match permissions to the event: casual is open, professional is controlled, large audiences are locked down.',
    '- Choose a realistic max_participants.',
    '- Use commerce features only for selling, tipping or showing products.',
    "- In reasoning, explain the preset's idea; do not list its settings.",
    SNAKE_CASE,
  ),
  response_json_schema: record({ ...PRESET, reasoning: TEXT }),
  max_tokens: 6000,
  temperature: 0.4,
  thinking_budget: 0,
})

/** Asks for three variations of a preset. */
export const remixRequest = (source: RoomPreset) => ({
  prompt: promptOf(
    ARCHITECT,
    ...describeSource(source),
    'Create three distinctly different variations of this preset. Reimagine it; do not just flip a few switches.',
    '1. A smaller, more personal version with deeper engagement.',
    '2. A scaled-up version with a bigger audience, more production value and tighter controls.',
    '3. A wildcard that takes the idea somewhere unexpected.',
    'Each needs its own name, a different layout and meaningfully different features and permissions. Say in changes what changed and why.',
    SNAKE_CASE,
  ),
  response_json_schema: record({ variations: list({ ...PRESET, changes: TEXT }) }),
  max_tokens: 7000,
  temperature: 0.5,
  thinking_budget: 0,
})

/** Asks what would improve a preset. */
export const reviewRequest = (source: RoomPreset) => ({
  prompt: promptOf(
    'You are a room preset optimization expert for Halvo.',
    ...describeSource(source),
    `Commerce features: ${JSON.stringify(source.commerce_features)}`,
    `Permissions: ${JSON.stringify(source.permissions)}`,
    'Suggest specific, non-obvious improvements: features that are on but distract, features that are off but would help, a layout that does not match, and permissions too open or too tight for this kind of event.',
    `Suggest only core features, named from this list: ${CORE_FEATURES.join(', ')}. Never suggest commerce features.`,
    'If the preset is well set up already, say so and give only marginal suggestions.',
  ),
  response_json_schema: record({
    suggestions: list({ feature: oneOf(CORE_FEATURES), enabled: FLAG, reason: TEXT }),
    layout_suggestion: record({ layout: LAYOUT, reason: TEXT }),
    permission_suggestions: list({ setting: oneOf(PRESET_PERMISSIONS), value: LEVEL, reason: TEXT }),
  }),
  max_tokens: 4000,
  temperature: 0.3,
  thinking_budget: 0,
})
