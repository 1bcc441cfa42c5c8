import type {
  LocalAudioTrack,
  LocalVideoTrack,
  RemoteAudioTrack,
  RemoteVideoTrack,
} from '@/realtime/media/tracks'

/** One picture of the stage: the own camera, somebody else's, or a screen. An unchanged tile stays the same object. */
export interface ParticipantTile {
  /** The media uid as text; "screen-{uid}" for a screen. */
  id: string
  rawUid: string
  kind: 'camera' | 'screen-share'
  isScreenShare: boolean
  ownerUid: string | null
  /** Missing on the local tile. */
  participantId?: string
  ownerParticipantId: string | null
  name: string
  avatar: string | null
  isLocal: boolean
  isMuted: boolean
  isActive: boolean
  isCameraOn: boolean
  isSpeaking: boolean
  videoTrack: LocalVideoTrack | RemoteVideoTrack | null
  audioTrack: LocalAudioTrack | RemoteAudioTrack | null

  /* The rest is known of remote cameras only. */
  role?: string | null
  isHost?: boolean
  accountUserId?: string | null
  callInterrupted?: boolean
  /** The room lists the person, but their media have never arrived. */
  isConnecting?: boolean
  /** The room still lists the person, but their media are gone or their connection is broken. */
  isReconnecting?: boolean
  isCameraAnnounced?: boolean
  /** The picture was dropped because the own connection is too poor. */
  isVideoFallback?: boolean
  /** The picture is subscribed and has stayed away in spite of repairs. */
  isVideoNotArriving?: boolean
}
