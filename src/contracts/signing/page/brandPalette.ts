import { relativeLuminance } from '@/lib/look/hexColors'

const DEFAULT_BRAND = '#6a1fbf'
/** On a color above this luminance, dark text reads better than white. */
const LIGHT_ABOVE = 0.179

/** The sender's color, the text that stands on it, and the ink for accents on white. */
export function brandPalette(color: string | null | undefined) {
  const brand = color && /^#[0-9a-f]{6}$/i.test(color) ? color : DEFAULT_BRAND
  return relativeLuminance(brand) > LIGHT_ABOVE
    ? { brand, brandText: '#111827', brandInk: '#334155' }
    : { brand, brandText: '#ffffff', brandInk: brand }
}
