/*
 * Draws one conversation from the state it is given: finished turns, then the steps of an answer
 * under way, then an action that waits for a decision. It holds no conversation data itself and
 * passes retries, decisions and navigation to its callbacks. What it does keep, in refs, is
 * whether the reader is at the bottom and the height last seen. The layout effects and the scroll
 * handler share these to decide whether new content moves the view.
 */
import { Check } from 'lucide-react'
import { useLayoutEffect, useRef, type ReactNode, type UIEvent } from 'react'
import type { OxaCard, OxaPendingAction, OxaStep } from '@protocol/oxa/records'
import { ModelText } from '@/components/model/ModelText'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { DecideOnCard } from '../../face/confirmCardSends'
import { OxaConfirmCard } from '../../face/OxaConfirmCard'
import { translateOxaLine } from '../../face/oxaLines'
import { OxaAvatar, OxaOrb } from '../../face/OxaOrb'
import type { OxaChatProgress, OxaConversationState, OxaTurn } from './OxaConversationStore'

/**
 * With a content height of 1000 and a visible height of 400, a position of 520 leaves 80 below and
 * still follows; 500 leaves 100 and does not.
 */
const STICK_WITHIN_PX = 96
/**
 * Limits the steps under a finished answer; those of a running one are all listed.
 */
const LISTED_STEPS = 8

interface LogProps extends Pick<OxaConversationState, 'thread' | 'live' | 'loading'> {
  onRetry: (question: string) => unknown
  onDecide: DecideOnCard
  onNavigate: (path: string) => void
}

function StepList({ steps, label }: { steps: readonly OxaStep[]; label?: string }) {
  const t = useTranslation()
  return (
    <ul aria-label={label} className="flex flex-col gap-1 text-xs empty:hidden">
      {steps.map((step, index) => (
        <li key={index} className={cn('flex gap-1.5 wrap-anywhere', step.done && 'text-muted-foreground')}>
          {step.done ? (
            <Check aria-hidden className="mt-px size-3.5 shrink-0 text-success" />
          ) : (
            <Spinner className="mt-px size-3.5" />
          )}
          {translateOxaLine(step, t)}
        </li>
      ))}
    </ul>
  )
}

const FromOxa = ({ face = <OxaAvatar size={28} />, children }: { face?: ReactNode; children: ReactNode }) => (
  <div className="flex gap-2.5">
    <span className="grid size-7 shrink-0 place-items-center">{face}</span>
    <div className="flex min-w-0 flex-1 flex-col gap-2.5 pt-1">{children}</div>
  </div>
)

/**
 * The order of the cases counts: a person's own words come first and are shown as written, without
 * translation or formatting. Quiet and failed turns follow, and what remains is an ordinary
 * answer.
 */
function OxaChatBubble({
  message,
  isLast,
  onRetry,
  onNavigate,
}: { message: OxaTurn; isLast: boolean } & Pick<LogProps, 'onRetry' | 'onNavigate'>) {
  const t = useTranslation()
  const { role, text, quiet, failed, retry, steps = [] } = message
  if (role === 'user')
    return (
      <p
        dir="auto"
        className="ml-auto w-fit max-w-[85%] rounded-2xl rounded-br-md bg-primary px-3.5 py-2 text-sm whitespace-pre-wrap text-primary-foreground wrap-anywhere"
      >
        {text}
      </p>
    )
  if (quiet) return <p className="pl-9.5 text-xs text-muted-foreground italic">{t(text)}</p>
  if (failed)
    return (
      <FromOxa>
        <Alert role="alert" severity="error">
          {t(text)}
        </Alert>
        {isLast && retry && (
          <Button variant="outline" size="sm" className="self-start" onClick={() => onRetry(retry)}>
            {t('Try again')}
          </Button>
        )}
      </FromOxa>
    )
  // The steps are marked as done because the answer is finished; one left open would show a
  // spinner for good.
  return (
    <FromOxa>
      <ModelText text={t(text)} onNavigate={onNavigate} />
      <StepList
        label={t('What Oxa did')}
        steps={steps.slice(0, LISTED_STEPS).map((step) => ({ ...step, done: true }))}
      />
    </FromOxa>
  )
}

function OxaLiveSteps({ live: { steps, thinking } }: { live: OxaChatProgress }) {
  const t = useTranslation()
  return (
    <div role="status">
      <FromOxa face={<OxaOrb size={24} mood={thinking ? 'thinking' : 'working'} />}>
        <StepList steps={steps} />
        {thinking && (
          <p className="text-sm text-muted-foreground motion-safe:animate-pulse">{t('Thinking…')}</p>
        )}
      </FromOxa>
    </div>
  )
}

const OxaChatSkeleton = () => (
  <>
    <Skeleton className="ml-auto h-9 w-1/2 rounded-2xl" />
    <Skeleton className="h-24 w-4/5 rounded-2xl" />
    <Skeleton className="ml-auto h-9 w-2/5 rounded-2xl" />
  </>
)

/**
 * Turns a pending action into the shape that the confirm card takes, with the expiry in
 * milliseconds. A missing or unreadable date gives NaN, which `||` turns into undefined, so the
 * card never gets NaN to compare with.
 */
export function cardOf({ id, expiresAt, ...words }: OxaPendingAction): OxaCard {
  return {
    ...words,
    type: 'confirm',
    confirmId: id,
    status: 'pending',
    expiresAt: new Date(expiresAt ?? NaN).getTime() || undefined,
  }
}

/** The conversation. It follows what is new, unless the reader has scrolled up; their own question always brings it down. */
export function OxaChatLog({ thread: { messages, pending }, live, loading, onDecide, ...actions }: LogProps) {
  const t = useTranslation()
  const area = useRef<HTMLDivElement>(null)
  // Refs, since scrolling changes them often and nothing drawn depends on them.
  const isStuck = useRef(true)
  const seenHeight = useRef(0)
  const lastTurn = messages.at(-1)
  // Must stand before the next effect. Effects run in order, so a new question sets `isStuck`
  // before `follow` reads it, even if the reader had scrolled up.
  useLayoutEffect(() => {
    if (lastTurn?.role === 'user') isStuck.current = true
  }, [lastTurn])
  // Runs before the browser paints, so new content does not first appear at the old position. It
  // has to run again for new turns, steps or cards, because the observer reports the log's own
  // size and not that of its content.
  useLayoutEffect(() => {
    const log = area.current
    if (!log) return undefined
    // Notes the height even when it does not scroll. Otherwise, after a resize, `noteScroll` would
    // take the reader's scrolling for part of that resize and ignore it.
    const follow = () => {
      seenHeight.current = log.clientHeight
      if (isStuck.current) log.scrollTop = log.scrollHeight
    }
    follow()
    // The log shrinks when a phone is turned.
    const sizes = new ResizeObserver(follow)
    sizes.observe(log)
    return () => sizes.disconnect()
  }, [lastTurn, live, pending, loading])
  const noteScroll = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    // A resize scrolls the log before the observer reports it. Only scrolling at the same size was
    // the reader's.
    if (clientHeight === seenHeight.current)
      isStuck.current = scrollHeight - scrollTop - clientHeight < STICK_WITHIN_PX
  }
  return (
    <div
      ref={area}
      className="flex min-h-0 flex-1 flex-col gap-5 overflow-y-auto overscroll-contain p-4"
      onScroll={noteScroll}
    >
      {loading ? (
        <OxaChatSkeleton />
      ) : (
        <div role="log" aria-live="polite" aria-label={t('Conversation with Oxa')}>
          <ol className="flex flex-col gap-5">
            {messages.map((message, index) => (
              <li key={index} className="motion-safe:animate-fade-in">
                <OxaChatBubble message={message} isLast={message === lastTurn} {...actions} />
              </li>
            ))}
          </ol>
        </div>
      )}
      {live && <OxaLiveSteps live={live} />}
      {pending && !live && (
        <div className="-mt-2 pl-9.5">
          <OxaConfirmCard key={pending.id} card={cardOf(pending)} onDecide={onDecide} />
        </div>
      )}
    </div>
  )
}
