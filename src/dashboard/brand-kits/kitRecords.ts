import { type AnyRecord, isRecord, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { text, translate } from '@/lib/language/translate'
import {
  BRAND_KIT_DEFAULTS,
  type BrandKit,
  getBrandKitId,
  normalizeBrandKit,
} from '@/stage/rules/branding/brandKit'

export const BRAND_KITS_PATH = '/Dashboard?tab=brand-kit'
export const NEW_KIT_PATH = '/Dashboard/brand-kit/new'
export const kitEditPath = (id: string): string => `/Dashboard/brand-kit/${encodeURIComponent(id)}/edit`

/** The key in the session storage of a kit made from a website, until the editor opens it. */
export const GENERATED_DRAFT_KEY = 'halvo-generated-brand-kit-draft'

export const MAIN_COLOR_KEYS = ['primary', 'accent', 'background', 'text', 'secondary_text'] as const

/**
 * Keeps only the keys of `shape`, because API answers hold every key in two spellings. A value of
 * another type is replaced by the one in `shape`.
 */
function inShapeOf(shape: unknown, value: unknown): unknown {
  if (!isRecord(shape)) return typeof value === typeof shape && value !== null ? value : shape
  return Object.fromEntries(
    Object.entries(shape).map(([key, own]) => [key, inShapeOf(own, recordOf(value)[key])]),
  )
}

/** What the previewed overlays say until somebody writes their own words. */
const SAMPLE_TEXTS: ReadonlySet<unknown> = new Set([
  text('Your Name'),
  text('Your Role'),
  text('Live updates and announcements appear here'),
  text('Featured Product'),
  text('Ready to take the next step?'),
  text('Learn More'),
])

function withTranslatedSamples(value: unknown): unknown {
  if (isRecord(value))
    return Object.fromEntries(Object.entries(value).map(([key, own]) => [key, withTranslatedSamples(own)]))
  return typeof value === 'string' && SAMPLE_TEXTS.has(value) ? translate(value) : value
}

/** A complete kit with the fields that a person edits, and no others. */
export function editableKit(record?: unknown): BrandKit {
  const shape = { ...BRAND_KIT_DEFAULTS, source_preview_url: '' }
  const kit = inShapeOf(shape, normalizeBrandKit(record)) as BrandKit
  return {
    ...kit,
    overlay_defaults: withTranslatedSamples(kit.overlay_defaults) as BrandKit['overlay_defaults'],
  }
}

const setEntries = (group: unknown, keys: readonly string[]) =>
  keys.map((key) => [key, textOf(recordOf(group)[key])] as const).filter(([, value]) => value)

const nameKeyOf = (kit: AnyRecord) => trimmedTextOf(kit.name).toLowerCase()

/** The kits with what the library shows of each. */
export const decorateBrandKits = (kits: readonly AnyRecord[]) =>
  kits.map((kit) => ({
    record: kit,
    id: getBrandKitId(kit) ?? '',
    /** Empty for a kit without a name. */
    displayName: trimmedTextOf(kit.name),
    displayDescription: textOf(kit.description),
    isGlobalDefaultDisplay: kit.is_global_default === true || kit.isGlobalDefault === true,
    isDuplicateName: kits.some((other) => other !== kit && nameKeyOf(other) === nameKeyOf(kit)),
    updatedAt: textOf(kit.updatedAt ?? kit.updated_date),
    colors: setEntries(kit.colors, MAIN_COLOR_KEYS),
    logoUrl: textOf(recordOf(kit.logos).main_logo_url),
  }))

export type ShownKit = ReturnType<typeof decorateBrandKits>[number]

/** Counts what a kit holds; `one` is the label for a count of 1. */
export const brandKitSummaryChips = ({ record, colors }: ShownKit) =>
  [
    { icon: '🎨', label: text('Colors'), one: text('Color'), count: colors.length },
    {
      icon: '🔤',
      label: text('Fonts'),
      one: text('Font'),
      count: setEntries(record.fonts, Object.keys(BRAND_KIT_DEFAULTS.fonts)).length,
    },
    {
      icon: '🖼️',
      label: text('Logos'),
      one: text('Logo'),
      count: setEntries(record.logos, Object.keys(BRAND_KIT_DEFAULTS.logos)).length,
    },
  ].filter(({ count }) => count > 0)

/** A copy that is nobody's default. */
export const duplicateBrandKit = ({ record }: ShownKit, name: string): BrandKit => ({
  ...editableKit(record),
  name,
  is_default: false,
  is_global_default: false,
})
