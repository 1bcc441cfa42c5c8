/*
 * Gives each preset category the settings that a draft takes on when it is chosen, and lays such
 * changes over a preset. changePreset spreads the top-level fields first and then rebuilds the
 * four nested tables entry by entry, in a new object, so the preset passed in stays as it was. The
 * defaults are partial, so the result depends on the draft before: after webinar, choosing meeting
 * keeps q_and_a true, because meeting doesn't name it, while recording goes back to false. No
 * entry sets the category field itself; with these defaults alone, changePreset keeps the category
 * that the preset already had.
 */
import type { PresetCategory, RoomPreset } from './roomPreset'

/**
 * The nested tables that are merged by entry instead of being replaced. PresetChanges takes them
 * out of the plain Partial and adds them again with optional entries, so a change can name just
 * max_participants without the rest of advanced_settings. This list and the merge lines in
 * changePreset belong together: a table named here without its own line there would go through the
 * spread of the changes, which puts the partial table in place of the full one and loses the
 * entries that it doesn't name.
 */
type Table = 'core_features' | 'commerce_features' | 'permissions' | 'advanced_settings'

/** Changes to a preset; of each table only the entries that change. */
export type PresetChanges = Partial<Omit<RoomPreset, Table>> & { [Name in Table]?: Partial<RoomPreset[Name]> }

/**
 * Builds three of the five permission entries, in the order unmute, share, chat. All three
 * arguments are plain strings, so the compiler doesn't notice if two are swapped or a level is
 * misspelt. For workshop, may('everyone', 'host_and_cohosts', 'everyone') lets everyone unmute and
 * chat, but keeps sharing to the host and co-hosts. The level "hosts_only" is not in
 * PERMISSION_LEVELS; permissionLevelOf reads it as "host_and_cohosts". Since
 * who_can_see_participants and recording_permissions are left out, changePreset keeps the draft's
 * values for them.
 */
const may = (unmute: string, share: string, chat: string) => ({
  who_can_unmute: unmute,
  who_can_share: share,
  chat_permissions: chat,
})

/** What is changed in a draft when its category is chosen. */
export const ROOM_PRESET_DEFAULTS: Readonly<Record<PresetCategory, PresetChanges>> = {
  webinar: {
    layout: 'focus',
    core_features: {
      recording: true,
      chat: true,
      waiting_room: true,
      reactions: true,
      screen_share: true,
      q_and_a: true,
      live_captions: true,
      breakout_rooms: false,
    },
    permissions: may('host_only', 'host_only', 'everyone'),
    advanced_settings: { max_participants: 1000, mute_on_entry: true, auto_record_on_start: true },
  },
  meeting: {
    layout: 'gallery',
    core_features: {
      chat: true,
      reactions: true,
      screen_share: true,
      breakout_rooms: true,
      recording: false,
      waiting_room: false,
    },
    permissions: may('everyone', 'everyone', 'everyone'),
    advanced_settings: { max_participants: 100, mute_on_entry: false, auto_record_on_start: false },
  },
  live_stream: {
    layout: 'speaker_filmstrip',
    core_features: {
      recording: true,
      chat: true,
      reactions: true,
      screen_share: true,
      live_captions: true,
      waiting_room: false,
      breakout_rooms: false,
    },
    commerce_features: { tipping: true },
    permissions: may('host_only', 'host_only', 'everyone'),
    advanced_settings: { max_participants: 1000, mute_on_entry: true, auto_record_on_start: true },
  },
  workshop: {
    layout: 'gallery',
    core_features: {
      recording: true,
      chat: true,
      waiting_room: true,
      reactions: true,
      screen_share: true,
      breakout_rooms: true,
      polls: true,
    },
    permissions: may('everyone', 'host_and_cohosts', 'everyone'),
    advanced_settings: { max_participants: 100, mute_on_entry: false, auto_record_on_start: true },
  },
  office_hours: {
    layout: 'speaker_filmstrip',
    core_features: {
      chat: true,
      waiting_room: true,
      reactions: true,
      screen_share: true,
      recording: false,
      breakout_rooms: false,
    },
    permissions: may('everyone', 'everyone', 'everyone'),
    advanced_settings: { max_participants: 4, mute_on_entry: false, auto_record_on_start: false },
  },
  podcast: {
    layout: 'speaker_filmstrip',
    core_features: {
      recording: true,
      waiting_room: true,
      reactions: true,
      screen_share: true,
      live_captions: true,
      chat: false,
      transcription: false,
    },
    commerce_features: { tipping: true },
    permissions: may('host_and_cohosts', 'host_and_cohosts', 'hosts_only'),
    advanced_settings: { max_participants: 20, mute_on_entry: true, auto_record_on_start: true },
  },
  event: {
    layout: 'focus',
    core_features: {
      recording: true,
      chat: true,
      reactions: true,
      screen_share: true,
      live_captions: true,
      waiting_room: false,
    },
    commerce_features: { tipping: true, product_showcase: true },
    permissions: may('host_only', 'host_only', 'everyone'),
    advanced_settings: { max_participants: 1000, mute_on_entry: true, auto_record_on_start: true },
  },
  sales: {
    layout: 'presenter_pip',
    core_features: { recording: true, chat: true, waiting_room: true, screen_share: true, reactions: false },
    commerce_features: { product_showcase: true, checkout: true },
    permissions: may('host_and_cohosts', 'host_and_cohosts', 'everyone'),
    advanced_settings: { max_participants: 25, mute_on_entry: false, auto_record_on_start: true },
  },
  interview: {
    layout: 'speaker_filmstrip',
    core_features: {
      recording: true,
      chat: true,
      waiting_room: true,
      reactions: true,
      screen_share: true,
      q_and_a: true,
      live_captions: true,
      transcription: false,
    },
    permissions: may('host_and_cohosts', 'host_and_cohosts', 'everyone'),
    advanced_settings: { max_participants: 50, mute_on_entry: true, auto_record_on_start: true },
  },
  auction: {
    layout: 'focus',
    core_features: { recording: true, chat: true, reactions: true, screen_share: true, waiting_room: false },
    commerce_features: { auctions: true, checkout: true },
    permissions: may('host_only', 'host_only', 'everyone'),
    advanced_settings: { max_participants: 500, mute_on_entry: true, auto_record_on_start: true },
  },
  conference: {
    layout: 'gallery',
    core_features: {
      recording: true,
      chat: true,
      waiting_room: true,
      screen_share: true,
      polls: true,
      live_captions: true,
      reactions: false,
    },
    permissions: may('host_and_cohosts', 'host_and_cohosts', 'hosts_only'),
    advanced_settings: { max_participants: 25, mute_on_entry: true, auto_record_on_start: true },
  },
  training: {
    layout: 'screen_thumbnails',
    core_features: {
      recording: true,
      chat: true,
      waiting_room: true,
      reactions: true,
      screen_share: true,
      breakout_rooms: true,
      polls: true,
      q_and_a: true,
      live_captions: true,
      transcription: false,
    },
    permissions: may('host_and_cohosts', 'host_and_cohosts', 'everyone'),
    advanced_settings: { max_participants: 200, mute_on_entry: true, auto_record_on_start: true },
  },
  custom: { layout: 'gallery' },
}

/** The preset with the changes laid over it; entries that they don't name stay. */
export const changePreset = (preset: RoomPreset, changes: PresetChanges): RoomPreset => ({
  ...preset,
  ...changes,
  core_features: { ...preset.core_features, ...changes.core_features },
  commerce_features: { ...preset.commerce_features, ...changes.commerce_features },
  permissions: { ...preset.permissions, ...changes.permissions },
  advanced_settings: { ...preset.advanced_settings, ...changes.advanced_settings },
})
