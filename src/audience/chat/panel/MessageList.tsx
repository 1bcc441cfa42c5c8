/*
 * Shows the newest part of a conversation and grows or shrinks that part as the reader scrolls.
 * The reversed column makes a scroll position of 0 the end and gives negative values further up,
 * which all the scroll arithmetic here relies on. Whether the end is in view drives two things:
 * the read mark, which is renewed as messages arrive, and the button that jumps back down.
 */
import { ArrowDown, Lock, MessagesSquare } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { EVERYONE, type ChatMessage } from '../messages/chatMessage'
import { ChatMessageItem } from '../messages/ChatMessageItem'
import { canActInChat } from '../store/ChatSources'
import { useChat } from './useChat'

/** A long chat opens with its newest messages; older ones are drawn while the reader scrolls back through them. */
const PAGE = 40
const NEAR_END_PX = 60
const NEAR_START_PX = 600
/**
 * One shared array, so an empty conversation yields the same reference on each read instead of
 * looking like a change.
 */
const NO_MESSAGES: readonly ChatMessage[] = []

/** Counts a conversation as read while its end is on screen. */
function useReadMark(channel: string, isAtEnd: boolean) {
  const chat = useChat()
  useEffect(() => {
    if (!isAtEnd) return undefined
    // A hidden page marks nothing, even with the end in view. The visibility listener below makes
    // up for it once the person returns.
    const mark = () => document.visibilityState === 'visible' && chat.markRead(channel)
    const unsubscribe = chat.conversations.subscribe(mark)
    document.addEventListener('visibilitychange', mark)
    // The subscriptions only report later changes, so what is already on screen has to be marked
    // here.
    mark()
    return () => {
      unsubscribe()
      document.removeEventListener('visibilitychange', mark)
    }
  }, [chat, channel, isAtEnd])
}

function JumpToEnd({ channel, onJump }: { channel: string; onJump: () => void }) {
  const t = useTranslation()
  // Can rise while the button is shown, because nothing is marked as read away from the end.
  const unread = useLive(useChat().unread, (counts) => counts.get(channel) ?? 0)
  return (
    <Button
      size="sm"
      variant={unread > 0 ? 'default' : 'outline'}
      className={`absolute inset-x-0 bottom-3 z-10 mx-auto w-fit rounded-full shadow-float motion-safe:animate-rise ${unread > 0 ? '' : 'bg-popover'}`}
      onClick={onJump}
    >
      <ArrowDown aria-hidden />
      {unread > 0 ? t('New messages ({count})', { count: unread }) : t('Latest messages')}
    </Button>
  )
}

/** The messages of one conversation. Its column is reversed, so that the browser keeps it at its end by itself. */
export function MessageList({ channel }: { channel: string }) {
  const t = useTranslation()
  const chat = useChat()
  const messages = useLive(chat.conversations, (all) => all.get(channel) ?? NO_MESSAGES)
  const moderates = useLive(chat.viewer, (viewer) => viewer.moderates)
  const mayWrite = useLive(chat.viewer, canActInChat)
  const scroller = useRef<HTMLDivElement>(null)
  // Counts from the newest message backwards, so 40 of 200 messages means the last 40.
  const [shownCount, setShownCount] = useState(PAGE)
  const [isAtEnd, setIsAtEnd] = useState(true)
  useReadMark(channel, isAtEnd)
  // After the viewer sends a message the list returns to its end, wherever they had scrolled. The
  // scroller is missing while the conversation is empty, hence the optional call.
  useEffect(
    () =>
      chat.activity.subscribe((kind) => kind === 'message-sent' && scroller.current?.scrollTo({ top: 0 })),
    [chat],
  )

  // Has to stay below all the hooks, since React needs them called in the same order on each
  // render.
  if (messages.length === 0)
    return channel === EVERYONE ? (
      <EmptyState
        icon={MessagesSquare}
        title={moderates ? t('No messages yet') : t('No messages since you joined')}
        message={mayWrite ? t('Say hello, or type @ to mention someone.') : undefined}
        className="my-auto min-h-0 overflow-hidden squat:py-0"
      />
    ) : (
      <EmptyState
        icon={Lock}
        title={t('Start a private conversation')}
        className="my-auto min-h-0 overflow-hidden squat:py-0"
      />
    )
  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        className="flex size-full flex-col-reverse overflow-y-auto overscroll-contain contain-strict"
        onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
          const isEnd = -scrollTop < NEAR_END_PX
          // The distance left to the oldest drawn message. With a height of 5000, a view of 600
          // and a position of -3900, 500 pixels remain, which is under 600, so more are drawn.
          const isNearStart = scrollHeight - clientHeight + scrollTop < NEAR_START_PX
          setIsAtEnd(isEnd)
          // Capping at the real length first stops the count from running away: with 45 messages
          // it settles at 85 however often this fires. A short list is near both edges, and
          // growing wins. Back at the end the list shrinks to one page, except during an edit,
          // whose message might otherwise be removed from the list.
          if (isNearStart) setShownCount(Math.min(shownCount, messages.length) + PAGE)
          else if (isEnd && chat.editing.get() === null) setShownCount(PAGE)
        }}
      >
        <div
          role="log"
          // Screen readers would read each message with all its buttons, and the older ones that load.
          aria-live="off"
          aria-label={t('Chat messages')}
          className="flex shrink-0 flex-col gap-1.5 px-3 pt-4 pb-3"
        >
          {messages.slice(-shownCount).map((message) => (
            <ChatMessageItem key={message.id} message={message} />
          ))}
        </div>
      </div>
      {!isAtEnd && <JumpToEnd channel={channel} onJump={() => scroller.current?.scrollTo({ top: 0 })} />}
    </div>
  )
}
