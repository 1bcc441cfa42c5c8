/*
 * Takes a card off the stage on one timeline, whose end calls `onDone`. In the full exit the
 * decorations and contents start to fade first, then the background closes or the wrap sinks,
 * depending on the preset, and the fade of the wrap starts last. These spans overlap, so their
 * times have to be changed together.
 */
import { easeIn } from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { createTimeline } from '@/lib/motion/timeline'
import type { LiveElementDesign } from '../../records/designed/liveElementDesign'
import { effectiveZone, resolveMotionLevel, WIPE_OPEN, wipeClosed } from './cardScene'

const TRIMMINGS = '.hve-conic, .hve-glow, .hve-light, .hve-preview-tag, .hve-host-stat'
/** Everything that lies on the background: it must be gone before the background closes. */
const CONTENTS = '.hve-wi, [data-in], .hve-timer-ring, .hve-prod-media, .hve-wheel, .hve-tp-num, .hve-tp-bar'

interface ExitFacts {
  design: LiveElementDesign
  narrow: boolean
  onDone: () => void
}

/**
 * Plays the exit of the card inside a wrap. Returns the function that calls it off: the card is
 * whole again and nobody is told.
 */
export function playCardExit(wrap: HTMLElement, { design, narrow, onDone }: ExitFacts): () => void {
  const timeline = createTimeline({ onDone })
  const background = wrap.querySelector('.hve-bg')
  // A wrap without a background takes the plain fade too, so `onDone` still follows.
  if (!background || resolveMotionLevel(design) === 'calm') {
    const duration = prefersReducedMotion() ? 0.15 : 0.2
    return timeline.to(wrap, { opacity: 0 }, { duration, ease: easeIn(2) }).cancel
  }

  // With a stagger of 0.012 the 26th part ends at 25 × 0.012 + 0.2 = 0.5, just as the studio wipe
  // closes; more parts would outlast it.
  const rise = { duration: 0.2, stagger: 0.012, isReversed: true, ease: easeIn(3) }
  timeline
    .to(wrap.querySelectorAll(TRIMMINGS), { opacity: 0 }, { duration: 0.15 })
    .to(wrap.querySelectorAll(CONTENTS), { opacity: 0, translate: '0 -0.35em' }, rise)
  if (design.preset === 'studio') {
    const wipe = [WIPE_OPEN, wipeClosed(effectiveZone(design, narrow))]
    timeline.through(background, wipe, { at: 0.14, duration: 0.36, ease: easeIn(4) })
  } else if (design.preset === 'spotlight') {
    // The height is down at 0.12 + 0.22 = 0.34, which is when the width starts to close.
    timeline
      .to(background, { transform: 'scaleY(0.06)' }, { at: 0.12, duration: 0.22, ease: easeIn(3) })
      .to(background, { scale: '0 1' }, { at: 0.34, duration: 0.2, ease: easeIn(4) })
  } else {
    timeline.to(wrap, { translate: '0 0.6em' }, { at: 0.18, duration: 0.34, ease: easeIn(3) })
  }
  return timeline.to(wrap, { opacity: 0 }, { at: 0.42, duration: 0.14, ease: easeIn(2) }).cancel
}
