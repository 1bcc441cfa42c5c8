/*
 * Draws one chat message as a card with avatar, head line, quote, text or editor, reactions and
 * actions. The message comes in as a prop, while whatever depends on the viewer is selected from
 * the chat's live stores: whether this card is being edited, whether it is the viewer's own and
 * whether it names them. Setting chat.editing to a message's id therefore turns the body of that
 * card into the editor. A deleted message keeps its card and head but loses everything below them
 * to a short notice.
 */
import { Pin } from 'lucide-react'
import { memo } from 'react'
import { OxaAvatar, OxaNameTag } from '@/assistant/face/OxaOrb'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { formatTimeOfDay } from '@/lib/time/formats'
import { CommentAvatar } from '@/stage/overlays/CommentAvatar'
import { useChat } from '../panel/useChat'
import { ReactionPills } from '../reactions/ReactionPills'
import { isOwnMessage, mentionsViewer } from '../store/chatPeople'
import { ChatDeliveryStatus } from './ChatDeliveryStatus'
import { timeOfMessage, type ChatMessage } from './chatMessage'
import { HostMark } from './HostMark'
import { MessageActions } from './MessageActions'
import { MessageBody, ReplyQuote } from './MessageBody'
import { MessageEditor } from './MessageEditor'

/** The browser skips cards out of sight. It also clips them, so those in use are excepted. */
const SKIPPED_OFF_SCREEN =
  '[contain-intrinsic-size:auto_3rem] [content-visibility:auto] focus-within:[content-visibility:visible] hover:[content-visibility:visible] has-aria-expanded:[content-visibility:visible]'

/**
 * The line above the text, with name, host mark, time and the marks for pinned, edited and
 * unconfirmed messages. A message without a user name is shown as from a 'Participant'. Deleting a
 * message drops its 'edited' mark but not its pin mark.
 */
function MessageHead({ message }: { message: ChatMessage }) {
  const t = useTranslation()
  // Only the holder is taken here. Retry calls get() at the click, so it reaches the room that is
  // current then, not the one at the time of drawing.
  const { room } = useChat()
  return (
    <header className="flex flex-wrap items-baseline gap-x-2 text-xs text-muted-foreground">
      <span className="max-w-[65%] truncate text-sm font-semibold text-foreground">
        {message.isOxa ? <OxaNameTag /> : message.user || t('Participant')}
      </span>
      <HostMark message={message} />
      <span className="tabular-nums">{formatTimeOfDay(timeOfMessage(message))}</span>
      {message.isPinned && (
        <span className="font-medium text-primary">
          <Pin aria-hidden className="mr-0.5 inline size-3 align-[-1px]" />
          {t('Pinned')}
        </span>
      )}
      {message.edited && !message.isDeleted && <span>{t('edited')}</span>}
      <ChatDeliveryStatus message={message} onRetry={(id) => room.get().retryChat(id)} />
    </header>
  )
}

/** The card of one message. It reads by itself what it shows, so that nothing else in the chat draws it again. */
export const ChatMessageItem = memo(function ChatMessageItem({ message }: { message: ChatMessage }) {
  const t = useTranslation()
  const chat = useChat()
  // The selector reduces the edited id to a yes or no for this card: when editing moves from one
  // message to another, the answer changes only for those two.
  const isEditing = useLive(chat.editing, (id) => id === message.id)
  // Both answers depend on the people as well as on the message, so the card's colours can change
  // while its message prop stays the same.
  const { isOwn, namesViewer } = useLive(chat.people, (people) => ({
    isOwn: isOwnMessage(people, message),
    namesViewer: mentionsViewer(people, message),
  }))
  // Actions refer to a message that the room has, so a pending or failed one gets none; the retry
  // for a failed one stands in the head. A message with neither _pending nor _delivery counts as
  // accepted.
  const isAccepted = !message._pending && message._delivery !== 'failed'
  return (
    <article
      data-chat-message
      className={cn(
        'group/card relative flex gap-2.5 rounded-xl border border-border/60 bg-card px-3 py-2.5',
        SKIPPED_OFF_SCREEN,
        isOwn && 'border-indigo-500/25 bg-indigo-500/10',
        namesViewer && 'border-warning/40 bg-warning/8',
        message.isDeleted && 'border-dashed border-border bg-transparent',
      )}
    >
      {message.isOxa ? (
        <OxaAvatar size={32} />
      ) : (
        <CommentAvatar
          msg={message}
          className={cn('mt-0.5', isOwn && 'bg-indigo-500 bg-none', message.isDeleted && 'opacity-50')}
        />
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <MessageHead message={message} />
        {message.isDeleted ? (
          <p className="text-sm text-muted-foreground italic">{t('Message deleted')}</p>
        ) : (
          <>
            {message.qaQuestion && (
              <p className="line-clamp-3 border-l-2 border-success/60 pl-2 text-xs text-muted-foreground wrap-anywhere">
                {t('Re: {question}', { question: message.qaQuestion })}
              </p>
            )}
            {message.replyTo && <ReplyQuote quote={message.replyTo} />}
            {isEditing ? <MessageEditor message={message} /> : <MessageBody message={message} />}
            {!isEditing && !!message.reactions?.length && <ReactionPills message={message} />}
            {!isEditing && isAccepted && <MessageActions message={message} isOwn={isOwn} />}
          </>
        )}
      </div>
    </article>
  )
})
