import { buildChatMessage, reasonNotToSend } from '@/audience/chat/composer/buildChatMessage'
import { privateChannel } from '@/audience/chat/messages/chatMessage'
import { canActInChat } from '@/audience/chat/store/ChatSources'
import type { Studio } from '../../state/Studio'
import { chatOf } from './chatOf'

/** Sends the host a private message from this person. False for the host, and where the chat does not allow it. */
export function writeToHost(studio: Studio, text: string): boolean {
  const chat = chatOf(studio)
  const { currentHostId, emitChatMessage } = studio.room.get()
  if (!currentHostId || studio.role.get().isHost) return false
  const channel = privateChannel(currentHostId)
  const draft = { ...chat.composer.draftOf(channel), text, mentions: [], replyingTo: null }
  if (!canActInChat(chat.viewer.get()) || reasonNotToSend(chat, channel, draft)) return false
  emitChatMessage(buildChatMessage(chat, channel, draft, 0))
  return true
}
