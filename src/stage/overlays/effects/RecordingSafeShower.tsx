import { useState, type CSSProperties } from 'react'
import { clamp } from '@/lib/numbers'
import type { ReactionEffect } from '../../rules/reactionEffects'
import { between } from './particles'

const LATEST_START_MS = 320

/** How long an effect lasts in a recording. */
export const recordedLengthMs = ({ duration }: ReactionEffect): number => clamp(duration * 1000, 1200, 2600)

function countOf({ motion, count }: ReactionEffect): number {
  if (motion === 'paper') return 24
  return motion === 'detonate' ? 10 : clamp(count, 6, 18)
}

function makeStyle(effect: ReactionEffect): CSSProperties {
  const isBlast = effect.motion === 'detonate'
  const isPaper = effect.motion === 'paper'
  const delayMs = Math.round(between(0, LATEST_START_MS))
  const across = isBlast ? between(80, 320) : between(20, isPaper ? 200 : 120)
  return {
    left: `${between(6, 94)}%`,
    bottom: `${isBlast ? between(42, 56) : between(-4, 14)}%`,
    fontSize: `${(isPaper ? between(1.35, 2.45) : between(1.8, 3.1)).toFixed(2)}rem`,
    animationDelay: `${delayMs}ms`,
    animationDuration: `${recordedLengthMs(effect) - delayMs}ms`,
    '--recording-reaction-x': `${Math.round(Math.random() < 0.5 ? -across : across)}px`,
    '--recording-reaction-y': `${-Math.round(isBlast ? between(100, 280) : between(180, 460))}px`,
    '--recording-reaction-rotation': `${Math.round(between(-150, 150))}deg`,
    '--recording-reaction-scale': between(0.72, 1.3).toFixed(2),
  } as CSSProperties
}

/** An effect for the recorder, whose machine has no time for glows and confetti: a few emoji, moved by the style sheet. */
export function RecordingSafeShower({ effect }: { effect: ReactionEffect }) {
  const [styles] = useState(() => Array.from({ length: countOf(effect) }, () => makeStyle(effect)))
  return (
    <div data-recording-safe-reaction="true">
      {styles.map((style, index) => (
        <span key={index} className="halvo-recording-reaction-particle" style={style}>
          {effect.emoji}
        </span>
      ))}
    </div>
  )
}
