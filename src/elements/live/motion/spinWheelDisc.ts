import { prefersReducedMotion } from '@/lib/motion/reducedMotion'

const QUINTIC_OUT = 'cubic-bezier(0.22, 1, 0.36, 1)'

const turnedBy = (degrees: number) => `rotate(${degrees}deg)`

/** The angle at which a disc stands, with its full turns. */
export const discRotation = (disc: HTMLElement): number =>
  Number.parseFloat(disc.style.transform.slice('rotate('.length)) || 0

/**
 * Turns a disc and reports when it has landed. For people who prefer less motion it jumps, and
 * reports at the same moment as for everybody. Returns the function that stops it where it is.
 */
export function spinWheelDisc(
  disc: HTMLElement,
  from: number,
  to: number,
  seconds: number,
  onDone: () => void,
) {
  disc.style.transform = turnedBy(to)
  if (seconds <= 0) {
    onDone()
    return () => {}
  }
  const duration = seconds * 1000
  const landing = setTimeout(onDone, duration)
  const turn = prefersReducedMotion()
    ? null
    : disc.animate({ transform: [turnedBy(from), turnedBy(to)] }, { duration, easing: QUINTIC_OUT })
  return () => {
    clearTimeout(landing)
    const progress = turn?.effect?.getComputedTiming().progress ?? 1
    disc.style.transform = turnedBy(from + (to - from) * progress)
    turn?.cancel()
  }
}
