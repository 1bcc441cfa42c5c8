import { choiceOf, isRecord, numberOf, recordOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import {
  DEFAULT_LASER_COLOR_ID,
  normalizeLaserColorId,
  type LaserColorId,
} from '@/realtime/room/records/stage/laserPointer'

const STUDIO_SETTINGS_VERSION = 4
export const MAX_INPUT_VOLUME = 200

const LONG_EDGES = { '480p': 854, '720p': 1280, '1080p': 1920 } as const
const CAMERA_RESOLUTIONS = ['480p', '720p', '1080p'] as const
const AUDIO_PROFILES = ['voice', 'music', 'balanced'] as const
const COLOR_MODES = ['auto', 'light', 'dark'] as const
const NOISE_SUPPRESSION_LEVELS = ['soft', 'aggressive'] as const

/** How one person wants camera, microphone and Studio to behave. */
export interface StudioSettings {
  readonly cameraResolution: (typeof CAMERA_RESOLUTIONS)[number]
  readonly mirrorVideo: boolean
  readonly hdVideo: boolean
  readonly noiseSuppression: boolean
  readonly noiseSuppressionLevel: (typeof NOISE_SUPPRESSION_LEVELS)[number]
  readonly echoCancellation: boolean
  readonly autoAdjustMic: boolean
  /** Sends the microphone unprocessed. */
  readonly originalSound: boolean
  readonly bluetoothHeadsetMic: boolean
  readonly audioProfile: (typeof AUDIO_PROFILES)[number]
  /** In percent of what the microphone gives. */
  readonly inputVolume: number
  readonly muteOnJoin: boolean
  readonly cameraOffOnJoin: boolean
  readonly colorMode: (typeof COLOR_MODES)[number]
  readonly muteNotificationSoundsWhileRecording: boolean
  readonly waitingRoomJoinSound: boolean
  readonly laserPointerColor: LaserColorId
  readonly settingsVersion: number
}

export const DEFAULT_STUDIO_DEVICE_SETTINGS: StudioSettings = {
  cameraResolution: '1080p',
  mirrorVideo: true,
  hdVideo: true,
  noiseSuppression: true,
  noiseSuppressionLevel: 'soft',
  echoCancellation: true,
  autoAdjustMic: true,
  originalSound: false,
  bluetoothHeadsetMic: true,
  audioProfile: 'voice',
  inputVolume: 100,
  muteOnJoin: false,
  cameraOffOnJoin: false,
  colorMode: 'dark',
  muteNotificationSoundsWhileRecording: false,
  waitingRoomJoinSound: true,
  laserPointerColor: DEFAULT_LASER_COLOR_ID,
  settingsVersion: STUDIO_SETTINGS_VERSION,
}

/** The lightest microphone processing, for a voice that reaches the others choppy. */
export const CHOPPY_AUDIO_FIX = {
  noiseSuppression: false,
  autoAdjustMic: false,
  originalSound: false,
  echoCancellation: true,
  audioProfile: 'voice',
} as const satisfies Partial<StudioSettings>

/** Whether all of the fix is in force. */
export const isChoppyAudioFixed = (settings: StudioSettings): boolean =>
  Object.entries({ ...settings, ...CHOPPY_AUDIO_FIX }).every(
    ([name, value]) => settings[name as keyof StudioSettings] === value,
  )

const fold = (value: unknown) => trimmedTextOf(value).toLowerCase()

const normalizeAudioProfile = (value: unknown) => choiceOf(fold(value), AUDIO_PROFILES, 'voice')
const normalizeColorMode = (value: unknown) => choiceOf(fold(value), COLOR_MODES, 'dark')
const normalizeCameraResolution = (value: unknown) => choiceOf(fold(value), CAMERA_RESOLUTIONS, '1080p')

/** A level counts only from version 4 on; older records read as "soft". */
function normalizeNoiseSuppressionLevel(settings: AnyRecord) {
  if (numberOf(settings.settingsVersion) < 4) return 'soft'
  return choiceOf(fold(settings.noiseSuppressionLevel), NOISE_SUPPRESSION_LEVELS, 'soft')
}

/** The volume within its range; null for what is no number. An empty value must not silence the microphone. */
function clampInputVolume(value: unknown): number | null {
  const volume = numberOf(value, Number.NaN)
  return Number.isNaN(volume) ? null : Math.min(MAX_INPUT_VOLUME, Math.max(0, volume))
}

/** Early versions stored these two switches as off without the person having chosen so. */
function migrate(stored: AnyRecord): AnyRecord {
  const version = numberOf(stored.settingsVersion)
  const migrated = { ...stored }
  if (version < 1) delete migrated.autoAdjustMic
  if (version < 2 && stored.autoAdjustMic !== false) delete migrated.noiseSuppression
  return migrated
}

/** Reads stored settings of any version, also from a record that holds them under `settings`. */
export function normalizeStudioSettings(value: unknown): StudioSettings {
  const outer = recordOf(value)
  const stored = migrate(isRecord(outer.settings) ? outer.settings : outer)
  const switches = Object.entries(DEFAULT_STUDIO_DEVICE_SETTINGS)
    .filter(([name, fallback]) => typeof fallback === 'boolean' && typeof stored[name] === 'boolean')
    .map(([name]) => [name, stored[name]])
  return {
    ...DEFAULT_STUDIO_DEVICE_SETTINGS,
    ...(Object.fromEntries(switches) as Partial<StudioSettings>),
    cameraResolution: normalizeCameraResolution(stored.cameraResolution),
    noiseSuppressionLevel: normalizeNoiseSuppressionLevel(stored),
    audioProfile: normalizeAudioProfile(stored.audioProfile),
    inputVolume: clampInputVolume(stored.inputVolume) ?? DEFAULT_STUDIO_DEVICE_SETTINGS.inputVolume,
    colorMode: normalizeColorMode(stored.colorMode),
    laserPointerColor: normalizeLaserColorId(stored.laserPointerColor),
    settingsVersion: Math.max(numberOf(stored.settingsVersion), STUDIO_SETTINGS_VERSION),
  }
}

/** Whether the microphone goes without noise suppression and automatic gain, whatever their switches say. */
export const isRawAudio = (settings: StudioSettings): boolean =>
  settings.originalSound || settings.audioProfile === 'music'

/** The longer side of the camera's picture on a computer, in pixels. */
export const cameraLongEdge = ({ cameraResolution, hdVideo }: StudioSettings): number =>
  Math.min(LONG_EDGES[cameraResolution], hdVideo ? Infinity : LONG_EDGES['720p'])

/** What a microphone is opened with. The strength of noise suppression is not: a running one takes it. */
function microphoneProcessingOf(settings: StudioSettings): string {
  const { echoCancellation, bluetoothHeadsetMic, noiseSuppression, autoAdjustMic, audioProfile } = settings
  const processing = isRawAudio(settings) ? 'raw' : [noiseSuppression, autoAdjustMic, audioProfile]
  return JSON.stringify([echoCancellation, bluetoothHeadsetMic, processing])
}

/** Whether a live microphone has to be refreshed to follow the change. */
export const hasAudioProcessingChanged = (before: StudioSettings, after: StudioSettings): boolean =>
  microphoneProcessingOf(before) !== microphoneProcessingOf(after)
