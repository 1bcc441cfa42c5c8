import { translate } from '@/lib/language/translate'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { commentInitials } from '@/stage/overlays/CommentAvatar'
import { findMentions } from '../mentions/mentions'
import { partnerOf, type ChatMessage } from '../messages/chatMessage'
import type { Chat } from '../store/Chat'
import { hasPartnerLeft, mainChannel } from '../store/chatPeople'
import { canActInChat } from '../store/ChatSources'
import { conversationLabel } from '../store/conversations'
import type { ChatDraft } from './chatDraft'

const OWN_COLOR = '#6366F1'

/** What a conversation is called right now. */
export function labelOf(chat: Chat, key: string): string {
  const people = chat.people.get()
  const channel = mainChannel(people, key)
  return conversationLabel(
    channel,
    people,
    chat.conversations.get().get(channel),
    chat.composer.draftOf(key).recipientName,
  )
}

/** Why a draft cannot be sent now, in words for its author; null when it can. */
export function reasonNotToSend(chat: Chat, channel: string, draft: ChatDraft): string | null {
  const { block } = chat.viewer.get()
  if (block) return translate(block)
  if (!chat.room.get().isSnapshotLoaded)
    return draft.replyingTo && translate('Wait for chat to load, or cancel this reply to send your message.')
  return hasPartnerLeft(chat.people.get(), channel)
    ? translate('{name} has left the room. Your draft is saved.', { name: labelOf(chat, channel) })
    : null
}

function quoteOf(quoted: ChatMessage | undefined): ChatMessage['replyTo'] {
  if (!quoted)
    throw new Error(
      translate('This reply is no longer available. Your draft is saved. Cancel the reply and try again.'),
    )
  const { id, user, isDeleted = false, isOxa } = quoted
  return {
    id,
    user,
    isDeleted,
    message: isDeleted ? translate('Message deleted') : quoted.message,
    ...(isOxa && { isOxa }),
  }
}

/** The message of a draft. Throws when something has changed during its upload that keeps it from being sent. */
export function buildChatMessage(chat: Chat, key: string, draft: ChatDraft, count: number): ChatMessage {
  const viewer = chat.viewer.get()
  if (!canActInChat(viewer)) throw new Error(translate('Chat is read-only right now. Your draft is saved.'))
  const reason = reasonNotToSend(chat, key, draft)
  if (reason) throw new Error(reason)
  const channel = mainChannel(chat.people.get(), key)
  const recipientId = partnerOf(channel)
  // By the room's clock: on a device whose own is slow, the message would first appear far up in the list.
  const timestamp = Math.round(getServerNow())
  const id = `${timestamp}-${viewer.id}-${count}`
  return {
    id,
    clientMsgId: id,
    userId: viewer.id,
    accountUserId: viewer.accountUserId,
    user: viewer.name,
    initials: commentInitials({ user: viewer.name }),
    avatar: viewer.avatar,
    color: OWN_COLOR,
    message: draft.text,
    _own: true,
    _pending: true,
    timestamp,
    reactions: [],
    isPinned: false,
    isDeleted: false,
    channel,
    recipientId,
    ...(recipientId && { recipientName: labelOf(chat, key) }),
    mentions: findMentions(draft.text, draft.mentions),
    image: null,
    file: null,
    replyTo: draft.replyingTo ? quoteOf(chat.findMessage(draft.replyingTo)) : null,
  }
}
