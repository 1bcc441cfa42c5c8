import type { MediaUid } from '@protocol/mediaUids'
import type {
  ConnectionStatistics,
  LocalAudioStatistics,
  LocalVideoStatistics,
  NetworkQuality,
  RemoteAudioStatistics,
  RemoteVideoStatistics,
} from './statistics'
import type { LocalTrack, MediaType, RemoteAudioTrack, RemoteVideoTrack } from './tracks'

export type ConnectionState = 'DISCONNECTED' | 'CONNECTING' | 'CONNECTED' | 'RECONNECTING' | 'DISCONNECTING'

export type ClientRole = 'host' | 'audience'

/** One object for each stay in the channel. Somebody who leaves and comes back gets a new one. */
export interface RemoteUser {
  readonly uid: MediaUid
  readonly hasAudio: boolean
  readonly hasVideo: boolean
  /** Only while subscribed. */
  readonly audioTrack?: RemoteAudioTrack | undefined
  readonly videoTrack?: RemoteVideoTrack | undefined
  /** The phone's engine knows of a camera before its picture is proven. */
  readonly cameraAnnounced?: boolean
}

export const VIDEO_STREAM = { HIGH: 0, LOW: 1 } as const
export type VideoStreamType = (typeof VIDEO_STREAM)[keyof typeof VIDEO_STREAM]

export const STREAM_FALLBACK = { NONE: 0, LOW_STREAM: 1, AUDIO_ONLY: 2 } as const
export type StreamFallback = (typeof STREAM_FALLBACK)[keyof typeof STREAM_FALLBACK]

export type UserInfoUpdate =
  | 'mute-audio'
  | 'unmute-audio'
  | 'mute-video'
  | 'unmute-video'
  | 'enable-local-video'
  | 'disable-local-video'
  | 'camera-announced'

export type LeaveReason = 'Quit' | 'ServerTimeOut' | 'BecomeAudience'

export interface MediaException {
  /** 1001 to 1003 warn that the own video is not sent well. */
  code: number
  msg: string
  uid: MediaUid
}

/** What a client tells, with the arguments of each event. */
export interface MediaClientEvents {
  'connection-state-change': [state: ConnectionState, before: ConnectionState, reason?: string]
  'user-joined': [user: RemoteUser]
  'user-left': [user: RemoteUser, reason: string]
  'user-published': [user: RemoteUser, mediaType: MediaType]
  'user-unpublished': [user: RemoteUser, mediaType: MediaType]
  'user-info-updated': [uid: MediaUid, update: UserInfoUpdate]
  /** Levels from 0 to 100; the own uid is among them. */
  'volume-indicator': [levels: { uid: MediaUid; level: number }[]]
  /** The own connection. */
  'network-quality': [quality: NetworkQuality]
  'remote-network-quality': [quality: NetworkQuality & { uid: MediaUid }]
  'stream-fallback': [uid: MediaUid, change: 'fallback' | 'recover']
  'media-reconnect-start': [uid?: MediaUid]
  'media-reconnect-end': [uid?: MediaUid]
  'token-privilege-will-expire': []
  'token-privilege-did-expire': []
  exception: [exception: MediaException]
  'stream-message': [uid: MediaUid, message: Uint8Array]
  /** The last three come only from the phone's own engine. */
  'camera-stopped': [error: unknown]
  'translation-audio-failed': [failure: { uid: MediaUid; listening: boolean; error: string }]
  'native-video-selection-change': []
}

export type MediaClientListener<Name extends keyof MediaClientEvents> = (
  ...details: MediaClientEvents[Name]
) => void

/**
 * One participant of a media channel. A page can have several, each on its own. Calls may be slow
 * or never settle, so callers set a time limit. The functions of `mediaErrors` tell failures apart.
 */
export interface MediaClient {
  readonly uid?: MediaUid | null | undefined
  readonly connectionState: ConnectionState
  readonly remoteUsers: readonly RemoteUser[]
  /** Exactly what is published now. */
  readonly localTracks: readonly LocalTrack[]
  /** Tracks whose publishing has begun and not ended; not every media network tells. */
  readonly pendingLocalTracks?: readonly LocalTrack[]

  /** The client drives the phone's own engine. */
  readonly isNativeEngineClient?: boolean
  /** Who may have a picture: the phone's engine reports one only once it is subscribed. */
  canReceiveVideo?(uid: MediaUid): boolean
  hasTranslationAudioFailure?(): boolean
  retryTranslationAudio?(uid?: MediaUid): void

  setClientRole(role: ClientRole): Promise<void>
  join(appId: string, channel: string, token: string | null, uid?: MediaUid | null): Promise<MediaUid>
  leave(): Promise<void>
  /** The client is not used afterwards. */
  release?(): Promise<void> | void
  renewToken(token: string): Promise<void>

  publish(tracks: LocalTrack | LocalTrack[]): Promise<void>
  unpublish(tracks?: LocalTrack | LocalTrack[]): Promise<void>
  enableDualStream(): Promise<void>
  disableDualStream(): Promise<void>
  setLowStreamParameter(stream: { width: number; height: number; framerate?: number; bitrate?: number }): void

  subscribe(user: RemoteUser, mediaType: 'audio'): Promise<RemoteAudioTrack>
  subscribe(user: RemoteUser, mediaType: 'video'): Promise<RemoteVideoTrack>
  subscribe(user: RemoteUser, mediaType: MediaType): Promise<RemoteAudioTrack | RemoteVideoTrack>
  unsubscribe(user: RemoteUser, mediaType?: MediaType): Promise<void>
  massUnsubscribe?(list: { user: RemoteUser; mediaType?: MediaType }[]): Promise<void>
  setRemoteVideoStreamType(uid: MediaUid, streamType: VideoStreamType): Promise<void>
  setStreamFallbackOption?(uid: MediaUid, fallback: StreamFallback): Promise<void>

  enableAudioVolumeIndicator(): void
  getRTCStats(): ConnectionStatistics
  getLocalAudioStats(): LocalAudioStatistics
  getLocalVideoStats(): LocalVideoStatistics
  getRemoteAudioStats(): Readonly<Record<string, RemoteAudioStatistics>>
  getRemoteVideoStats(): Readonly<Record<string, RemoteVideoStatistics>>
  /** The channel's common clock, to date captions. */
  getNtpWallTimeInMs?(): number

  on<Name extends keyof MediaClientEvents>(event: Name, listener: MediaClientListener<Name>): void
  off<Name extends keyof MediaClientEvents>(event: Name, listener: MediaClientListener<Name>): void
  removeAllListeners(): void
}
