const HEX = /^#([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i
const HSL_TRIPLE = /^\d{1,3}(?:\.\d+)?\s+\d{1,3}(?:\.\d+)?%\s+\d{1,3}(?:\.\d+)?%$/
const MAX_LENGTH = 64

function toHslTriple(red: number, green: number, blue: number): string {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const lightness = (max + min) / 2
  const delta = max - min
  if (delta === 0) return `0 0% ${Math.round(lightness * 100)}%`
  const saturation = delta / (1 - Math.abs(2 * lightness - 1))
  const sextant =
    max === red
      ? ((green - blue) / delta) % 6
      : max === green
        ? (blue - red) / delta + 2
        : (red - green) / delta + 4
  const hue = Math.round((sextant * 60 + 360) % 360)
  return `${hue} ${Math.round(saturation * 100)}% ${Math.round(lightness * 100)}%`
}

/** A brand's colour in the form of the theme variables ("262 83% 58%"); empty for anything that is no colour. */
export function parseBrandColor(value: unknown): string {
  if (typeof value !== 'string') return ''
  const color = value.trim()
  if (!color || color.length > MAX_LENGTH) return ''
  if (HSL_TRIPLE.test(color)) return color
  const digits = HEX.exec(color)?.[1]
  if (!digits) return ''
  const isShort = digits.length < 6
  const channel = (index: number) => {
    const pair = isShort ? digits.charAt(index).repeat(2) : digits.slice(index * 2, index * 2 + 2)
    return Number.parseInt(pair, 16) / 255
  }
  return toHslTriple(channel(0), channel(1), channel(2))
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

/** The text colour to read on a ground, both in the form of the theme variables. */
export const readableInkOn = (ground: string): string =>
  luminanceOf(ground) > EVEN_LUMINANCE ? DARK_INK : LIGHT_INK
