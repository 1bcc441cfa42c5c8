import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import type { Look } from '@/lib/motion/timeline'
import type { LiveElementMotion, LiveElementZone } from '../../records/designed/liveElementCatalog'
import type { LiveElementDesign } from '../../records/designed/liveElementDesign'

/** How much a card moves for this person. */
export const resolveMotionLevel = (design: Partial<LiveElementDesign>): LiveElementMotion =>
  prefersReducedMotion() ? 'calm' : (design.motion ?? 'lively')

/** The zone whose motion a card takes: a narrow stage has no right side. */
export const effectiveZone = ({ zone }: LiveElementDesign, narrow: boolean): LiveElementZone =>
  narrow && zone === 'right' ? 'corner' : zone

/** Where a card comes from; `factor` shortens the way. */
export function entranceOffset(zone: LiveElementZone, factor = 1): Look {
  const em = (distance: number) => `${(distance * factor).toFixed(2)}em`
  return {
    lower: { opacity: 0, translate: `0 ${em(1.4)}` },
    right: { opacity: 0, translate: `${em(1.6)} 0` },
    corner: { opacity: 0, translate: `0 ${em(-1.1)}` },
    center: { opacity: 0, scale: 1 - 0.08 * factor },
  }[zone]
}

/** The clip of a studio card's background when it is open. It reaches beyond the card, so that the shadow shows. */
export const WIPE_OPEN = { clipPath: 'inset(-60% -30% -90% -30%)' }

/** The same clip, closed towards the nearer edge of the stage. */
export const wipeClosed = (zone: LiveElementZone): Look => ({
  clipPath: zone === 'right' ? 'inset(-60% -30% -90% 100%)' : 'inset(-60% 100% -90% -30%)',
})

/** The font size in pixels. */
export const fontSizeOf = (element: Element): number =>
  Number.parseFloat(getComputedStyle(element).fontSize) || 14
