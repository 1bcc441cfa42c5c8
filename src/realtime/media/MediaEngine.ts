import type {
  BackgroundProcessor,
  CheckedExtension,
  EffectExtension,
  NoiseSuppressionProcessor,
  TouchUpProcessor,
} from './effects'
import type { MediaClient } from './MediaClient'
import type { EncoderConfiguration, LocalAudioTrack, LocalTrack, LocalVideoTrack } from './tracks'

/** How well sound is sent: a named profile, or one's own. */
export type AudioEncoding =
  | 'speech_standard'
  | 'music_standard'
  | 'standard_stereo'
  | 'high_quality'
  | 'high_quality_stereo'
  | { sampleRate?: number; bitrate?: number; stereo?: boolean }

export interface MicrophoneOptions {
  microphoneId?: string
  /** Echo cancellation, automatic gain and noise suppression of the browser. */
  AEC?: boolean
  AGC?: boolean
  ANS?: boolean
  /** Sends the capture as it is; such a track takes no effect. */
  bypassWebAudio?: boolean
  encoderConfig?: AudioEncoding
}

export interface CameraOptions {
  cameraId?: string
  facingMode?: 'user' | 'environment'
  encoderConfig?: EncoderConfiguration
  optimizationMode?: 'motion' | 'detail' | 'balanced'
}

export interface EngineEvents {
  'audio-context-state-changed': [state: string, before: string | undefined]
}

/** The media network of a page: makes clients and tracks. `loadMediaEngine` gives it. */
export interface MediaEngine {
  /** "live" knows an audience, which sends nothing. */
  createClient(options: { mode: 'live' | 'rtc'; codec: 'vp8' | 'h264' }): MediaClient
  checkSystemRequirements(): boolean

  createMicrophoneAudioTrack(options?: MicrophoneOptions): Promise<LocalAudioTrack>
  createCameraVideoTrack(options?: CameraOptions): Promise<LocalVideoTrack>
  /** Wraps a capture of the page's own; closing the track ends the capture, too. */
  createCustomAudioTrack(options: {
    mediaStreamTrack: MediaStreamTrack
    encoderConfig?: AudioEncoding
  }): LocalAudioTrack
  createCustomVideoTrack(options: { mediaStreamTrack: MediaStreamTrack }): LocalVideoTrack
  /** A picture of the screen, and its sound when "auto" asks for it and the person shares it. */
  createScreenVideoTrack(
    options: { encoderConfig?: '1080p_1' | EncoderConfiguration; optimizationMode?: 'motion' | 'detail' },
    withAudio?: 'auto' | 'disable',
  ): Promise<LocalVideoTrack | [LocalVideoTrack, LocalAudioTrack]>
  /** Whether pictures arrive within the time. */
  checkVideoTrackIsActive?(track: LocalTrack, timeoutMs?: number): Promise<boolean>

  /** Each is loaded at its first use. Call `registerExtensions` before making processors. */
  loadNoiseSuppression(): Promise<CheckedExtension<NoiseSuppressionProcessor>>
  loadVirtualBackground(): Promise<CheckedExtension<BackgroundProcessor>>
  loadTouchUp(): Promise<EffectExtension<TouchUpProcessor>>
  registerExtensions(extensions: EffectExtension<unknown>[]): void
  setParameter(name: string, value: unknown): void

  /** 0 tells everything, 4 nothing. */
  setLogLevel(level: number): void
  /** Called when the browser keeps remote sound silent until somebody touches the page. */
  onAutoplayFailed?: (() => void) | undefined
  resumeAudioContext(): void
  /** The page has no track left: frees the audio device. The next track takes it again. */
  closeAudioContext?(): void
  on<Name extends keyof EngineEvents>(event: Name, listener: (...details: EngineEvents[Name]) => void): void
  off<Name extends keyof EngineEvents>(event: Name, listener: (...details: EngineEvents[Name]) => void): void
}
