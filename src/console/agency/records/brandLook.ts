import type { AgencyColors, AgencyFont } from '@protocol/partners/agency'
import type { CSSProperties } from 'react'
import { parseBrandColor, readableInkOn } from '@/lib/branding/brandColors'
import { sanitizeBrandUrl } from '@/lib/branding/sanitizeBrandUrl'
import { API_BASE_URL } from '@/lib/settings/appParams'

export const fontStackOf = (font: AgencyFont) => `"${font}", Inter, ui-sans-serif, system-ui, sans-serif`

/** Dresses an element and all inside it in an agency's colours and font. */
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

/** Where a logo or an icon is loaded from. A path is the API's, which the desktop shell reaches elsewhere. */
export function brandAssetAddress(stored: string | undefined): string {
  const address = sanitizeBrandUrl(stored)
  return address.startsWith('/api/') ? API_BASE_URL + address.slice('/api'.length) : address
}
