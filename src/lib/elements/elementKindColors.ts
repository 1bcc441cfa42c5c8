import type { CSSProperties } from 'react'
import { canonicalElementKind, type ElementKind } from './elementKinds'

/* Not in `elementKinds.ts`, which a live page loads long before it shows any of these colors. */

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

export function getElementKindColor(name: string | null | undefined): string {
  const kind = canonicalElementKind(name)
  return Object.hasOwn(ELEMENT_KIND_COLORS, kind)
    ? ELEMENT_KIND_COLORS[kind as ElementKind]
    : ELEMENT_KIND_FALLBACK_COLOR
}

/** A "#rrggbb" color with an alpha; anything else becomes the accent purple. */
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

/** The same colors as variables, for tiles that style themselves. */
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
