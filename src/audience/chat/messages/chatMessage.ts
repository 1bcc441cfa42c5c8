import { CHAT_LIST_LIMIT, type RoomChatMessage } from '@/realtime/room/records/chat/chatMessages'
import type { ChatMention } from '../mentions/mentions'

/** The key of the room's own conversation. A private one is "dm:" and the other person's participant id. */
export const EVERYONE = 'Everyone'

export interface ChatAttachmentFile {
  url: string
  name: string
  size: number | null
  type: string | null
}

/** A message with the fields that the chat shows. */
export interface ChatMessage extends RoomChatMessage {
  user?: string
  /** Only for people who ran the room when they wrote the message. */
  senderRole?: string
  accountUserId?: string | null
  avatar?: string | null
  timestamp?: number | null
  mentions?: ChatMention[]
  image?: string | null
  file?: ChatAttachmentFile | null
  replyTo?: { id: string; user?: string; message?: string; isDeleted?: boolean; isOxa?: true } | null
  recipientName?: string
  /** The question that a host's private answer refers to. */
  qaQuestion?: string
  isOxa?: boolean
}

/** The key of the private conversation with somebody. */
export const privateChannel = (participantId: string): string => `dm:${participantId}`

/** The other person of a private conversation; null for any other. */
export const partnerOf = (channel: string): string | null =>
  (channel.startsWith('dm:') && channel.slice(3)) || null

/** The conversation that a message belongs to for this reader; null when it is none of theirs. */
export function chatConversationKey(
  message: ChatMessage | null | undefined,
  viewerId: string,
): string | null {
  if (!message) return EVERYONE
  const { userId, recipientId, channel } = message
  if (!recipientId && (!channel || channel === EVERYONE)) return EVERYONE
  if (userId && recipientId) {
    if (userId === viewerId) return privateChannel(recipientId)
    return recipientId === viewerId ? privateChannel(userId) : null
  }
  const partner = partnerOf(channel ?? '')
  if (partner !== viewerId) return partner && channel
  return userId && userId !== viewerId ? privateChannel(userId) : null
}

/** When the room accepted a message; until then, when it was sent. */
export const timeOfMessage = ({ serverTs, id }: ChatMessage): number =>
  serverTs || Number(id.split('-')[0]) || 0

/** The newest messages in the order of their times. Each stays the object that it is. */
export const orderChatMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages
    .toSorted((one, other) => timeOfMessage(one) - timeOfMessage(other) || one.id.localeCompare(other.id))
    .slice(-CHAT_LIST_LIMIT)
