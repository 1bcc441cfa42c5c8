import { useEffect } from 'react'
import { parseUrl } from '../links/parseUrl'
import { BUILD_ENV } from '../settings/buildEnv'
import { addStyleSheet } from './addStyleSheet'

/** The faces that hosts choose from for a landing page. */
export const LANDING_FONT_FAMILIES = [
  'Inter',
  'Poppins',
  'Roboto',
  'Open Sans',
  'Montserrat',
  'Lato',
  'Playfair Display',
  'Raleway',
  'Oswald',
  'Nunito',
] as const

/** Inter ships with the build. */
const SHIPPED_FAMILY = 'Inter'
const linked = new Set<string>()

/** The style sheet that makes a face available; empty for Inter, and where no web-font service is set. */
export function webFontAddress(family: string): string {
  const service = parseUrl(BUILD_ENV.WEB_FONTS_URL ?? '')?.origin
  if (!service || !family || family === SHIPPED_FAMILY) return ''
  const name = family.split(/\s+/).map(encodeURIComponent).join('+')
  return `${service}/css?family=${name}:300,400,500,600,700,800&display=swap`
}

function linkFamily(family: string) {
  const address = webFontAddress(family)
  if (!address || linked.has(family)) return
  linked.add(family)
  addStyleSheet(address)
}

/** Makes faces of the web-font service available, each asked for once. The page is complete without them. */
export function useGoogleFonts(families: readonly (string | null | undefined)[] = []): void {
  const key = families.filter(Boolean).join(',')
  useEffect(() => key.split(',').forEach(linkFamily), [key])
}

/** Loads all faces that a landing page may have, for editors that show them. */
export const useDefaultLandingFonts = (): void => useGoogleFonts(LANDING_FONT_FAMILIES)
