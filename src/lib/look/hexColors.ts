import { clamp } from '../numbers'

/** Arithmetic on colors written as "#RRGGBB". */

type Triple = readonly [number, number, number]

const WHITE = '#FFFFFF'
const BLACK = '#000000'
/** The contrast at which text is readable. */
export const READABLE = 4.5

function hexToRgb(color: string): Triple {
  const channel = (start: number) => Number.parseInt(color.slice(start, start + 2), 16)
  return [channel(1), channel(3), channel(5)]
}

function rgbToHex(channels: readonly number[]): string {
  const pairs = channels.map((channel) =>
    Math.round(clamp(channel, 0, 255))
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${pairs.join('').toUpperCase()}`
}

/** The color a share of the way from one to another. */
export function mixHex(from: string, to: string, share: number): string {
  const goal = hexToRgb(to)
  return rgbToHex(hexToRgb(from).map((channel, index) => channel + ((goal[index] ?? 0) - channel) * share))
}

export function relativeLuminance(color: string): number {
  const [red, green, blue] = hexToRgb(color)
  const light = (channel: number) =>
    channel / 255 <= 0.03928 ? channel / 255 / 12.92 : ((channel / 255 + 0.055) / 1.055) ** 2.4
  return 0.2126 * light(red) + 0.7152 * light(green) + 0.0722 * light(blue)
}

/** From 1 (the same) to 21 (black on white). */
export function contrastRatio(one: string, other: string): number {
  const lights = [relativeLuminance(one), relativeLuminance(other)]
  return (Math.max(...lights) + 0.05) / (Math.min(...lights) + 0.05)
}

/** Hue, saturation and lightness, each from 0 to 1. */
export function hexToHsl(color: string): Triple {
  const [red, green, blue] = hexToRgb(color)
  const most = Math.max(red, green, blue)
  const spread = most - Math.min(red, green, blue)
  const lightness = (most - spread / 2) / 255
  if (spread === 0) return [0, 0, lightness]
  const saturation = spread / 255 / (1 - Math.abs(2 * lightness - 1))
  if (most === red) return [(((green - blue) / spread + 6) % 6) / 6, saturation, lightness]
  const sixths = most === green ? (blue - red) / spread + 2 : (red - green) / spread + 4
  return [sixths / 6, saturation, lightness]
}

export function hslToHex([hue, saturation, lightness]: Triple): string {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (shift: number) => {
    const place = (shift + hue * 12) % 12
    return 255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1)))
  }
  return rgbToHex([0, 8, 4].map(channel))
}

/** Makes a color lighter (+1) or darker (−1), keeping its hue, until it stands out enough from another. */
export function adjustForContrast(color: string, against: string, ratio: number, direction: 1 | -1): string {
  const [hue, saturation, lightness] = hexToHsl(color)
  for (let step = 0; step <= 50; step++) {
    const tried = hslToHex([hue, saturation, clamp(lightness + direction * step * 0.02, 0, 1)])
    if (contrastRatio(tried, against) >= ratio) return tried
  }
  return direction > 0 ? WHITE : BLACK
}

const isDark = (color: string) => contrastRatio(WHITE, color) >= READABLE

/** The color of text on a background: white, or a deep shade of the background itself. */
export const inkFor = (background: string): string =>
  isDark(background) ? WHITE : mixHex(background, BLACK, 0.82)

/** A color changed just enough to be read on a background. */
export const readableOn = (background: string, color: string): string =>
  adjustForContrast(color, background, READABLE, isDark(background) ? 1 : -1)

/** The value in upper case when it is a color of six digits. */
export function normalizeHexColor<Fallback = undefined>(
  value: unknown,
  fallback?: Fallback,
): string | Fallback {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)
    ? value.toUpperCase()
    : (fallback as Fallback)
}
