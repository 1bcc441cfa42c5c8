import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { safeLink } from '@/lib/safety/safeLink'

const PLAYBACK_FIELDS = [
  'recording_url',
  'recordingUrl',
  'playback_url',
  'playbackUrl',
  'video_url',
  'videoUrl',
]

/** The address that a record names for its playback; empty when it names none. */
export function recordingPlaybackUrl(record: AnyRecord): string {
  const { url, playbackUrl } = recordOf(record.recording)
  return [...PLAYBACK_FIELDS.map((field) => record[field]), url, playbackUrl].map(textOf).find(Boolean) ?? ''
}

/** A playback address that starts some seconds in; null for an address that is no web link. */
export function timestampPlaybackUrl(address: string, seconds: number): string | null {
  const link = safeLink(address)
  if (!link) return null
  const url = new URL(link)
  url.hash = [url.hash.slice(1), `t=${Math.max(0, Math.round(seconds))}`].filter(Boolean).join('&')
  return url.href
}
