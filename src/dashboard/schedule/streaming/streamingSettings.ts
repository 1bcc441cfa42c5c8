import { type AnyRecord, idText, listOf, recordOf, textOf } from '@protocol/fields'
import { readFlag } from '@/public/model/webinar/settingReaders'
import {
  destinationAt,
  maskStreamKey,
  type SavedDestination,
  saveStreamDestinations,
  type StreamDestination,
} from './streamDestinations'

/** The options of a live stream in a form. */
export interface StreamingSettings {
  privacy: string
  category: string
  thumbnail_url: string
  reusable_studio: boolean
  enable_chat: boolean
  enable_reactions: boolean
  selected_destination_ids: readonly string[]
  /** Addresses and masks of the destinations that were entered for this stream. */
  stream_destinations: readonly AnyRecord[]
  /** Destinations with a key that the server does not have yet. They never enter the session's record. */
  entered: readonly StreamDestination[]
}

/** The platform entries of older records and of saved credentials; "rtmp" is the custom one. */
const ENTRY_NAMES = ['youtube', 'facebook', 'twitch', 'rtmp', 'x', 'linkedin'] as const

function entryOf(name: (typeof ENTRY_NAMES)[number], address: unknown, key: unknown): StreamDestination {
  const known = destinationAt(name === 'rtmp' ? 'custom' : name)
  const stream_key = textOf(key)
  return {
    ...known,
    rtmp_url: textOf(address) || known.rtmp_url,
    stream_key,
    stream_key_masked: maskStreamKey(stream_key),
  }
}

/** The stored options. Keys that an older record holds become destinations at the next save. */
export function readStreamingSettings(block: unknown): StreamingSettings {
  const stored = recordOf(block)
  return {
    privacy: textOf(stored.privacy) || 'public',
    category: textOf(stored.category),
    thumbnail_url: textOf(stored.thumbnail_url),
    reusable_studio: readFlag(stored.reusable_studio, false),
    enable_chat: readFlag(stored.enable_chat, true),
    enable_reactions: readFlag(stored.enable_reactions, true),
    selected_destination_ids: listOf(stored.selected_destination_ids ?? stored.destinations)
      .map(idText)
      .filter(Boolean),
    stream_destinations: listOf(stored.stream_destinations).map(recordOf),
    entered: ENTRY_NAMES.flatMap((name) => {
      const { enabled, rtmp_url, stream_key } = recordOf(stored[name])
      return enabled && stream_key ? entryOf(name, rtmp_url, stream_key) : []
    }),
  }
}

/** The entered destinations with the host's complete saved credentials added, for platforms that have none yet. */
export function withSavedCredentials(
  entered: readonly StreamDestination[],
  credentials: unknown,
): StreamDestination[] {
  const saved = ENTRY_NAMES.flatMap((name) => {
    const { savedAt, rtmpUrl, streamKey } = recordOf(recordOf(credentials)[name])
    return savedAt && rtmpUrl && streamKey ? entryOf(name, rtmpUrl, streamKey) : []
  })
  return [...entered, ...saved.filter(({ platform }) => !entered.some((own) => own.platform === platform))]
}

/** The options as the session's record holds them. */
export function streamingSettingsToStore(form: StreamingSettings): AnyRecord {
  const { entered: _, ...settings } = form
  const ids = settings.selected_destination_ids
  const stream_destinations = settings.stream_destinations.filter(({ destinationId }) =>
    ids.includes(idText(destinationId)),
  )
  return { ...settings, destinations: ids, stream_destinations }
}

function withSelected(settings: StreamingSettings, saved: readonly SavedDestination[]): StreamingSettings {
  const ids = saved.map(({ destinationId }) => destinationId)
  const others = settings.stream_destinations.filter(
    ({ destinationId }) => !ids.includes(idText(destinationId)),
  )
  return {
    ...settings,
    entered: [],
    selected_destination_ids: [...new Set([...settings.selected_destination_ids, ...ids])],
    stream_destinations: [...others, ...saved.map((record) => ({ ...record }))],
  }
}

/**
 * Saves the entered destinations and selects them. One that the host has already, at the same service and address, gets
 * the new key. `onChange` follows every step, so that a second try repeats only what is missing.
 */
export async function saveEnteredDestinations(
  settings: StreamingSettings,
  known: readonly AnyRecord[],
  onChange: (settings: StreamingSettings) => void,
): Promise<StreamingSettings> {
  const taken = new Set(settings.entered.map(({ destinationId }) => destinationId))
  const matched = settings.entered.map((entry) => {
    const isSame = ({ id, provider, rtmpUrl }: AnyRecord) =>
      provider === entry.platform && rtmpUrl === entry.rtmp_url.trim() && !taken.has(idText(id))
    const destinationId = entry.destinationId ?? (idText(known.find(isSame)?.id) || undefined)
    taken.add(destinationId)
    return { ...entry, destinationId }
  })
  const saved = await saveStreamDestinations(matched, (entered) => onChange({ ...settings, entered }))
  const finished = withSelected(settings, saved)
  onChange(finished)
  return finished
}
