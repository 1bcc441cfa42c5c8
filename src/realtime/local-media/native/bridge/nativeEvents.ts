import type { QualityGrade } from '@/realtime/media/statistics'

/** Events of the phone's engine name the own user by this uid. */
export const NATIVE_LOCAL_UID = 0
export const NATIVE_AUDIO_LEVEL_MAX = 255

/** States of a remote picture or sound, and why they changed, in the engine's numbers. */
export const MEDIA_STATE = { STOPPED: 0, STARTING: 1, DECODING: 2 } as const
export const STATE_REASON = {
  LOCAL_MUTED: 3,
  LOCAL_UNMUTED: 4,
  REMOTE_MUTED: 5,
  REMOTE_UNMUTED: 6,
  REMOTE_OFFLINE: 7,
  IN_BACKGROUND: 12,
} as const

/** Where the sound goes, and who holds it. */
export interface NativeRouteReport {
  kind?: string
  label?: string
  headset?: { kind: string; label?: string } | null
  available?: string[]
  ownership?: { phoneCall?: boolean; held?: boolean; otherCall?: boolean }
}

export interface NativeInterruption {
  began?: boolean
  systemMuted?: boolean
  ownershipBegan?: boolean
  phoneCall?: boolean
  /** Rises with every event, so that an older event that arrives late can be recognized. */
  seq?: number
  sdkState?: number
  sdkReason?: number
}

export interface FrameSize {
  width: number
  height: number
}

export interface NativeVideoStats extends Partial<FrameSize> {
  fps?: number
  kbps?: number
  captureFps?: number
  loss?: number
  decoderFps?: number
}

export interface MediaStateEvent {
  uid: number
  state: number
  reason: number
}

export interface PublishedEvent {
  uid: number
  kind: 'audio' | 'video'
  published?: boolean
  source?: string
}

interface CameraFailure {
  code?: string | number
  reason?: string | number
}

export type NativeSpeakers = readonly { uid: number; level: number }[]

interface EventFields {
  callAvailable: object
  state: { state: 'reconnecting' | 'live' | 'failed'; reason?: string; sdkReason?: number }
  micState: { muted?: boolean; reason?: string }
  interruption: NativeInterruption
  error: { sdkReason?: number }
  route: NativeRouteReport
  tokenWillExpire: object
  volumes: { speakers?: NativeSpeakers }
  userJoined: { uid: number }
  userLeft: { uid: number; reason?: number }
  remoteVideoState: MediaStateEvent
  remoteAudioState: MediaStateEvent
  remotePublished: PublishedEvent
  firstFrame: FrameSize & { uid: number }
  videoSize: FrameSize & { uid: number }
  localVideoStats: NativeVideoStats
  remoteVideoStats: NativeVideoStats & { uid: number }
  rtcStats: { rtt?: number; sendKbps?: number; receiveKbps?: number; users?: number }
  networkQuality: { uid: number; uplink: QualityGrade; downlink: QualityGrade }
  streamMessage: { uid: number; payload: string }
  connectionState: { state: number; reason?: number }
  sdkError: { code?: number }
  cameraFailed: CameraFailure
  pictureInPicture: { active: boolean }
  screenShareEnded: object
  screenConnection: { connected: boolean }
  screenTokenWillExpire: object
}

/** What the phone's engine tells. An event of a call carries that call's session number. */
export type NativeEvents = { [Name in keyof EventFields]: EventFields[Name] & { session?: number } }
