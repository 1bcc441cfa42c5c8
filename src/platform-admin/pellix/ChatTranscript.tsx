/*
 * Draws a conversation as a scrolling log of bubbles, the staff member's on one side and the
 * assistant's on the other. The transcript takes the whole conversation, compares each message
 * with the last one to find the answer still being written, and passes that on as a flag. An
 * assistant bubble shows its tool steps first, then its text, or an indicator while there is no
 * text yet. An empty conversation gets an introduction instead.
 */
import { Bot, UserRound, Wrench } from 'lucide-react'
import { memo, type ReactNode, useEffect, useRef } from 'react'
import type { SupportChatMessage, SupportChatToolCall } from '@protocol/staff'
import { ModelText } from '@/components/model/ModelText'
import { EmptyState } from '@/components/ui/EmptyState'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { PellixConversation } from './pellixChat'

/**
 * Keyed by the tool name that arrives with a tool call. A name that is not listed here is shown as
 * it came.
 */
const SUPPORT_CHAT_TOOL_LABELS = new Map<string, string>([
  ['find_user', text('Find user')],
  ['system_health', text('System health')],
  ['costs', text('Costs')],
  ['recent_deploys', text('Recent deploys')],
])
/**
 * Negative delays start each dot part of the way through its bounce, so they are out of step from
 * the first frame. The values also serve as React keys and must differ from each other.
 */
const DOT_DELAYS = ['-0.3s', '-0.15s', '0s']

const ThinkingIndicator = ({ label }: { label: string }) => (
  <p className="flex items-center gap-2 text-sm text-muted-foreground">
    <Spinner className="size-4" />
    {label}
    <span aria-hidden className="flex gap-1">
      {DOT_DELAYS.map((animationDelay) => (
        <span
          key={animationDelay}
          className="size-1 rounded-full bg-current motion-safe:animate-bounce"
          style={{ animationDelay }}
        />
      ))}
    </span>
  </p>
)

/**
 * The icon and label stay the same through a step's life. Only the ending changes with the status:
 * a spinner while running, then a word for done or failed, the latter in the destructive colours.
 */
function SupportChatToolRow({ step: { name, status } }: { step: SupportChatToolCall }) {
  const t = useTranslation()
  const label = t(SUPPORT_CHAT_TOOL_LABELS.get(name) ?? name)
  return (
    <p
      title={label}
      className={cn(
        'flex w-fit max-w-full items-center gap-2 rounded-lg border px-2.5 py-1.5 text-xs',
        status === 'error'
          ? 'border-destructive/40 bg-destructive/12 text-destructive'
          : 'bg-background/60 text-muted-foreground',
      )}
    >
      <Wrench aria-hidden className="size-3.5 shrink-0" />
      <span className="truncate font-medium text-foreground">{label}</span>
      {status === 'running' && <Spinner className="size-3.5" />}
      {status === 'completed' && t('done')}
      {status === 'error' && t('failed')}
    </p>
  )
}

/**
 * The frame shared by questions, answers and the waiting indicator. For the staff member's own
 * messages the row is reversed, which puts the avatar on the other side without a second layout.
 */
function Bubble({ isOwn, children }: { isOwn: boolean; children: ReactNode }) {
  const t = useTranslation()
  const Avatar = isOwn ? UserRound : Bot
  return (
    <div className={cn('flex items-start gap-2.5', isOwn && 'flex-row-reverse')}>
      <span
        className={cn(
          'grid size-8 shrink-0 place-items-center rounded-full',
          isOwn ? 'bg-muted' : 'bg-brand-gradient text-white',
        )}
      >
        <Avatar aria-hidden className="size-4" />
      </span>
      <div
        className={cn(
          'flex max-w-[84%] min-w-0 flex-col gap-2 rounded-xl px-3.5 py-2.5',
          isOwn ? 'bg-primary/15' : 'bg-muted/60',
        )}
      >
        <p className="text-xs font-medium text-muted-foreground">{isOwn ? t('You') : t('Halvo Pellix')}</p>
        {children}
      </div>
    </div>
  )
}

/**
 * Memoised because a conversation changes with each piece of an answer. Messages that did not
 * change keep their object, so their bubbles are skipped and just the growing one is drawn again.
 * Passing the whole conversation as a prop would undo that.
 */
const SupportChatBubble = memo(function SupportChatBubble(props: {
  message: SupportChatMessage
  isAwaited: boolean
}) {
  const t = useTranslation()
  const { role, content, toolCalls = [] } = props.message
  // A question is shown literally, with its line breaks kept. Answers go through ModelText
  // instead.
  if (role === 'user') {
    return (
      <Bubble isOwn>
        <p className="text-sm wrap-anywhere whitespace-pre-wrap">{content}</p>
      </Bubble>
    )
  }
  // The indicator gives way to the first piece of text. Until then it says "Thinking", or "Writing
  // answer" once the message has at least one tool call.
  return (
    <Bubble isOwn={false}>
      {toolCalls.map((step) => (
        <SupportChatToolRow key={step.id} step={step} />
      ))}
      {content && <ModelText text={content} className="[&_:is(td,th)]:whitespace-nowrap" />}
      {!content && props.isAwaited && (
        <ThinkingIndicator label={toolCalls.length > 0 ? t('Writing answer') : t('Thinking')} />
      )}
    </Bubble>
  )
})

/** The messages of a conversation, scrolled to the newest. */
export function ChatTranscript({ conversation }: { conversation: PellixConversation }) {
  const t = useTranslation()
  const log = useRef<HTMLDivElement>(null)
  const { messages, isBusy } = conversation
  // Undefined for an empty conversation, which is what brings up the introduction below.
  const last = messages.at(-1)
  // Depends on the conversation object and not on the number of messages: a streamed piece makes a
  // new object but often no new message, and the log has to follow the text as it grows.
  useEffect(() => {
    if (conversation.messages.length > 0) log.current?.scrollTo({ top: log.current.scrollHeight })
  }, [conversation])
  // Between sending a question and the first piece of its answer the last message is still the
  // user's, so the waiting bubble at the end stands in. Once the answer has a message of its own,
  // that bubble takes over the indicator, and the two are not shown together.
  return (
    <div
      ref={log}
      role="log"
      aria-live="polite"
      aria-label={t('Support chat messages')}
      className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-4 motion-safe:scroll-smooth"
    >
      {!last && (
        <EmptyState
          className="m-auto"
          icon={Bot}
          title={t('Admin Support Chat')}
          message={t(
            'Ask naturally about users, system health, costs, recent deploys, or what changed on main.',
          )}
        />
      )}
      {messages.map((message) => (
        <SupportChatBubble key={message.id} message={message} isAwaited={isBusy && message === last} />
      ))}
      {isBusy && last?.role === 'user' && (
        <Bubble isOwn={false}>
          <ThinkingIndicator label={t('Thinking')} />
        </Bubble>
      )}
    </div>
  )
}
