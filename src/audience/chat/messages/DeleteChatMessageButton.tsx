import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { cutText } from '@protocol/fields'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { CardAction } from './CardAction'
import type { ChatMessage } from './chatMessage'

type DeleteOutcome = { ok?: boolean; reason?: string } | undefined

interface DeleteChatMessageButtonProps {
  message: Pick<ChatMessage, 'id' | 'message'>
  onDelete: (messageId: string) => Promise<DeleteOutcome>
}

function describeRefusal(outcome: DeleteOutcome): string {
  if (outcome?.reason === 'not_allowed') return text('You don’t have permission to delete this message.')
  if (outcome?.reason === 'store_unavailable')
    return text('The room couldn’t save the deletion. Please try again.')
  return text('Couldn’t confirm the deletion. Please try again.')
}

/** Asks, deletes a message for everybody, and says so when the room did not. */
export function DeleteChatMessageButton({ message, onDelete }: DeleteChatMessageButtonProps) {
  const t = useTranslation()
  const [isDeleting, setIsDeleting] = useState(false)
  async function remove() {
    const isConfirmed = await confirmDialog({
      title: text('Delete this chat message?'),
      description: text('This message will be removed for everyone who can see it.'),
      subject: cutText(message.message, 80),
      confirmLabel: text('Delete message'),
      cancelLabel: text('Keep message'),
      tone: 'danger',
      icon: 'chat',
    })
    if (!isConfirmed) return
    setIsDeleting(true)
    const outcome = await Promise.resolve(message.id)
      .then(onDelete)
      .catch(() => undefined)
    setIsDeleting(false)
    if (!outcome?.ok) toast.error(t(describeRefusal(outcome)))
  }
  return (
    <CardAction
      icon={Trash2}
      label={t('Delete message')}
      disabled={isDeleting}
      className="hover:text-destructive"
      onClick={() => void remove()}
    />
  )
}
