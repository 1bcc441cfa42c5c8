import { Fragment } from 'react'
import { isOxaChatMessage } from '@/assistant/face/oxaLines'
import { OxaChatMessageBody } from '@/assistant/live/chat/OxaChatMessageBody'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { linkifyText } from '@/stage/overlays/linkifyText'
import { MessageAttachments } from '../attachments/MessageAttachment'
import { splitMessageParts } from '../mentions/mentions'
import { useChat } from '../panel/useChat'
import { mentionsOf } from '../store/chatPeople'
import type { ChatMessage } from './chatMessage'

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
  const t = useTranslation()
  const chat = useChat()
  const { user, words, isDeleted } = useLive(chat.messages, () => {
    const quoted = chat.findMessage(quote.id) ?? quote
    return { user: quoted.user, words: quoted.message, isDeleted: quoted.isDeleted }
  })
  return (
    <p
      className={cn(
        'line-clamp-2 border-l-2 border-primary/60 pl-2 text-xs text-muted-foreground wrap-anywhere',
        className,
      )}
    >
      <span className="font-medium text-foreground/80">
        {t('Replying to {name}:', { name: user || t('Participant') })}
      </span>{' '}
      {isDeleted ? t('Message deleted') : words || t('Attachment')}
    </p>
  )
}
