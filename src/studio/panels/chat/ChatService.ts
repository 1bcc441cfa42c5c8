/*
 * Runs the chat's background work for as long as the component stands, and renders nothing. On
 * mounting it restores the drafts, then follows messages, requests for private conversations and
 * unread counts under one abort signal. Each message that is followed may become a chat command, a
 * spoken line, a chime or a desktop notice. On unmounting the signal stops the watchers and the
 * drafts are handed back to the provider.
 */
import { useEffect, useEffectEvent } from 'react'
import { CHAT_MESSAGE_EVENT } from '@/audience/chat/commands/chatCommands'
import type { ChatDraft } from '@/audience/chat/composer/chatDraft'
import { chatConversationKey, EVERYONE, type ChatMessage } from '@/audience/chat/messages/chatMessage'
import { noticeKindOf, playChatChime, showChatDesktopNotice } from '@/audience/chat/notices/chatNotices'
import { isOwnMessage, mainChannel } from '@/audience/chat/store/chatPeople'
import { followMessages } from '@/audience/chat/store/followMessages'
import { translate } from '@/lib/language/translate'
import { readOut } from '@/lib/platform/readOut'
import { useChatComposerDraft } from '@/realtime/room/ChatComposerProvider'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'
import { watch } from '../../state/watch'
import { chatOf, chatPreferencesOf } from './chatOf'
import { chatTabStateOf } from './chatTab'
import { keepReadMarks } from './keepReadMarks'

function announce(studio: Studio, message: ChatMessage): void {
  const { people, composer } = chatOf(studio)
  const settings = chatPreferencesOf(studio).get()
  const channel = mainChannel(people.get(), chatConversationKey(message, people.get().self.id) ?? '')
  // Only messages to everyone go out as this event, so a private message cannot act as a command.
  // Listeners read the words from `text`, hence the copy of `message`.
  if (channel === EVERYONE)
    window.dispatchEvent(
      new CustomEvent(CHAT_MESSAGE_EVENT, { detail: { message: { ...message, text: message.message } } }),
    )

  const kind = noticeKindOf(message, people.get(), settings)
  const { isPanelOpen, tab } = studio.panels.get()
  // All four must hold: an open panel on another conversation, or a page in a hidden browser tab,
  // still counts as not seen.
  const isOnScreen = isPanelOpen && tab === 'chat' && composer.get().channel === channel && !document.hidden
  if (isOnScreen && !isOwnMessage(people.get(), message))
    readOut(
      `${message.user || translate('Participant')}: ${message.message.trim() || translate('Sent an attachment')}`,
    )
  // A message on screen has been read out above if somebody else wrote it, and needs no chime or
  // notice as well.
  if (!kind || isOnScreen) return
  if (settings.sound) playChatChime(kind)
  if (settings.desktop)
    showChatDesktopNotice(message, kind, () => {
      // Picks the conversation before opening the panel, so the panel opens on the message that
      // the notice was about.
      composer.show(channel)
      studio.panels.openPanel('chat')
    })
}

function followChat(studio: Studio, signal: AbortSignal): void {
  const chat = chatOf(studio)
  const { panels } = studio
  keepReadMarks(studio, signal)
  followMessages(chat, (message) => announce(studio, message), signal)
  const openPrivate = (person: { id: string; name: string } | null) => {
    if (!person) return
    chat.composer.openPrivate(person)
    // Takes the request away once it is served; the check above turns away the null that remains.
    panels.clearDirectMessage()
  }
  watch(panels, ({ directMessage }) => directMessage, openPrivate, signal)
  // Adds up all conversations: 2 unread from everyone and 3 in a private one make 5 on the tab.
  const countUnread = (unread: ReadonlyMap<string, number>) =>
    chatTabStateOf(studio).patch({ unread: [...unread.values()].reduce((sum, count) => sum + count, 0) })
  watch(chat.unread, (unread) => unread, countUnread, signal)
}

/** What the chat does while its panel is closed. Drafts outlive the page, as when somebody is sent to the waiting room. */
export default function ChatService(): null {
  const studio = useStudio()
  const [kept, keep] = useChatComposerDraft<ChatDraft>(studio.entry.get().room.key)
  // An effect event reads the kept drafts without making them a dependency. Otherwise handing
  // drafts back could restart the effect and all its watchers.
  const restoreDrafts = useEffectEvent(() => chatOf(studio).composer.restore(kept))
  useEffect(() => {
    const mounted = new AbortController()
    restoreDrafts()
    followChat(studio, mounted.signal)
    return () => {
      mounted.abort()
      // Passes the function that reads the drafts, not the drafts themselves.
      keep(chatOf(studio).composer.get)
    }
  }, [studio, keep])
  return null
}
