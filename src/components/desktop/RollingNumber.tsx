/*
 * Shows a percentage and, when it changes, slides the old number out while the new one slides in.
 * Both lie in the same grid cell, and new React keys mount them afresh, which is what starts their
 * animations.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { spring, toCssEasing } from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'

const TRAVEL_PX = 12
const SPRING_MS = 450
const EASING = toCssEasing(spring({ stiffness: 520, damping: 30, durationMs: SPRING_MS }))

/**
 * Side 1 lies 12 px below the resting place, side -1 lies 12 px above it.
 */
const away = (side: number) => ({ opacity: 0, transform: `translateY(${side * TRAVEL_PX}px) scale(0.8)` })
const here = { opacity: 1, transform: 'none' }

function Digits({ value, from, to }: { value: string; from?: Keyframe; to?: Keyframe }) {
  const element = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    if (!from || !to || prefersReducedMotion()) return
    element.current?.animate?.([from, to], { duration: SPRING_MS, easing: EASING })
    // Each pair of digits moves once, when it appears.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [])
  // Compares by identity, so arriving digits must be given the `here` object itself. Leaving
  // digits stay mounted after their motion, invisible and unread.
  const isLeaving = to !== undefined && to !== here
  return (
    <span ref={element} aria-hidden={isLeaving || undefined} className={isLeaving ? 'opacity-0' : undefined}>
      {value}
    </span>
  )
}

/** A percentage that rolls up when it rises and down when it falls. The first one shown stands still. */
export function RollingNumber({ value }: { value: number }) {
  const [shown, setShown] = useState<{ value: number; last: number | null }>({ value, last: null })
  // Set while rendering, so that the old number is known before anything is painted.
  if (shown.value !== value) setShown({ value, last: shown.value })
  const { last } = shown
  // From 100 to 110 the side is 1: the new number comes from below and the old one leaves upwards.
  const side = last === null || value > last ? 1 : -1
  return (
    <span className="inline-grid justify-items-center tabular-nums *:col-start-1 *:row-start-1">
      {last !== null && (
        <Digits key={`${last} to ${value}`} value={`${last}%`} from={here} to={away(-side)} />
      )}
      <Digits key={value} value={`${value}%`} {...(last !== null && { from: away(side), to: here })} />
    </span>
  )
}
