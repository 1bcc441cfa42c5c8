/*
 * Shows one recap state as a card with up to three figures and short notes. The state decides the
 * content: listFigures and listNotes turn it into translated text, and the card lays that out.
 * While a run is live, a ticking clock makes the length grow between the watcher's answers; in
 * other states the clock stands still. Counts of people and messages appear for the host alone.
 */
import { Clock, MessageCircle, Users, type LucideIcon } from 'lucide-react'
import { useEffect, useState } from 'react'
import { numberOrNull } from '@protocol/fields'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ExitCard } from '../ExitCard'
import { elapsedMsOf, type SessionRecapState } from './RecapWatcher'

/**
 * The length is shown in whole minutes, so with a tick every 15 s it lags by about a quarter of a
 * minute at most.
 */
const LIVE_TICK_MS = 15_000

interface Figure {
  key: 'length' | 'audience' | 'chat'
  Icon: LucideIcon
  value: string
  label: string
}

/** A length in whole minutes, as people say it. */
function formatSessionLength(t: Translate, total: number): string {
  const [hours, minutes] = [Math.floor(total / 60), Math.floor(total % 60)]
  // Caught before the hours are looked at, or 59_000 ms (0.98 minutes) would read as 0 min. A
  // total of 125.5 gives 2 h 5 min, and 120 gives 2 h.
  if (total < 1) return t('Under a minute')
  if (hours === 0) return t('{count} min', { count: minutes })
  return minutes > 0 ? t('{hours} h {minutes} min', { hours, minutes }) : t('{hours} h', { hours })
}

function listFigures(t: Translate, state: SessionRecapState, monoMs: number): Figure[] {
  const length = (minutes: number, label: string) =>
    ({ key: 'length', Icon: Clock, value: formatSessionLength(t, minutes), label }) as const
  if (state.status === 'live' || state.status === 'stale') {
    const label = t(state.status === 'live' ? 'Length so far' : 'Last confirmed length')
    // The state holds milliseconds and the formatter takes minutes: 69_000 becomes 1.15, shown as
    // 1 min.
    return [length(elapsedMsOf(state, monoMs) / 60_000, label)]
  }
  if (state.status !== 'ready') return []
  const { durationMinutes, forHost, audience, chatMessages } = state.recap
  const minutes = numberOrNull(durationMinutes)
  const total = (key: Figure['key'], Icon: LucideIcon, count: unknown, label: string): Figure[] => {
    // Undefined, for a viewer who isn't the host or a count that numberOrNull turns down, leaves
    // the figure out below.
    const value = forHost ? numberOrNull(count)?.toLocaleString(getIntlLocale('en-US')) : undefined
    return value === undefined ? [] : [{ key, Icon, value, label }]
  }
  return [
    ...(minutes === null ? [] : [length(minutes, t('Length'))]),
    ...total('audience', Users, audience, t('Audience')),
    ...total('chat', MessageCircle, chatMessages, t('Chat Messages')),
  ]
}

function listNotes(t: Translate, state: SessionRecapState): string[] {
  if (state.status === 'stale') {
    const last = t('This is the last length we could confirm.')
    return [state.recoverable ? `${last} ${t('Still checking for the final length.')}` : last]
  }
  if (state.status !== 'ready') return []
  const { forHost, audience = 0, totalsUnavailable } = state.recap
  // Notes that don't apply are empty strings until the filter. The card uses each text as its
  // React key, so no two notes may be the same.
  return [
    forHost && audience > 0
      ? t('The audience is everyone who joined, including the host, counted once.')
      : '',
    totalsUnavailable ? t('Audience and chat totals are unavailable for this session.') : '',
  ].filter(Boolean)
}

/** The monotonic clock, read again now and then while a length runs on. */
function useMonotonicClock(isRunning: boolean): number {
  // Starts at 0 rather than at the present time. That works because elapsedMsOf never counts a
  // negative difference: until the first tick, the length is the one that came with the answer.
  const [monoMs, setMonoMs] = useState(0)
  useEffect(() => {
    if (!isRunning) return
    const timer = setInterval(() => setMonoMs(performance.now()), LIVE_TICK_MS)
    return () => clearInterval(timer)
  }, [isRunning])
  return monoMs
}

/** The length of a session and, for its host, how many came and wrote. */
export function SessionSummaryCard({ state }: { state: SessionRecapState }) {
  const t = useTranslation()
  const figures = listFigures(t, state, useMonotonicClock(state.status === 'live'))
  // Feeds the screen reader text, which is filled only for ready and stale. A live length stays
  // out of it, or each new minute could be announced.
  const length = figures.find(({ key }) => key === 'length')?.value
  return (
    <ExitCard title={t('Session Summary')}>
      <p role="status" className="sr-only">
        {length && state.status === 'ready' && t('Final session length: {length}', { length })}
        {length && state.status === 'stale' && t('Last confirmed session length: {length}', { length })}
      </p>
      {state.status === 'loading' && <Working />}
      {state.status !== 'loading' && figures.length === 0 && (
        <p className="text-sm text-muted-foreground">{t("The numbers for this session aren't available.")}</p>
      )}
      {figures.length > 0 && (
        <>
          <dl
            className={cn(
              'grid w-full gap-3',
              figures.length === 1
                ? 'max-w-64'
                : 'grid-cols-2 sm:auto-cols-fr sm:grid-flow-col sm:grid-cols-none',
            )}
          >
            {figures.map(({ key, ...figure }, index) => (
              <SummaryStatCard
                key={key}
                {...figure}
                index={index}
                wide={index === 0 && figures.length === 3}
              />
            ))}
          </dl>
          {listNotes(t, state).map((note) => (
            <p key={note} className="text-xs text-muted-foreground">
              {note}
            </p>
          ))}
        </>
      )}
    </ExitCard>
  )
}

/**
 * The reversed column puts the value above its label on screen while dt still comes before dd in
 * the markup. Cards rise 90 ms apart, the third after 180 ms. With three figures the first spans
 * both columns of a narrow screen, so that the other two share the row below.
 */
function SummaryStatCard({
  Icon,
  value,
  label,
  index,
  wide,
}: Omit<Figure, 'key'> & { index: number; wide: boolean }) {
  return (
    <div
      style={{ animationDelay: `${index * 90}ms` }}
      className={cn(
        'flex flex-col-reverse gap-1 rounded-xl bg-muted/60 px-2 py-4 motion-safe:animate-rise',
        wide && 'max-sm:col-span-2',
      )}
    >
      <dt className="flex items-center justify-center gap-1.5 text-xs text-muted-foreground">
        <Icon aria-hidden className="size-3.5" />
        {label}
      </dt>
      <dd className="text-xl/8 font-semibold tracking-tight tabular-nums">{value}</dd>
    </div>
  )
}

/**
 * Each delay doubles as the React key of its dot, so the three must stay different.
 */
function Working() {
  const t = useTranslation()
  return (
    <p role="status" className="flex h-21 items-center gap-1.5 text-sm text-muted-foreground">
      {[0, 150, 300].map((delayMs) => (
        <span
          key={delayMs}
          style={{ animationDelay: `${delayMs}ms` }}
          className="size-1.5 rounded-full bg-highlight motion-safe:animate-pulse"
        />
      ))}
      <span className="ml-1.5">{t('Working out the numbers…')}</span>
    </p>
  )
}
