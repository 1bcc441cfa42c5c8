/*
 * Animates a number frame by frame from the last value it reached to a new one, slowing towards
 * the end. On first display both are equal, so nothing counts up.
 */
import { useEffect, useRef, useState } from 'react'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { usePrefersReducedMotion } from '@/lib/look/mediaQueries'

export interface AnimatedCounterProps {
  value: number | null | undefined
  format?: (value: number) => string
  /** How long it counts, in milliseconds. */
  dur?: number
}

const withGrouping = (value: number) => value.toLocaleString(getIntlLocale())

/** A number that counts to its new value. */
export function AnimatedCounter({ value, format = withGrouping, dur = 900 }: AnimatedCounterProps) {
  // Null, undefined, NaN and infinities count as 0.
  const target = Number.isFinite(value) ? Number(value) : 0
  const isStill = usePrefersReducedMotion()
  const [shown, setShown] = useState(target)
  const reached = useRef(target)

  useEffect(() => {
    const from = reached.current
    const startMs = performance.now()
    let frame = requestAnimationFrame(function count() {
      const progress = from === target ? 1 : Math.min(1, (performance.now() - startMs) / dur)
      // Cubic ease-out: from 0 to 200, half the time already shows 175, as 1 - 0.5 ** 3 is 0.875.
      setShown(from + (target - from) * (1 - (1 - progress) ** 3))
      if (progress < 1) frame = requestAnimationFrame(count)
      else reached.current = target
    })
    // Stops the old count before another starts, so two never write `shown` together.
    return () => cancelAnimationFrame(frame)
  }, [target, dur])

  return <span className="tabular-nums">{format(Math.round(isStill ? target : shown))}</span>
}
