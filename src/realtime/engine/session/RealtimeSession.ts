import type { MediaUid } from '@protocol/mediaUids'
import type { Live } from '@/lib/live/Live'
import type { ConnectionState, MediaClient } from '@/realtime/media/MediaClient'
import type { NetworkQuality } from '@/realtime/media/statistics'
import type {
  LocalAudioTrack,
  LocalVideoTrack,
  RemoteAudioTrack,
  RemoteVideoTrack,
} from '@/realtime/media/tracks'
import type { SubscriptionBudget } from '../subscriptions/budget'
import type { ParticipantTile } from './ParticipantTile'

/** The own microphone and camera; null while one is closed. */
export interface LocalTracks {
  audioTrack: LocalAudioTrack | null
  videoTrack: LocalVideoTrack | null
}

/** This page in the channel, with what it sends. */
export interface LocalRtcUser extends LocalTracks {
  uid: MediaUid
}

/** Another client of the channel. Records are replaced, never changed; a track is there only while it is received. */
export interface RemoteRtcUser {
  uid: MediaUid
  hasAudio: boolean
  hasVideo: boolean
  audioTrack: RemoteAudioTrack | null
  videoTrack: RemoteVideoTrack | null
  cameraAnnounced?: boolean | undefined
}

/** The computer sound of somebody else's screen share. */
export interface RemoteAuxAudio {
  uid: string
  audioTrack: RemoteAudioTrack
  hasVideo: boolean
  ownerUid: string | null
}

/** What a recording would hear at this moment. */
export interface RecordingAudioPublicationState {
  localAudioTrack: LocalAudioTrack | null
  localMuted: boolean
  localAudioPublished: boolean
  localScreenAudioTrack: LocalAudioTrack | null
  localScreenAudioPublished: boolean
  nativeVoice: boolean
  nativeVoicePublished: boolean
  nativeVoiceUsesVoiceUid: boolean
  nativeVoiceOnStage: boolean
  remoteUsers: readonly RemoteRtcUser[]
}

/** A camera or microphone that is not the one the user chose, or none at all. */
export interface CaptureDeviceIssue {
  kind: 'camera' | 'microphone'
  state: 'unavailable' | 'fallback' | (string & {})
  deviceId?: string | null
}

/** What the stage shows, so that the right pictures are received in the right size. */
export interface VideoWishes {
  /** Shown large: screens, the pinned tile, the speaker. */
  highUids?: readonly MediaUid[] | null
  /** Cameras of the neighboring gallery pages. */
  warmUids?: readonly MediaUid[] | null
  totalCameraParticipants?: number
  visibleCameraCount?: number
}

export type JoinOutcome = 'joined' | 'retry' | 'timed-out'

interface ConnectionFacts {
  joined: boolean
  localUser: LocalRtcUser | null
  /** Null until the media network's code is loaded; replaced when a client hangs. */
  rtcClient: MediaClient | null
  connectionState: ConnectionState
  /** An English sentence for the user; translate it where it is shown. */
  error: string | null
  mediaConnectionLost: boolean
  isConnectionRecovering: boolean
  /** Why the page only watches and listens. */
  captureUnavailableReason: string | null
  networkQualities: ReadonlyMap<string, NetworkQuality>
}

interface ReceivingFacts {
  remoteUsers: readonly RemoteRtcUser[]
  activeSpeakerId: string | null
  subscriptionBudget: SubscriptionBudget
  /** Percent from 0 to 200 by uid; 100 when absent. */
  participantPlaybackVolumes: Readonly<Record<string, number>>
  participantPlaybackChange: { channelName: string | null; uid: string; volume: number } | null
}

interface MicrophoneFacts {
  microphoneMutedByUser: boolean
  microphonePendingOn: boolean
  micPermissionDenied: boolean
  micPermissionDeniedDeviceId: string | null
  micTrackDied: boolean
  micRestoring: boolean
  micSilenceRecovery: boolean
  micSilenceFailed: boolean
  micRecoveryProven: boolean
}

interface CameraFacts {
  isCameraOn: boolean
  /** The state of the camera's background or touch-up. */
  backgroundStatus: { pending: boolean; error: string }
  cameraTrackDied: boolean
  cameraStillOfflineAt: number
  cameraPermissionDenied: boolean
  cameraRestoring: boolean
  cameraStarting: boolean
  captureDeviceIssue: CaptureDeviceIssue | null
}

interface ScreenShareFacts {
  isScreenSharing: boolean
  isSharingComputerAudio: boolean
  hasSharedAudio: boolean
  screenShareReconnecting: boolean
  /** The three signals are counters. Each grows when its event happens without the user's doing. */
  screenShareEndedSignal: number
  screenShareRecoveredSignal: number
  sharedAudioEndedSignal: number
  screenTrack: LocalVideoTrack | null
  screenShareUid: MediaUid | null
}

/** Why the page carries the sound in place of the phone's engine. */
export type NativeVoiceFallbackReason =
  | 'permission-check-failed'
  | 'token-refused'
  | 'token-unavailable'
  | 'start-timeout'
  | 'engine-start-failed'
  | 'microphone-lock-failed'
  | 'camera-lock-failed'

/** The way of the sound, as the phone app's own engine reports it. */
export interface NativeAudioRoute {
  kind: string
  label?: string
  headset?: { kind: string; label?: string } | null
  /** The kinds that can be chosen. */
  available?: readonly string[]
}

/** The phone app's own voice engine. In a browser it is off. */
interface NativeVoiceFacts {
  nativeVoiceMode: boolean
  nativeVoiceState: 'off' | 'connecting' | 'permissions' | 'live' | 'reconnecting' | 'failed'
  nativeVoiceSession: number
  nativeVoiceNeedsReconnect: boolean
  nativeVoiceInterrupted: boolean
  nativeVoiceCallInterrupted: boolean
  nativeVoiceSystemMuted: boolean
  nativeVoiceFallbackReason: NativeVoiceFallbackReason | null
  nativeAudioRoute: NativeAudioRoute | null
}

/** What the engine's modules write into its store. */
export interface SessionState
  extends ConnectionFacts, ReceivingFacts, MicrophoneFacts, CameraFacts, ScreenShareFacts, NativeVoiceFacts {}

interface ChannelActions {
  /** One attempt; the engine makes its own. Undefined when it did not run or was overtaken. */
  joinChannel: () => Promise<JoinOutcome | undefined>
  /** Brings media back after `mediaConnectionLost`. */
  rejoinFromTerminal: () => Promise<boolean>
  /** Stops all recovery before the page does its own leave work. This engine never joins again. */
  beginTeardown: () => void
  /** Releases everything. It waits for the network: the caller sets the limit. */
  leaveChannel: (options?: { onCaptureReleased?: () => void }) => Promise<void>
  awaitNativeMeetingInactive: () => Promise<void>
  /** Called by the stage after each change of layout; null when it does not know yet. */
  setDesiredVideoUids: (uids: Iterable<MediaUid> | null, wishes?: VideoWishes) => void
  setParticipantPlaybackVolume: (uid: MediaUid, percent: number) => void
  getRecordingAudioPublicationState: () => RecordingAudioPublicationState
  restoreRecordingAudio: () => Promise<void>
  /** Null while nothing is sent. */
  isPublishingPortraitVideo: () => boolean | null
}

export interface MicrophoneActions {
  toggleMute: (wish?: { muted?: boolean }) => Promise<'pending' | void>
  /** Rejects when the microphone did not come on. */
  unmuteMicrophone: () => Promise<true | 'pending'>
  /** A mute by a host or the system. Rejects when it did not take effect. */
  forceMute: (options?: { preserveRestoreIntent?: boolean; keepCapture?: boolean }) => Promise<void>
  changeMicrophone: (deviceId: string, options?: { force?: boolean }) => Promise<void>
  reconnectMicrophone: () => Promise<unknown>
  /**
   * Applies the stored audio settings; false when they only apply at the next capture. With `anew` the microphone is
   * opened anew also when it has them.
   */
  refreshAudioProcessing: (options?: { anew?: boolean }) => Promise<boolean>
  setNoiseSuppressionLevel: (level: 'soft' | 'aggressive') => Promise<unknown>
  setExternalAudioFocusInterrupted: (
    interrupted: boolean,
    options?: { pausePlayback?: boolean; teardown?: boolean; restoreMic?: boolean; wasMicOn?: boolean },
  ) => Promise<boolean | 'pending'>
  dismissMicPermissionDenied: () => void
  retryMicPermissionDenied: () => Promise<unknown>
}

export interface CameraActions {
  toggleCamera: (options?: { keepOff?: boolean }) => Promise<void>
  forceDisableCamera: () => Promise<void>
  changeCamera: (
    deviceId: string,
    options?: { deliberate?: boolean; preferredId?: string | null },
  ) => Promise<boolean | undefined>
  flipCamera: () => Promise<MediaTrackSettings | undefined>
  dismissCameraPermissionDenied: () => void
  dismissCaptureDeviceIssue: () => void
  retryCaptureDevice: (kind: CaptureDeviceIssue['kind']) => Promise<'failed' | 'still-missing' | undefined>
}

export interface ScreenShareActions {
  /** Returns the share's uid once it is published. */
  startScreenShare: (
    capture?: MediaStream | MediaStreamTrack | null,
    options?: { audioOnly?: boolean; audioQuality?: string },
  ) => Promise<number | undefined>
  stopScreenShare: () => Promise<void>
  stopSharedAudio: () => Promise<boolean>
  /** Sends a still in place of the screen, or the screen again. Rejects when that did not take effect. */
  freezeScreenShare: (isFrozen: boolean) => Promise<void>
}

export interface TranscriptActions {
  flushPendingTranscript: (options?: { awaitAdmission?: boolean; timeoutMs?: number }) => Promise<unknown>
}

export interface NativeVoiceActions {
  /** Returns whether it took effect. With `allowExternal`, a headset also counts as "earpiece". */
  setNativeVoiceRoute: (kind: string, options?: { allowExternal?: boolean }) => Promise<boolean>
  getNativeMicLevel: (() => 'unavailable' | 'muted' | number) | null
}

/** Every action keeps its identity for the engine's life. */
export interface RealtimeActions
  extends
    ChannelActions,
    MicrophoneActions,
    CameraActions,
    ScreenShareActions,
    TranscriptActions,
    NativeVoiceActions {}

/** All that a live screen knows of sound and picture, and all it can do about them. */
export interface RealtimeSession extends SessionState, RealtimeActions {
  channelName: string | null
  isMuted: boolean
  /** The local tile, the other people, then their screens. An unchanged list stays the same object. */
  participants: readonly ParticipantTile[]
  remoteAuxAudio: readonly RemoteAuxAudio[]
  /** Levels from 0 to 100 by uid. One map, changed in place: read it when you need it. */
  speakerVolumes: ReadonlyMap<string, number>
  /** The same levels for whoever follows them. A new level does not make a new session record. */
  speakerLevels: Live<ReadonlyMap<string, number>>
}
