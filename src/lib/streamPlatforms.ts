import { text } from './language/text'
import { BUILD_ENV } from './settings/buildEnv'

/** Where a room can be streamed to, in the order shown. The managed one is set up by the server and needs no key. */
export const STREAM_PLATFORMS = [
  { id: 'halvo_cdn', name: text('Halvo Webinar CDN'), color: '#00c853', managed: true },
  { id: 'youtube', name: text('YouTube Live'), color: '#FF0000', managed: false },
  { id: 'facebook', name: text('Facebook Live'), color: '#1877F2', managed: false },
  { id: 'twitch', name: 'Twitch', color: '#9146FF', managed: false },
  { id: 'linkedin', name: 'LinkedIn Live', color: '#0A66C2', managed: false },
  { id: 'x', name: 'X Live', color: '#F4F4F5', managed: false },
  { id: 'custom', name: text('Custom RTMP'), color: '#6a1fbf', managed: false },
] as const

export type StreamPlatform = (typeof STREAM_PLATFORMS)[number]
export type StreamPlatformId = StreamPlatform['id']
export type RtmpPlatform = Exclude<StreamPlatformId, 'halvo_cdn'>

/** The platform with this id; one that is not known counts as a custom server. */
export const streamPlatformOf = (id: string): StreamPlatform =>
  STREAM_PLATFORMS.find((platform) => platform.id === id) ?? STREAM_PLATFORMS[6]

/** The server of each platform where that is the same for everybody. */
export const DEFAULT_INGEST_URLS: Partial<Record<StreamPlatformId, string>> = {
  youtube: BUILD_ENV.YOUTUBE_INGEST_URL,
  facebook: BUILD_ENV.FACEBOOK_INGEST_URL,
  twitch: BUILD_ENV.TWITCH_INGEST_URL,
  linkedin: BUILD_ENV.LINKEDIN_INGEST_URL,
}

/** Where a host finds their stream key. */
export const STREAM_DASHBOARD_URLS: Partial<Record<StreamPlatformId, string>> = {
  youtube: BUILD_ENV.YOUTUBE_DASHBOARD_URL,
  facebook: BUILD_ENV.FACEBOOK_DASHBOARD_URL,
  twitch: BUILD_ENV.TWITCH_DASHBOARD_URL,
  linkedin: BUILD_ENV.LINKEDIN_DASHBOARD_URL,
  x: BUILD_ENV.X_DASHBOARD_URL,
}

export const STREAM_STATUS_LABELS: Readonly<Record<string, string>> = {
  active: text('Active'),
  connecting: text('Connecting'),
  error: text('Error'),
  inactive: text('Inactive'),
}

export const RTMP_INGEST_UNAVAILABLE_MESSAGE = text(
  'RTMP ingest endpoint creation requires a connected backend ingest provider and is currently unavailable.',
)

/** Whether a destination is on air. */
export const isStreamActive = ({ status }: { status: string }): boolean =>
  status === 'active' || status === 'live'
