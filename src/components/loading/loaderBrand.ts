import type { CSSProperties } from 'react'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { readCachedBranding } from '@/lib/branding/whiteLabel'
import { isCustomDomainHost } from '@/lib/links/isCustomDomainHost'
import { toLoaderColors, type LoaderColors } from '@/lib/loader/loaderColors'

/** What a loader may show of the brand it stands for: its colors, grays, or the product's own look. */
export type LoaderBrand = 'neutral' | 'product' | LoaderColors

export interface LoaderBrandFacts {
  ownerBrand?: OwnerBrand | null
  brandKit?: { colors?: unknown } | null
  /** The owner's record is still on its way. */
  pending?: boolean
}

/**
 * The loader brand of a room's or event's owner. For a brand without colors it is gray, because
 * the product's colors would be wrong.
 */
export function buildLoaderBrand({ ownerBrand, brandKit, pending = false }: LoaderBrandFacts): LoaderBrand {
  if (pending) return 'neutral'
  return toLoaderColors(brandKit?.colors) ?? (ownerBrand?.isCustom ? 'neutral' : 'product')
}

/** The brand for loaders that name none. The splash before them follows the same rules. */
function getPageLoaderBrand(): LoaderBrand {
  if (document.documentElement.hasAttribute('data-boot-owner-page')) return 'neutral'
  if (!isCustomDomainHost()) return 'product'
  const branding = readCachedBranding()
  return (branding?.isWhiteLabeled && toLoaderColors(branding.colors)) || 'neutral'
}

export interface ResolvedLoaderBrand {
  isNeutral: boolean
  vars: CSSProperties
}

export function resolveLoaderBrand(brand?: LoaderBrand | null): ResolvedLoaderBrand {
  const resolved = brand ?? getPageLoaderBrand()
  if (typeof resolved === 'string') return { isNeutral: resolved === 'neutral', vars: {} }
  const vars = { '--sl-primary': resolved.primary, '--sl-accent': resolved.accent }
  return { isNeutral: false, vars: vars as CSSProperties }
}
