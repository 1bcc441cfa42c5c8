import type { AudioEncoding, MicrophoneOptions } from '@/realtime/media/MediaEngine'

/** The part of the Studio's settings that decides how a microphone is opened. */
export interface AudioProcessingSettings {
  noiseSuppression?: boolean
  noiseSuppressionLevel?: string
  echoCancellation?: boolean
  autoAdjustMic?: boolean
  originalSound?: boolean
  audioProfile?: string
  bluetoothHeadsetMic?: boolean
}

/** What this page can do about noise. */
export interface AudioEnvironment {
  mobileConstrained?: boolean
  desktopFirefox?: boolean
  processorReady?: boolean
  processorUnsupported?: boolean
}

export interface AudioProcessingConfig {
  preferAIDenoiser: boolean
  audioConfig: { AEC: boolean; AGC: boolean; ANS: boolean }
}

/** How one microphone is opened, and whether the AI denoiser is attached afterwards. */
export interface MicrophoneTrackConfig extends Omit<MicrophoneOptions, 'microphoneId'> {
  preferAIDenoiser: boolean
}

const ENCODINGS: Record<string, AudioEncoding> = {
  voice: 'music_standard',
  balanced: 'high_quality',
  music: 'high_quality_stereo',
}
/** Phones that capture at another rate than they encode sound like helium. */
const PHONE_ENCODING: AudioEncoding = { sampleRate: 48_000, bitrate: 32 }

const isRaw = (settings: AudioProcessingSettings) =>
  settings.originalSound === true || settings.audioProfile === 'music'

export const wantsNoiseSuppression = (settings: AudioProcessingSettings): boolean =>
  !isRaw(settings) && settings.noiseSuppression !== false

export const isAiDenoiserEnvironmentSupported = (environment: AudioEnvironment): boolean =>
  !environment.mobileConstrained && !environment.desktopFirefox

/** Who suppresses noise, the AI denoiser or the browser, and what else the browser does to the sound. */
export function resolveAudioProcessingConfig(
  settings: AudioProcessingSettings,
  environment: AudioEnvironment,
): AudioProcessingConfig {
  const isDenoiserUsable =
    isAiDenoiserEnvironmentSupported(environment) &&
    environment.processorReady === true &&
    !environment.processorUnsupported
  const isSuppressing = wantsNoiseSuppression(settings)
  return {
    preferAIDenoiser: isSuppressing && isDenoiserUsable,
    audioConfig: {
      AEC: settings.echoCancellation !== false,
      AGC: !isRaw(settings) && settings.autoAdjustMic !== false,
      ANS: isSuppressing && !isDenoiserUsable,
    },
  }
}

/** All that the settings say about the next microphone. */
export function resolveAudioTrackConfig(
  settings: AudioProcessingSettings,
  environment: AudioEnvironment,
): MicrophoneTrackConfig {
  const { preferAIDenoiser, audioConfig } = resolveAudioProcessingConfig(settings, environment)
  if (environment.mobileConstrained) {
    return { ...audioConfig, preferAIDenoiser, encoderConfig: PHONE_ENCODING, bypassWebAudio: true }
  }
  const profile = isRaw(settings) ? 'music' : (settings.audioProfile ?? 'voice')
  return { ...audioConfig, preferAIDenoiser, encoderConfig: ENCODINGS[profile] ?? ENCODINGS.voice }
}

/** Null for a named profile. */
export const declaredSampleRate = (encoding: AudioEncoding | undefined): number | null =>
  (typeof encoding === 'object' ? encoding.sampleRate : null) ?? null

/** Hands-free Bluetooth sound is too narrow for the AI denoiser, so the browser suppresses its noise. */
export function resolveBluetoothDenoiserBypass<Config extends { ANS?: boolean }>(
  route: string,
  preferAIDenoiser: boolean,
  audioConfig: Config,
): { bypassAIDenoiser: boolean; audioConfig: Config } {
  const bypassAIDenoiser = preferAIDenoiser && isBluetoothRoute(route)
  return { bypassAIDenoiser, audioConfig: bypassAIDenoiser ? { ...audioConfig, ANS: true } : audioConfig }
}

export const isBluetoothRoute = (route: string): boolean => route === 'airpods' || route === 'bluetooth'
