/*
 * Turns an auction's branding into the theme name and inline style of its card, with the accent
 * color as a custom property that the price in the auction's figures picks up.
 */
import type { CSSProperties } from 'react'
import { normalizeHexColor, readableOn } from '@/lib/look/hexColors'
import { panelTheme } from '../panelTheme'
import type { AuctionFacts } from './auctionFacts'

/**
 * Serves both as the panel's background and as the color the accent must be readable on, so the
 * two uses have to stay the same.
 */
const GROUND = '#0a0a1a'

/** The host's colors for an auction's card, wherever it is shown. */
export function auctionTheme({ auction: { branding } }: AuctionFacts) {
  const { name, style } = panelTheme({ primaryColor: branding.primaryColor, backgroundColor: GROUND })
  const accent = readableOn(GROUND, normalizeHexColor(branding.accentColor, '#10b981'))
  return { name, style: { ...style, '--auction-accent': accent } as CSSProperties }
}
