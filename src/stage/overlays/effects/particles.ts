import { backOut, easeIn, easeOut, linear, sineInOut, type Ease } from '@/lib/motion/easing'
import type { Timeline } from '@/lib/motion/timeline'
import { STAGE_REACTION_EFFECTS, type ReactionEffect } from '../../rules/reactionEffects'

/** One emoji of an effect: where it starts and how it moves. */
export interface Particle {
  /** Percent of the layer. */
  left: number
  top: number
  sizeRem: number
  filter: string
  move: (timeline: Timeline, element: Element) => void
}

/** How an effect shows itself to people who prefer less motion: it fades in and out in place. Seconds. */
interface StillForm {
  fadeIn: number
  stagger: number
  hold: number
  fadeOut: number
}

const LAUNCH_STAGGER_S = 0.16

/** How long an effect plays, until its last particle has gone. */
export function effectLengthMs({ motion, count, duration }: ReactionEffect): number {
  const lastStart = motion === 'launch' ? (count - 1) * LAUNCH_STAGGER_S : 0
  return Math.round((duration + 1.6 + lastStart) * 1000)
}

const WAVES = 4
const BELOW_THE_EDGE = 104
const PATH_STEPS = 16
const NEAR = { scale: 1, opacity: 1, blur: 0 }
const DEPTHS = [{ scale: 0.72, opacity: 0.6, blur: 2 }, NEAR, { scale: 1.32, opacity: 1, blur: 0 }]

export const between = (from: number, to: number): number => from + Math.random() * (to - from)
const side = () => (Math.random() < 0.5 ? -1 : 1)
const anyDepth = () => DEPTHS[Math.floor(between(0, DEPTHS.length))] ?? NEAR
const sineOut: Ease = (time) => Math.sin((time * Math.PI) / 2)

const glowOf = (accent: string, blur: number) =>
  blur
    ? `blur(${blur}px) drop-shadow(0 0 14px ${accent}88)`
    : `drop-shadow(0 0 14px ${accent}aa) drop-shadow(0 0 30px ${accent}44)`

/** A curve that rises by a height, is `sway` to the side half way up and `endX` at the top. */
function risingPath(sway: number, endX: number, height: number) {
  const bend = 2 * sway - endX / 2
  return Array.from({ length: PATH_STEPS + 1 }, (_, step) => {
    const way = step / PATH_STEPS
    return { translate: `${2 * way * (1 - way) * bend + way * way * endX}px ${-way * height}px` }
  })
}

function floating(effect: ReactionEffect, index: number): Particle {
  const tumbles = effect.motion === 'tumble'
  const isBalloon = effect === STAGE_REACTION_EFFECTS.balloon
  const { scale, opacity, blur } = anyDepth()
  const at = index * (tumbles ? 0.07 : 0.1) + between(0, 0.3)
  const sway = side() * (isBalloon ? between(38, 78) : between(14, 36))
  const path = risingPath(sway, sway * 0.35 + side() * between(18, 80), 1.08 * window.innerHeight)
  const spin = side() * (tumbles ? between(380, 760) : between(6, 22))
  const travel = effect.duration + between(-0.4, 0.5)
  return {
    left: between(8, 92),
    top: BELOW_THE_EDGE,
    sizeRem: isBalloon ? between(2.8, 3.8) : between(2.3, 3.1),
    filter: glowOf(effect.accent, blur),
    move(timeline, element) {
      timeline
        .to(element, { opacity }, { at, duration: 0.3, ease: sineOut })
        .through(element, [{ scale: 0.3 }, { scale }], { at, duration: 0.42, ease: backOut(2.2) })
        .through(element, path, { at: at + 0.05, duration: travel, ease: tumbles ? easeOut(2) : sineInOut })
        .to(element, { rotate: `${spin}deg` }, { at: at + 0.05, duration: travel, ease: linear })
        .to(
          element,
          { opacity: 0 },
          { at: at + Math.max(0.4, travel - 0.35), duration: 0.65, ease: easeIn(2) },
        )
      if (!effect.pulse) return
      const steps = 2 * Math.ceil(travel / 0.64)
      const beats = Array.from({ length: steps + 1 }, (_, step) => ({
        transform: `scale(${step % 2 ? 1.2 : 1})`,
      }))
      timeline.through(element, beats, { at: at + 0.44, duration: steps * 0.32, ease: linear })
    },
  }
}

function popping({ accent }: ReactionEffect, index: number): Particle {
  const { scale, opacity, blur } = anyDepth()
  const at = (index % WAVES) * 0.34 + between(0, 0.14)
  const spin = between(-26, 26)
  const rise = [
    { translate: '0 0', rotate: `${spin / 2}deg` },
    { translate: `0 ${-between(70, 190)}px`, rotate: `${spin}deg` },
  ]
  return {
    left: between(8, 92),
    top: between(58, 88),
    sizeRem: between(2.2, 3.2),
    filter: glowOf(accent, blur),
    move: (timeline, element) =>
      timeline
        .to(element, { opacity }, { at, duration: 0.2 })
        .through(element, [{ scale: 0.2 }, { scale: 1.25 * scale }], {
          at,
          duration: 0.2,
          ease: backOut(3.5),
        })
        .to(element, { scale }, { at: at + 0.2, duration: 0.14 })
        .through(element, rise, { at: at + 0.24, duration: 0.7 })
        .to(element, { opacity: 0, scale: 0.7 * scale }, { at: at + 0.59, duration: 0.4, ease: easeIn(2) }),
  }
}

function stamping({ accent }: ReactionEffect, index: number): Particle {
  const at = index * 0.22 + between(0, 0.08)
  const tilt = between(-18, 18)
  const slam = [
    { scale: 3.6, opacity: 0, rotate: `${2.4 * tilt}deg` },
    { scale: 1, opacity: 1, rotate: `${tilt}deg` },
  ]
  const shake = [0, -7, 6, -4, 0].map((x) => ({ translate: `${x}px 0` }))
  return {
    left: between(20, 80),
    top: between(24, 66),
    sizeRem: between(3.4, 4.8),
    filter: glowOf(accent, 0),
    move: (timeline, element) =>
      timeline
        .through(element, slam, { at, duration: 0.24, ease: easeIn(5) })
        .through(element, shake, { at: at + 0.24, duration: 0.3, ease: linear })
        .to(element, { opacity: 0, scale: 1.25 }, { at: at + 1.24, duration: 0.5, ease: easeIn(2) }),
  }
}

function launching({ accent, duration, baseRotate = 0 }: ReactionEffect, index: number): Particle {
  const { scale, opacity, blur } = anyDepth()
  const at = index * LAUNCH_STAGGER_S + between(0, 0.16)
  const tilt = side() * between(8, 22)
  const travel = duration + between(-0.3, 0.3)
  const flight = [
    { translate: '0 0', rotate: `${baseRotate + tilt}deg` },
    { translate: `0 ${-1.18 * window.innerHeight}px`, rotate: `${baseRotate + 1.4 * tilt}deg` },
  ]
  return {
    left: between(8, 92),
    top: BELOW_THE_EDGE,
    sizeRem: between(2.6, 3.6),
    filter: glowOf(accent, blur),
    move: (timeline, element) =>
      timeline
        .to(element, { opacity }, { at, duration: 0.18 })
        .through(element, [{ scale: 0.4 }, { scale }], { at, duration: 0.18, ease: backOut(2) })
        .through(element, flight, { at: at + 0.13, duration: travel, ease: easeIn(4) })
        .to(element, { opacity: 0 }, { at: at + 0.13 + 0.78 * travel, duration: 0.45, ease: easeIn(2) }),
  }
}

const FLOAT = { make: floating, still: { fadeIn: 0.4, stagger: 0.05, hold: 0.4, fadeOut: 0.7 } }

const MOTIONS = {
  floatUp: FLOAT,
  tumble: FLOAT,
  popWave: { make: popping, still: { fadeIn: 0.3, stagger: 0.04, hold: 0.4, fadeOut: 0.5 } },
  stamp: { make: stamping, still: { fadeIn: 0.3, stagger: 0.1, hold: 0.4, fadeOut: 0.6 } },
  launch: { make: launching, still: { fadeIn: 0.3, stagger: 0.05, hold: 0.4, fadeOut: 0.5 } },
}

function holdStill(
  particle: Particle,
  index: number,
  { fadeIn, stagger, hold, fadeOut }: StillForm,
): Particle {
  const at = index * stagger
  return {
    ...particle,
    // Particles that usually enter from below get a visible place.
    top: particle.top === BELOW_THE_EDGE ? between(58, 84) : particle.top,
    move: (timeline, element) =>
      timeline
        .to(element, { opacity: 1 }, { at, duration: fadeIn })
        .to(element, { opacity: 0 }, { at: at + fadeIn + hold, duration: fadeOut }),
  }
}

/** The particles of one firing; none for the motions that are made of confetti. */
export function makeParticles(effect: ReactionEffect, isStill: boolean): Particle[] {
  const { motion, count } = effect
  if (motion === 'paper' || motion === 'detonate') return []
  const { make, still } = MOTIONS[motion]
  const length = motion === 'popWave' ? WAVES * Math.ceil(count / WAVES) : count
  const particles = Array.from({ length }, (_, index) => make(effect, index))
  return isStill ? particles.map((particle, index) => holdStill(particle, index, still)) : particles
}
