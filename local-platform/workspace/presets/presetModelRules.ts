/*
 * Answers preset requests with fixed rules in place of a language model. `PRESET_MODEL_RULES`
 * links the fields of a requested schema to one of three functions: `design` builds a preset from
 * a wish, `remix` varies an existing one, and `review` compares one with what is usual for its
 * category. All three take their input from labelled lines of the prompt, such as "Request:" or
 * "Layout:", and build their result with `changePreset` on top of the category defaults. Nothing
 * is stored between calls, so the same prompt gives the same answer.
 */
import { recordOf } from '@protocol/fields'
import { changePreset, ROOM_PRESET_DEFAULTS, type PresetChanges } from '@protocol/presets/presetDefaults'
import {
  createBlankRoomPreset,
  permissionLevelOf,
  PRESET_PERMISSIONS,
  presetContentOf,
  type CoreFeature,
  type PresetCategory,
  type RoomPreset,
} from '@protocol/presets/roomPreset'
import type { ModelRule } from '../../services/integrations/answerModelRequest'

/** Recognizes the category of a request. The first row with a matching word is used. */
const KINDS: readonly [words: RegExp, category: PresetCategory, name: string, idea: string][] = [
  [
    /auction|\bbid|subasta|leilão/i,
    'auction',
    'Going Once',
    'All eyes on the lot, and checkout ready for the winner.',
  ],
  [/podcast/i, 'podcast', 'On the Record', 'Few voices, no distractions, and everything recorded.'],
  [
    /webinar|panel|painel/i,
    'webinar',
    'Center Stage',
    'The speakers hold the stage and the audience asks in writing.',
  ],
  [
    /launch|festival|lan[zç]am/i,
    'event',
    'Opening Night',
    'A show for a crowd, with the product one click away.',
  ],
  [
    /pitch|\bsales?\b|\bsell|\bdemos?\b/i,
    'sales',
    'The Closer',
    'The product leads and the presenter stays in view.',
  ],
  [
    /interview|fireside|entrevista/i,
    'interview',
    'Two Chairs',
    'A close conversation that the audience may add questions to.',
  ],
  [/workshop|hands-on/i, 'workshop', 'The Workbench', 'People learn by doing, in small groups.'],
  [
    /training|course|class|lesson|\bcurso|\bclase|\baula/i,
    'training',
    'The Classroom',
    'The lesson fills the screen, and polls show who follows.',
  ],
  [
    /office hours|coaching|consult/i,
    'office_hours',
    'Open Door',
    'Visitors wait their turn and talk in private.',
  ],
  [/stream|broadcast/i, 'live_stream', 'On Air', 'The host broadcasts and the chat keeps it alive.'],
  [/conference|\bboard\b/i, 'conference', 'The Boardroom', 'A formal round with a record of what was said.'],
]
/**
 * Used through `??` when no row matches, so its pattern is never tested; it only gives the tuple
 * the shape of a row. This also covers an empty wish, which `/./` would not match.
 */
const ANY_OTHER = [/./, 'meeting', 'Round Table', 'Everybody is seen and may speak.'] as const

/** Words that name a feature in a request. */
const FEATURE_WORDS: readonly [CoreFeature, string][] = [
  ['chat', 'chat'],
  ['recording', 'record|graba|grava'],
  ['waiting_room', 'waiting room|lobby|sala de espera'],
  ['breakout_rooms', 'breakout|salas de grupo'],
  ['polls', 'polls?\\b|vot(?:e|ing)|encuesta|enquete'],
  ['q_and_a', 'q ?& ?a|q and a|questions|pregunta|pergunta'],
  ['transcription', 'transcri'],
  ['live_captions', 'caption|subt[ií]tulo|legenda'],
]

/** In Portuguese, "no" means "in the": "com perguntas no chat". */
const PORTUGUESE = /(?:^|\s)(?:com|uma?|não)\s/i

/** The features that a request asks for, or wants to do without. */
function readFeatures(wish: string): PresetChanges['core_features'] {
  // For "Um painel com perguntas no chat", the word "com" marks the wish as Portuguese. "no" then
  // does not count as a refusal, and chat is switched on.
  const without = PORTUGUESE.test(wish) ? 'não|sem' : 'no|not|without|sin|sem'
  return Object.fromEntries(
    FEATURE_WORDS.flatMap(([feature, words]) => {
      // The optional group catches a refusal with up to two words between it and the feature: in
      // "no chat or captions" it matches "no chat or " before "captions". The search runs from the
      // left, so a refusal is met before the word that it refers to.
      const named = new RegExp(`(\\b(?:${without}) (?:\\w+ ){0,2})?\\b(?:${words})`, 'i').exec(wish)
      // A feature is wanted when the refusal group stayed empty. Features that are not named are
      // left out altogether, rather than set to false, so that the category's defaults survive.
      return named ? [[feature, named[1] === undefined]] : []
    }),
  )
}

/**
 * Returns the rest of the first line that starts with the label, or an empty text if there is
 * none. A value must fit on one line, because the dot does not match a line break.
 */
const lineOf = (prompt: string, label: string) => new RegExp(`^${label}: (.*)$`, 'm').exec(prompt)?.[1] ?? ''

function tableOf(prompt: string, label: string): unknown {
  try {
    // A missing line gives an empty text, which `JSON.parse` rejects. The catch therefore handles
    // absent tables as well as malformed ones.
    return JSON.parse(lineOf(prompt, label))
  } catch {
    return {}
  }
}

/**
 * The labels must be spelled exactly as in the prompt, otherwise the field is read as empty.
 */
const sourceOf = (prompt: string): RoomPreset =>
  presetContentOf({
    name: lineOf(prompt, 'Name'),
    category: lineOf(prompt, 'Category'),
    layout: lineOf(prompt, 'Layout'),
    core_features: tableOf(prompt, 'Core features'),
    permissions: tableOf(prompt, 'Permissions'),
  })

function design(prompt: string) {
  // Cuts off the quotation marks around the request, so that the wish can serve as the
  // description.
  const wish = lineOf(prompt, 'Request').slice(1, -1)
  // The order of the rows decides: "a podcast panel" becomes a podcast, because that row stands
  // before the one for webinars.
  const [, category, name, reasoning] = KINDS.find(([words]) => words.test(wish)) ?? ANY_OTHER
  // The defaults go in first and the wishes in a second step, so that the host's words win. A
  // podcast has no chat by default, but "a podcast with chat" gets one. Merging both into one
  // object would replace the whole table of default features by the few that were named.
  const preset = changePreset(createBlankRoomPreset(), {
    ...ROOM_PRESET_DEFAULTS[category],
    category,
    name,
    description: wish,
  })
  const asked = {
    core_features: readFeatures(wish),
    ...(/\btip/i.test(wish) && { commerce_features: { tipping: true } }),
  }
  return { ...changePreset(preset, asked), reasoning }
}

/**
 * The order is the order of the answer. `changes` tells the host how a variation differs from the
 * source.
 */
const REMIXES: readonly (PresetChanges & { name: string; description: string; changes: string })[] = [
  {
    ...ROOM_PRESET_DEFAULTS.meeting,
    advanced_settings: { max_participants: 12 },
    name: 'Inner Circle',
    description: 'A dozen people who all see and hear each other.',
    changes: 'Fewer seats and open microphones, so that everybody takes part.',
  },
  {
    ...ROOM_PRESET_DEFAULTS.webinar,
    name: 'Main Stage',
    description: 'A recorded production for up to a thousand people.',
    changes: 'One speaker fills the stage, and only the host may unmute or share.',
  },
  {
    ...ROOM_PRESET_DEFAULTS.live_stream,
    name: 'After Hours',
    description: 'A live show in which chat and tips steer the evening.',
    changes: 'Turned into a broadcast with an open door and tipping.',
  },
]

function remix(prompt: string) {
  const source = sourceOf(prompt)
  // The name is set after the spread so that it replaces the remix's own: "Town hall" gives "Town
  // hall: Inner Circle".
  return {
    variations: REMIXES.map((one) => changePreset(source, { ...one, name: `${source.name}: ${one.name}` })),
  }
}

/** Features that help most rooms, suggested when the category's usual setup gives too little to say. */
const HELPFUL: readonly [CoreFeature, string][] = [
  ['polls', 'A quick poll draws in people who would not speak up.'],
  ['q_and_a', 'Questions do not get lost in the chat.'],
  ['transcription', 'People who missed it can read what was said.'],
  ['live_captions', 'People can follow without sound.'],
]

function review(prompt: string) {
  const source = sourceOf(prompt)
  // Starting from the source means that settings which the category's defaults leave open are
  // equal on both sides, and so bring no suggestion.
  const usual = changePreset(source, ROOM_PRESET_DEFAULTS[source.category])
  const reason = `Most ${source.category.replace('_', ' ')} rooms are set up this way.`
  // Differences count both ways: a feature that is on but unusual for the category is suggested
  // with `enabled: false`.
  const unusual = Object.entries(usual.core_features)
    .filter(([feature, enabled]) => source.core_features[feature as CoreFeature] !== enabled)
    .map(([feature, enabled]) => ({ feature, enabled, reason }))
  // Takes only features that are off in both presets. One that is off in the source but usual is
  // already in `unusual`, and one that is already on needs no advice.
  const helpful = HELPFUL.filter(
    ([feature]) => !source.core_features[feature] && !usual.core_features[feature],
  ).map(([feature, why]) => ({ feature, enabled: true, reason: why }))
  const levelIn = (preset: RoomPreset, setting: keyof RoomPreset['permissions']) =>
    permissionLevelOf(preset.permissions[setting])
  // Differences from the category come before general tips, and three are kept. A webinar without
  // recording, waiting room or questions fills all three places with differences. The layout is
  // left out when it is already the usual one, since spreading `false` adds nothing.
  return {
    suggestions: [...unusual, ...helpful].slice(0, 3),
    ...(usual.layout !== source.layout && { layout_suggestion: { layout: usual.layout, reason } }),
    permission_suggestions: PRESET_PERMISSIONS.filter(
      (setting) => levelIn(usual, setting) !== levelIn(source, setting),
    ).map((setting) => ({ setting, value: levelIn(usual, setting), reason })),
  }
}

/** Replaces the language model that designs, varies or reviews presets. */
export const PRESET_MODEL_RULES: readonly ModelRule[] = [
  { fields: ['core_features', 'reasoning'], answer: ({ prompt }) => design(prompt) },
  {
    fields: ['variations'],
    // Needed because clips also have variations.
    fits: (schema) =>
      'changes' in recordOf(recordOf(recordOf(recordOf(schema.properties).variations).items).properties),
    // Reached only if the items of the requested variations have a `changes` field, so renaming
    // that field in the schema would leave this rule unused.
    answer: ({ prompt }) => remix(prompt),
  },
  { fields: ['suggestions', 'permission_suggestions'], answer: ({ prompt }) => review(prompt) },
]
