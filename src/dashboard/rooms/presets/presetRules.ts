import { cutText } from '@protocol/fields'
import { changePreset, ROOM_PRESET_DEFAULTS } from '@protocol/presets/presetDefaults'
import type { PresetCategory, RoomPreset } from '@protocol/presets/roomPreset'
import { translate } from '@/lib/language/translate'
import { buildStudioUrl } from '@/lib/links/studioUrl'
import { matchesSearch } from '@/lib/matchesSearch'
import { CATEGORY_LOOKS } from './presetLabels'

type Named = readonly Pick<RoomPreset, 'name'>[]

/** The longest name that the API keeps. */
export const LONGEST_PRESET_NAME = 100

/** The draft after choosing a category. A name and a description that were typed stay. */
export function applyCategoryDefaults(draft: RoomPreset, category: PresetCategory): RoomPreset {
  if (category === draft.category) return draft
  const { label, blurb } = CATEGORY_LOOKS[category]
  return changePreset(draft, {
    ...ROOM_PRESET_DEFAULTS[category],
    category,
    name: draft.name || translate(label),
    description: draft.description || translate(blurb),
  })
}

const COPY_SUFFIXES = /(?:\s*\(Copy(?:\s*\d+)?\))+$/i

/** A name for a copy that none of the presets has: "Standup (Copy)", then "Standup (Copy 2)". */
export function makeCopyName(name: string, presets: Named): string {
  const taken = new Set(presets.map((preset) => preset.name.trim()))
  const base = name.trim().replace(COPY_SUFFIXES, '').trim() || 'Untitled'
  const withSuffix = (suffix: string) => cutText(base, LONGEST_PRESET_NAME - suffix.length).trim() + suffix
  for (let number = 1; number <= 999; number++) {
    const copy = withSuffix(number === 1 ? ' (Copy)' : ` (Copy ${number})`)
    if (!taken.has(copy)) return copy
  }
  return withSuffix(` (Copy ${Date.now()})`)
}

/** An imported preset keeps its name, unless another one has it. */
export const importPresetName = (name: string, presets: Named): string =>
  presets.some((preset) => preset.name.trim() === name.trim()) ? makeCopyName(name, presets) : name.trim()

const CARD_FEATURES = [
  'recording',
  'chat',
  'waiting_room',
  'breakout_rooms',
  'auctions',
  'product_showcase',
] as const

/** The features that a card shows: four at most. */
export function presetCardFeatures({ core_features, commerce_features }: RoomPreset) {
  const isOn = { ...core_features, ...commerce_features }
  return CARD_FEATURES.filter((feature) => isOn[feature]).slice(0, 4)
}

const SESSION_TYPES: Partial<Record<PresetCategory, string>> = {
  webinar: 'webinar',
  event: 'livestream',
  live_stream: 'livestream',
  auction: 'auction',
}

/** The Studio's address for a preset; the host picks the room there. */
export const presetLaunchPath = ({ id, category }: RoomPreset): string =>
  buildStudioUrl({ template: id, type: SESSION_TYPES[category] ?? 'meeting' })

/** The presets of a category whose name or description holds the search text. */
export function filterPresets(
  presets: readonly RoomPreset[],
  search: string,
  filter: PresetCategory | 'all',
) {
  return presets.filter(
    ({ name, description, category }) =>
      (filter === 'all' || filter === category) && matchesSearch(search, name, description),
  )
}
