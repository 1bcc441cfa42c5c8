export const PRODUCT_NAME = 'Halvo Studio'
export const PRODUCT_LOGO_URL = '/halvo-logo-play-store.png'

const PRODUCT_NAMES = new Set(['halvo studio', 'halvo'])

/** A brand's name, trimmed; empty when there is none or when it is only the product's own. */
export function customBrandName(name: unknown): string {
  const trimmed = typeof name === 'string' ? name.trim() : ''
  return PRODUCT_NAMES.has(trimmed.toLowerCase()) ? '' : trimmed
}
