/*
 * Draws a clip's position as a slider with a time text, and turns pointer and key input into seeks
 * in seconds. While a drag lasts, its local position replaces currentTime on screen, and letting
 * go reports it through onSeek. After that the bar follows currentTime again. Keys seek at once,
 * counting from the position shown.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'

const KEY_STEP_SECONDS = 5

interface ScrubBarProps {
  currentTime: number
  duration: number
  onSeek?: (seconds: number) => void
}

/** A clip's position with its time text. A click or a drag seeks once, when the pointer is let go. */
export function ScrubBar({ currentTime, duration, onSeek }: ScrubBarProps) {
  const t = useTranslation()
  const [dragged, setDragged] = useState<number | null>(null)
  // The upper limit is applied last, so a duration of 0 holds each finite position at 0.
  const within = (seconds: number) => Math.min(duration, Math.max(0, seconds))
  const shown = within(dragged ?? currentTime)
  const durationText = formatMinuteClock(duration)
  const timeText = `${formatMinuteClock(shown)} / ${durationText}`
  // The check avoids dividing by a duration of 0. At 30 of 120 seconds the bar is 25% full.
  const filled = `${duration > 0 ? (shown / duration) * 100 : 0}%`

  // Measures against the slider itself, not the child under the pointer. On a bar 200 pixels wide
  // that starts at 100, a pointer at 150 in a clip of 60 seconds gives 15.
  const positionOf = ({ clientX, currentTarget }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    return within(((clientX - left) / width) * duration)
  }
  const seekByKey = (event: KeyboardEvent) => {
    const [back, forward] = [shown - KEY_STEP_SECONDS, shown + KEY_STEP_SECONDS]
    const target = { ArrowLeft: back, ArrowDown: back, ArrowRight: forward, ArrowUp: forward, Home: 0 }[
      event.key
    ]
    // Other keys, such as Tab, keep their usual effect.
    if (target === undefined) return
    event.preventDefault()
    onSeek?.(within(target))
  }

  return (
    <div className="hv-scrub-row">
      <div
        role="slider"
        tabIndex={0}
        aria-label={t('Playback position')}
        aria-valuemin={0}
        aria-valuemax={Math.floor(duration)}
        aria-valuenow={Math.floor(shown)}
        aria-valuetext={timeText}
        data-dragging={dragged === null ? undefined : ''}
        className="hv-scrub focus-ring"
        onKeyDown={seekByKey}
        onPointerDown={(event) => {
          if (event.button !== 0) return
          // Capture keeps move and release events coming here when the pointer leaves the thin
          // bar.
          event.currentTarget.setPointerCapture(event.pointerId)
          setDragged(positionOf(event))
        }}
        onPointerMove={(event) => dragged !== null && setDragged(positionOf(event))}
        onPointerUp={(event) => {
          if (dragged !== null) onSeek?.(positionOf(event))
          setDragged(null)
        }}
        onPointerCancel={() => setDragged(null)}
      >
        <div className="hv-scrub-fill" style={{ width: filled }} />
      </div>
      <span
        className="text-right text-xs whitespace-nowrap text-white/75 tabular-nums"
        style={{ minWidth: `${durationText.length * 2 + 3}ch` }}
      >
        {timeText}
      </span>
    </div>
  )
}
