import { addStyleSheet } from '@/lib/look/addStyleSheet'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/**
 * Brings the fonts that brands and designs may choose. They come from an outside service that can be slow or absent,
 * so they are asked for once the page stands; until then, and without them, it speaks Inter.
 */
export function loadWebFonts(): void {
  const address = BUILD_ENV.WEB_FONTS_URL
  if (!address) return
  const addStyles = () => addStyleSheet(address)
  if (document.readyState === 'complete') addStyles()
  else window.addEventListener('load', addStyles, { once: true })
}
