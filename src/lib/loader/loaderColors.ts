export interface LoaderColors {
  readonly primary: string
  readonly accent: string
}

const HEX = /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i
const HSL_TRIPLE = /^\d{1,3}(?:\.\d+)?\s+\d{1,3}(?:\.\d+)?%\s+\d{1,3}(?:\.\d+)?%$/

/** A brand color as CSS takes it, or null: only hex colors and "hue saturation% lightness%" are let through. */
const toLoaderColor = (value: unknown): string | null => {
  if (typeof value !== 'string') return null
  const color = value.trim()
  if (HEX.test(color)) return color
  return HSL_TRIPLE.test(color) ? `hsl(${color})` : null
}

/** The two loader colors of a brand's `colors` record; null when its primary color is unusable. */
export const toLoaderColors = (colors: unknown): LoaderColors | null => {
  if (typeof colors !== 'object' || colors === null) return null
  const record = colors as Record<string, unknown>
  const primary = toLoaderColor(record['primary'])
  return primary === null ? null : { primary, accent: toLoaderColor(record['accent']) ?? primary }
}
