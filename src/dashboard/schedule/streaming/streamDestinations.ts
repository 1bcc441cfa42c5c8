import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, firstText, idText, listOf, recordOf, textOf } from '@protocol/fields'
import { fingerprintOf } from '@/lib/api/requestKeys'
import { streamingDestinationsApi } from '@/lib/api/resources/streamingDestinationsApi'
import { text } from '@/lib/language/translate'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/** The services that take a stream, with their address where it is the same for everybody. */
export const STREAM_SERVICES = {
  youtube: { label: text('YouTube Live'), address: BUILD_ENV.YOUTUBE_INGEST_URL ?? '' },
  facebook: { label: text('Facebook Live'), address: BUILD_ENV.FACEBOOK_INGEST_URL ?? '' },
  twitch: { label: 'Twitch', address: '' },
  x: { label: 'X', address: '' },
  linkedin: { label: 'LinkedIn', address: '' },
  custom: { label: text('Custom RTMP'), address: '' },
}

export type DestinationPlatform = keyof typeof STREAM_SERVICES

/** A destination in a form. */
export interface StreamDestination {
  platform: string
  label: string
  rtmp_url: string
  /** A newly typed key; empty when none was typed. */
  stream_key: string
  stream_key_masked: string
  /** Missing until the server has it. */
  destinationId?: string
}

/** What a session or an event holds of a destination: never its key. */
export interface SavedDestination {
  destinationId: string
  provider: string
  label: string
  rtmp_url: string
  stream_key_masked: string
}

const UNKNOWN_MASK = '•••••••• saved'

/** What is shown of a key: its last four characters, unless those are all of it. */
export const maskStreamKey = (key: string): string => key && `••••${key.length > 4 ? key.slice(-4) : ''}`

/** A platform's own label and address, for a destination that is set to it. */
export const destinationAt = (platform: DestinationPlatform) => ({
  platform,
  label: STREAM_SERVICES[platform].label,
  rtmp_url: STREAM_SERVICES[platform].address,
})

/** A stored destination for a form. */
export function readStreamDestination(stored: AnyRecord): StreamDestination {
  const destinationId = idText(stored.destinationId) || undefined
  return {
    platform: firstText(stored, 'platform', 'provider') || 'custom',
    label: textOf(stored.label),
    rtmp_url: firstText(stored, 'rtmp_url', 'rtmpUrl'),
    stream_key: '',
    stream_key_masked: textOf(stored.stream_key_masked) || (destinationId ? UNKNOWN_MASK : ''),
    destinationId,
  }
}

async function saveStreamDestination(
  destination: StreamDestination,
  isUnchanged: boolean,
): Promise<SavedDestination | null> {
  const { destinationId: knownId, platform } = destination
  const [provider, label, streamKey] = [
    platform || 'custom',
    destination.label.trim(),
    destination.stream_key.trim(),
  ]
  const data = { provider, label, rtmpUrl: destination.rtmp_url.trim(), ...(streamKey && { streamKey }) }
  if (!knownId && !streamKey)
    throw new Error(text('Enter a stream key for each destination, or remove the empty one.'))
  const send = () =>
    knownId ? streamingDestinationsApi.update(knownId, data) : streamingDestinationsApi.create(data)
  const answer = isUnchanged ? {} : await send()
  const destinationId = idText(recordOf(answer.destination).id) || knownId
  const stream_key_masked = maskStreamKey(streamKey) || destination.stream_key_masked || UNKNOWN_MASK
  return destinationId
    ? { destinationId, provider, label: label || provider, rtmp_url: data.rtmpUrl, stream_key_masked }
    : null
}

/**
 * Saves destinations one after the other and stops at the first failure. `onProgress` gets the list with the ids so far:
 * a form that takes them over saves none of them twice. Those that are equal to one of `opened` are not sent: the whole
 * workspace uses them, and their address may have changed since.
 */
export async function saveStreamDestinations(
  destinations: readonly StreamDestination[],
  onProgress?: (destinations: readonly StreamDestination[]) => void,
  opened: readonly StreamDestination[] = [],
): Promise<SavedDestination[]> {
  const known = new Set(opened.map(fingerprintOf))
  const saved: SavedDestination[] = []
  let withIds = destinations
  for (const [index, destination] of destinations.entries()) {
    const record = await saveStreamDestination(destination, known.has(fingerprintOf(destination)))
    if (!record) continue
    saved.push(record)
    withIds = withIds.with(index, readStreamDestination({ ...record }))
    onProgress?.(withIds)
  }
  return saved
}

const STREAM_DESTINATIONS_KEY = ['streaming-destinations']

/** The workspace's saved destinations, each with `id`, `provider`, `label` and `rtmpUrl`. */
export const useSavedDestinations = (enabled: boolean): readonly AnyRecord[] =>
  useQuery({
    queryKey: STREAM_DESTINATIONS_KEY,
    queryFn: async () => listOf((await streamingDestinationsApi.list()).destinations).map(recordOf),
    refetchOnMount: 'always',
    enabled,
  }).data ?? []
