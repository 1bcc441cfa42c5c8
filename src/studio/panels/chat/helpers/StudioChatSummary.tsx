import { ChatSummaryDialog } from '@/assistant/studio-ai/ChatSummaryDialog'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../../../places/Place'
import { useStudio } from '../../../state/useStudio'
import { chatOf } from '../chatOf'

export default function StudioChatSummary({ isOpen, onClose }: DialogProps) {
  const messages = useLive(chatOf(useStudio()).messages)
  return <ChatSummaryDialog open={isOpen} onOpenChange={onClose} messages={messages} />
}
