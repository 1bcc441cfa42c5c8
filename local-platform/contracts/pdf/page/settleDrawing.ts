import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  PDFStream,
  PDFString,
} from '../pdfLib'
import { ColoursInUse } from './ColoursInUse'
import { DrawingReader, type Inset, type Step } from './DrawingReader'
import type { IsHidden } from './layers'
import { settleColours } from './settleColours'
import { settlePicture } from './settlePicture'
import {
  COLOURS,
  GLYPH_SIZES,
  KNOWN_COLOURS,
  type Operand,
  PATHS,
  PLAIN_COLOURS,
  STEPS,
  TEXTS,
  THINGS,
  WORDS,
} from './steps'

/** What a picture among the steps says of itself, by the short and the long name. The first that is there counts. */
const INSET_ENTRIES = new Map([
  ['W', 'Width'],
  ['H', 'Height'],
  ['BPC', 'BitsPerComponent'],
  ['CS', 'ColorSpace'],
  ['D', 'Decode'],
  ['IM', 'ImageMask'],
  ['I', 'Interpolate'],
  ['F', 'Filter'],
  ['DP', 'DecodeParms'],
])
const LONG_NAMES = new Map([
  ['G', 'DeviceGray'],
  ['RGB', 'DeviceRGB'],
  ['CMYK', 'DeviceCMYK'],
  ['I', 'Indexed'],
  ['AHx', 'ASCIIHexDecode'],
  ['A85', 'ASCII85Decode'],
  ['LZW', 'LZWDecode'],
  ['Fl', 'FlateDecode'],
  ['RL', 'RunLengthDecode'],
  ['CCF', 'CCITTFaxDecode'],
  ['DCT', 'DCTDecode'],
])

const WAYS_OF_WRITING = [0, 1, 2, 3, 4, 5, 6, 7]

const isText = (value: unknown) => value instanceof PDFString || value instanceof PDFHexString

function write(value: number | PDFObject): string {
  if (typeof value === 'number') {
    const text = String(value)
    return text.includes('e') ? '0' : text
  }
  if (value instanceof PDFArray) return `[${value.asArray().map(write).join(' ')}]`
  if (value instanceof PDFHexString) return `<${value.asString().replace(/[^\da-f]/gi, '')}>`
  return value instanceof PDFString ? writeCodes(value) : String(value)
}

/** A text by its codes: within brackets, programs read some signs differently. */
function writeCodes(text: PDFString): string {
  // The library knows no end of a line that has two signs.
  const inOneLine = text.asString().replace(/\\(\r\n|[^])/g, (part, sign) => (sign === '\r\n' ? '' : part))
  return `<${Buffer.from(PDFString.of(inOneLine).asBytes()).toString('hex')}>`
}

function withLongNames(value: PDFObject): PDFObject {
  if (value instanceof PDFName) return PDFName.of(LONG_NAMES.get(value.decodeText()) ?? value.decodeText())
  if (value instanceof PDFArray)
    for (const [index, one] of value.asArray().entries()) value.set(index, withLongNames(one))
  return value
}

/** Writes a picture so that its data can't be taken for steps, by any program. */
function writeInset({ entries, data }: Inset, { context, resources }: Surroundings): string {
  const dict = PDFDict.withContext(context)
  for (const [short, long] of INSET_ENTRIES) {
    const value = entries.get(short) ?? entries.get(long)
    if (value) dict.set(PDFName.of(long), withLongNames(value))
  }
  const colours = PDFName.of('ColorSpace')
  const name = dict.get(colours)
  const named = resources?.lookup(colours)
  const listed = name instanceof PDFName && named instanceof PDFDict ? named.lookup(name) : undefined
  if (listed) dict.set(colours, listed)
  else if (name) settleColours(name)
  settlePicture(PDFRawStream.of(dict, data), 'picture')
  if (name && dict.get(colours) === listed) dict.set(colours, name)

  const inner = (key: string) => {
    const value = dict.get(PDFName.of(key))
    dict.delete(PDFName.of(key))
    return value instanceof PDFArray ? value.asArray() : value ? [value] : []
  }
  const filters = ['/AHx', ...inner('Filter').map(write)].join(' ')
  const rules = ['null', ...inner('DecodeParms').map(write)].join(' ')
  const head = dict.entries().map(([key, value]) => `${key} ${write(value)}`)
  return `BI ${head.join(' ')} /F [${filters}] /DP [${rules}] ID ${Buffer.from(data).toString('hex')}> EI`
}

interface Surroundings {
  context: PDFContext
  resources: PDFDict | undefined
  isHidden: IsHidden
  isGlyph: boolean
  /** Hears of each part that is drawn within this one. */
  noteDrawn: (part: PDFObject | undefined) => void
}

/** Writes the steps of one drawing anew, and keeps in mind what its author has opened. */
class DrawingWriter {
  readonly #around: Surroundings
  #saved = 0
  #isInText = false
  #isShape = false
  readonly #colours = new ColoursInUse()
  /** For each open mark, whether it hides what it is around. */
  readonly #marks: boolean[] = []

  constructor(around: Surroundings) {
    this.#around = around
  }

  /** The step as it stays, or an empty text. */
  write(step: Step | Inset): string {
    const isHidden = this.#marks.includes(true)
    if ('data' in step) return isHidden ? '' : writeInset(step, this.#around)
    const { word, operands } = step
    if (word === 'BMC' || word === 'BDC') return this.#openMark(operands)
    if (this.#isMisplaced(word) || (isHidden && THINGS.has(word))) return ''
    const given = this.#choose(word, operands)
    if (!given) return ''
    this.#follow(word)
    const [colours] = given
    const named = colours instanceof PDFName ? this.#lookUp('ColorSpace', colours) : undefined
    this.#colours.follow(word, named ? this.#around.context.lookup(named) : (colours as PDFObject))
    if (word === 'd1') return this.#beginShape(given)
    if (word === 'Do') this.#around.noteDrawn(this.#lookUp('XObject', given[0]))
    return [...given.map(write), isHidden && PATHS.has(word) ? 'n' : word].join(' ')
  }

  /** A letter in the colour of its text. Some programs cut it off at the box that it names, so it has none. */
  #beginShape([across = 0, up = 0]: Step['operands']): string {
    this.#isShape = true
    return [across, up].map(write).concat('d0').join(' ')
  }

  /** The words that close what is still open. */
  close(): string[] {
    const restored = Array.from({ length: this.#saved }, () => 'Q')
    return [...(this.#isInText ? ['ET'] : []), ...this.#marks.map(() => 'EMC'), ...restored]
  }

  /** Some programs would follow such a word out of this drawing, and move or hide what is drawn there. */
  #isMisplaced(word: string): boolean {
    if (word === 'Q') return this.#saved === 0
    if (word === 'EMC') return this.#marks.length === 0
    if (this.#isShape && (COLOURS.has(word) || PLAIN_COLOURS.has(word))) return true
    if (word === 'ET' || TEXTS.has(word)) return !this.#isInText
    return word === 'BT' ? this.#isInText : GLYPH_SIZES.has(word) && !this.#around.isGlyph
  }

  #follow(word: string) {
    if (word === 'q') this.#saved++
    if (word === 'Q') this.#saved--
    if (word === 'BT' || word === 'ET') this.#isInText = word === 'BT'
    if (word === 'EMC') this.#marks.pop()
  }

  /** A mark tells programs that read aloud which part of the text this is. It may also put it on a layer: that goes. */
  #openMark([tag, about]: Step['operands']): string {
    const isLayer = tag === PDFName.of('OC')
    const entry = about instanceof PDFName ? this.#lookUp('Properties', about) : about
    this.#marks.push(isLayer && typeof entry === 'object' && this.#around.isHidden(entry))
    const name = tag instanceof PDFName && !isLayer ? tag : '/Span'
    const id = entry instanceof PDFDict ? entry.get(PDFName.of('MCID')) : undefined
    return id instanceof PDFNumber ? `${name} <</MCID ${id}>> BDC` : `${name} BMC`
  }

  /** What a step is to work with; null for one that programs would understand differently, or not at all. */
  #choose(word: string, operands: Step['operands']): Step['operands'] | null {
    if (COLOURS.has(word)) {
      const [last, ...others] = operands.toReversed()
      const pattern = this.#lookUp('Pattern', last)
      const isColour = typeof last === 'number' || pattern !== undefined
      if (others.length === 0 && this.#needsColour(pattern)) throw new Error('A tile has no colour.')
      const numbers = operands.filter((one) => typeof one === 'number')
      if (typeof last === 'number' && !this.#colours.fit(word, numbers)) return null
      return isColour && others.every((one) => typeof one === 'number') ? operands : null
    }
    const expected = STEPS.get(word)
    const given = expected && operands.slice(operands.length - expected.length)
    const isSound =
      given?.length === expected?.length && expected?.every((one, at) => this.#fits(one, given?.[at]))
    const isKnownWay = word !== 'Tr' || WAYS_OF_WRITING.includes(Number(given?.[0]))
    return given && isSound && isKnownWay ? given : null
  }

  #needsColour(pattern: PDFObject | undefined): boolean {
    const tile = pattern && this.#around.context.lookup(pattern)
    const paint = tile instanceof PDFStream ? tile.dict.lookup(PDFName.of('PaintType')) : null
    return paint instanceof PDFNumber && paint.asNumber() === 2
  }

  #fits(operand: Operand, value: Step['operands'][number] | undefined): boolean {
    if (operand === 'number') return typeof value === 'number'
    if (operand === 'text') return isText(value)
    if (operand === 'list')
      return (
        value instanceof PDFArray && value.asArray().every((one) => one instanceof PDFNumber || isText(one))
      )
    const isKnown =
      operand === 'ColorSpace' && value instanceof PDFName && KNOWN_COLOURS.has(value.decodeText())
    return isKnown || this.#lookUp(operand, value) !== undefined
  }

  #lookUp(list: string, name: unknown): PDFObject | undefined {
    const names = this.#around.resources?.lookup(PDFName.of(list))
    return name instanceof PDFName && names instanceof PDFDict ? names.get(name) : undefined
  }
}

/**
 * Writes a drawing anew, out of steps that all programs understand alike. It ends in the place, the colours and the
 * cut-out in which it began, whatever its author left open, and names nothing that isn't in its own lists.
 */
export function settleDrawing(drawing: Uint8Array, around: Surroundings): string {
  const writer = new DrawingWriter(around)
  const written: string[] = []
  try {
    for (const step of new DrawingReader(drawing, around.context, WORDS).steps()) {
      const text = writer.write(step)
      if (text) written.push(text)
    }
  } catch (error) {
    console.error('A drawing ends at a damaged place:', String(error))
  }
  return [...written, ...writer.close()].join('\n')
}
