/*
 * Shows the room's chat and sends new messages through the shared meeting state. `LabChat` takes
 * the history from that state and draws one `Message` for each entry, while the form hands new
 * text to `emitChatMessage`. No copy of the messages is kept here: delivery marks and deletions
 * show up when the history changes.
 */
import { MessageSquare, SendHorizontal } from 'lucide-react'
import { useEffect, useRef, type FormEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Input } from '@/components/ui/Input'
import { cn } from '@/lib/look/classNames'
import type { RoomChatMessage } from '../records/chat/chatMessages'
import { useMeetingState } from '../useMeetingState'
import { LabPanel } from './LabPanel'

/**
 * Takes what it needs from the meeting state itself, so the list only passes the message. Own
 * messages stand on the right without a name.
 */
function Message({ message }: { message: RoomChatMessage }) {
  const { retryChat, isOwn } = useMeetingState((room) => ({
    retryChat: room.retryChat,
    isOwn: room.participantId === message.userId,
  }))
  // Without `_delivery` the status line is left out. "failed" shows the stored error and any other
  // value reads "Sending…"; the retry button needs `_retryable` as well and passes on the same
  // message id.
  const { _delivery, _deliveryError, _retryable } = message
  return (
    <li className={cn('flex flex-col gap-0.5', isOwn ? 'items-end' : 'items-start')}>
      {!isOwn && <span className="px-1 text-xs text-muted-foreground">{message.userName}</span>}
      <p
        className={cn(
          'max-w-[85%] rounded-2xl px-3 py-2 text-sm wrap-anywhere',
          isOwn ? 'bg-primary text-primary-foreground' : 'bg-muted',
        )}
      >
        {message.isDeleted ? 'Deleted' : message.message}
      </p>
      {_delivery && (
        <span
          className={cn(
            'px-1 text-xs',
            _delivery === 'failed' ? 'text-destructive' : 'text-muted-foreground',
          )}
        >
          {_delivery === 'failed' ? _deliveryError : 'Sending…'}
          {_retryable && (
            <button type="button" className="focus-ring ml-2 underline" onClick={() => retryChat(message.id)}>
              Retry
            </button>
          )}
        </span>
      )}
    </li>
  )
}

export function LabChat() {
  const { messages, send, ownId, ownName } = useMeetingState((room) => ({
    messages: room.chatHistory,
    send: room.emitChatMessage,
    ownId: room.participantId ?? '',
    ownName: room.participantName ?? '',
  }))
  const list = useRef<HTMLUListElement>(null)
  // Runs after the new row is in the page, so `scrollHeight` includes it. It depends on the count
  // alone: a deletion mark or a changed delivery state does not pull a reader back down. The ref
  // is null while the empty state is shown.
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
  }, [messages.length])

  const submit = (event: FormEvent<HTMLFormElement>) => {
    // Keeps the browser from submitting the form and loading the page anew.
    event.preventDefault()
    const form = event.currentTarget
    const text = String(new FormData(form).get('message') as string | null).trim()
    // Text of spaces alone is empty after `trim` and is not sent.
    if (!text) return
    const sender = { userId: ownId, userName: ownName }
    // The id is made here, before sending. It identifies the message as the list key and for a
    // retry.
    send({ id: crypto.randomUUID(), ...sender, channel: 'Everyone', message: text, timestamp: Date.now() })
    // The input keeps its own value, so resetting the form empties it. This does not wait for
    // delivery, as a failure is shown with the message.
    form.reset()
  }

  return (
    <LabPanel title="Chat" className="order-1 max-h-120 lg:order-none lg:max-h-none">
      {messages.length === 0 ? (
        <EmptyState
          icon={MessageSquare}
          title="No messages yet"
          message="What you write reaches everybody in the room."
          className="flex-1 justify-center"
        />
      ) : (
        <ul
          ref={list}
          aria-label="Messages"
          className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-4"
        >
          {messages.map((message) => (
            <Message key={message.id} message={message} />
          ))}
        </ul>
      )}
      <form onSubmit={submit} className="flex gap-2 border-t p-3">
        <Input name="message" aria-label="Message" placeholder="Write to everybody" autoComplete="off" />
        <Button type="submit" size="icon" aria-label="Send">
          <SendHorizontal aria-hidden />
        </Button>
      </form>
    </LabPanel>
  )
}
