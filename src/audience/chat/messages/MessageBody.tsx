/*
 * Draws the content of a message and the quote of the one that it answers. Messages that
 * isOxaChatMessage accepts go to a component of their own. For the others the text is cut into
 * plain parts, in which links are made, and highlighted mentions, with the attachments below.
 * Mentions and quotes are selected from the chat's live stores, so they follow later changes
 * there.
 */
import { Fragment } from 'react'
import { isOxaChatMessage } from '@/assistant/face/oxaLines'
import { OxaChatMessageBody } from '@/assistant/live/chat/OxaChatMessageBody'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { linkifyText } from '@/stage/overlays/linkifyText'
import { MessageAttachments } from '../attachments/MessageAttachment'
import { splitMessageParts } from '../mentions/mentions'
import { useChat } from '../panel/useChat'
import { mentionsOf } from '../store/chatPeople'
import type { ChatMessage } from './chatMessage'
import { QuotedMessage } from './QuotedMessage'

function MessageText({ message }: { message: ChatMessage }) {
  const parts = useLive(useChat().people, (people) =>
    splitMessageParts(message.message, mentionsOf(people, message)).map((part) => ({
      ...part,
      isViewer: part.type === 'mention' && people.ownIds.includes(part.id),
    })),
  )
  return (
    // A message of thousands of lines must not bury all others.
    <p
      dir="auto"
      className="max-h-[50vh] overflow-y-auto text-sm leading-normal whitespace-pre-wrap wrap-anywhere"
    >
      {parts.map(({ type, value, isViewer }, index) =>
        type === 'text' ? (
          <Fragment key={index}>{linkifyText(value, message.id)}</Fragment>
        ) : (
          <span
            key={index}
            className={cn(
              'rounded-sm box-decoration-clone px-0.5 font-medium',
              isViewer ? 'bg-warning/15 text-warning' : 'bg-primary/12 text-primary',
            )}
          >
            {value}
          </span>
        ),
      )}
    </p>
  )
}

/** Text and attachment of a message. */
export function MessageBody({ message }: { message: ChatMessage }) {
  if (isOxaChatMessage(message)) return <OxaChatMessageBody message={message} />
  // A text of nothing but blanks, as a message with only an attachment may have, draws no empty
  // paragraph.
  return (
    <>
      {message.message.trim() && <MessageText message={message} />}
      <MessageAttachments message={message} />
    </>
  )
}

/** The message that another one answers, as it reads now: it may have been edited or deleted since. */
export function ReplyQuote({
  quote,
  className,
}: {
  quote: NonNullable<ChatMessage['replyTo']>
  className?: string
}) {
  const chat = useChat()
  // The lookup by id finds the message as it is now. If the chat does not have it, the copy that
  // the reply carries is shown instead.
  const quoted = useLive(chat.messages, () => chat.findMessage(quote.id) ?? quote)
  return <QuotedMessage quoted={quoted} className={className} />
}
