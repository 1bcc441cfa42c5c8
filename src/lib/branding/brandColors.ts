const HEX = /^#([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i
const HSL_TRIPLE = /^\d{1,3}(?:\.\d+)?\s+\d{1,3}(?:\.\d+)?%\s+\d{1,3}(?:\.\d+)?%$/
const MAX_LENGTH = 64
const HSL_CALL = /^hsla?\(\s*(-?[\d.]+)[,\s]+([\d.]+)%[,\s]+([\d.]+)%/i

/** Hue in degrees, saturation and lightness in percent. */
export type Hsl = Record<'hue' | 'sat' | 'light', number>

function hexToHsl(digits: string): Hsl {
  const channel = (index: number) => {
    const pair = digits.length < 6 ? digits.charAt(index).repeat(2) : digits.slice(index * 2, index * 2 + 2)
    return Number.parseInt(pair, 16) / 255
  }
  const [red, green, blue] = [channel(0), channel(1), channel(2)]
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const lightness = (max + min) / 2
  const delta = max - min
  if (delta === 0) return { hue: 0, sat: 0, light: lightness * 100 }
  const saturation = delta / (1 - Math.abs(2 * lightness - 1))
  let sextant = (red - green) / delta + 4
  if (max === green) sextant = (blue - red) / delta + 2
  if (max === red) sextant = ((green - blue) / delta) % 6
  return { hue: (sextant * 60 + 360) % 360, sat: saturation * 100, light: lightness * 100 }
}

/** The numbers of an `hsl(…)` text or of six hex digits; null for any other text. */
export function parseColorToHsl(value: unknown): Hsl | null {
  const color = typeof value === 'string' ? value.trim() : ''
  const call = HSL_CALL.exec(color)
  if (call) return { hue: Number(call[1]), sat: Number(call[2]), light: Number(call[3]) }
  const digits = /^#?([0-9a-f]{6})$/i.exec(color)?.[1]
  return digits ? hexToHsl(digits) : null
}

/** A brand's color in the form of the theme variables ("262 83% 58%"); empty for anything that is no color. */
export function parseBrandColor(value: unknown): string {
  if (typeof value !== 'string') return ''
  const color = value.trim()
  if (!color || color.length > MAX_LENGTH) return ''
  if (HSL_TRIPLE.test(color)) return color
  const digits = HEX.exec(color)?.[1]
  if (!digits) return ''
  const { hue, sat, light } = hexToHsl(digits)
  return `${Math.round(hue)} ${Math.round(sat)}% ${Math.round(light)}%`
}

const LIGHT_INK = '0 0% 100%'
const DARK_INK = '222 47% 11%'
/** The luminance at which white and dark text are equally easy to read. */
const EVEN_LUMINANCE = 0.2

function luminanceOf(hslTriple: string): number {
  const [hue = 0, saturation = 0, lightness = 0] = hslTriple.split(/\s+/).map(Number.parseFloat)
  const amplitude = (saturation / 100) * Math.min(lightness / 100, 1 - lightness / 100)
  const linear = (offset: number) => {
    const sextant = (offset + hue / 30) % 12
    const channel = lightness / 100 - amplitude * Math.max(-1, Math.min(sextant - 3, 9 - sextant, 1))
    return channel ** 2.2
  }
  return 0.2126 * linear(0) + 0.7152 * linear(8) + 0.0722 * linear(4)
}

/** The text color to read on a ground, both in the form of the theme variables. */
export const readableInkOn = (ground: string): string =>
  luminanceOf(ground) > EVEN_LUMINANCE ? DARK_INK : LIGHT_INK

/** The style of something filled with a host's color, with text that can be read on it. */
export const filledWith = (color: string) => ({
  background: color,
  color: `hsl(${readableInkOn(parseBrandColor(color))})`,
})
