/*
 * Maps an agency's colors and font to an inline style of CSS variables, which everything inside
 * the styled element inherits. Text colors are derived from the parsed backgrounds, and the accent
 * color takes the place of the success color.
 */
import type { CSSProperties } from 'react'
import type { AgencyColors, AgencyFont } from '@protocol/partners/agency'
import { parseBrandColor, readableInkOn } from '@/lib/branding/brandColors'

/**
 * The quotes keep a font name with spaces in one piece.
 */
export const fontStackOf = (font: AgencyFont) => `"${font}", Inter, ui-sans-serif, system-ui, sans-serif`

/** Dresses an element and all inside it in an agency's colors and font. */
export function brandStyleOf(colors: AgencyColors, font: AgencyFont): CSSProperties {
  const [primary, sidebar] = [parseBrandColor(colors.primary), parseBrandColor(colors.sidebarBg)]
  return {
    '--primary': primary,
    '--primary-foreground': readableInkOn(primary),
    '--success': parseBrandColor(colors.accent),
    '--sidebar-background': sidebar,
    '--sidebar-foreground': readableInkOn(sidebar),
    fontFamily: fontStackOf(font),
  } as CSSProperties
}
