import { useCallback, useRef, useState, type MouseEvent } from 'react'
import { pickRandom } from '../numbers'
import { prefersReducedMotion } from './reducedMotion'

interface BurstParticle {
  id: number
  x: number
  y: number
  emoji: string
  color: string
}

export interface ClickBurstOptions {
  emojis?: readonly string[]
  colors?: readonly string[]
  /** A click throws from three up to this many. */
  mostThrown?: number
  /** While more are in the air, a click adds none. */
  mostAlive?: number
}

export interface ClickBurst {
  particles: readonly BurstParticle[]
  handleClick: (event: MouseEvent) => void
  removeParticle: (id: number) => void
}

const EMOJIS = ['✨', '🎉', '🚀', '💜', '🎬', '🎤', '⭐']
const COLORS = ['#6a1fbf', '#00c853', '#7c3aed', '#06b6d4', '#f59e0b', '#ec4899', '#10b981']
const FEWEST_THROWN = 3

/** A click on one of these is meant for it, not for the background. */
const CONTROLS =
  'a, button, input, textarea, select, label, video, [role=button], [role=option], [role^=menuitem], [role=combobox]'

const makeParticles = (
  x: number,
  y: number,
  firstId: number,
  most: number,
  emojis: readonly string[],
  colors: readonly string[],
) =>
  Array.from(
    { length: FEWEST_THROWN + Math.floor(Math.random() * (most - FEWEST_THROWN + 1)) },
    (_, index): BurstParticle => ({
      id: firstId + index,
      x,
      y,
      emoji: pickRandom(emojis) ?? '',
      color: pickRandom(colors) ?? '',
    }),
  )

/** Lets a click on the empty background of a page throw a handful of small symbols. Draw each with `ClickBurstParticle`. */
export function useClickBurst({
  emojis = EMOJIS,
  colors = COLORS,
  mostThrown = 7,
  mostAlive = 50,
}: ClickBurstOptions = {}): ClickBurst {
  const [particles, setParticles] = useState<readonly BurstParticle[]>([])
  const nextId = useRef(0)

  const handleClick = ({ target, clientX, clientY }: MouseEvent) => {
    if (prefersReducedMotion() || particles.length > mostAlive) return
    if (target instanceof Element && target.closest(CONTROLS)) return
    const thrown = makeParticles(clientX, clientY, nextId.current, mostThrown, emojis, colors)
    nextId.current += thrown.length
    setParticles((current) => [...current, ...thrown])
  }
  const removeParticle = useCallback((id: number) => {
    setParticles((current) => current.filter((particle) => particle.id !== id))
  }, [])

  return { particles, handleClick, removeParticle }
}
