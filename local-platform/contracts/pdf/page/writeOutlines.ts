import type { Glyph } from '@cantoo/fontkit'
import { Odd } from './Odd'

/** Words of the format of fonts. */
const [LINE, CURVE, END, MOVE] = [5, 8, 14, 21]
const REGISTRY = [12, 30]
const COUNT = [12, 34]
const FONTS = [12, 36]
const FONT_OF_LETTER = [12, 37]
const [NUMBERS, DRAWINGS, DEFAULTS, DEFAULT_WIDTH] = [15, 17, 18, 20]
/** The first name that a font brings along. */
const FIRST_NAME = 391
const HIGHEST = 32_000

const bytesOf = (number: number, count: number) =>
  Array.from({ length: count }, (_, at) => (number >> (8 * (count - 1 - at))) & 0xff)

function writeNumber(number: number): number[] {
  if (!(Math.abs(number) < HIGHEST)) throw new Odd('A letter is out of reach.')
  if (!Number.isInteger(number)) return [255, ...bytesOf(Math.round(number * 65_536), 4)]
  return Math.abs(number) <= 107 ? [number + 139] : [28, ...bytesOf(number, 2)]
}

/**
 * A letter's outline, in thousandths of the size of the text. Nothing else of its font is kept: by its own instructions, a 1
 * becomes a 9 where a program follows them, and some letters calculate where they are drawn.
 */
export function writeOutline({ path }: Glyph, unitsPerEm: number, width: number): Buffer {
  const steps = writeNumber(width)
  let [x, y] = [0, 0]
  const go = (toX: number, toY: number) => {
    steps.push(...writeNumber(toX - x), ...writeNumber(toY - y))
    ;[x, y] = [toX, toY]
  }
  for (const { command, args } of path.commands) {
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = args.map(
      (length) => Math.round((length * 16_000) / unitsPerEm) / 16,
    )
    if (command === 'closePath') continue
    if (command === 'quadraticCurveTo') {
      const [fromX, fromY] = [x, y]
      const near = (end: number, corner: number) => Math.round((end + 2 * corner) * (16 / 3)) / 16
      go(near(fromX, a), near(fromY, b))
      go(near(c, a), near(d, b))
      go(c, d)
    } else {
      go(a, b)
      if (command === 'bezierCurveTo') {
        go(c, d)
        go(e, f)
      }
    }
    steps.push(command === 'moveTo' ? MOVE : command === 'lineTo' ? LINE : CURVE)
  }
  return Buffer.from([...steps, END])
}

function writeList(items: readonly Uint8Array[]): Buffer {
  if (items.length === 0) return Buffer.from([0, 0])
  let place = 1
  const places = [place, ...items.map((item) => (place += item.length))]
  const head = [...bytesOf(items.length, 2), 4, ...places.flatMap((one) => bytesOf(one, 4))]
  return Buffer.concat([Buffer.from(head), ...items])
}

/** Always of the same length, for the places of parts are known last. */
const writePlace = (place: number) => [29, ...bytesOf(place, 4)]

/** A font of these outlines, numbered in their order: the first stands for letters that are unknown. */
export function writeFont(outlines: readonly Buffer[]): Buffer {
  const count = outlines.length
  const drawings = writeList(outlines)
  const numbers = Buffer.from(count > 1 ? [2, ...bytesOf(1, 2), ...bytesOf(count - 2, 2)] : [0])
  const fontOfLetter = Buffer.from([3, 0, 1, 0, 0, 0, ...bytesOf(count, 2)])
  const begin = (places: readonly number[]) => {
    const [, ofLetters = 0, ofFonts = 0, ofNumbers = 0, ofDrawings = 0] = places
    const about = [
      [...writePlace(FIRST_NAME), ...writePlace(FIRST_NAME + 1), ...writePlace(0), ...REGISTRY],
      [...writePlace(count), ...COUNT],
      [...writePlace(ofNumbers), NUMBERS],
      [...writePlace(ofLetters), ...FONT_OF_LETTER],
      [...writePlace(ofDrawings), DRAWINGS],
      [...writePlace(ofFonts), ...FONTS],
    ]
    return Buffer.concat([
      Buffer.from([1, 0, 4, 4]),
      writeList([Buffer.from('Letters')]),
      writeList([Buffer.from(about.flat())]),
      writeList([Buffer.from('Adobe'), Buffer.from('Identity')]),
      writeList([]),
    ])
  }
  const start = begin([]).length
  const defaults = Buffer.from([...writeNumber(0), DEFAULT_WIDTH])
  const ofDefaults = [...writePlace(defaults.length), ...writePlace(start), DEFAULTS]
  const parts = [defaults, fontOfLetter, writeList([Buffer.from(ofDefaults)]), numbers, drawings]
  let place = start
  const places = parts.map((part) => (place += part.length) - part.length)
  return Buffer.concat([begin(places), ...parts])
}
