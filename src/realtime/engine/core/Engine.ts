import type { MediaUid } from '@protocol/mediaUids'
import type { Live, LiveRecord, Signal, WritableLive } from '@/lib/live/Live'
import type { MediaClient, MediaClientEvents, MediaClientListener } from '@/realtime/media/MediaClient'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { LocalTrack } from '@/realtime/media/tracks'
import type { LocalTracks, SessionState } from '../session/RealtimeSession'
import type { RealtimeSessionOptions } from '../session/RealtimeSessionOptions'
import type { EngineLife } from './EngineLife'
import type { CameraModule, MicrophoneModule, NativeMediaModule, ScreenShareModule } from './modules'
import type { RecoveryLock } from './recoveryLock'

/** The page's options with every default filled in. */
export type EngineInputs = Required<RealtimeSessionOptions>

/** Listeners and timers that live as long as one main client. */
export interface ClientBinding {
  readonly client: MediaClient
  /** Aborts when the client is replaced or the engine stops; hand it to `addEventListener`. */
  readonly signal: AbortSignal
  readonly on: <Name extends keyof MediaClientEvents>(
    event: Name,
    listener: MediaClientListener<Name>,
  ) => void
  readonly every: (periodMs: number, work: () => void) => void
  /** `isSwap`: a rejoin only exchanges the client, and the session goes on. */
  readonly onUnbind: (cleanUp: (isSwap: boolean) => void) => void
}

/** Why a session's media ended. After "changed" (another channel, disabled, unmounted) the engine may join again. */
export type SessionEndCause = 'left' | 'changed' | 'server' | 'page-closed'

/** What modules listen to. Subscribe once, when the module is made. */
interface EngineEvents {
  readonly clientBound: Signal<[binding: ClientBinding]>
  /** An attempt to join begins: forget the device notices of the last one. */
  readonly joinStarting: Signal
  /** The page is about to leave: stop timers and pending work. Tracks stay open. */
  readonly teardown: Signal
  /** Close what is yours and reset your facts, at once. `leaveChannel` waits for what is given to `waitFor`. */
  readonly sessionEnded: Signal<[cause: SessionEndCause, waitFor: (work: Promise<unknown>) => void]>
  /** A rejoin after a terminal disconnect begins. */
  readonly terminalRejoin: Signal
  /** The page is in front again, after this long in the background. Comes before the checks of the connection. */
  readonly pageReturned: Signal<[awayMs: number]>
  /** Connected again, or back in front: time to check that microphone, camera and playback still work. */
  readonly foregroundCheck: Signal<[reason: string]>
  /** A watchdog's finding, for the diagnostics of phones. */
  readonly mediaWarning: Signal<[message: string, sample: object, alert?: { layer: string; metric: string }]>
}

/** The state that all modules of one media session share. Fields are read at the moment of use, never kept. */
export interface Engine {
  readonly inputs: Live<EngineInputs>
  /** What screens see. */
  readonly state: LiveRecord<SessionState>
  readonly life: EngineLife
  readonly events: EngineEvents
  /** Rejoins and token renewals run one at a time. */
  readonly recoveryLock: RecoveryLock
  /** The current microphone and camera tracks. Call `showLocalTracks` after changing one. */
  readonly tracks: LocalTracks
  /** Tracks whose publication is in doubt; the next reconcile publishes them again. */
  readonly suspectTracks: Set<LocalTrack>
  /** 0 normal, 1 reduced, 2 minimal. The subscription budget follows it. */
  readonly thermalLevel: WritableLive<number>

  /** The media network and the main client; null until the network's code is loaded. */
  media: MediaEngine | null
  client: MediaClient | null
  /** The token in use. */
  token: string | null

  microphone: MicrophoneModule
  camera: CameraModule
  share: ScreenShareModule | null
  /** Null outside the phone app, and until the first join has loaded it. */
  native: NativeMediaModule | null
  loadNative(): Promise<void>

  /** The client's uid, else the one the page asked for. */
  localUid(): MediaUid | null
  /** A member of a live audience sends nothing. */
  isAudience(): boolean
  isConnected(): boolean
  /** The client receives no sound: the page holds it, or the phone's engine plays it beside a web client. */
  isAudioHeld(): boolean
  isAuthoritativeLocalTrack(track: LocalTrack): boolean
  /** Copies `tracks` into `localUser`, when there is one. */
  showLocalTracks(): void
  /** Take it before the first wait. It tells whether client and session are still the same and nobody is leaving. */
  guard(): () => boolean
  /** A new client for the current mode. */
  buildClient(): MediaClient

  /** Brings the list of remote users and the subscriptions in line with the client. */
  reconcileRemoteUsers(reason: string): Promise<void>
  /** Checks the own tracks and publishes again what the client lost. */
  reconcileLocalPublish(reason: string): Promise<void>
}
