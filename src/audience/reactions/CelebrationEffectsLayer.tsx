/*
 * Turns each visible celebration overlay into a set of emoji particles, and moves them with the
 * Web Animations API. A preset gives emoji, size and a `fly` function, which draws a random flight
 * for one particle; `particlesOf` combines these with the number of particles and their delays.
 * The component makes the particles once per list of overlays, starts each through its element's
 * ref, and removes them all when the time is up.
 */
import { useEffect, useMemo, useState } from 'react'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { between } from '@/stage/overlays/effects/particles'

export interface CelebrationOverlay {
  id: string
  type: string
  isVisible?: boolean
  settings?: { type?: string; intensity?: string }
}

/**
 * `left` and `top` are percentages of the layer, while the `translate` frames add pixels to them.
 */
interface Flight {
  left: number
  top: number
  frames: PropertyIndexedKeyframes
  seconds: number
  easing: string
}

interface Preset {
  emoji: readonly string[]
  sizeRem: number
  /** The center is the same for all particles of an overlay. */
  fly: (center: { left: number; top: number }) => Flight
}

const SHOWN_MS = 5_000
const STAGGER_MS = 100

const turns = (...degrees: number[]) => degrees.map((turn) => `${turn}deg`)
/**
 * Spreads the height evenly over the sideways steps: four steps from 850 to -100 give about 850,
 * 533, 217 and -100. It needs at least two steps, as a single one would divide by zero.
 */
const path = (sideways: number[], fromY: number, toY: number) =>
  sideways.map((x, step) => `${x}px ${fromY + ((toY - fromY) * step) / (sideways.length - 1)}px`)

const CONFETTI: Preset = {
  emoji: ['🎊', '🎉', '✨', '🎈', '🎆'],
  sizeRem: 2.25,
  fly: () => ({
    left: between(0, 100),
    top: 0,
    seconds: between(3, 5),
    easing: 'ease-in',
    frames: {
      translate: path([0, between(-100, 100)], -50, window.innerHeight + 50),
      opacity: [0, 1, 1, 0],
      scale: [0.3, 1.2, 1, 0.6],
      rotate: turns(between(-10, 10), between(-360, 360)),
    },
  }),
}

const FIREWORKS: Preset = {
  emoji: ['💥', '✨', '🎆', '⭐', '💫'],
  sizeRem: 1.875,
  fly(center) {
    // Polar coordinates spread the particles in a circle: an angle of π/2 and a distance of 200
    // end 200px below the center, as y grows downwards.
    const [angle, distance] = [between(0, 2 * Math.PI), between(100, 250)]
    const frames = {
      translate: path([0, distance * Math.cos(angle)], 0, distance * Math.sin(angle)),
      opacity: [0, 1, 1, 0],
      scale: [0, 1.5, 1, 0.3],
      rotate: turns(0, between(0, 360)),
    }
    return { ...center, seconds: 1.5, easing: 'ease-out', frames }
  },
}

const BALLOONS: Preset = {
  emoji: ['🎈'],
  sizeRem: 3,
  fly: () => ({
    left: between(10, 90),
    top: 0,
    seconds: between(4, 5),
    easing: 'ease-out',
    frames: {
      translate: path([0, 30, -30, 0], window.innerHeight + 50, -100),
      opacity: [0, 1, 1, 0],
      scale: [0.5, 1.3, 1.2, 0.8],
      rotate: turns(0, 10, -10, 0),
    },
  }),
}

const SPARKLES: Preset = {
  emoji: ['✨', '⭐', '💫', '🌟', '✨'],
  sizeRem: 2.25,
  fly: () => ({
    left: between(0, 100),
    top: between(0, 80),
    seconds: 1.5,
    easing: 'ease-out',
    frames: { opacity: [0, 1, 0.8, 0], scale: [0, 1.5, 1.2, 0], rotate: turns(0, 180, 360) },
  }),
}

const SNOW: Preset = {
  emoji: ['❄️'],
  sizeRem: 1.5,
  fly() {
    const drift = between(-30, 30)
    const frames = {
      translate: path([0, 0.3 * drift, 0.7 * drift, drift], -20, window.innerHeight + 20),
      opacity: [0, 0.8, 0.8, 0.4],
      scale: [0.6, 0.9, 0.8, 0.7],
      rotate: turns(0, 90, 180, 270),
    }
    return { left: between(0, 100), top: 0, seconds: between(8, 12), easing: 'linear', frames }
  },
}

const PRESETS = new Map(
  Object.entries({ fireworks: FIREWORKS, balloons: BALLOONS, sparkles: SPARKLES, snow: SNOW }),
)

const PARTICLE_COUNTS = new Map([
  ['high', 40],
  ['medium', 25],
])

/**
 * For reduced motion: keeps the place and the timing of a sparkle, but drops its scaling and
 * turning.
 */
const fadeInPlace = (): Flight => ({ ...SPARKLES.fly({ left: 0, top: 0 }), frames: { opacity: [0, 1, 0] } })

function particlesOf({ settings: { type = '', intensity = 'medium' } = {} }: CelebrationOverlay) {
  // An unknown or absent type gives confetti.
  const { emoji, sizeRem, fly } = PRESETS.get(type) ?? CONFETTI
  // Drawn once per overlay, so all its fireworks burst from one point.
  const center = { left: between(20, 80), top: between(20, 60) }
  // An intensity without an entry, such as 'low', gives 15 particles.
  const length = PARTICLE_COUNTS.get(intensity) ?? 15
  return Array.from({ length }, (_, index) => {
    const { left, top, frames, seconds, easing } = prefersReducedMotion() ? fadeInPlace() : fly(center)
    return {
      emoji: emoji[Math.floor(between(0, emoji.length))],
      style: { left: `${left}%`, top: `${top}%`, fontSize: `${sizeRem}rem` },
      // Serves as a ref callback, and React calls the returned function when the element goes. The
      // memo keeps this function the same between renders; a new one would restart the flight.
      start(element: HTMLElement) {
        // No fill is set, so the element's `opacity-0` hides it during its delay and after its
        // flight. With 40 particles, the last one waits 3.9 seconds.
        const flight = element.animate(frames, {
          duration: seconds * 1000,
          delay: index * STAGGER_MS,
          easing,
        })
        return () => flight.cancel()
      },
    }
  })
}

/** Showers the window with emoji for five seconds whenever the list of overlays changes and has a visible celebration. */
export function CelebrationEffectsLayer({ overlays }: { overlays: readonly CelebrationOverlay[] }) {
  const particles = useMemo(
    () => overlays.filter(({ type, isVisible }) => type === 'celebration' && isVisible).flatMap(particlesOf),
    [overlays],
  )
  // Holds the particles whose time is up rather than a flag, so a new list shows at once without a
  // reset.
  const [ended, setEnded] = useState<unknown>(null)
  useEffect(() => {
    const timer = setTimeout(() => setEnded(particles), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [particles])
  if (particles.length === 0 || ended === particles) return null
  return (
    <div aria-hidden className="pointer-events-none fixed inset-0 z-196 overflow-hidden leading-none">
      {particles.map(({ emoji, style, start }, index) => (
        <span key={index} ref={start} style={style} className="absolute -m-[0.5em] opacity-0">
          {emoji}
        </span>
      ))}
    </div>
  )
}
