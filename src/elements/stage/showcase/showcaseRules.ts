import type { CSSProperties } from 'react'
import { numberOf, recordOf } from '@protocol/fields'
import { text, type Translate } from '@/lib/language/translate'
import type { ShowcaseBranding, ShowcaseLayout } from '../../records/showcase/productShowcase'
import type { ShowcaseProduct } from '../../records/showcase/showcaseProduct'

type Placement = ShowcaseLayout['placement']

const PLACEMENTS = {
  left: { alignment: 'items-center justify-start', origin: 'left center' },
  right: { alignment: 'items-center justify-end', origin: 'right center' },
  center: { alignment: 'items-center justify-center', origin: 'center center' },
  fullscreen: { alignment: 'items-center justify-center', origin: 'center center' },
  lower_third: { alignment: 'items-end justify-center pb-[10cqh]', origin: 'bottom center' },
  bottom_bar: { alignment: 'items-end justify-center', origin: 'bottom center' },
}

/** The classes that put a showcase at its place on stage. */
export const showcasePlacementAlignment = (placement: Placement): string => PLACEMENTS[placement].alignment

/** The point that stays where it is when a preview scales a showcase down. */
export const showcaseScaleOrigin = (placement: Placement): string => PLACEMENTS[placement].origin

const SIZE_WIDTHS = { compact: 240, standard: 300, large: 400 }

/** The most pixels that a showcase is wide; a grid gets room for its columns. */
export function showcaseWidthLimit(
  { placement, size, gridColumns }: ShowcaseLayout,
  isGrid: boolean,
): number {
  if (placement === 'bottom_bar') return 920
  if (placement === 'fullscreen') return 1120
  return isGrid ? SIZE_WIDTHS[size] * gridColumns * 0.75 : SIZE_WIDTHS[size]
}

/** The background behind the panel. With null the stage stays visible and takes presses. */
export function showcaseBackdrop(
  { placement, backdrop }: ShowcaseLayout,
  branding: ShowcaseBranding,
): string | null {
  if (placement === 'fullscreen') return branding.backgroundColor
  return placement === 'center' && backdrop ? 'rgb(0 0 0 / 48%)' : null
}

/** The colors of a buy button. */
export function showcaseButtonStyle({
  buttonStyle,
  primaryColor,
  accentColor,
  textColor,
}: ShowcaseBranding): CSSProperties {
  if (buttonStyle === 'outline')
    return { background: 'transparent', border: `1px solid ${primaryColor}`, color: textColor }
  if (buttonStyle === 'solid') return { background: primaryColor, color: textColor }
  return { background: `linear-gradient(135deg, ${primaryColor}, ${accentColor})`, color: '#ffffff' }
}

/** The badges on a product's picture, from the top down. */
export function productBadges(t: Translate, product: ShowcaseProduct, layout: ShowcaseLayout) {
  const { badgeText, price, compareAtPrice, inventory } = product
  const badges: { kind: 'own' | 'discount' | 'stock'; label: string }[] = badgeText
    ? [{ kind: 'own', label: badgeText }]
    : []
  if (compareAtPrice && compareAtPrice > price && layout.showDiscountBadge && layout.showComparePrice)
    badges.push({
      kind: 'discount',
      label: t('{discount}% OFF', { discount: Math.round((1 - price / compareAtPrice) * 100) }),
    })
  if (layout.showInventory && inventory !== null && inventory <= 5) {
    const few = inventory === 1 ? text('Only 1 left') : text('Only {count} left')
    badges.push({ kind: 'stock', label: t(inventory <= 0 ? text('Sold Out') : few, { count: inventory }) })
  }
  return badges
}

/** How often each product's button was pressed, for those that were. */
export function readClickStats(stats: unknown): Map<string, number> {
  const counts = Object.entries(recordOf(stats)).map(
    ([id, count]) => [id, Math.floor(numberOf(count))] as const,
  )
  return new Map(counts.filter(([, count]) => count > 0))
}
