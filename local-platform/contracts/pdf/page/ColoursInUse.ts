import { PDFArray, type PDFObject, PDFName, PDFNumber } from '../pdfLib'

/** How many numbers make a colour, and the highest of them where they are places in a list. */
interface Measure {
  count: number
  most?: number
}

const PLAIN = new Map<string, Measure>([
  ['DeviceGray', { count: 1 }],
  ['DeviceRGB', { count: 3 }],
  ['DeviceCMYK', { count: 4 }],
  ['Lab', { count: 3 }],
  ['Separation', { count: 1 }],
])
const SET_AT_ONCE = new Map([
  ['g', 'DeviceGray'],
  ['rg', 'DeviceRGB'],
  ['k', 'DeviceCMYK'],
])

/** Null for a pattern, which has its own rules. */
function measureOf(colours: PDFObject | undefined): Measure | null {
  if (colours instanceof PDFName) return PLAIN.get(colours.decodeText()) ?? null
  if (!(colours instanceof PDFArray)) return null
  const family = colours.lookup(0)
  const name = family instanceof PDFName ? family.decodeText() : ''
  const about = colours.size() > 1 ? colours.lookup(name === 'Indexed' ? 2 : 1) : undefined
  if (name === 'Indexed') return { count: 1, most: about instanceof PDFNumber ? about.asNumber() : 0 }
  if (name === 'DeviceN') return { count: about instanceof PDFArray ? about.size() : 1 }
  return PLAIN.get(name) ?? null
}

type Colours = Record<'fill' | 'line', Measure | null | undefined>

/** Knows by which colours a drawing paints at each of its steps. */
export class ColoursInUse {
  #now: Colours = { fill: undefined, line: undefined }
  readonly #saved: Colours[] = []

  follow(word: string, colours: PDFObject | undefined) {
    if (word === 'q') this.#saved.push({ ...this.#now })
    if (word === 'Q') this.#now = this.#saved.pop() ?? this.#now
    const plain = SET_AT_ONCE.get(word.toLowerCase())
    if (plain || word.toLowerCase() === 'cs')
      this.#now[/[a-z]/.test(word) ? 'fill' : 'line'] = measureOf(plain ? PDFName.of(plain) : colours)
  }

  /** Whether all programs see the same colour in these numbers: some fill up what lacks, and others leave it. */
  fit(word: string, numbers: readonly number[]): boolean {
    const measure = this.#now[word.startsWith('s') ? 'fill' : 'line']
    // A drawing within another one may go on with the colours around it.
    if (!measure) return true
    const { count, most = Infinity } = measure
    return numbers.length === count && numbers.every((one) => most === Infinity || (one >= 0 && one <= most))
  }
}
