/*
 * Asks a language model for help with room presets and turns its loosely shaped replies into typed
 * proposals or suggested changes. The exported functions build a request, send it through `ask`
 * and read the reply field by field, since its type is unknown. A proposal holds a whole preset,
 * whereas an optimization holds just the change to apply, with its title already translated.
 * Nothing is saved here; the caller decides what to do with the result.
 */
import { isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import type { PresetChanges } from '@protocol/presets/presetDefaults'
import {
  CORE_FEATURES,
  permissionLevelOf,
  PRESET_PERMISSIONS,
  presetContentOf,
  type RoomPreset,
} from '@protocol/presets/roomPreset'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { text, translate } from '@/lib/language/translate'
import { FEATURE_LOOKS, layoutLookOf, LEVEL_LABELS, PERMISSION_LOOKS } from '../presetLabels'
import { creationRequest, remixRequest, reviewRequest } from './architectRequests'

export type ArchitectMode = 'generate' | 'variations' | 'suggestions'

/** A preset that the model proposes, and what it says about it. */
export interface Proposal {
  preset: RoomPreset
  reasoning: string
  changes: string
}

/** One change that the model suggests; its texts are ready to be shown. */
export interface Optimization {
  section: string
  title: string
  reason: string
  /**
   * Holds just the one key that the suggestion is about, such as `{ core_features: { polls: true }
   * }`, not a whole preset.
   */
  changes: PresetChanges
}

/**
 * The two shapes share no key, so a caller tells them apart by which key is present.
 */
export type ArchitectAnswer = { proposals: Proposal[] } | { optimizations: Optimization[] }

const readProposal = (answer: unknown): Proposal => ({
  preset: presetContentOf(answer),
  reasoning: textOf(recordOf(answer).reasoning),
  changes: textOf(recordOf(answer).changes),
})

/**
 * Reduces a name to its bare letters so that spellings meet: "Q&A" and "q_and_a" both become
 * "qanda", "screenShare" and "screen_share" both "screenshare". The ampersand has to be replaced
 * before the other signs are stripped, or "Q&A" would end as "qa".
 */
const lettersOf = (name: string) =>
  name
    .toLowerCase()
    .replaceAll('&', 'and')
    .replaceAll(/[^a-z]/g, '')

/** Models spell keys freely: "Q&A", "screenShare". */
const findKey = <Key extends string>(keys: readonly Key[], name: unknown) =>
  keys.find((key) => lettersOf(key) === lettersOf(textOf(name)))

function readFeatureSuggestion(suggestion: unknown): Optimization[] {
  const { feature, enabled, reason } = recordOf(suggestion)
  const key = findKey(CORE_FEATURES, feature)
  // The state must be a real boolean; the text "true" is dropped. The empty list makes the entry
  // vanish in the caller's `flatMap`.
  if (!key || typeof enabled !== 'boolean') return []
  const values = { feature: translate(FEATURE_LOOKS[key].label) }
  const title = enabled ? translate('Enable {feature}', values) : translate('Disable {feature}', values)
  return [
    {
      section: text('Features'),
      title,
      reason: textOf(reason),
      changes: { core_features: { [key]: enabled } },
    },
  ]
}

function readLayoutSuggestion(suggestion: unknown): Optimization[] {
  const { layout, reason } = recordOf(suggestion)
  // Unlike a feature, a layout is not compared with the known ones. An id that is not on offer
  // passes, and the title then shows the id itself.
  if (typeof layout !== 'string' || !layout) return []
  const title = translate('Switch to {layout}', { layout: translate(layoutLookOf(layout).label) })
  return [{ section: text('Layout'), title, reason: textOf(reason), changes: { layout } }]
}

function readPermissionSuggestion(suggestion: unknown): Optimization[] {
  const { setting, value, reason } = recordOf(suggestion)
  const key = findKey(PRESET_PERMISSIONS, setting)
  if (!key || typeof value !== 'string' || !value) return []
  const title = translate('Set {setting} to {value}', {
    setting: translate(PERMISSION_LOOKS[key].label),
    value: translate(LEVEL_LABELS[permissionLevelOf(value)]),
  })
  return [
    {
      section: text('Permissions'),
      title,
      reason: textOf(reason),
      changes: { permissions: { [key]: value } },
    },
  ]
}

const ask = (request: { prompt: string }) => integrationsApi.Core.InvokeLLM<unknown>(request)

/** Has the model design a preset from a description. */
export async function generatePresetFromPrompt(wish: string): Promise<ArchitectAnswer> {
  const answer = await ask(creationRequest(wish))
  // Without a record there is nothing to propose, so this fails with a message for the user.
  if (!isRecord(answer)) throw new Error(text('AI returned an empty response. Please try again.'))
  return { proposals: [readProposal(answer)] }
}

/** Has the model vary a preset. */
export async function generatePresetRemixes(source: RoomPreset): Promise<ArchitectAnswer> {
  const { variations } = recordOf(await ask(remixRequest(source)))
  // Entries are filtered one by one, so a malformed variation does not cost the others.
  return { proposals: listOf(variations).filter(isRecord).map(readProposal) }
}

/** Has the model review a preset. Suggestions that name no known feature or setting are dropped. */
export async function suggestPresetOptimizations(
  source: RoomPreset,
): Promise<{ optimizations: Optimization[] }> {
  const answer = recordOf(await ask(reviewRequest(source)))
  // The order is fixed: features, then at most one layout, then permissions. Two usable feature
  // suggestions put the layout in third place.
  return {
    optimizations: [
      ...listOf(answer.suggestions).flatMap(readFeatureSuggestion),
      ...readLayoutSuggestion(answer.layout_suggestion),
      ...listOf(answer.permission_suggestions).flatMap(readPermissionSuggestion),
    ],
  }
}
