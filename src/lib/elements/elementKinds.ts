import type { CSSProperties } from 'react'

/** The kinds of stage elements, in the order in which libraries list them. */
export const ELEMENT_KINDS = [
  'cta',
  'talking_point',
  'qr_code',
  'web_overlay',
  'timer',
  'poll',
  'spin_wheel',
  'leaderboard',
  'lead_capture',
  'auction',
  'video',
  'audio',
  'sound_effect',
  'presentation',
  'prompter',
  'image',
  'product_showcase',
  'checkout',
  'contract',
  'crypto_ticker',
] as const

export type ElementKind = (typeof ELEMENT_KINDS)[number]

const ALIASES_OF_KIND: Partial<Record<ElementKind, readonly string[]>> = {
  talking_point: ['talkingPoint', 'talkingpoint', 'point'],
  qr_code: ['qr', 'qrcode', 'qrCode', 'qr_code', 'scan_code'],
  web_overlay: ['webOverlay', 'weboverlay', 'website', 'web_page', 'webpage', 'browser', 'web'],
  sound_effect: ['sound', 'sfx', 'soundEffect', 'soundeffect'],
  lead_capture: ['leadCapture', 'leadcapture', 'email_capture', 'emailCapture', 'lead'],
  spin_wheel: ['spinWheel', 'spinwheel', 'wheel', 'spin', 'giveaway'],
  product_showcase: ['productShowcase', 'productshowcase', 'product'],
  crypto_ticker: ['cryptoTicker', 'cryptoticker', 'ticker', 'crypto'],
  presentation: ['slides', 'deck'],
  cta: ['cta_banner'],
}

/** Other names under which records and requests know a kind. */
const ELEMENT_KIND_ALIASES: ReadonlyMap<string, ElementKind> = new Map(
  Object.entries(ALIASES_OF_KIND).flatMap(([kind, aliases]) =>
    aliases.map((alias) => [alias, kind as ElementKind] as const),
  ),
)

const ELEMENT_KIND_COLORS: Readonly<Record<ElementKind, string>> = {
  audio: '#4ade80',
  sound_effect: '#2dd4bf',
  poll: '#facc15',
  spin_wheel: '#fbbf24',
  talking_point: '#c084fc',
  qr_code: '#00c853',
  video: '#fb7185',
  prompter: '#2dd4bf',
  presentation: '#fb923c',
  leaderboard: '#facc15',
  image: '#f472b6',
  web_overlay: '#60a5fa',
  timer: '#22d3ee',
  lead_capture: '#34d399',
  cta: '#f472b6',
  contract: '#818cf8',
  product_showcase: '#00c853',
  checkout: '#a78bfa',
  auction: '#e879f9',
  crypto_ticker: '#00c853',
}

const ELEMENT_KIND_FALLBACK_COLOR = '#a64dff'

/** The kind that a name stands for. An unknown name comes back trimmed, in its own spelling. */
export function canonicalElementKind(name: string | null | undefined): string {
  const trimmed = (name ?? '').trim()
  return ELEMENT_KIND_ALIASES.get(trimmed) ?? ELEMENT_KIND_ALIASES.get(trimmed.toLowerCase()) ?? trimmed
}

export function getElementKindColor(name: string | null | undefined): string {
  const kind = canonicalElementKind(name)
  return Object.hasOwn(ELEMENT_KIND_COLORS, kind)
    ? ELEMENT_KIND_COLORS[kind as ElementKind]
    : ELEMENT_KIND_FALLBACK_COLOR
}

/** A "#rrggbb" colour with an alpha; anything else becomes the accent purple. */
export function hexToRgba(color: string, alpha = 1): string {
  const digits = color.replace('#', '').trim()
  const hex = /^[0-9a-f]{6}$/i.test(digits) ? digits : ELEMENT_KIND_FALLBACK_COLOR.slice(1)
  const [red, green, blue] = [0, 2, 4].map((start) => Number.parseInt(hex.slice(start, start + 2), 16))
  return `rgba(${red}, ${green}, ${blue}, ${alpha})`
}

export interface ElementKindAlphas {
  backgroundAlpha?: number
  borderAlpha?: number
  shadowAlpha?: number
}

/** The look of a tile that stands for a kind of element. */
export function getElementKindStyle(
  name: string | null | undefined,
  { backgroundAlpha = 0.12, borderAlpha = 0.28, shadowAlpha = 0.18 }: ElementKindAlphas = {},
) {
  const color = getElementKindColor(name)
  const borderColor = hexToRgba(color, borderAlpha)
  return {
    color,
    background: hexToRgba(color, backgroundAlpha),
    borderColor,
    boxShadow: `0 0 0 1px ${borderColor} inset, 0 8px 18px ${hexToRgba(color, shadowAlpha)}`,
  }
}

/** The same colours as variables, for tiles that style themselves. */
export function getElementIconCssVars(
  name: string | null | undefined,
  { backgroundAlpha = 0.12, borderAlpha = 0.28, shadowAlpha = 0.18 }: ElementKindAlphas = {},
): CSSProperties {
  const color = getElementKindColor(name)
  return {
    '--element-icon-color': color,
    '--element-icon-bg': hexToRgba(color, backgroundAlpha),
    '--element-icon-border': hexToRgba(color, borderAlpha),
    '--element-icon-shadow': hexToRgba(color, shadowAlpha),
    color,
  } as CSSProperties
}
