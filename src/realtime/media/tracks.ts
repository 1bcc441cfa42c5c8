import type { MediaUid } from '@protocol/mediaUids'
import type { AudioProcessor, VideoProcessor } from './effects'

export type MediaType = 'audio' | 'video'

export interface PlayOptions {
  fit?: 'cover' | 'contain' | 'fill'
  mirror?: boolean
}

export interface EncoderConfiguration {
  width?: number
  height?: number
  frameRate?: number
  /** In kilobits per second, like its upper limit. */
  bitrateMin?: number
  bitrateMax?: number
}

/** What all tracks have in common. To note something about one, use it as a weak map's key. */
export interface MediaTrack {
  readonly trackMediaType: MediaType
  readonly isPlaying: boolean
  getMediaStreamTrack(): MediaStreamTrack
  stop(): void
}

export interface LocalTrackEvents {
  /** The capture ended by itself: unplugged, or stopped by the browser. Not after `close`. */
  'track-ended': []
}

export interface LocalTrack extends MediaTrack {
  readonly muted: boolean
  readonly enabled: boolean
  /** Silences or blackens for the others, while the device stays open. */
  setMuted(muted: boolean): Promise<void>
  /** False closes the device, true opens it again. */
  setEnabled(enabled: boolean): Promise<void>
  /** Ends the capture for good. */
  close(): void
  on<Name extends keyof LocalTrackEvents>(event: Name, listener: () => void): void
  off<Name extends keyof LocalTrackEvents>(event: Name, listener: () => void): void
}

export interface LocalAudioTrack extends LocalTrack {
  readonly processorDestination: AudioProcessor
  pipe(processor: AudioProcessor): AudioProcessor
  unpipe(): void
  play(): void
  /** In percent of what the microphone gives. */
  setVolume(volume: number): void
  /** From 0 to 1. */
  getVolumeLevel(): number
}

export interface LocalVideoTrack extends LocalTrack {
  readonly processorDestination: VideoProcessor
  pipe(processor: VideoProcessor): VideoProcessor
  unpipe(): void
  play(element: HTMLElement, options?: PlayOptions): void
  setEncoderConfiguration(configuration: EncoderConfiguration): Promise<void>
  setOptimizationMode(mode: 'motion' | 'detail' | 'balanced'): Promise<void>
  /** The same track with another source. */
  replaceTrack(track: MediaStreamTrack, stopOldTrack: boolean): Promise<void>
  /** The browser's sender of the large (0) or the small (1) picture, where the network has one for each. */
  getRTCRtpTransceiver?(stream: 0 | 1): RTCRtpTransceiver | undefined
  /** Another device in place. Only a camera that the media engine opened itself can do this. */
  setDevice?(deviceId: string): Promise<void>
}

interface RemoteTrack extends MediaTrack {
  getUserId(): MediaUid
}

export interface RemoteAudioTrack extends RemoteTrack {
  play(): void
  /** From 0 to 1. */
  getVolumeLevel(): number
  /** In percent; up to 200 makes somebody louder than they are. */
  setVolume(volume: number): void
  setPlaybackDevice(deviceId: string): Promise<void>
  /** The sound itself, as it arrives; null ends it. */
  setAudioFrameCallback?(callback: ((buffer: AudioBuffer) => void) | null, frameSize?: number): void
  /** A translated voice in the phone's engine: whether that has confirmed or given up playing it. */
  isPlaybackConfirmed?(): boolean
  hasPlaybackFailed?(): boolean
  retryPlayback?(): void
}

export interface RemoteVideoTrack extends RemoteTrack {
  play(element: HTMLElement, options?: PlayOptions): void
  /** Once for each subscription. */
  on(event: 'first-frame-decoded', listener: () => void): void
  off(event: 'first-frame-decoded', listener: () => void): void
}
