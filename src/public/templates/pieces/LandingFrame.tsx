/*
 * Wraps a template in the page's `main` element and publishes the event's colors as CSS variables
 * for the styles inside it. A color that cannot be used is replaced by the default before anything
 * is derived from it.
 */
import type { CSSProperties, ReactNode } from 'react'
import { parseBrandColor, readableInkOn } from '@/lib/branding/brandColors'
import { cn } from '@/lib/look/classNames'
import type { LandingEvent } from '../../model/landing/landingEvent'
import {
  DEFAULT_BRAND_ACCENT,
  DEFAULT_BRAND_PRIMARY,
  landingBrandColors,
} from '../../model/page/landingTemplate'
import '../landing.css'

/**
 * The leading `#` is required in addition to a successful parse, so a color in another notation
 * falls back even if the parser would accept it.
 */
const colorOr = (color: string, fallback: string) =>
  color.startsWith('#') && parseBrandColor(color) ? color : fallback

interface LandingFrameProps {
  event: LandingEvent
  /** A page keeps its tone, whatever theme the visitor has. */
  tone: 'light' | 'dark'
  className?: string
  children: ReactNode
}

/** The ground of every template, in the event's colors. */
export function LandingFrame({ event, tone, className, children }: LandingFrameProps) {
  const { primary, accent } = landingBrandColors(event)
  const brand = colorOr(primary, DEFAULT_BRAND_PRIMARY)
  // The last two entries are computed from `brand`, after the fallback, so the ink always belongs
  // to the color that is really shown.
  const colors = {
    '--brand': brand,
    '--brand-accent': colorOr(accent, DEFAULT_BRAND_ACCENT),
    '--landing-primary': parseBrandColor(brand),
    '--landing-primary-ink': readableInkOn(parseBrandColor(brand)),
  }
  return (
    <main
      style={colors as CSSProperties}
      className={cn(
        'landing flex min-h-dvh flex-col overflow-x-clip text-base text-foreground wrap-anywhere',
        tone,
        className,
      )}
    >
      {children}
    </main>
  )
}
