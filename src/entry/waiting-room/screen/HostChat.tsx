/*
 * Draws the talk between a waiting guest and the host, with a box to write in when sending is
 * possible. The parent owns both the messages and the draft, so the text outlives this component.
 * The composer passes the draft to `send` and clears it only once that reports arrival; a failure
 * leaves the text in place with an alert above it. Without `send` the messages remain readable but
 * the composer is gone.
 */
import { MessageSquare, SendHorizontal } from 'lucide-react'
import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef } from 'react'
import type { WaitingRoomMessage } from '@protocol/room/waitingRoom'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/**
 * Enforced by the text box through `maxLength`, which limits what the user types or pastes.
 */
const LONGEST_MESSAGE = 2_000

/** Returns whether the message arrived. */
type Send = (message: string) => Promise<boolean>

/**
 * The host's lines stand on the left under a name, the guest's own on the right without one. The
 * literal sender name `Host` is translated; other names are shown as they are.
 */
function Line({ message: { fromHost, senderName, message } }: { message: WaitingRoomMessage }) {
  const t = useTranslation()
  return (
    <li
      className={cn('flex flex-col gap-1 motion-safe:animate-rise', fromHost ? 'items-start' : 'items-end')}
    >
      {fromHost && (
        <span className="px-1 text-xs text-muted-foreground">
          {senderName === 'Host' ? t('Host') : senderName}
        </span>
      )}
      <p
        className={cn(
          'max-w-[85%] rounded-2xl px-3.5 py-2 text-sm wrap-anywhere whitespace-pre-wrap',
          fromHost ? 'rounded-tl-md bg-muted' : 'rounded-tr-md bg-primary text-primary-foreground',
        )}
      >
        {message}
      </p>
    </li>
  )
}

interface Draft {
  draft: string
  onDraftChange: (draft: string) => void
}

/** The draft stays where it is until it has arrived: nothing typed is lost. */
function Composer({ draft, onDraftChange, send }: Draft & { send: Send }) {
  const t = useTranslation()
  // While a send runs the box is read-only, so nothing can be typed that the clearing after
  // success would wipe out.
  const sending = useAction(
    async () => {
      // `send` reports failure as `false`, and throwing turns that into the action's error, which
      // shows the alert. It also skips the next line, so the draft is kept.
      if (!(await send(draft))) throw new Error('The message has not arrived.')
      onDraftChange('')
    },
    { showsErrorInPlace: true },
  )
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    // Blank text is ignored, but a draft with words is sent untrimmed: its spaces and line breaks
    // go along.
    if (draft.trim()) void sending.run()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter sends and Shift with Enter keeps its usual effect, a new line. During composition, as
    // with Japanese input, Enter only confirms the characters and must not send.
    if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) submit(event)
  }
  return (
    <form onSubmit={submit} className="flex flex-col gap-2 border-t px-4 py-3 sm:max-lg:px-8 lg:px-3">
      {sending.error && (
        <p role="alert" className="px-1 text-sm text-destructive">
          {t("That message didn't send. Press send again.")}
        </p>
      )}
      <div className="flex items-end gap-2">
        <Textarea
          rows={1}
          value={draft}
          maxLength={LONGEST_MESSAGE}
          readOnly={sending.isBusy}
          aria-label={t('Message to the host')}
          placeholder={t('Write to the host')}
          className="max-h-32 min-h-11 resize-none py-2.5"
          onChange={(event) => {
            onDraftChange(event.target.value)
            // The alert speaks of the text that failed, so it goes as soon as that text is edited.
            sending.clearError()
          }}
          onKeyDown={onKeyDown}
        />
        <Button type="submit" size="icon" className="size-11" disabled={!draft.trim()} aria-label={t('Send')}>
          {sending.isBusy ? <Spinner /> : <SendHorizontal aria-hidden />}
        </Button>
      </div>
    </form>
  )
}

interface HostChatProps extends Draft {
  messages: readonly WaitingRoomMessage[]
  /** Missing while no host could read a message. */
  send?: Send
  className?: string
}

export function HostChat({ messages, send, className, ...draft }: HostChatProps) {
  const t = useTranslation()
  const list = useRef<HTMLOListElement>(null)
  // Scrolls to the newest line when the number of messages changes. The ref is null while the
  // empty state stands in for the list, hence the check. Typing a draft rerenders the chat too,
  // but leaves the reader's scroll position alone.
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
  }, [messages.length])
  return (
    <section aria-label={t('Chat with the host')} className={cn('flex min-h-0 flex-col', className)}>
      <h2 className="border-b px-4 py-3 text-sm sm:max-lg:px-8 font-semibold">{t('Chat with the host')}</h2>
      {messages.length === 0 ? (
        <EmptyState
          icon={MessageSquare}
          title={send ? t('Running late, or a question?') : t('The chat is not open yet')}
          message={
            send
              ? t('Only the hosts and co-hosts can read what you write here.')
              : t("As soon as you're in line, you can write to the host here.")
          }
          className="flex-1 justify-center py-6"
        />
      ) : (
        <ol
          ref={list}
          aria-live="polite"
          className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-4 sm:max-lg:px-8"
        >
          {messages.map((message) => (
            <Line key={message.id} message={message} />
          ))}
        </ol>
      )}
      {send && <Composer send={send} {...draft} />}
    </section>
  )
}
