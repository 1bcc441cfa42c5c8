/** Turns the share of time that has passed into the share of the way; both run from 0 to 1. */
export type Ease = (time: number) => number

export const linear: Ease = (time) => time

/** Starts slowly. The power sets how much: 2 is soft, 5 is sudden. */
export const easeIn =
  (power: number): Ease =>
  (time) =>
    time ** power

/** Ends slowly. */
export const easeOut =
  (power: number): Ease =>
  (time) =>
    1 - (1 - time) ** power

/** Starts and ends slowly. */
export const easeInOut =
  (power: number): Ease =>
  (time) =>
    time < 0.5 ? (2 * time) ** power / 2 : 1 - (2 - 2 * time) ** power / 2

export const expoOut: Ease = (time) => (time >= 1 ? 1 : 1 - 2 ** (-10 * time))

export const expoInOut: Ease = (time) => {
  if (time <= 0 || time >= 1) return time <= 0 ? 0 : 1
  return time < 0.5 ? 2 ** (20 * time - 10) / 2 : 1 - 2 ** (10 - 20 * time) / 2
}

export const sineInOut: Ease = (time) => (1 - Math.cos(Math.PI * time)) / 2

/** Shoots past its goal and comes back; an overshoot of 1.7 passes it by a tenth. */
export const backOut =
  (overshoot = 1.7): Ease =>
  (time) =>
    1 + (overshoot + 1) * (time - 1) ** 3 + overshoot * (time - 1) ** 2

const SAMPLES = 40

/** The same curve for animations that the browser runs by itself. */
export function toCssEasing(ease: Ease): string {
  if (ease === linear) return 'linear'
  const points = Array.from({ length: SAMPLES + 1 }, (_, index) => Number(ease(index / SAMPLES).toFixed(4)))
  return `linear(${points.join(',')})`
}

interface SpringFacts {
  stiffness: number
  damping: number
  durationMs: number
}

/** The motion of a weight on a spring: it passes its goal and swings back. */
export function spring({ stiffness, damping, durationMs }: SpringFacts): Ease {
  const decay = damping / 2
  const swing = Math.sqrt(Math.max(1, stiffness - decay ** 2))
  return (time) => {
    const seconds = (time * durationMs) / 1000
    if (time >= 1) return 1
    const wave = Math.cos(swing * seconds) + (decay / swing) * Math.sin(swing * seconds)
    return 1 - Math.exp(-decay * seconds) * wave
  }
}
