/*
 * Feeds the summary dialog with the messages of the current talk only, updated live as the chat
 * goes on.
 */
import { ChatSummaryDialog } from '@/assistant/studio-ai/ChatSummaryDialog'
import type { DialogProps } from '../../../places/Place'
import { useTalkMessages } from '../talkMessages'

export default function StudioChatSummary({ isOpen, onClose }: DialogProps) {
  const messages = useTalkMessages()
  return <ChatSummaryDialog open={isOpen} onOpenChange={onClose} messages={messages} />
}
