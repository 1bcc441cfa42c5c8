/*
 * Draws the card of a waiting attendee: why they wait, for which event and what comes next. It
 * works out the time left and the kind of event, lets describeWait choose the words, and places
 * them, translated, in the shared waiting page. The minute clock redraws it, so the words can
 * change as the start comes nearer without any new prop.
 */
import { CalendarClock } from 'lucide-react'
import type { ReactNode } from 'react'
import { type AnyRecord, firstText } from '@protocol/fields'
import { useStartLabel } from '@/entry/status-screens/useStartLabel'
import { WaitingPage } from '@/entry/status-screens/WaitingPage'
import { useTranslation } from '@/lib/language/translate'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { wasNeverStarted } from '@/public/model/event-state/eventQuestions'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import { toInstant } from '@/public/model/eventFields'
import { sessionNounOf } from '@/public/model/page/sessionNoun'
import { describeWait, type WaitFacts, type WaitingState } from './describeWait'
import type { EventBrand } from './usePublicWebinar'

/**
 * The omitted facts are worked out here from the event and the clock, so a caller passes only the
 * others, such as isHeld.
 */
export interface WaitingCardProps extends Omit<WaitFacts, 'msToStart' | 'isMissed' | 'isWebinar'> {
  state: WaitingState
  brand: EventBrand
  /** Its title and scheduled start are shown. */
  event: AnyRecord | null
  children?: ReactNode
}

/**
 * A component of its own, because useStartLabel needs an event and a hook may not be called behind
 * a condition in WaitingCard. An empty label leaves out the date row.
 */
function EventLine({ event }: { event: AnyRecord }) {
  const startLabel = useStartLabel(event)
  return (
    <div className="flex w-full flex-col items-center gap-1.5 rounded-xl border bg-foreground/3 px-4 py-4">
      <h2 className="line-clamp-3 text-base font-semibold text-balance wrap-anywhere">
        {firstText(event, 'title', 'name')}
      </h2>
      {startLabel && (
        <p className="flex items-center gap-1.5 text-sm text-muted-foreground tabular-nums">
          <CalendarClock aria-hidden className="size-4" />
          {startLabel}
        </p>
      )}
    </div>
  )
}

/** For an attendee who will get in by themselves: why they wait, for what, and what happens next. */
export function WaitingCard({ state, brand, event, children, ...facts }: WaitingCardProps) {
  const t = useTranslation()
  // One reading of the clock serves both the time left and the check for a missed start, so the
  // two cannot disagree within a draw.
  const now = Number(useMinuteBoundaryClock())
  const startsAt = toInstant(readEventStart(event))
  // Null means that no start is known and must not be confused with 0, a start at this very
  // moment. At 11:58 a start at 12:00 gives 120000, and once it has passed the number is negative.
  const msToStart = startsAt === null ? null : startsAt - now
  const isWebinar = event !== null && sessionNounOf(event) === 'webinar'
  // The facts worked out here follow the spread, so they win over any of the same name from the
  // caller.
  const words = describeWait(state, { ...facts, isWebinar, msToStart, isMissed: wasNeverStarted(event, now) })
  return (
    <WaitingPage ownerBrand={brand.owner} colors={brand.colors} next={words.next && <p>{t(words.next)}</p>}>
      <div role="status" className="flex flex-col gap-2">
        <h1 className="text-2xl font-semibold tracking-tight text-balance">{t(words.title)}</h1>
        <p className="text-base text-balance text-muted-foreground">{t(words.reason)}</p>
      </div>
      {event && firstText(event, 'title', 'name') && <EventLine event={event} />}
      {children}
    </WaitingPage>
  )
}
