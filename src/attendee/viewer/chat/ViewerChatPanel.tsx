/*
 * Draws the chat log with a composer below it. `ViewerChatPanel` drops deleted messages, finds
 * what each reply quotes and hands every message to a memoised row. The composer works on a live
 * draft owned by the caller, so the text does not depend on this panel staying mounted.
 * `useFollowedLog` keeps the log at its end unless the reader has scrolled up. Sending, retrying
 * and deleting all go out through callbacks.
 */
import { Lock, MessagesSquare, Pin, SendHorizontal } from 'lucide-react'
import { type ComponentProps, type FormEvent, memo, useEffect, useRef } from 'react'
import { isOxaChatMessage } from '@/assistant/face/oxaLines'
import { OxaAvatar, OxaNameTag } from '@/assistant/face/OxaOrb'
import { OxaChatMessageBody } from '@/assistant/live/chat/OxaChatMessageBody'
import { ChatDeliveryStatus } from '@/audience/chat/messages/ChatDeliveryStatus'
import type { ChatMessage } from '@/audience/chat/messages/chatMessage'
import { DeleteChatMessageButton } from '@/audience/chat/messages/DeleteChatMessageButton'
import { HostMark } from '@/audience/chat/messages/HostMark'
import { QuotedMessage } from '@/audience/chat/messages/QuotedMessage'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Input } from '@/components/ui/Input'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import type { WritableLive } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { formatTimeOfDay } from '@/lib/time/formats'
import { linkifyText } from '@/stage/overlays/linkifyText'
import type { Addressee } from '../../room/ViewerChat'
import { ChatCommandsHelp } from './ChatCommandsHelp'
import { isPrivateMessage } from './privateMessages'

/**
 * Requested by the first row that has an image or a file, so a chat of plain text does without
 * this code.
 */
const Attachments = lazyExtra(async () => ({
  default: (await import('@/audience/chat/attachments/MessageAttachment')).MessageAttachments,
}))

/** Whoever has scrolled up farther than this is reading, and is left where they are. */
const NEAR_END_PX = 120

export interface ViewerChatPanelProps {
  /** Oldest first. */
  messages: readonly ChatMessage[]
  /** The message that somebody is writing. */
  typed: WritableLive<string>
  /** Returns whether the message was taken. */
  onSend: (text: string) => boolean
  /** Whoever alone reads what is sent. */
  addressee?: Addressee | null
  onEveryone?: () => void
  onRetry: (messageId: string) => void
  onDelete: (messageId: string) => Promise<{ ok?: boolean; reason?: string }>
  canModerateChat: boolean
  /** The host has turned chat off for attendees. */
  disabled: boolean
}

type RowProps = Pick<ViewerChatPanelProps, 'onRetry' | 'onDelete' | 'canModerateChat'> & {
  message: ChatMessage
  /** The message that this one answers. */
  quoted?: ComponentProps<typeof QuotedMessage>['quoted'] | null
}

/**
 * The assistant's messages get an avatar and a tag instead of a name. Anyone else without a name
 * is shown as a viewer.
 */
function Sender({ message, isPrivate }: { message: ChatMessage; isPrivate: boolean }) {
  const t = useTranslation()
  return (
    <p className="flex max-w-[85%] items-center gap-1.5 px-1 text-xs font-medium text-muted-foreground">
      {message.isOxa && <OxaAvatar size={20} />}
      {message.isOxa ? <OxaNameTag /> : <span className="truncate">{message.user || t('Viewer')}</span>}
      <HostMark message={message} />
      {isPrivate && (
        <span className="flex shrink-0 items-center gap-1 text-warning">
          <Lock aria-hidden className="size-3" />
          {t('Private message')}
        </span>
      )}
    </p>
  )
}

/**
 * Memoised so that a new message need not redraw the older rows. This works only while the caller
 * passes the same `onRetry` and `onDelete` functions from render to render.
 */
const MessageRow = memo(function MessageRow({
  message,
  quoted,
  canModerateChat,
  onRetry,
  onDelete,
}: RowProps) {
  const t = useTranslation()
  const locale = useUiLocale()
  const { _own: isOwn, qaQuestion } = message
  const isPrivate = isPrivateMessage(message)
  // A message that is still pending or that failed to send offers no delete button, not even to a
  // moderator. Otherwise its sender and moderators get one.
  const isDeletable = !message._pending && message._delivery !== 'failed' && (isOwn || canModerateChat)
  // The server's time is preferred. The message's own timestamp stands in until there is one.
  const sentAt = message.serverTs ?? message.timestamp
  // An attendee's own messages carry no sender line, except private ones, which need it for the
  // private mark. The delete button fades out only for fine pointers, until hover or focus,
  // because a touch screen has no hover to bring it back.
  return (
    <li className={cn('group flex flex-col gap-1', isOwn ? 'items-end' : 'items-start')}>
      {(!isOwn || isPrivate) && <Sender message={message} isPrivate={isPrivate} />}
      <div className={cn('flex w-full items-center gap-1', isOwn && 'flex-row-reverse')}>
        <div
          className={cn(
            'flex max-w-[85%] flex-wrap items-end justify-end gap-x-2 rounded-2xl px-3 py-2 text-sm',
            isOwn ? 'rounded-br-md bg-primary/25' : 'rounded-tl-md bg-foreground/7',
            isPrivate && 'ring-1 ring-warning/40',
          )}
        >
          {isPrivate && qaQuestion && (
            <p className="mb-1 line-clamp-2 basis-full text-xs text-muted-foreground">
              {t('Re: {question}', { question: qaQuestion })}
            </p>
          )}
          {quoted && <QuotedMessage quoted={quoted} className="mb-1 basis-full" />}
          {isOxaChatMessage(message) ? (
            <OxaChatMessageBody message={message} />
          ) : (
            message.message && (
              <p
                dir="auto"
                className="max-h-[50vh] min-w-0 grow overflow-y-auto whitespace-pre-wrap wrap-anywhere"
              >
                {linkifyText(message.message, `simple-${message.id}`)}
              </p>
            )
          )}
          {(message.image || message.file) && (
            <div className="min-w-0 basis-full">
              <LoadBoundary>
                <Attachments message={message} />
              </LoadBoundary>
            </div>
          )}
          {message.isPinned && (
            <span className="mr-auto text-[11px] font-medium text-primary">
              <Pin aria-hidden className="mr-0.5 inline size-3 align-[-1px]" />
              {t('Pinned')}
            </span>
          )}
          {isOwn && <ChatDeliveryStatus message={message} onRetry={onRetry} />}
          <time className="text-[11px] text-muted-foreground tabular-nums">
            {formatTimeOfDay(sentAt, { locale })}
          </time>
        </div>
        {isDeletable && (
          <span className="group-focus-within:opacity-100 group-hover:opacity-100 pointer-fine:opacity-0">
            <DeleteChatMessageButton message={message} onDelete={onDelete} />
          </span>
        )}
      </div>
    </li>
  )
})

type ComposerProps = Pick<ViewerChatPanelProps, 'typed' | 'onSend' | 'addressee' | 'onEveryone' | 'disabled'>

function Composer({ typed, onSend, addressee, onEveryone, disabled }: ComposerProps) {
  const t = useTranslation()
  // Read here and not in the panel, so that a keystroke redraws the composer and leaves the
  // message list alone.
  const draft = useLive(typed)
  const invitation = addressee
    ? t('Message {name} privately', { name: addressee.name })
    : t('Message everyone...')
  const send = (event: FormEvent) => {
    event.preventDefault()
    // A draft of spaces is never sent, and "  hi " goes out as "hi". The field is emptied only if
    // `onSend` returns true, so a message that was not taken stays there to be tried again.
    if (draft.trim() && onSend(draft.trim())) typed.set('')
  }
  // With an addressee, a lock button leads back to writing to everyone. Its type has to be
  // 'button', or pressing it would submit the form. Enter submits as usual, while Shift+Enter is
  // cancelled and does nothing.
  return (
    <form onSubmit={send} className="flex gap-2 border-t p-2 pb-[max(0.5rem,env(safe-area-inset-bottom))]">
      {addressee && (
        <Button
          type="button"
          variant="outline"
          size="icon"
          className="text-warning"
          aria-label={t('Message everyone')}
          title={t('Message everyone')}
          onClick={onEveryone}
        >
          <Lock aria-hidden />
        </Button>
      )}
      <Input
        name="viewer-chat-message"
        autoComplete="off"
        data-1p-ignore
        data-lpignore="true"
        enterKeyHint="send"
        aria-label={t('Chat message')}
        placeholder={disabled ? t('Chat is disabled') : invitation}
        disabled={disabled}
        value={draft}
        onChange={(event) => typed.set(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && event.shiftKey && event.preventDefault()}
      />
      <Button type="submit" size="icon" aria-label={t('Send')} disabled={disabled || !draft.trim()}>
        <SendHorizontal aria-hidden />
      </Button>
    </form>
  )
}

/** Keeps the log at its end as messages come, and as the panel opens. */
function useFollowedLog(last: ChatMessage | undefined) {
  const log = useRef<HTMLDivElement>(null)
  // A ref, as scrolling should not cause a render. It starts as true, so the log opens at its
  // newest message.
  const isAtEnd = useRef(true)
  useEffect(() => {
    const box = log.current
    if (!box) return undefined
    // Somebody who has just sent a message wants to see it, so their own pending message brings
    // the log down even if they had scrolled up.
    if (last?._own && last._pending) isAtEnd.current = true
    // The observer reports once when it starts on a visible box, and again when the box changes
    // size, as when a hidden panel opens. It watches the box and not its contents, so a new
    // message is followed only because the effect runs again for a new `last`.
    const observer = new ResizeObserver(() => isAtEnd.current && box.scrollTo({ top: box.scrollHeight }))
    observer.observe(box)
    return () => observer.disconnect()
  }, [last])
  const onScroll = () => {
    const box = log.current
    // A hidden box has no height and would give a false reading, so the old answer is kept. With a
    // scroll height of 2000 and a box of 600, a scroll position of 1300 leaves 100 and counts as
    // the end, while 1200 leaves 200 and does not.
    if (box?.clientHeight) isAtEnd.current = box.scrollHeight - box.scrollTop - box.clientHeight < NEAR_END_PX
  }
  // Shaped to be spread onto the scrolling element, which needs both the ref and the handler.
  return { ref: log, onScroll }
}

/** The room's chat as an attendee sees it, with one line to write in. */
export function ViewerChatPanel({
  messages,
  typed,
  onSend,
  disabled,
  addressee,
  onEveryone,
  ...row
}: ViewerChatPanelProps) {
  const t = useTranslation()
  const shown = messages.filter(({ isDeleted }) => !isDeleted)
  // Given the last visible message, so deleting the newest one also makes the log settle again.
  const log = useFollowedLog(shown.at(-1))
  const count = shown.length
  // Searches all messages, deleted ones included, so a quote reflects the original's present
  // state. If the original is not in the list, the copy carried by the reply is used.
  const quotedBy = ({ replyTo }: ChatMessage) =>
    replyTo && (messages.find(({ id }) => id === replyTo.id) ?? replyTo)
  // The list's automatic top margin pushes a few messages down to the composer. Once they
  // overflow, that margin is zero and the log scrolls normally.
  return (
    <>
      <div className="flex items-center justify-between pt-1 pr-2 pl-4 text-xs text-muted-foreground tabular-nums">
        {count === 1 ? t('1 message') : t('{count} messages', { count })}
        <ChatCommandsHelp />
      </div>
      <div
        {...log}
        role="log"
        aria-label={t('Chat')}
        className="flex min-h-0 flex-1 flex-col overflow-y-auto px-3 pb-3"
      >
        {count === 0 ? (
          <EmptyState
            icon={MessagesSquare}
            className="my-auto py-0 upright:[&>span]:hidden"
            title={disabled ? t('Chat is currently disabled by the host.') : t('No messages yet. Say hello!')}
          />
        ) : (
          <ul className="mt-auto flex flex-col gap-3">
            {shown.map((message) => (
              <MessageRow key={message.id} message={message} quoted={quotedBy(message)} {...row} />
            ))}
          </ul>
        )}
      </div>
      <Composer {...{ typed, onSend, addressee, onEveryone, disabled }} />
    </>
  )
}
