/*
 * Brings a card into view by putting its moves on one timeline. `playCardEntrance` first settles
 * how much motion is wanted: with reduced motion the wrap only fades, and a calm card makes one
 * short move. Otherwise it bundles the timeline, the card and its lookup helpers into an
 * `Entrance`, hands that to the function of the preset and then to the one for the kind of card,
 * and gives a showstopper particles on top. The `at` values are seconds on the shared timeline, so
 * steps of different functions overlap.
 */
import {
  backOut,
  easeIn,
  easeInOut,
  easeOut,
  expoInOut,
  expoOut,
  linear,
  type Ease,
} from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { createTimeline, type Look, type Step, type Timeline } from '@/lib/motion/timeline'
import type {
  LiveCardKey,
  LiveElementPreset,
  LiveElementZone,
} from '../../records/designed/liveElementCatalog'
import type { LiveElementDesign } from '../../records/designed/liveElementDesign'
import { burstParticles } from './burstParticles'
import { effectiveZone, entranceOffset, resolveMotionLevel, WIPE_OPEN, wipeClosed } from './cardScene'
import { countUpNumbers } from './countUpNumbers'

/** What the steps of an entrance work with. A step whose part the card lacks does nothing. */
interface Entrance {
  timeline: Timeline
  wrap: HTMLElement
  card: HTMLElement
  zone: LiveElementZone
  isShowstopper: boolean
  /** The curve of things that pop into place. */
  pop: Ease
  parts: (selector: string) => Iterable<Element>
  /** Lets parts come from a look to how they normally are. */
  from: (selector: string, look: Look, step: Step) => void
}

const QUART_OUT = easeOut(4)

/**
 * `step` and `look` are spread last, so a preset replaces just what it names: editorial sets a
 * duration of 0.5 but keeps the stagger of 0.05, and spotlight adds a scale while the fade and the
 * rise stay.
 */
function revealCardParts({ from }: Entrance, step: Partial<Step>, look: Look = {}) {
  const usual = { duration: 0.42, stagger: 0.05, ease: expoOut }
  from('[data-in]', { opacity: 0, translate: '0 0.6em', ...look }, { ...usual, ...step })
}

function flash({ timeline, parts }: Entrance, at: number, scale: number) {
  const [layer] = parts('.hve-flash')
  // The first look holds during the wait, so the flash begins unseen.
  const looks: Look[] = [
    { opacity: 0, scale: 1 },
    { opacity: 0.9, scale: 1, offset: 0.001 },
    { opacity: 0, scale },
  ]
  timeline.through(layer, looks, { at, duration: 0.7, ease: expoOut })
}

/** A bar of light runs ahead of the opening background. */
function sweepLight({ timeline, card, zone }: Entrance) {
  const light = card.querySelector('.hve-light')
  // In the right zone the background opens from its right edge to the left, so the light has to
  // run that way too.
  const isReversed = zone === 'right'
  const way = isReversed ? '-100% 0' : '100% 0'
  light?.classList.toggle('is-rev', isReversed)
  // The run has the same start, length and curve as the wipe in the studio preset. Change both
  // together, or the light drifts away from the edge it leads.
  timeline
    .from(light, { scale: '1 0' }, { duration: 0.16, ease: easeOut(3) })
    .through(light, [{ translate: '0 0' }, { translate: way }], { at: 0.06, duration: 0.52, ease: expoOut })
    .from(light, { opacity: 1 }, { at: 0.42, duration: 0.25 })
}

const ENTRANCE_PRESETS: Record<LiveElementPreset, (entrance: Entrance) => void> = {
  studio(entrance) {
    const { timeline, wrap, zone, pop, parts, from } = entrance
    timeline.from(wrap, entranceOffset(zone), { duration: 0.5, ease: expoOut })
    timeline.through(parts('.hve-bg'), [wipeClosed(zone), WIPE_OPEN], {
      at: 0.06,
      duration: 0.52,
      ease: expoOut,
    })
    sweepLight(entrance)
    revealCardParts(entrance, { at: 0.18 })
    from('.hve-wi', { translate: '0 110%' }, { at: 0.22, duration: 0.5, stagger: 0.035, ease: expoOut })
    from('.hve-btn', { opacity: 0, scale: 0.7 }, { at: 0.48, duration: 0.5, ease: pop })
  },
  spotlight(entrance) {
    const { timeline, wrap, zone, isShowstopper, pop, from } = entrance
    timeline.from(wrap, entranceOffset(zone, 0.6), { duration: 0.45, ease: expoOut })
    // Width and height have their own curves, so each takes its own property.
    from('.hve-bg', { scale: '0.03 1' }, { duration: 0.34, ease: expoInOut })
    // The height starts to grow at 0.24, before the width is done at 0.34. `backOut` carries it
    // past its full size before it settles, further for a showstopper.
    from(
      '.hve-bg',
      { transform: 'scaleY(0.08)' },
      { at: 0.24, duration: 0.5, ease: backOut(isShowstopper ? 2.6 : 1.8) },
    )
    flash(entrance, 0.44, 1.07)
    revealCardParts(entrance, { at: 0.3, ease: pop }, { scale: 0.9 })
    from(
      '.hve-wi',
      { translate: '0 115%', rotate: '6deg' },
      { at: 0.34, duration: 0.55, stagger: 0.035, ease: backOut(1.5) },
    )
    from('.hve-btn', { opacity: 0, scale: 0.7 }, { at: 0.6, duration: 0.5, ease: pop })
  },
  editorial(entrance) {
    const { timeline, wrap, zone, from } = entrance
    // Half the usual way: in the lower zone the card rises 0.5 × 1.4 = 0.7em.
    timeline.from(wrap, entranceOffset(zone, 0.5), { duration: 0.6, ease: QUART_OUT })
    from('.hve-rule', { scale: '0 1' }, { at: 0.08, duration: 0.7, ease: expoOut })
    revealCardParts(entrance, { at: 0.2, duration: 0.5, ease: QUART_OUT })
    from(
      '.hve-wi',
      { opacity: 0, translate: '0 0.55em' },
      { at: 0.24, duration: 0.6, stagger: 0.045, ease: QUART_OUT },
    )
    from('.hve-btn', { opacity: 0, scale: 0.92 }, { at: 0.5, duration: 0.5, ease: QUART_OUT })
  },
}

const KIND_ENTRANCE_EXTRAS: Record<LiveCardKey, (entrance: Entrance) => void> = {
  cta({ timeline, card, from }) {
    // The prices are set to zero right at this call, not at 0.42, so the full amount doesn't show
    // before the count begins.
    countUpNumbers(timeline, card, 0.42)
    from('.hve-strike', { scale: '0 1' }, { at: 0.7, duration: 0.4, ease: easeInOut(3) })
  },
  product({ timeline, card, from }) {
    from('.hve-prod-media', { clipPath: 'inset(100% 0% 0% 0%)' }, { at: 0.14, duration: 0.65, ease: expoOut })
    // The picture goes on settling until 1.04, after its frame has fully opened at 0.79.
    from('.hve-prod-media img', { scale: 1.18 }, { at: 0.14, duration: 0.9, ease: expoOut })
    countUpNumbers(timeline, card, 0.5)
  },
  poll({ from }) {
    from('.hve-opt-fill', { scale: '0 1' }, { at: 0.5, duration: 0.52, stagger: 0.04, ease: backOut(1.4) })
  },
  timer({ from, pop }) {
    from('.hve-timer-ring', { opacity: 0 }, { at: 0.2, duration: 0.2, ease: easeIn(2) })
    from('.hve-ring-fg', { strokeDashoffset: 100 }, { at: 0.24, duration: 0.9, ease: QUART_OUT })
    from('.hve-timer-ring .hve-i', { scale: 0, rotate: '-90deg' }, { at: 0.3, duration: 0.5, ease: pop })
  },
  talk({ from, pop }) {
    from('.hve-tp-num', { opacity: 0, scale: 0.4, rotate: '-14deg' }, { at: 0.2, duration: 0.55, ease: pop })
    from('.hve-tp-bar', { scale: '0 1' }, { at: 0.5, duration: 0.6, ease: expoOut })
  },
  lead({ from, pop }) {
    from('.hve-lead-input', { opacity: 0, scale: '0.6 1' }, { at: 0.36, duration: 0.5, ease: expoOut })
    from('.hve-lead-check', { scale: 0, rotate: '-60deg' }, { at: 0.3, duration: 0.5, ease: pop })
  },
  wheel({ from, pop }) {
    // The turn uses the `rotate` property and so leaves `transform` alone, which is where
    // `spinWheelDisc` keeps the angle of a disc.
    from(
      '.hve-wheel-disc',
      { opacity: 0, scale: 0.55, rotate: '-240deg' },
      { at: 0.12, duration: 1, ease: expoOut },
    )
    from('.hve-wheel-pin', { opacity: 0, translate: '0 -14px' }, { at: 0.55, duration: 0.5, ease: pop })
    from('.hve-wheel-hub', { scale: 0 }, { at: 0.45, duration: 0.45, ease: pop })
  },
}

interface EntranceFacts {
  design: LiveElementDesign
  typeKey: LiveCardKey
  narrow: boolean
  /** The layer into which particles fly. */
  fxRoot: HTMLElement | null
  onSettled: () => void
}

/**
 * Plays the entrance of the card inside a wrap. Returns the function that stops it, which leaves
 * the card fully shown.
 */
export function playCardEntrance(wrap: HTMLElement, facts: EntranceFacts): () => void {
  const { design, typeKey, narrow, fxRoot, onSettled } = facts
  const card = wrap.querySelector<HTMLElement>('.hve')
  // No timeline exists yet, so `onSettled` is never called for a wrap without a card.
  if (!card) return () => {}
  const level = resolveMotionLevel(design)
  const zone = effectiveZone(design, narrow)
  const timeline = createTimeline({ onDone: onSettled })
  // This has to come before the check for `calm`: reduced motion also resolves to `calm`, and that
  // branch would move the card.
  if (prefersReducedMotion())
    return timeline.from(wrap, { opacity: 0 }, { duration: 0.2, ease: linear }).cancel
  if (level === 'calm')
    return timeline.from(wrap, entranceOffset(zone, 0.4), { duration: 0.28, ease: easeOut(3) }).cancel

  const isShowstopper = level === 'showstopper'
  const parts = (selector: string) => card.querySelectorAll(selector)
  const from: Entrance['from'] = (selector, look, step) => void timeline.from(parts(selector), look, step)
  const entrance = {
    timeline,
    wrap,
    card,
    zone,
    isShowstopper,
    pop: backOut(isShowstopper ? 2.4 : 1.8),
    parts,
    from,
  }
  ENTRANCE_PRESETS[design.preset](entrance)
  KIND_ENTRANCE_EXTRAS[typeKey](entrance)
  if (isShowstopper) {
    // 36 is the most that `burstParticles` throws, 12 in each of its three layers. The particles
    // run outside this timeline, so those already thrown live on when the entrance is stopped.
    timeline.call(() => burstParticles(card, fxRoot, { count: 36 }), 0.32)
    // Spotlight has already put its own flash on the same layer at 0.44.
    if (design.preset !== 'spotlight') flash(entrance, 0.4, 1.06)
  }
  return () => {
    // Finishing comes first because the count writes text, not an animated style: cancelling alone
    // could leave a price part of the way up.
    timeline.finish()
    timeline.cancel()
  }
}
