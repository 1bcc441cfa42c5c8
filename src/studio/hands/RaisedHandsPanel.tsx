/*
 * Shows the raised hands as a pill with their number, which a press exchanges for the ordered
 * list. The outermost component watches only the number of hands in the room, and the one below it
 * remembers which of the two forms is shown. The open list reads the people rows itself and gives
 * each its position and one common time.
 */
import { Hand, Minus } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { STAGE_LEVELS } from '@/stage/chrome'
import { useRootMark } from '../page/useRootMark'
import { peopleOf } from '../panels/people/peopleOf'
import { useStudio } from '../state/useStudio'
import { RaisedHandRow } from './RaisedHandRow'
import './raisedHands.css'

/**
 * A second press on "Lower all" within this time is dropped.
 */
const LOWER_ALL_LOCK_MS = 500

/**
 * Serves as a ref callback, so the focus moves when the button mounts. It stands outside the
 * components to remain the same function between renders; React would call a new one again after
 * each render and pull the focus back.
 */
const focus = (button: HTMLElement | null) => button?.focus()

/**
 * The number is also the key, so a change mounts a new span and plays the entrance animation
 * again.
 */
function Count({ count }: { count: number }) {
  return (
    <span
      key={count}
      className="min-w-5 rounded-full bg-warning/15 px-1.5 text-center text-xs leading-5 font-semibold text-warning tabular-nums motion-safe:animate-rise"
    >
      {count}
    </span>
  )
}

/**
 * Opening puts the focus on the minimize button, and minimizing gives it back to the pill, so
 * keyboard users keep their place.
 */
function OpenQueue({ onMinimize }: { onMinimize: () => void }) {
  const t = useTranslation()
  const studio = useStudio()
  const now = useMinuteBoundaryClock().getTime()
  useRootMark('data-studio-hands', 'open')
  // Whoever has waited longest comes first. A missing time counts as 0: times of 30, none and 10
  // are listed as none, 10, 30. The header counts this list, while the pill counts the room's
  // raisedHands.
  const queue = useLive(peopleOf(studio).rows, (rows) =>
    rows
      .filter(({ raisedHandParticipantId }) => raisedHandParticipantId !== null)
      .toSorted((one, other) => (one.handRaisedAt ?? 0) - (other.handRaisedAt ?? 0)),
  )
  // A ref rather than state, because the lock must hold for the very next press and changes
  // nothing on the screen.
  const lockedUntil = useRef(0)
  const lowerAll = () => {
    if (Date.now() < lockedUntil.current) return
    // After a press at 1000 ms, the next one counts from 1500 ms on.
    lockedUntil.current = Date.now() + LOWER_ALL_LOCK_MS
    void studio.room.get().emitHandsLowerAll()
  }
  return (
    <section
      aria-label={t('Raised Hands')}
      className="pointer-events-auto flex max-h-[min(26rem,100%)] w-84 max-w-full flex-col rounded-xl border bg-popover text-popover-foreground shadow-float motion-safe:animate-rise"
    >
      <header className="flex items-center gap-2 border-b py-1.5 pr-2 pl-3">
        <Hand aria-hidden className="size-4 shrink-0 text-warning" />
        <h2 className="truncate text-sm font-semibold">{t('Raised Hands')}</h2>
        <Count count={queue.length} />
        <div className="ml-auto flex items-center">
          {queue.length > 1 && (
            <Button variant="ghost" size="sm" onClick={lowerAll}>
              {t('Lower all')}
            </Button>
          )}
          <Button
            ref={focus}
            variant="ghost"
            size="icon"
            aria-label={t('Minimize raised hands')}
            title={t('Minimize')}
            onClick={onMinimize}
          >
            <Minus aria-hidden />
          </Button>
        </div>
      </header>
      <ol className="overflow-y-auto p-1">
        {queue.map((row, index) => (
          <RaisedHandRow key={row.id} row={row} index={index} now={now} />
        ))}
      </ol>
    </section>
  )
}

function Queue({ count }: { count: number }) {
  const t = useTranslation()
  // The pill takes the focus only after the person has minimized the panel, not when it appears by
  // itself.
  const [view, setView] = useState<'appeared' | 'open' | 'minimized'>('appeared')
  // The view is kept here, above both forms, because each of them unmounts when the other appears.
  if (view === 'open') return <OpenQueue onMinimize={() => setView('minimized')} />
  return (
    <Button
      ref={view === 'minimized' ? focus : undefined}
      variant="outline"
      aria-label={t('Show raised hands ({count})', { count })}
      title={t('Show raised hands')}
      className="pointer-events-auto rounded-full bg-popover px-3 shadow-float motion-safe:animate-rise"
      onClick={() => setView('open')}
    >
      <Hand aria-hidden className="text-warning" />
      <span className="max-sm:hidden">{t('Raised hands')}</span>
      <Count count={count} />
    </Button>
  )
}

/** The raised hands in their order, for those who run the room: a pill in the stage's corner that opens into a list. */
export default function RaisedHandsPanel() {
  const count = useLive(useStudio().room, ({ raisedHands }) => raisedHands.length)
  // With the last hand down, Queue unmounts and forgets its view. The next hand therefore brings
  // the pill, without taking the focus, even if the list was open before.
  if (count === 0) return null
  // The wrapper covers the area but lets presses through to what lies beneath; the pill and the
  // list turn pointer events on again for themselves.
  return (
    <div
      className="studio-raised-hands pointer-events-none absolute inset-3 flex items-start justify-end"
      style={{ zIndex: STAGE_LEVELS.raisedHands }}
    >
      <Queue count={count} />
    </div>
  )
}
