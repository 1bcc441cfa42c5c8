import { useEffect, useRef, useState } from 'react'
import { fireReactionConfetti, resetReactionConfetti } from '@/lib/motion/confetti'
import { backOut, easeIn, easeOut, linear } from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { createTimeline, type Timeline } from '@/lib/motion/timeline'
import type { ReactionEffect } from '../../rules/reactionEffects'
import { makeParticles } from './particles'

interface MotionProps {
  effect: ReactionEffect
}

const STAR_COLORS = ['#ffd700', '#fcd34d', '#fff7c2', '#ffaa00', '#ffe066', '#ffffff']
const PAPER_COLORS = ['#f72585', '#ffd166', '#06d6a0', '#4cc9f0', '#9d4edd', '#ffffff', '#ff7b00']

/** Seconds, share of the window's width, angle, pieces, speed. */
const PAPER_BURSTS = [
  [0, 0.15, 62, 50, 62],
  [0, 0.85, 118, 50, 62],
  [0.22, 0.5, 90, 70, 72],
  [0.54, 0.3, 76, 40, 56],
  [0.54, 0.7, 104, 40, 56],
  [0.9, 0.5, 90, 50, 50],
] as const

const SHAKE = [
  [0, 0],
  [-12, -6],
  [10, 5],
  [-8, -4],
  [5, 3],
  [0, 0],
].map(([x, turn]) => ({ transform: `translateX(${x}px) rotate(${turn}deg)` }))

/** Emoji that float, tumble, pop, stamp or take off. */
export function EmojiShower({ effect }: MotionProps) {
  const box = useRef<HTMLDivElement>(null)
  const [particles] = useState(() => makeParticles(effect, prefersReducedMotion()))
  useEffect(() => {
    const timeline = createTimeline()
    Array.from(box.current?.children ?? []).forEach((element, index) =>
      particles[index]?.move(timeline, element),
    )
    return timeline.cancel
  }, [particles])
  return (
    <div ref={box}>
      {particles.map(({ left, top, sizeRem, filter }, index) => (
        <span
          key={index}
          className="hv-effect-particle"
          style={{ left: `${left}%`, top: `${top}%`, fontSize: `${sizeRem}rem`, filter }}
        >
          {effect.emoji}
        </span>
      ))}
    </div>
  )
}

const endWithConfetti = (timeline: Timeline) => () => {
  timeline.cancel()
  resetReactionConfetti()
}

/** Confetti from the bottom edge. */
export function PaperBursts({ effect: { shapes } }: MotionProps) {
  useEffect(() => {
    const timeline = createTimeline()
    const look = shapes
      ? { colors: STAR_COLORS, scalar: 1.35, shapes }
      : { colors: PAPER_COLORS, scalar: 1.15 }
    for (const [at, share, angle, particleCount, startVelocity] of PAPER_BURSTS) {
      const from = { x: share * window.innerWidth, y: 0.96 * window.innerHeight }
      timeline.call(
        () =>
          fireReactionConfetti({
            ...from,
            ...look,
            angle,
            particleCount,
            startVelocity,
            spread: 80,
            ticks: 240,
          }),
        at,
      )
    }
    return endWithConfetti(timeline)
  }, [shapes])
  return null
}

function detonate(timeline: Timeline, emoji: Element | null, ring: Element | null, accent: string): void {
  const burst = () =>
    fireReactionConfetti({
      x: window.innerWidth / 2,
      y: 0.46 * window.innerHeight,
      spread: 360,
      startVelocity: 46,
      particleCount: 90,
      scalar: 1.25,
      ticks: 230,
      colors: [accent, '#ffd166', '#ffffff', '#f72585'],
      shapes: ['star'],
    })
  const grow = [
    { scale: 0, opacity: 0, rotate: '-10deg' },
    { scale: 1.3, opacity: 1, rotate: '0deg' },
  ]
  const spread = [
    { scale: 0, opacity: 0.9 },
    { scale: 11, opacity: 0 },
  ]
  timeline
    .through(emoji, grow, { duration: 0.4, ease: backOut(3) })
    .through(emoji, SHAKE, { at: 0.4, duration: 0.5, ease: linear })
    .through(ring, spread, { at: 0.34, duration: 0.95, ease: easeOut(3) })
    .call(burst, 0.42)
    .to(emoji, { scale: 2.5, opacity: 0 }, { at: 1.6, duration: 0.7, ease: easeIn(3) })
}

/** One large emoji with a shock wave and stars. */
export function Detonation({ effect: { emoji, accent } }: MotionProps) {
  const face = useRef<HTMLSpanElement>(null)
  const ring = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const timeline = createTimeline()
    const both = [face.current, ring.current].filter((element) => element !== null)
    if (prefersReducedMotion())
      timeline.to(both, { opacity: 1 }, { duration: 0.4 }).to(both, { opacity: 0 }, { at: 1, duration: 0.8 })
    else detonate(timeline, face.current, ring.current, accent)
    return endWithConfetti(timeline)
  }, [accent])
  return (
    <div className="hv-detonation" style={{ color: accent }}>
      <span ref={ring} className="hv-detonation-ring" />
      <span ref={face} className="hv-detonation-emoji">
        {emoji}
      </span>
    </div>
  )
}
