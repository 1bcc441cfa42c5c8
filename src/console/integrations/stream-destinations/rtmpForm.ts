import type { RtmpDestination } from '@/components/streaming/savedDestinations'
import { DEFAULT_INGEST_URLS, type RtmpPlatform, streamPlatformOf } from '@/lib/streamPlatforms'

/** The editor's values. `id` is empty for a draft; the key is only ever what was typed. */
export interface RtmpDestinationForm extends Omit<RtmpDestination, 'provider' | 'isReadOnly'> {
  streamKey: string
}

export type FieldState = 'needed' | 'check' | 'filled' | 'saved' | 'optional'
export type RtmpField = 'label' | 'rtmpUrl' | 'streamKey'

type Destinations = readonly RtmpDestination[]

const nameOf = (platform: RtmpPlatform) => streamPlatformOf(platform).name

/** The platform's name, with the first number from 2 on that makes it a new one. */
function nextRtmpDestinationLabel(platform: RtmpPlatform, destinations: Destinations): string {
  const taken = new Set(destinations.map(({ label }) => label.trim()))
  let label: string = nameOf(platform)
  for (let number = 2; taken.has(label); number += 1) label = `${nameOf(platform)} ${number}`
  return label
}

export const rtmpFormFromDestination = (
  platform: RtmpPlatform,
  saved: RtmpDestination,
): RtmpDestinationForm => ({
  id: saved.id,
  label: saved.label || nameOf(platform),
  rtmpUrl: saved.rtmpUrl || (DEFAULT_INGEST_URLS[platform] ?? ''),
  streamKey: '',
  enabled: saved.enabled,
  hasStreamKey: saved.hasStreamKey,
})

export const newRtmpDraft = (platform: RtmpPlatform, destinations: Destinations): RtmpDestinationForm => ({
  id: '',
  label: nextRtmpDestinationLabel(platform, destinations),
  rtmpUrl: DEFAULT_INGEST_URLS[platform] ?? '',
  streamKey: '',
  enabled: true,
  hasStreamKey: false,
})

/** Whether the form is a draft in which nothing was changed. */
export function isPristineRtmpDraft(
  form: RtmpDestinationForm,
  platform: RtmpPlatform,
  destinations: Destinations,
): boolean {
  const fresh = newRtmpDraft(platform, destinations)
  return (['id', 'label', 'rtmpUrl', 'streamKey', 'enabled'] as const).every(
    (field) => form[field] === fresh[field],
  )
}

/** How each field stands, and whether the form can be saved. */
export function checkRtmpForm({ label, rtmpUrl, streamKey, hasStreamKey }: RtmpDestinationForm) {
  const addressWhenTyped = /^rtmps?:\/\/\S+$/i.test(rtmpUrl.trim()) ? 'filled' : 'check'
  const keyWhenBlank = hasStreamKey ? 'saved' : 'needed'
  const states: Record<RtmpField, FieldState> = {
    label: label.trim() ? 'filled' : 'optional',
    rtmpUrl: rtmpUrl.trim() ? addressWhenTyped : 'needed',
    streamKey: streamKey.trim() ? 'filled' : keyWhenBlank,
  }
  return { states, isReady: states.rtmpUrl === 'filled' && states.streamKey !== 'needed' }
}

/** A blank key is left out, which keeps the saved one. */
export const rtmpSavePayload = (
  platform: RtmpPlatform,
  { label, rtmpUrl, enabled, streamKey }: RtmpDestinationForm,
) => ({
  provider: platform,
  label: label.trim() || nameOf(platform),
  rtmpUrl: rtmpUrl.trim(),
  enabled,
  ...(streamKey.trim() && { streamKey: streamKey.trim() }),
})
