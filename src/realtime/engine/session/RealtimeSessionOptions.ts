import type { MediaUid } from '@protocol/mediaUids'
import type { BackgroundChoice } from '@/components/backgrounds/backgroundChoice'
import type { ClientRole } from '@/realtime/media/MediaClient'
import type { MediaSeatAnswer } from '@/realtime/room/client/actions/RoomActions'
import type { ParticipantMap } from '@/realtime/room/records/participants/MeetingParticipant'
import type { CaptionDraft } from '@/realtime/speech/CaptionMessage'
import type { TranscriptSink } from '../transcript/TranscriptAdmission'

/** Somebody whom the room expects in the media channel. The room's participant records fit. */
export interface MediaPresence {
  agoraUid?: MediaUid | null
  callInterrupted?: boolean
  connectionState?: string
}

type MaybeToken = string | null | undefined

/** What a live page tells its media engine. Every member may change at any time; the latest is used. */
export interface RealtimeSessionOptions {
  /** The engine joins by itself as soon as `enabled`, `channelName` and `appId` are set. */
  enabled: boolean
  channelName: string | null
  appId: string | null
  /** Read at each attempt to join. A new one while joined is handed to the running client. */
  token?: string | null
  uid?: MediaUid | null
  /** "live" knows an audience, which sends nothing. Default "rtc". */
  mode?: 'live' | 'rtc'
  /** Default "host". */
  role?: ClientRole
  /** Fetches a fresh media token, for the page's own uid or that of its screen share. */
  onTokenExpiring?: ((channelName: string, uid: MediaUid | null) => MaybeToken | Promise<MaybeToken>) | null
  /** Fetches the token of the phone's own voice engine. Without it that engine is not used. */
  nativeVoiceToken?: ((channelName: string, uid: MediaUid) => Promise<object>) | null
  /** Asks the room whether this page still holds its seat, so that two devices do not push each other out in turns. */
  confirmMediaSeat?: (() => MediaSeatAnswer | Promise<MediaSeatAnswer>) | null
  /** Whether the page is in its room. Media that are lost try again as soon as it is back there. Default true. */
  isInRoom?: boolean
  meetingId?: string | null

  /** The choices of the prejoin screen; followed until the first join begins. Default on. */
  initialMicOn?: boolean
  initialCameraOn?: boolean
  /** The camera's background. No camera is sent until it is `ready`; a new `revision` tries a failed one again. */
  background?: { choice: BackgroundChoice | null; ready: boolean; revision: number } | null
  /** Whether the page may open a microphone at all. Default true. */
  microphoneAllowed?: boolean
  /** The user muted everybody's sound. It is still received. */
  speakerMuted?: boolean
  /** No remote sound is received while this is set. */
  audioHeld?: boolean
  /** False receives no remote pictures. Default true. */
  videoEnabled?: boolean
  /** False for an engine that shares its page with another one: it then ignores the page's lifecycle. Default true. */
  ownsPage?: boolean

  /** The room's people by media uid: names, roles, avatars and mute marks of the tiles. */
  participants?: ParticipantMap
  /** Who gets a tile before their media has arrived, by media uid. */
  presenceByUid?: Readonly<Record<string, MediaPresence>>
  localDisplayName?: string | null
  localAvatar?: string | null
  /** Participant ids of the people in the green room. */
  greenRoomParticipants?: readonly string[]
  /** Hosts and co-hosts see and hear the green room; of the others only those who are in it themselves. */
  runsRoom?: boolean
  /** Remote people who get no tile for now, by uid; their media is still received. */
  heldBackTiles?: 'all' | ReadonlySet<string> | null

  /** Gets every piece of recognized speech at once, drafts too. */
  onCaptionDraft?: ((draft: CaptionDraft) => void) | null
  /** Gets each finished sentence, and stores it. */
  onTranscript?: TranscriptSink | null
}
