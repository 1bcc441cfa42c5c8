/*
 * Draws a countdown as a ring and a clock, then swaps both for an end state at zero. It runs no
 * timer of its own: everything is derived from `now`, so the card moves only when its parent
 * passes a new time.
 */
import { Hourglass, Radio } from 'lucide-react'
import { cn } from '@/lib/look/classNames'
import type { LiveCardProps } from './LiveCardProps'
import { CardFrame, CardIcon } from './parts/cardParts'
import { countdownLeftMs, formatCountdown, hasText } from './parts/cardTexts'
import { OdometerText } from './parts/OdometerText'

/**
 * The limit is inclusive: exactly 10 seconds left is already urgent. At zero `is-done` takes its
 * place.
 */
const URGENT_MS = 10_000
/**
 * Shared by both circles, so that the moving ring lies exactly on its background.
 */
const RING = { cx: 24, cy: 24, r: 20 }

/** A countdown that shows the same second on every screen. */
export function LiveElementTimerCard({ model, level, now }: LiveCardProps<'timer'>) {
  const { label, durationMinutes, endLabel } = model.content
  const leftMs = countdownLeftMs(durationMinutes, model.design.startedAt, now)
  const isDone = leftMs === 0
  // With `pathLength` at 100 the dash offset is a percentage. For 5 minutes with 75,000 ms left,
  // 25% remains and the offset is 75. Testing `isDone` first also avoids dividing 0 by 0 for a
  // duration of zero.
  const elapsedPercent = isDone ? 0 : 100 - (leftMs / (durationMinutes * 60_000)) * 100
  return (
    <CardFrame
      model={model}
      level={level}
      className={cn(isDone ? 'is-done' : leftMs <= URGENT_MS && 'is-urgent')}
    >
      <div className="hve-timer-ring" aria-hidden>
        <svg viewBox="0 0 48 48">
          <circle className="hve-ring-bg" {...RING} />
          <circle
            className="hve-ring-fg"
            {...RING}
            pathLength={100}
            strokeDashoffset={elapsedPercent.toFixed(2)}
          />
        </svg>
        <CardIcon icon={isDone ? Radio : Hourglass} />
      </div>
      <div className="hve-timer-text" role="timer" aria-live="off">
        {!isDone && (
          <>
            <p className="hve-timer-label" data-in>
              {label}
            </p>
            <p className="hve-timer-digits" data-in>
              <OdometerText text={formatCountdown(leftMs)} dir="down" animate={level !== 'calm'} />
            </p>
          </>
        )}
        {isDone && hasText(endLabel) && (
          <p className="hve-timer-live" data-in>
            <i className="hve-live-pip" />
            {endLabel}
          </p>
        )}
      </div>
    </CardFrame>
  )
}
