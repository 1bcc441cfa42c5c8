import { useEffect } from 'react'
import { parseUrl } from '../links/parseUrl'
import { BUILD_ENV } from '../settings/buildEnv'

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
const linked = new Set(['Inter'])

function linkFamily(family: string) {
  const service = parseUrl(BUILD_ENV.WEB_FONTS_URL ?? '')?.origin
  if (!service || !family || linked.has(family)) return
  linked.add(family)
  const name = family.split(/\s+/).map(encodeURIComponent).join('+')
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `${service}/css?family=${name}:300,400,500,600,700,800&display=swap`
  document.head.append(link)
}

/** Makes faces of the web-font service available, each asked for once. The page is complete without them. */
export function useGoogleFonts(families: readonly (string | null | undefined)[] = []): void {
  const key = families.filter(Boolean).join(',')
  useEffect(() => key.split(',').forEach(linkFamily), [key])
}

/** Loads all faces that a landing page may have, for editors that show them. */
export const useDefaultLandingFonts = (): void => useGoogleFonts(LANDING_FONT_FAMILIES)
