/*
 * Connects the general chat panel to this studio: its chat, the person's notice preferences,
 * whether they are the host, and the menu of chat tools.
 */
import { ChatPanel } from '@/audience/chat/panel/ChatPanel'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { chatOf, chatPreferencesOf } from './chatOf'
import { ChatHelpersMenu } from './helpers/ChatHelpersMenu'

/** The chat tab of the side panel. */
export default function StudioChatPanel() {
  const studio = useStudio()
  return (
    <ChatPanel
      chat={chatOf(studio)}
      preferences={chatPreferencesOf(studio)}
      isHost={useStudioRole().isHost}
      tools={<ChatHelpersMenu />}
    />
  )
}
