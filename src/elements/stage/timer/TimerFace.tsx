/*
 * Draws the digits and the optional label from values that its caller has worked out; it keeps no
 * state and does not tick. The position decides three things together: the corner, the side on
 * which the label hangs, and the edge at which label and digits line up.
 */
import type { TimerPayload, TimerPosition } from '@/elements/records/timer/timer'
import {
  formatTimerValue,
  type StageTimerRuntime,
  timerAttachmentAnchor,
  timerUrgency,
} from '@/elements/records/timer/timerRuntime'
import { cn } from '@/lib/look/classNames'
import './timer.css'

/**
 * These classes align the face within its parent. The ones for left and right do nothing in a flex
 * parent.
 */
const PLACES: Record<TimerPosition, string> = {
  top_left: 'place-self-start',
  top_right: 'self-start justify-self-end',
  bottom_left: 'self-end justify-self-start',
  bottom_right: 'place-self-end',
  center: 'place-self-center',
}
/**
 * With right, the label and the digits share their right edge, however long the label is.
 */
const ALIGNMENTS = { left: 'items-start', center: 'items-center', right: 'items-end' }

interface TimerFaceProps {
  timer: TimerPayload
  run: StageTimerRuntime
  value: number
  position: TimerPosition
}

/** The digits and the label of a timer, at its place in a `StageInsets`. */
export function TimerFace({ timer, run, value, position }: TimerFaceProps) {
  const { theme } = timer
  // Without an urgency the theme's colors apply. An urgency color replaces the background and
  // makes the digits white, while the border keeps the theme's color.
  const urgency = timerUrgency(timer, run, value)
  // The digits come first in the markup. For a label above them the column is reversed, so the
  // reading order stays the same.
  const { vertical, horizontal } = timerAttachmentAnchor(position)
  return (
    <div
      // A preview plays the entry again when another one is chosen.
      key={timer.animation}
      data-size={timer.size}
      data-entry={timer.animation}
      className={cn(
        'timer-face flex max-w-full gap-1.5',
        vertical === 'below' ? 'flex-col' : 'flex-col-reverse',
        PLACES[position],
        ALIGNMENTS[horizontal],
      )}
    >
      <div
        role="timer"
        data-urgency={urgency?.level}
        className="rounded-[0.32em] border px-[0.5em] py-[0.26em] leading-none font-bold tracking-tight tabular-nums shadow-float transition-colors duration-300"
        style={{
          background: urgency?.color ?? theme.backgroundColor,
          color: urgency?.color ? '#ffffff' : theme.textColor,
          borderColor: `color-mix(in srgb, ${theme.borderColor} 45%, transparent)`,
        }}
      >
        <span className={cn(run.status === 'paused' && 'opacity-60')}>{formatTimerValue(value, timer)}</span>
      </div>
      {timer.showLabel && timer.labelText && (
        <div className="max-w-[min(100%,20em)] truncate rounded-full bg-black/65 px-[0.9em] py-[0.3em] text-[max(0.6875rem,0.32em)] font-medium text-white backdrop-blur">
          {timer.labelText}
        </div>
      )}
    </div>
  )
}
