/*
 * Turns drags, keys and double-clicks into a new share for the pane. It holds no state: each move
 * starts from the `ratio` prop, is kept within `PANE_RATIO` and goes to `onChange`, and the parent
 * has to pass the result back in.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { clamp } from '@/lib/numbers'
import { PANE_RATIO } from '../arrangement/Arrangement'

/**
 * The pane lies to the right, so moving the handle left widens it. Home and End overshoot on
 * purpose and are clamped to the least and the most.
 */
const KEY_STEPS: Record<string, number> = { ArrowLeft: 0.02, ArrowRight: -0.02, Home: -1, End: 1 }

interface PaneSeparatorProps {
  ratio: number
  stageWidth: number
  onChange: (ratio: number) => void
}

/** The handle between a share and the people beside it: drag it, or move it with the arrow keys. */
export function PaneSeparator({ ratio, stageWidth, onChange }: PaneSeparatorProps) {
  const t = useTranslation()
  const moveBy = (step: number) => onChange(clamp(ratio + step, PANE_RATIO.least, PANE_RATIO.most))
  function drag({ currentTarget, pointerId, clientX }: PointerEvent) {
    // Moves count only after a press, which captures the pointer.
    if (!currentTarget.hasPointerCapture(pointerId)) return
    const { left, width } = currentTarget.getBoundingClientRect()
    // The step is the distance from the handle's center to the pointer. With the center at 800,
    // the pointer at 700 and a stage 1000 px wide, 0.2 becomes 0.3.
    moveBy((left + width / 2 - clientX) / stageWidth)
  }
  function step(event: KeyboardEvent) {
    const change = KEY_STEPS[event.key]
    // Other keys, such as Tab, keep their usual effect.
    if (!change) return
    event.preventDefault()
    moveBy(change)
  }
  return (
    <div
      role="separator"
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- a separator that can be moved is a control
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={t('Resize participant pane')}
      aria-valuenow={Math.round(ratio * 100)}
      aria-valuemin={PANE_RATIO.least * 100}
      aria-valuemax={PANE_RATIO.most * 100}
      className="hv-pane-separator"
      onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
      onPointerMove={drag}
      onDoubleClick={() => onChange(PANE_RATIO.usual)}
      onKeyDown={step}
    />
  )
}
