/*
 * Listens for clicks on the backdrop element and turns each into a few short-lived spans at the
 * pointer. A span leaves the list when its CSS animation ends, so the list holds just the signs
 * still in flight.
 */
import { useEffect, useState, type CSSProperties } from 'react'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { pickRandom, randomBetween } from '@/lib/numbers'

const LABELS = ['o', 'x', '+', '*', '[]', '<>', '#', '!', 'TV', 'MIC']
const COLORS = ['#a78bfa', '#00c853', '#06b6d4', '#f59e0b', '#ec4899', '#3b82f6']
/**
 * Tested before a click adds its signs, so the list can pass it: at 40 alive, a click that throws
 * 3 gives 43, and the next click adds none until enough have ended.
 */
const MAX_ALIVE = 40

/** A click on one of these is not meant for the backdrop. */
const CONTROLS = 'a, button, input, select, label, video, [role=button], [role=combobox]'

/**
 * Lives outside the component so that ids never repeat between clicks or mounts; they serve as
 * React keys and for removal.
 */
let particleCount = 0

/**
 * The vertical part of the flight is negated, so a sign rises by 40 to 120 pixels. The cast is
 * needed because CSSProperties does not know custom properties.
 */
const makeParticle = ({ clientX, clientY }: MouseEvent) => ({
  id: ++particleCount,
  label: pickRandom(LABELS),
  style: {
    left: clientX,
    top: clientY,
    color: pickRandom(COLORS),
    '--flight': `${randomBetween(-60, 60)}px ${-randomBetween(40, 120)}px`,
    '--turn': `${randomBetween(-180, 180)}deg`,
  } as CSSProperties,
})

/** A few signs fly from every click on the bare backdrop. */
export function ClickParticles({ backdrop }: { backdrop: HTMLElement | null }) {
  const [particles, setParticles] = useState<ReturnType<typeof makeParticle>[]>([])

  useEffect(() => {
    const onClick = (click: MouseEvent) => {
      // Looks at the whole path, so a click on an icon inside a button counts as the button. The
      // path also holds the document and the window, which have no matches method.
      const isOnControl = click
        .composedPath()
        .some((node) => node instanceof Element && node.matches(CONTROLS))
      if (isOnControl || prefersReducedMotion()) return
      const thrown = Array.from({ length: Math.floor(randomBetween(2, 5)) }, () => makeParticle(click))
      setParticles((alive) => (alive.length > MAX_ALIVE ? alive : [...alive, ...thrown]))
    }
    backdrop?.addEventListener('click', onClick)
    // Runs when the backdrop changes or the component unmounts, and needs the same function that
    // was added.
    return () => backdrop?.removeEventListener('click', onClick)
  }, [backdrop])

  return particles.map(({ id, label, style }) => (
    <span
      key={id}
      aria-hidden
      className="prejoin-particle"
      style={style}
      onAnimationEnd={() => setParticles((alive) => alive.filter((other) => other.id !== id))}
    >
      {label}
    </span>
  ))
}
