/** Commands of the font format. */
const [LINE, END, MOVE, NUMBER] = [5, 14, 21, 28]
const REGISTRY = [12, 30]
const COUNT = [12, 34]
const FONTS = [12, 36]
const FONT_OF_LETTER = [12, 37]
const [NUMBERS, DRAWINGS, DEFAULTS, DEFAULT_WIDTH] = [15, 17, 18, 20]
const ZERO = 139
/** The number of a font's first own name. Smaller numbers are the format's standard names. */
const FIRST_NAME = 391

/** How far letters reach, in thousandths of their size. */
export const [BOTTOM, TOP] = [-200, 800]

const bytesOf = (number: number, count: number) =>
  Array.from({ length: count }, (_, index) => (number >> (8 * (count - 1 - index))) & 0xff)

function writeList(items: readonly Uint8Array[]): Buffer {
  if (items.length === 0) return Buffer.from([0, 0])
  let place = 1
  const places = [place, ...items.map((item) => (place += item.length))]
  const head = [...bytesOf(items.length, 2), 4, ...places.flatMap((one) => bytesOf(one, 4))]
  return Buffer.concat([Buffer.from(head), ...items])
}

/** Always five bytes long, because the places of the parts are known last. */
const writePlace = (place: number) => [29, ...bytesOf(place, 4)]

const writeNumber = (number: number) => [NUMBER, ...bytesOf(number, 2)]

/**
 * An invisible letter with a size: one line, there and back. Some programs leave out words that
 * take no room on the page.
 */
const writeLetter = (width: number) =>
  Buffer.from([
    ...[0, BOTTOM].flatMap(writeNumber),
    MOVE,
    ...[width, TOP - BOTTOM].flatMap(writeNumber),
    LINE,
    END,
  ])

/**
 * A font of invisible letters with these widths, in thousandths of their size. One more, the first,
 * stands for all letters that it lacks.
 */
export function writeBlankFont(widths: readonly number[]): Buffer {
  const drawings = writeList([0, ...widths].map(writeLetter))
  const count = widths.length + 1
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
      writeList([Buffer.from('Words')]),
      writeList([Buffer.from(about.flat())]),
      writeList([Buffer.from('Adobe'), Buffer.from('Identity')]),
      writeList([]),
    ])
  }
  const start = begin([]).length
  const defaults = Buffer.from([ZERO, DEFAULT_WIDTH])
  const ofDefaults = [...writePlace(defaults.length), ...writePlace(start), DEFAULTS]
  const parts = [defaults, fontOfLetter, writeList([Buffer.from(ofDefaults)]), numbers, drawings]
  let place = start
  const places = parts.map((part) => (place += part.length) - part.length)
  return Buffer.concat([begin(places), ...parts])
}
