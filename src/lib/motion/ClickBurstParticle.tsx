/*
 * Animates one symbol from a point of the window upward along a random path, then tells its owner
 * to drop it. The effect runs once per mount, so the path stays the same when the props change.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { randomBetween } from '../numbers'

export interface ClickBurstParticleProps {
  x: number
  y: number
  emoji: string
  color: string
  /** The particle has faded out and can be dropped. */
  onDone: () => void
}

const FLIGHT_MS = 800

/** One symbol on its short flight away from a click. */
export function ClickBurstParticle({ x, y, emoji, color, onDone }: ClickBurstParticleProps) {
  const particle = useRef<HTMLSpanElement>(null)
  // Calls the latest onDone without making it a dependency, which would restart the flight.
  const handleDone = useEffectEvent(onDone)

  useEffect(() => {
    const start = { transform: 'translate(-50%, -50%) scale(0)', opacity: 1 }
    const [driftX, driftY, turn] = [randomBetween(-70, 70), -randomBetween(50, 150), randomBetween(-270, 270)]
    const onTheWay = (share: number, scale: number) =>
      `translate(calc(-50% + ${driftX * share}px), calc(-50% + ${driftY * share}px)) rotate(${turn * share}deg) scale(${scale})`
    // The middle frame names no opacity, so the fade spans the whole flight.
    const flight = particle.current?.animate(
      [start, { transform: onTheWay(0.5, 1.6) }, { transform: onTheWay(1, 0.6), opacity: 0 }],
      { duration: FLIGHT_MS, easing: 'ease-out', fill: 'forwards' },
    )
    flight?.addEventListener('finish', () => handleDone())
    // Canceling fires no finish event, so an unmounted particle does not call onDone.
    return () => flight?.cancel()
  }, [])

  return (
    <span
      ref={particle}
      aria-hidden="true"
      className="pointer-events-none fixed z-99999 text-xl leading-none select-none"
      style={{ left: x, top: y, color }}
    >
      {emoji}
    </span>
  )
}
