import { readStorageItem } from '../platform/storage'
import { BUILD_ENV } from './buildEnv'

/** Features that this build has or lacks. The setting `ENABLED_FEATURES` switches further ones on. */
export const BUILD_FEATURES = {
  TOKEN_REWARDS: true,
  AI_SOUND_GENERATION: false,
  CONTRACT_ESIGN: false,
  CUSTOM_RTMP_INGEST: false,
  IMPACT_TAB: true,
  SCENES: false,
  OVERLAYS: false,
  ELEMENT_DESIGN_V2: true,
  NATIVE_VOICE: true,
  /** System call integration of the native voice engine on iOS. */
  NATIVE_VOICE_CALLKIT: true,
  NATIVE_VIDEO: true,
  NATIVE_CAMERA_LOOKS: false,
  /** H.264 instead of VP8 for the video that browsers send. */
  WEB_H264: false,

  // Names kept for later: nothing asks for these yet.
  CRYPTO_OVERLAYS: false,
  SCENE_AUTOMATION: false,
  SMS_NOTIFICATIONS: false,
  VIDEO_PUBLISHING: false,
  MICROSOFT_CALENDAR: false,
  CALENDAR_BOOKING: false,
  AFFILIATE_AUTOMATION: false,
  SUMMARY_EMAILS: false,
  GOOGLE_SLIDES_IMPORT: false,
  STAGE_PANEL_ITEM_CONTROLS: false,
  STRIPE_CONNECT: true,
  PERSONAL_ROOM_LINK_CARD: false,
} as const satisfies Record<string, boolean>

type BuildFeature = keyof typeof BUILD_FEATURES

/** Unknown names are off. */
export function isBuildFeatureEnabled(name: string): boolean {
  if (!Object.hasOwn(BUILD_FEATURES, name)) return false
  return BUILD_FEATURES[name as BuildFeature] || !!BUILD_ENV.ENABLED_FEATURES?.split(/[\s,]+/).includes(name)
}

export type WebVideoCodec = 'h264' | 'vp8'

/** The codec for the video that a browser sends; a device can have a preference of its own. */
export function getWebVideoCodec(): WebVideoCodec {
  const preference = readStorageItem('localStorage', 'halvo.webCodec')
  if (preference === 'h264' || preference === 'vp8') return preference
  return isBuildFeatureEnabled('WEB_H264') ? 'h264' : 'vp8'
}

export const AUDIO_FIDELITY = { STANDARD: 'standard', HIGH_FIDELITY: 'high_fidelity' } as const

export type AudioFidelity = (typeof AUDIO_FIDELITY)[keyof typeof AUDIO_FIDELITY]

const DEFAULT_AUDIO_FIDELITY: AudioFidelity = AUDIO_FIDELITY.STANDARD

const AUDIO_PROFILES = {
  standard: 'standard_stereo',
  high_fidelity: 'high_quality_stereo',
} as const satisfies Record<AudioFidelity, string>

export function normalizeAudioFidelity(value: unknown): AudioFidelity {
  return value === AUDIO_FIDELITY.HIGH_FIDELITY ? AUDIO_FIDELITY.HIGH_FIDELITY : DEFAULT_AUDIO_FIDELITY
}

/** The media client's name for how well a microphone is sent. */
export function toAudioProfile(value: unknown): (typeof AUDIO_PROFILES)[AudioFidelity] {
  return AUDIO_PROFILES[normalizeAudioFidelity(value)]
}
