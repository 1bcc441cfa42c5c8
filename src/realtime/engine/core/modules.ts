import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalAudioTrack, LocalTrack } from '@/realtime/media/tracks'
import type {
  CameraActions,
  MicrophoneActions,
  NativeVoiceActions,
  ScreenShareActions,
} from '../session/RealtimeSession'

/* What joining, recovering and leaving ask of the modules that own the devices. */

/**
 * A microphone or camera follows the user's wish by itself: it opens, publishes, recovers and reports. The join does
 * not wait for it, so an open permission prompt or a hanging device keeps nobody out of the room.
 */
export interface DeviceModule {
  /** Whether the user wants the device on. The wish outlives disconnects and changes of channel. */
  isWanted(): boolean
  /** Takes the prejoin's choice and shows it, without touching the device. */
  setWish(isOn: boolean): void
  /**
   * Brings the device in line with the wish: opens it, replaces a dead capture, publishes again what the client lost
   * or what is suspect, and does what had to wait. Does nothing unless joined and connected. Never rejects.
   */
  reconcile(reason: string): Promise<void>
  /** Lets go of the device at once and keeps the wish; the next `reconcile` opens it again. */
  release(): void
  /** A capture is being opened or published. */
  isBusy(): boolean
}

export interface MicrophoneModule extends DeviceModule {
  readonly actions: MicrophoneActions
}

export interface CameraModule extends DeviceModule {
  readonly actions: CameraActions
}

/** The phone app's own engine. While it runs, `microphone` and perhaps `camera` of the session are its modules. */
export interface NativeMediaModule {
  /** Whether the engine also carries pictures, through clients of its own. */
  readonly carriesVideo: boolean
  /** Decides, before a join, what it carries. */
  choose(): void
  createClient(): MediaClient
  createScreenClient(): MediaClient
  setRoute: NativeVoiceActions['setNativeVoiceRoute']
  readMicLevel: NonNullable<NativeVoiceActions['getNativeMicLevel']>
  /** Whether the engine's call has joined and may send. */
  isOnStage(): boolean
  /** After the end of a session: settles when the phone has let go of the microphone. */
  whenCaptureReleased(): Promise<void>
}

export interface ScreenShareModule {
  readonly actions: ScreenShareActions
  /** The uid of the own share, also while it is only reserved. */
  ownUid(): string | null
  sound(): {
    track: LocalAudioTrack | null
    client: MediaClient | null
    suspectTracks: ReadonlySet<LocalTrack>
  }
}
