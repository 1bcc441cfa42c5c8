import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { easeIn, easeOut, spring } from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { createTimeline, type Look } from '@/lib/motion/timeline'

const SPRING_S = 0.7
const SPRING_STIFFNESS = 260

/** How something enters and leaves. `initial` and `exit` are the looks at both ends. */
export interface ComeAndGo {
  initial: Look
  exit: Look
  seconds: number
  /** The entrance swings like a spring: 0 not at all, 0.5 a lot. */
  bounce?: number
}

const FADE = { opacity: 0 }

function entranceStep({ seconds, bounce }: ComeAndGo) {
  if (!bounce) return { duration: seconds, ease: easeOut(3) }
  const damping = 2 * (1 - bounce) * Math.sqrt(SPRING_STIFFNESS)
  return {
    duration: SPRING_S,
    ease: spring({ stiffness: SPRING_STIFFNESS, damping, durationMs: SPRING_S * 1000 }),
  }
}

/**
 * Plays the entrance, again when the motion changes, and the exit, on the element with this ref.
 */
export function useComeAndGo(motion: ComeAndGo, isLeaving = false) {
  const ref = useRef<HTMLDivElement>(null)
  const play = useEffectEvent(() => {
    const shown = prefersReducedMotion() ? { initial: FADE, exit: FADE, seconds: motion.seconds } : motion
    return isLeaving
      ? createTimeline().to(ref.current, shown.exit, { duration: shown.seconds, ease: easeIn(2) }).cancel
      : createTimeline().from(ref.current, shown.initial, entranceStep(shown)).cancel
  })
  const scene = JSON.stringify([motion, isLeaving])
  useLayoutEffect(() => play(), [scene])
  return ref
}
