/*
 * Puts together the chat column and hands the chat object to everything inside through context.
 * The composer's channel decides which conversation is open; it is first turned into the main
 * channel of that person, and the tabs and the message list both follow the result. The
 * notification button keeps its own open state and feeds its dialog from the live preferences.
 */
import { Bell } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { ComposerBar } from '../composer/ComposerBar'
import { CardAction } from '../messages/CardAction'
import type { ChatNotificationPreferences } from '../notices/chatNotificationSettings'
import { ChatNotificationSettingsDialog } from '../notices/ChatNotificationSettingsDialog'
import type { Chat } from '../store/Chat'
import { mainChannel } from '../store/chatPeople'
import { ConversationTabs } from './ConversationTabs'
import { MessageList } from './MessageList'
import { NewConversation } from './NewConversation'
import { ChatContext } from './useChat'

/**
 * The preferences' save can be passed on as a bare function because it closes over its store and
 * doesn't use "this".
 */
function NotificationsButton({
  preferences,
  isHost = false,
}: Pick<ChatPanelProps, 'preferences' | 'isHost'>) {
  const t = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <CardAction
        icon={Bell}
        label={t('Notification Settings')}
        className="size-8"
        onClick={() => setIsOpen(true)}
      />
      <ChatNotificationSettingsDialog
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        isHost={isHost}
        settings={useLive(preferences)}
        onSave={preferences.save}
      />
    </>
  )
}

interface ChatPanelProps {
  chat: Chat
  preferences: ChatNotificationPreferences
  isHost?: boolean
  /** Buttons of other features beside the conversations, such as the translator. */
  tools?: ReactNode
}

/** The chat of a room: its conversations, the messages of one of them, and the composer. It fills a column. */
export function ChatPanel({ chat, preferences, isHost, tools }: ChatPanelProps) {
  const key = useLive(chat.composer, (state) => state.channel)
  // The composer may write under another id of the same person, while the messages are listed
  // under one main channel. This value is also the key of the message list, so switching
  // conversations mounts a new list with its paging and end state reset.
  const channel = useLive(chat.people, (people) => mainChannel(people, key))
  return (
    <ChatContext value={chat}>
      <div className="flex shrink-0 items-center gap-0.5 border-b pr-2">
        <ConversationTabs shown={channel} />
        {tools}
        <NewConversation />
        <NotificationsButton preferences={preferences} isHost={isHost} />
      </div>
      <MessageList key={channel} channel={channel} />
      <ComposerBar />
    </ChatContext>
  )
}
