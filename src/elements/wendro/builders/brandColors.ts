import { recordOf, firstFilled } from '@protocol/fields'

export const WENDRO_DEFAULT_PALETTE = { primary: '#6a1fbf', secondary: '#001233', accent: '#00c853' }

/** One of a kit's colors in either of its spellings; empty when the kit has none. */
export const kitColor = (kit: unknown, name: keyof typeof WENDRO_DEFAULT_PALETTE): string =>
  firstFilled(recordOf(kit)[`${name}_color`], recordOf(recordOf(kit).colors)[name])

/** A kit's main font; empty when it has none. */
export function kitFont(kit: unknown): string {
  const { primary, heading } = recordOf(recordOf(kit).fonts)
  return firstFilled(recordOf(kit).primary_font, primary, heading)
}

/** The three colors that builders work with: the kit's, else Wendro's own. */
export const resolveWendroBrandColors = (kit: unknown): typeof WENDRO_DEFAULT_PALETTE => ({
  primary: kitColor(kit, 'primary') || WENDRO_DEFAULT_PALETTE.primary,
  secondary: kitColor(kit, 'secondary') || WENDRO_DEFAULT_PALETTE.secondary,
  accent: kitColor(kit, 'accent') || WENDRO_DEFAULT_PALETTE.accent,
})
