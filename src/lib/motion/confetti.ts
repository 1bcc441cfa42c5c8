import { ensureConfettiPainter, findConfettiPainter } from './confetti/confettiCanvas'
import type { ConfettiBurst, ConfettiShape } from './confetti/particles'
import { prefersReducedMotion } from './reducedMotion'

export interface ReactionConfetti {
  /** Where it starts, in pixels of the window. */
  x: number
  y: number
  angle?: number
  spread?: number
  startVelocity?: number
  particleCount?: number
  scalar?: number
  ticks?: number
  colors?: readonly string[]
  shapes?: readonly ConfettiShape[]
}

const REACTION_COLORS = ['#ff4d8d', '#ffd166', '#9d4edd', '#06d6a0', '#f72585']

const shareOf = (position: number, length: number): number =>
  Math.min(1, Math.max(0, position / (length || 1)))

/** A burst of confetti from a point of the window; none for people who prefer less motion. */
export function fireReactionConfetti({
  x,
  y,
  angle = 90,
  spread = 70,
  startVelocity = 55,
  particleCount = 80,
  scalar = 1,
  ticks = 200,
  colors = REACTION_COLORS,
  shapes,
}: ReactionConfetti): void {
  if (typeof window === 'undefined' || prefersReducedMotion()) return
  ensureConfettiPainter('reaction')?.burst({
    origin: { x: shareOf(x, window.innerWidth), y: shareOf(y, window.innerHeight) },
    angle,
    spread,
    startVelocity,
    particleCount,
    scalar,
    ticks,
    decay: 0.91,
    gravity: 0.95,
    colors,
    shapes,
  })
}

/** A burst as described. Set off by a host for everyone, it ignores the setting for less motion. */
export const fireCelebrationConfetti = (burst: ConfettiBurst): void =>
  ensureConfettiPainter('celebration')?.burst(burst)

export const resetReactionConfetti = (): void => findConfettiPainter('reaction')?.reset()

export function resetAllConfetti(): void {
  resetReactionConfetti()
  findConfettiPainter('celebration')?.reset()
}
