import { idText } from '@protocol/fields'

export const DEFAULT_LIVE_FONT = 'Bricolage Grotesque'
export const EDITORIAL_FONT = 'Fraunces'

const SANS = "'Geist', system-ui, sans-serif"

interface FontLook {
  stack: string
  weight: number
  /** Letter spacing. */
  track: string
}

/** The fonts for titles that ship with the application. */
const LIVE_DISPLAY_FONTS: ReadonlyMap<string, FontLook> = new Map([
  [DEFAULT_LIVE_FONT, { stack: `'Bricolage Grotesque', ${SANS}`, weight: 750, track: '-0.025em' }],
  [EDITORIAL_FONT, { stack: "'Fraunces', Georgia, serif", weight: 640, track: '-0.015em' }],
  ['Archivo', { stack: `'Archivo', ${SANS}`, weight: 800, track: '-0.02em' }],
  ['Geist', { stack: SANS, weight: 700, track: '-0.02em' }],
])

interface LiveFont extends FontLook {
  name: string
  /** False for fonts that come from the web-font service. */
  bundled: boolean
}

/** A font's name without the characters that would end it inside a style. */
export const cleanFontName = (name: unknown): string =>
  idText(name)
    .replaceAll(/['";{}]/g, '')
    .trim()

type WithFont = { font?: string } | null | undefined

/** The font of a card's title: the element's own, else that of its kit. */
export function resolveLiveFont(kit: WithFont, overrides?: WithFont): LiveFont {
  const name = cleanFontName(overrides?.font) || cleanFontName(kit?.font) || DEFAULT_LIVE_FONT
  const shipped = LIVE_DISPLAY_FONTS.get(name)
  return shipped
    ? { name, bundled: true, ...shipped }
    : { name, bundled: false, stack: `'${name}', ${SANS}`, weight: 700, track: '-0.02em' }
}
