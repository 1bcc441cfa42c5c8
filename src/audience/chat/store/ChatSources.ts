import type { Live } from '@/lib/live/Live'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { PersonTile } from '../../directory/peopleSources'

/** Who reads and writes on this page, and what they may do right now. */
export interface ChatViewer {
  id: string
  uid: string
  name: string
  avatar: string | null
  accountUserId: string | null
  /** The assistant is in the room and takes their requests. */
  commandsOxa: boolean
  /** Pins, features, bans and deletes what others wrote. */
  moderates: boolean
  /** False once the person is on their way out of the room. */
  isPresent: boolean
  /** Why the room's rules keep them from writing; see `chatBlockOf`. */
  block: string | null
}

/** Whether the viewer may write, reply and react now. */
export const canActInChat = ({ isPresent, block }: ChatViewer): boolean => isPresent && !block

/** What the chat needs of a room's client. */
export type ChatRoom = Pick<
  MeetingStateValue,
  | 'meetingId'
  | 'snapshot'
  | 'breakoutSession'
  | 'isSnapshotLoaded'
  | 'chatHistory'
  | 'shadowBannedParticipants'
  | 'featuredComment'
  | 'emitChatMessage'
  | 'retryChat'
  | 'emitMessageReaction'
  | 'emitEditMessage'
  | 'emitDeleteMessage'
  | 'emitPinMessage'
  | 'emitFeatureComment'
  | 'emitShadowBanParticipant'
>

/** What a page hands its chat. */
export interface ChatSources {
  room: Live<ChatRoom>
  media: Live<{ participants: readonly PersonTile[] }>
  viewer: Live<ChatViewer>
}

/** What the viewer did, for those who count engagement. */
export type ChatActivity = 'message-sent' | 'reaction-given' | 'reaction-received'
