import { backOut, easeIn, easeOut } from '@/lib/motion/easing'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { pickRandom, randomBetween } from '@/lib/numbers'
import { fontSizeOf } from './cardScene'

const MAX_PARTICLES = 36
const SAMPLES = 16
const LAYER_GAP_MS = 20
const REMOVED_AFTER_MS = 2_000
const LAYERS = [
  { name: 'back', size: 0.7 },
  { name: 'mid', size: 1 },
  { name: 'front', size: 1.25 },
]

function randomKind() {
  const lot = Math.random()
  if (lot < 0.45) return 'dot'
  return lot < 0.75 ? 'bar' : 'spark'
}

/** The card in the units of the effects layer, which its ancestors may have scaled; null while either has no size. */
function measureCard(card: HTMLElement, fxRoot: HTMLElement) {
  if (!card.offsetWidth || !fxRoot.offsetWidth || !fxRoot.offsetHeight) return null
  const box = card.getBoundingClientRect()
  const layer = fxRoot.getBoundingClientRect()
  const scaleX = layer.width / fxRoot.offsetWidth
  const scaleY = layer.height / fxRoot.offsetHeight
  return {
    x: (box.left + box.width / 2 - layer.left) / scaleX,
    y: (box.top + box.height / 2 - layer.top) / scaleY,
    width: box.width / scaleX,
    height: box.height / scaleY,
    unit: (fontSizeOf(card) * box.width) / scaleX / card.offsetWidth,
  }
}

interface Flight {
  /** Radians, from the card's center. */
  angle: number
  /** The size factor of its layer. */
  size: number
  spread: number
  width: number
  height: number
}

const [POP, FLY, FALL, FADE] = [backOut(3), easeOut(4), easeIn(2), easeIn(3)]

/**
 * A particle that pops up at the card's edge, flies outward, falls and fades. Its distances are in em. The four
 * motions are sampled into one animation, which the browser can play without the page.
 */
function launchParticle({ angle, size, spread, width, height }: Flight): HTMLElement {
  const kind = randomKind()
  const [across, down] = [Math.cos(angle), Math.sin(angle)]
  const turn = kind === 'bar' ? (angle * 180) / Math.PI : randomBetween(0, 90)
  const spin = kind === 'bar' ? 0 : randomBetween(-140, 140)
  const [distance, drop, scale] = [
    randomBetween(2.2, 6) * spread * size,
    randomBetween(0.6, 1.8),
    size * randomBetween(0.7, 1.2),
  ]
  const flightS = randomBetween(0.75, 1.2)
  const lifeS = flightS * 0.7 + 0.4

  const lookAt = (seconds: number): Keyframe => {
    const share = (at: number, duration: number) => Math.min(1, Math.max(0, (seconds - at) / duration))
    const flown = FLY(share(0, flightS))
    const left = 1 - FADE(share(flightS * 0.7, 0.4))
    const x = across * distance * flown
    const y = down * distance * 0.8 * flown + drop * FALL(share(flightS * 0.55, 0.7))
    const grown = scale * POP(share(0, 0.2)) * left
    return {
      opacity: left,
      transform: `translate(${x}em, ${y}em) rotate(${turn + spin * flown}deg) scale(${grown})`,
    }
  }

  const particle = document.createElement('i')
  particle.className = `hve-fx-${kind}`
  particle.style.left = `${across * width * 0.46}px`
  particle.style.top = `${down * height * 0.42}px`
  const looks = Array.from({ length: SAMPLES + 1 }, (_, step) => lookAt((step / SAMPLES) * lifeS))
  particle.animate(looks, lifeS * 1000)
  return particle
}

/** Throws particles in the brand's colors from the edge of a card. They remove themselves. */
export function burstParticles(
  card: HTMLElement,
  fxRoot: HTMLElement | null,
  { count = 24, spread = 1 } = {},
): void {
  const box = fxRoot && !prefersReducedMotion() && measureCard(card, fxRoot)
  if (!box) return
  const style = getComputedStyle(card)
  const glow = style.getPropertyValue('--k-brand-dark').trim() || '#C4A5FF'
  const colors = [glow, style.getPropertyValue('--k-spark').trim() || '#00D257', '#FFFFFF']
  const total = Math.min(MAX_PARTICLES, count)

  // Each layer starts in a task of its own: all particles at once would hold up a frame.
  const launchLayer = ({ name, size }: (typeof LAYERS)[number], first: number) => {
    const layer = document.createElement('div')
    layer.className = `hve-fx hve-fx--${name}`
    Object.assign(layer.style, {
      left: `${box.x}px`,
      top: `${box.y}px`,
      fontSize: `${box.unit}px`,
      color: glow,
    })
    for (let place = first; place < total; place += LAYERS.length) {
      const angle = (place / total) * 2 * Math.PI + randomBetween(-0.25, 0.25)
      const particle = launchParticle({ ...box, angle, size, spread })
      particle.style.color = pickRandom(colors) ?? glow
      layer.append(particle)
    }
    fxRoot.append(layer)
    setTimeout(() => layer.remove(), REMOVED_AFTER_MS)
  }
  LAYERS.forEach((layer, first) => setTimeout(() => launchLayer(layer, first), first * LAYER_GAP_MS))
}
