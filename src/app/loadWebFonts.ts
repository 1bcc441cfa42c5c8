import { addStyleSheet } from '@/lib/look/addStyleSheet'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/**
 * Loads the fonts that brands and designs may choose. They come from an outside service that can be
 * slow or down, so they wait until the page has loaded. Without them, the page uses Inter.
 */
export function loadWebFonts(): void {
  const address = BUILD_ENV.WEB_FONTS_URL
  if (!address) return
  const addStyles = () => addStyleSheet(address)
  if (document.readyState === 'complete') addStyles()
  else window.addEventListener('load', addStyles, { once: true })
}
