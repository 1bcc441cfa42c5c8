import { idText, numberOf, recordOf, textOf, trimmedTextOf } from '../fields'

export const PRESET_CATEGORIES = [
  'webinar',
  'meeting',
  'live_stream',
  'workshop',
  'office_hours',
  'podcast',
  'event',
  'sales',
  'interview',
  'auction',
  'conference',
  'training',
  'custom',
] as const
export const PERMISSION_LEVELS = ['everyone', 'host_and_cohosts', 'host_only'] as const

const BLANK_CORE = {
  chat: true,
  recording: false,
  waiting_room: false,
  reactions: true,
  screen_share: true,
  breakout_rooms: false,
  polls: false,
  q_and_a: false,
  transcription: false,
  live_captions: true,
  background_blur: true,
}
const BLANK_COMMERCE = { product_showcase: false, checkout: false, auctions: false, tipping: false }
const BLANK_PERMISSIONS = {
  who_can_unmute: 'everyone',
  who_can_share: 'everyone',
  chat_permissions: 'everyone',
  who_can_see_participants: 'everyone',
  recording_permissions: 'host_only',
}
const BLANK_ADVANCED = { max_participants: 100, auto_record_on_start: false, mute_on_entry: false }

export type PresetCategory = (typeof PRESET_CATEGORIES)[number]
export type PermissionLevel = (typeof PERMISSION_LEVELS)[number]
export type CoreFeature = keyof typeof BLANK_CORE
export type CommerceFeature = keyof typeof BLANK_COMMERCE
export type PresetPermission = keyof typeof BLANK_PERMISSIONS

export const CORE_FEATURES = Object.keys(BLANK_CORE) as CoreFeature[]
export const COMMERCE_FEATURES = Object.keys(BLANK_COMMERCE) as CommerceFeature[]
export const PRESET_PERMISSIONS = Object.keys(BLANK_PERMISSIONS) as PresetPermission[]

/** A reusable setup for a room, spelt as the API and preset files spell it. */
export interface RoomPreset {
  /** Absent until it is stored. */
  id?: string
  name: string
  description: string
  category: PresetCategory
  layout: string
  brand_kit_id: string | null
  core_features: typeof BLANK_CORE
  commerce_features: typeof BLANK_COMMERCE
  permissions: typeof BLANK_PERMISSIONS
  advanced_settings: typeof BLANK_ADVANCED
  is_default?: boolean
  is_system_template?: boolean
  launchCount?: number
}

/** The blank table, with those of the given values that have a known key and the right type. */
function fillTable<Table extends object>(blank: Table, given: unknown): Table {
  const values = recordOf(given)
  return Object.fromEntries(
    Object.entries(blank).map(([key, value]) => [
      key,
      typeof values[key] === typeof value ? values[key] : value,
    ]),
  ) as Table
}

/**
 * Only the setup, complete, without id, default mark or launches. Copies, files and proposals
 * contain this.
 */
export function presetContentOf(value: unknown): RoomPreset {
  const given = recordOf(value)
  const advanced = fillTable(BLANK_ADVANCED, given.advanced_settings)
  const seats = Math.floor(advanced.max_participants)
  return {
    name: trimmedTextOf(given.name),
    description: textOf(given.description),
    category: PRESET_CATEGORIES.find((category) => category === given.category) ?? 'custom',
    layout: textOf(given.layout) || 'gallery',
    brand_kit_id: idText(given.brand_kit_id) || null,
    core_features: fillTable(BLANK_CORE, given.core_features),
    commerce_features: fillTable(BLANK_COMMERCE, given.commerce_features),
    permissions: fillTable(BLANK_PERMISSIONS, given.permissions),
    advanced_settings: { ...advanced, max_participants: seats > 0 ? seats : BLANK_ADVANCED.max_participants },
  }
}

/** Reads a stored preset; whatever it lacks has its blank value. */
export function normalizeRoomPreset(value: unknown): RoomPreset {
  const given = recordOf(value)
  return {
    ...presetContentOf(given),
    id: idText(given.id) || idText(given._id) || undefined,
    is_default: given.is_default === true,
    is_system_template: given.is_system_template === true,
    launchCount: numberOf(given.launchCount),
  }
}

/** The draft that a new preset starts from. */
export const createBlankRoomPreset = (): RoomPreset => presetContentOf({})

/** A stored level as one of the three. Any other, such as "hosts_only", means host and co-hosts. */
export const permissionLevelOf = (stored: string): PermissionLevel =>
  PERMISSION_LEVELS.find((level) => level === stored) ?? 'host_and_cohosts'
