/*
 * Draws a recording as a strip and turns presses, drags and keys on it into wished times. The
 * component stores only which grip is held; the range and position come in as props, and a change
 * shows once the parent has taken it over from onMove. A press picks a grip, moves then follow the
 * pointer until it is released, and the arrow, Home and End keys act on the focused grip.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { clamp } from '@/lib/numbers'
import { formatMinuteClock } from '@/lib/time/formats'
import { gridLinesOf, gripAt, type ClipRange, type TrimGrip } from './trim'

const ARROW_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 }
const HANDLE = 'inset-y-0 w-3 after:m-auto after:h-4 after:w-0.5 after:rounded-full after:bg-black/45'

/**
 * The order is also the tab order, and it paints the playhead over the handles where they meet.
 */
const GRIPS = [
  { grip: 'start', label: text('Clip start'), classes: `${HANDLE} rounded-l-md bg-stage-success` },
  { grip: 'end', label: text('Clip end'), classes: `${HANDLE} rounded-r-md bg-stage-error` },
  {
    grip: 'playhead',
    label: text('Playback position'),
    classes:
      '-top-2.5 size-3 rounded-full bg-foreground after:absolute after:top-full after:left-1/2 after:h-12 after:w-px after:bg-foreground',
  },
] as const

interface ClipTrimTimelineProps {
  trim: ClipRange
  position: number
  /** Gets the time under the pointer; the editor keeps it within its limits. */
  onMove: (grip: TrimGrip, seconds: number) => void
  disabled?: boolean
}

/** The whole recording as a strip, with the two handles of the clip and the playhead. */
export function ClipTrimTimeline({ trim, position, onMove, disabled = false }: ClipTrimTimelineProps) {
  const t = useTranslation()
  const [held, setHeld] = useState<TrimGrip | null>(null)
  const { start, end, duration } = trim
  // A length of 0, as before it is known, turns the strip off. Being inert, it then takes neither
  // pointer nor focus, so no time is worked out from it.
  const isOff = disabled || duration <= 0
  const times = { start, end, playhead: position }
  // For 30 s of 120 s this gives 25%. With a length of 0, 0 / 0 is NaN, which the fallback turns
  // into 0 to keep the style valid.
  const shareOf = (seconds: number) => `${clamp(seconds / duration || 0, 0, 1) * 100}%`

  function follow(grip: TrimGrip, { currentTarget, clientX }: PointerEvent) {
    const { left, width } = currentTarget.getBoundingClientRect()
    // On a strip 200 px wide, a pointer 50 px from its left edge means a quarter, so 15 s of a 60
    // s recording. Beyond the edges the result stays at 0 or the full length.
    onMove(grip, clamp((clientX - left) / width, 0, 1) * duration)
  }

  function grab(event: PointerEvent) {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    const grip = gripAt(trim, event.clientX - left, width)
    // Moves keep arriving here when the pointer leaves the strip during a drag, and so does the
    // release that lets go of the grip.
    event.currentTarget.setPointerCapture(event.pointerId)
    setHeld(grip)
    // The grip jumps to the pointer at once, so a plain click moves it too.
    follow(grip, event)
  }

  function moveByKey(grip: TrimGrip, event: KeyboardEvent) {
    const step = (ARROW_STEPS[event.key] ?? 0) * (event.shiftKey ? 5 : 1)
    // Other keys give a step of 0 and then look up undefined. Home gives 0, which is a real wish,
    // hence the comparison with undefined below. A wish can lie outside the recording: ArrowLeft
    // with Shift at 2 s asks for -3, and limiting it is up to onMove.
    const wish = step ? times[grip] + step : { Home: 0, End: duration }[event.key]
    if (wish === undefined) return
    // Only for keys that are used here, which would otherwise scroll the page.
    event.preventDefault()
    onMove(grip, wish)
  }

  return (
    <div
      inert={isOff}
      className={cn('relative mx-1.5 mt-3 h-12 cursor-pointer touch-none select-none', isOff && 'opacity-50')}
      onPointerDown={grab}
      onPointerMove={(event) => held && follow(held, event)}
      onPointerUp={() => setHeld(null)}
      onPointerCancel={() => setHeld(null)}
    >
      <div className="absolute inset-0 overflow-hidden rounded-md border bg-foreground/5">
        <div
          className="absolute inset-y-0 border-y-2 border-highlight/70 bg-primary/35"
          style={{ left: shareOf(start), width: shareOf(end - start) }}
        />
        {gridLinesOf(duration).map((seconds) => (
          <span
            key={seconds}
            className="absolute inset-y-3 w-px bg-foreground/20"
            style={{ left: shareOf(seconds) }}
          />
        ))}
      </div>
      {GRIPS.map(({ grip, label, classes }) => (
        <div
          key={grip}
          // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- three sliders share one track
          role="slider"
          tabIndex={0}
          aria-label={t(label)}
          aria-valuemin={0}
          aria-valuemax={Math.round(duration)}
          aria-valuenow={Math.round(times[grip])}
          aria-valuetext={formatMinuteClock(times[grip])}
          className={cn('focus-ring absolute flex -translate-x-1/2 cursor-ew-resize', classes)}
          style={{ left: shareOf(times[grip]) }}
          onKeyDown={(event) => moveByKey(grip, event)}
        >
          {held === grip && grip !== 'playhead' && (
            <span className="absolute bottom-full left-1/2 mb-1.5 -translate-x-1/2 rounded-md bg-foreground px-1.5 py-0.5 text-xs font-medium text-background tabular-nums">
              {formatMinuteClock(times[grip])}
            </span>
          )}
        </div>
      ))}
    </div>
  )
}
