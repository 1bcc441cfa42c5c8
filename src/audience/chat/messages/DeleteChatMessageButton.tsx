/*
 * Draws the delete button of a message and runs what follows a click. The user is asked first;
 * after a yes the id goes to onDelete, and any answer but ok becomes an error with a text for the
 * user. The request runs through useAction, whose busy flag disables the button.
 */
import { Trash2 } from 'lucide-react'
import { cutText } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { CardAction } from './CardAction'
import type { ChatMessage } from './chatMessage'

/**
 * Here undefined stands for a request that threw, was rejected or brought no answer.
 */
type DeleteOutcome = { ok?: boolean; reason?: string } | undefined

interface DeleteChatMessageButtonProps {
  message: Pick<ChatMessage, 'id' | 'message'>
  onDelete: (messageId: string) => Promise<DeleteOutcome>
}

/**
 * Whatever is not one of the two known reasons, undefined included, gets the last text. It says
 * only that the deletion is unconfirmed, since a request can succeed although its answer is lost.
 */
function describeRefusal(outcome: DeleteOutcome): string {
  if (outcome?.reason === 'not_allowed') return text('You don’t have permission to delete this message.')
  if (outcome?.reason === 'store_unavailable')
    return text('The room couldn’t save the deletion. Please try again.')
  return text('Couldn’t confirm the deletion. Please try again.')
}

/** Asks, deletes a message for everybody, and says so when the room did not. */
export function DeleteChatMessageButton({ message, onDelete }: DeleteChatMessageButtonProps) {
  const t = useTranslation()
  const remove = useAction(async () => {
    // Starting from a resolved promise puts the call of onDelete inside the chain, so an error
    // that it throws at once ends in the same catch as a rejection.
    const outcome = await Promise.resolve(message.id)
      .then(onDelete)
      .catch(() => undefined)
    if (!outcome?.ok) throw new Error(describeRefusal(outcome))
  })
  async function ask() {
    const isConfirmed = await confirmDialog({
      title: text('Delete this chat message?'),
      description: text('This message will be removed for everyone who can see it.'),
      subject: cutText(message.message, 80),
      confirmLabel: text('Delete message'),
      cancelLabel: text('Keep message'),
      tone: 'danger',
      icon: 'chat',
    })
    if (isConfirmed) await remove.run()
  }
  return (
    <CardAction
      icon={Trash2}
      label={t('Delete message')}
      disabled={remove.isBusy}
      className="hover:text-destructive"
      onClick={() => void ask()}
    />
  )
}
