import { ImageKind, OPS, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { PDFRef } from '../pdfLib'
import type { DocumentWriter } from './DocumentWriter'
import { type ShownFont, type ShownLetter, widthOf } from './LetterWriter'
import { Odd } from './Odd'
import type { ShownPicture } from './PictureWriter'

type Matrix = [number, number, number, number, number, number]
type Point = [x: number, y: number]

const PICTURES = [OPS.paintImageXObject, OPS.paintInlineImageXObject, OPS.paintImageMaskXObject]

/** What the signers' program goes through to draw a page, step by step. */
export interface Steps {
  fnArray: number[]
  argsArray: unknown[][]
}

/** Marks the end of a page's drawing. */
export const LAST = 'Last'

/** Steps that are written by their numbers alone. */
const PLAIN_STEPS = new Map<number, [word: string, count: number]>([
  [OPS.setLineWidth, ['w', 1]],
  [OPS.setLineCap, ['J', 1]],
  [OPS.setLineJoin, ['j', 1]],
  [OPS.setMiterLimit, ['M', 1]],
  [OPS.transform, ['cm', 6]],
  [OPS.setHScale, ['Tz', 1]],
  [OPS.setLeading, ['TL', 1]],
  [OPS.setTextRise, ['Ts', 1]],
  [OPS.moveText, ['Td', 2]],
  [OPS.setLeadingMoveText, ['TD', 2]],
  [OPS.setTextMatrix, ['Tm', 6]],
  [OPS.nextLine, ['T*', 0]],
  [OPS.beginText, ['BT', 0]],
  [OPS.endText, ['ET', 0]],
])
const IN_TEXT = [
  OPS.moveText,
  OPS.setLeadingMoveText,
  OPS.setTextMatrix,
  OPS.nextLine,
  OPS.endText,
  OPS.showText,
]
const ANYWHERE = [
  OPS.setHScale,
  OPS.setLeading,
  OPS.setTextRise,
  OPS.setFont,
  OPS.setCharSpacing,
  OPS.setWordSpacing,
  OPS.setTextRenderingMode,
  OPS.setLineWidth,
  OPS.setLineCap,
  OPS.setLineJoin,
  OPS.setMiterLimit,
  OPS.setDash,
  OPS.setGState,
  OPS.setFillRGBColor,
  OPS.setStrokeRGBColor,
  OPS.beginMarkedContent,
  OPS.beginMarkedContentProps,
  OPS.endMarkedContent,
]
const WITHOUT_EFFECT = [
  OPS.dependency,
  OPS.setRenderingIntent,
  OPS.setFlatness,
  // What a letter says of itself: its font says it, too.
  OPS.setCharWidth,
  OPS.setCharWidthAndBounds,
]

/** In letters that are drawings, some programs begin anew, and others go on with what holds for the text around them. */
const NOT_IN_LETTERS = [OPS.beginText, OPS.setGState, OPS.beginGroup]

const PAINTS = new Map<unknown, string>([
  [OPS.stroke, 'S'],
  [OPS.closeStroke, 'S'],
  [OPS.fill, 'f'],
  [OPS.eoFill, 'f*'],
  [OPS.fillStroke, 'B'],
  [OPS.eoFillStroke, 'B*'],
  [OPS.closeFillStroke, 'B'],
  [OPS.closeEOFillStroke, 'B*'],
  // Letters that are made of dots.
  [OPS.rawFillPath, 'f'],
  [OPS.endPath, 'n'],
])
/** The parts of a path, as they are kept in its list of numbers. */
const PATH_PARTS = [
  { word: 'm', count: 2 },
  { word: 'l', count: 2 },
  { word: 'c', count: 6 },
  null,
  { word: 'h', count: 0 },
]
const [FILLED, OUTLINED, BOTH, UNSEEN] = [0, 1, 2, 3]

/** Of text, in points: some programs leave out larger letters. */
const LARGEST = 250
const MOST_UNEVEN = 1.2
/** Of groups within each other: some programs leave out deeper ones. */
const DEEPEST = 20
const MOST_CLEAR = 20
/** Of pictures, in points: some programs draw lower ones as high as a dot of the screen. */
const LOWEST = 1
/** How far the corners of lines may stick out: some programs don't end them at the edge of a place. */
const SHARPEST = 10
/** Of dashes, in points: some programs draw shorter ones as long as this. */
const SHORTEST = 0.1
/** Some programs draw what is pressed flat as a line, and others nothing. */
const FLATTEST = 1e-4
/** Of filled shapes, in points: some programs draw thinner ones as wide as a dot of the screen. */
const THINNEST = 0.1
/** Of thinner ones on a page: browsers end dashed lines with a few. */
const MOST_HAIR = 3
/** Of the outlines of letters, in points: some programs draw thinner ones as wide as a dot of the screen. */
const THINNEST_OUTLINE = 0.75
/** Beyond it, programs count differently. */
const FARTHEST = 1e6
/** Of shapes and pictures, in points: some programs move corners that are farther, and so their sides. */
const FARTHEST_CORNER = 5000

function write(number: unknown): string {
  if (typeof number !== 'number' || !(Math.abs(number) < FARTHEST)) throw new Odd('A number is out of reach.')
  const text = String(Number(number.toPrecision(7)))
  return text.includes('e') ? Number(text).toFixed(9) : text
}

const numbersIn = (args: unknown): unknown[] =>
  [args ?? []].flat().flatMap((one) => (ArrayBuffer.isView(one) ? Array.from(one as Float32Array) : one))

const writeAll = (numbers: readonly unknown[], word: string) => [...numbers.map(write), word].join(' ')

const multiply = ([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix => [
  a * g + c * h,
  b * g + d * h,
  a * i + c * j,
  b * i + d * j,
  a * k + c * l + e,
  b * k + d * l + f,
]

/** What holds at one of the steps. */
interface State {
  matrix: Matrix
  /** From text to the drawing around it. */
  textMatrix: Matrix
  /** How much text is stretched, in hundredths, how far up it stands, and how far apart its lines are. */
  stretch: number
  rise: number
  leading: number
  /** Filled, outlined, or both. */
  mode: number
  lineWidth: number
  /** Of what is filled, and of lines. */
  colours: { rg: string; RG: string }
  /** Whether lines go on beyond their ends. */
  hasCaps: boolean
  /** The length of the shortest dash of lines that have some. */
  dash: number
  /** How much of what is filled, and of lines, covers what is under them. */
  cover: { ca: number; CA: number }
  isMultiplied: boolean
  font?: ShownFont
  fontSize: number
  charSpacing: number
  wordSpacing: number
}

const UNMOVED: Matrix = [1, 0, 0, 1, 0, 0]
const START: State = {
  matrix: UNMOVED,
  textMatrix: UNMOVED,
  stretch: 100,
  rise: 0,
  leading: 0,
  mode: FILLED,
  lineWidth: 1,
  colours: { rg: '#000000', RG: '#000000' },
  hasCaps: false,
  dash: Infinity,
  cover: { ca: 1, CA: 1 },
  isMultiplied: false,
  fontSize: 0,
  charSpacing: 0,
  wordSpacing: 0,
}

/** How long the sides of a square are, after a matrix has moved it. */
const sidesOf = ([a, b, c, d]: Matrix) => [Math.hypot(a, b), Math.hypot(c, d)] as const

const isEven = (one: number, other: number) => one < other * MOST_UNEVEN && other < one * MOST_UNEVEN

interface Group {
  bbox?: number[] | null
  matrix?: number[] | null
  smask?: unknown
}

/**
 * A shape out of curves alone. Some programs draw a rectangle on whole dots, and a line without width as wide as one: words
 * that are made of these would be seen there alone.
 */
function writeShape(data: ArrayLike<number>): string {
  const parts: string[] = []
  let start: Point | null = null
  let pen: Point = [0, 0]
  const goStraight = ([x, y]: Point) => {
    const [fromX, fromY] = pen
    const third = (share: number) => [fromX + ((x - fromX) * share) / 3, fromY + ((y - fromY) * share) / 3]
    parts.push(writeAll([...third(1), ...third(2), x, y], 'c'))
  }
  for (let at = 0; at < data.length;) {
    const part = PATH_PARTS[data[at]!]
    if (!part || (!start && part.word !== 'm')) throw new Odd('A shape has no beginning.')
    const numbers = Array.from({ length: part.count }, (_, index) => data[at + 1 + index]!)
    const end = (part.word === 'h' ? start! : numbers.slice(-2)) as Point
    const isClosed = part.word === 'h' && parts.at(-1)?.endsWith('c') && String(end) === String(pen)
    if (part.word === 'l' || (part.word === 'h' && !isClosed)) goStraight(end)
    if (part.word !== 'l') parts.push(writeAll(numbers, part.word))
    if (part.word === 'm') start = end
    if (part.word === 'h') start = null
    pen = end
    at += 1 + part.count
  }
  return parts.join('\n')
}

/** Whether a part of a shape goes nowhere: of its line, some programs draw the ends alone, and others nothing. */
function hasPoint(data: ArrayLike<number>): boolean {
  let [start, isDrawn, hasMoved]: [number[], boolean, boolean] = [[], false, false]
  for (let at = 0; at < data.length;) {
    const { word, count } = PATH_PARTS[data[at]!]!
    const numbers = Array.from({ length: count }, (_, index) => data[at + 1 + index]!)
    if (word === 'm') {
      if (isDrawn && !hasMoved) return true
      ;[start, isDrawn, hasMoved] = [numbers, false, false]
    } else {
      isDrawn = true
      hasMoved ||= numbers.some((one, index) => Math.abs(one - start[index % 2]!) > FLATTEST)
    }
    at += 1 + count
  }
  return isDrawn && !hasMoved
}

/** The corners of each part of a shape, after a matrix has moved it. */
function cornersOf(data: ArrayLike<number>, matrix: Matrix): Point[][] {
  const parts: Point[][] = []
  for (let at = 0; at < data.length;) {
    const { word, count } = PATH_PARTS[data[at]!]!
    if (word === 'm') parts.push([])
    for (let next = at + 1; next < at + count; next += 2) {
      const [, , , , x, y] = multiply(matrix, [1, 0, 0, 1, data[next]!, data[next + 1]!])
      parts.at(-1)!.push([x, y])
    }
    at += 1 + count
  }
  return parts
}

/** How long the parts of a shape are that are as thin as a hair. */
function measureHair(parts: readonly Point[][]): number {
  const lengths = parts.map((points) => {
    let [area, around] = [0, 0]
    for (const [index, [x, y]] of points.entries()) {
      const [fromX, fromY] = points.at(index - 1)!
      area += (fromX * y - x * fromY) / 2
      around += Math.hypot(x - fromX, y - fromY)
    }
    const isHair = points.length > 1 && Math.abs(area) * 2 <= around * THINNEST
    return isHair ? Math.max(around / 2, THINNEST) : 0
  })
  return lengths.reduce((sum, length) => sum + length, 0)
}

/** Whether a side of a shape that is neither level nor upright goes far beyond the page. */
function leadsAfar(parts: readonly Point[][]): boolean {
  const isFar = (point: Point) => point.some((one) => Math.abs(one) > FARTHEST_CORNER)
  return parts.some((points) =>
    points.some((to, index) => {
      const from = points.at(index - 1)!
      const isAskew = to.every((one, axis) => Math.abs(one - from[axis]!) > FLATTEST)
      return isAskew && (isFar(from) || isFar(to))
    }),
  )
}

const [BEGIN, GO, CLOSE] = [0, 1, 4]
const writeBox = (left: number, bottom: number, right: number, top: number) =>
  writeShape([BEGIN, left, bottom, GO, right, bottom, GO, right, top, GO, left, top, CLOSE])

/** The upright box around a rectangle, after a matrix has moved it. */
function boundsOf(
  [x1 = 0, y1 = 0, x2 = 0, y2 = 0]: number[],
  [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]: number[],
) {
  const xs = [x1, x2].flatMap((x) => [y1, y2].map((y) => a * x + c * y + e))
  const ys = [x1, x2].flatMap((x) => [y1, y2].map((y) => b * x + d * y + f))
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}

/**
 * Writes a page down as the signers' program goes through it, in the few steps that all programs draw alike. Whoever
 * made the document has written nothing of what is kept.
 */
export class DrawingWriter {
  /** The first thing that can't be written in these steps. */
  odd: Odd | null = null
  readonly #around: DocumentWriter
  readonly #page: PDFPageProxy
  readonly #isLetter: boolean
  #written: string[] = []
  #state = START
  readonly #saved: State[] = []
  /** How many states had been saved where each drawing within another one began. */
  readonly #floors: number[] = []
  readonly #groups: { written: string[]; state: State; group: Group }[] = []
  /** For each open mark, whether it hides what it is around. */
  readonly #marks: boolean[] = []
  /** How many clear things are drawn. */
  #clear = 0
  #hair = 0
  #isInText = false
  #clip = ''
  /** Which letters are in use, and at what size. */
  #letters = ''
  readonly #resources: PDFRef
  readonly #names = new Map<string, string>()
  readonly #lists: Record<'Font' | 'XObject' | 'ExtGState', Record<string, unknown>> = {
    Font: {},
    XObject: {},
    ExtGState: {},
  }

  constructor(around: DocumentWriter, page: PDFPageProxy, isLetter = false) {
    this.#around = around
    this.#page = page
    this.#isLetter = isLetter
    this.#resources = around.context.nextRef()
  }

  async write({ fnArray, argsArray }: Steps): Promise<string> {
    this.#written = ['q']
    this.#state = START
    this.#letters = ''
    for (const [index, step] of fnArray.entries()) {
      const args = argsArray[index] ?? []
      await this.#needReadable(step, args[0])
      if (this.odd) continue
      try {
        const text = await this.#writeStep(step, args)
        if (text) this.#written.push(text)
      } catch (error) {
        if (!(error instanceof Odd)) throw error
        this.odd = error
      }
    }
    if (this.#groups.length > 0 || this.#floors.length > 0 || this.#saved.length > 0 || this.#isInText)
      this.odd ??= new Odd('Something is left open.')
    return [...this.#written, 'Q'].join('\n')
  }

  /** Once all is written that needs its parts. */
  writeLists(): PDFRef {
    const { context } = this.#around
    context.assign(this.#resources, context.obj(this.#lists as never))
    return this.#resources
  }

  /** What the program can't read it would leave out, also of a picture of the page. */
  async #needReadable(step: number, part: unknown) {
    if (step === OPS.setFont) this.#around.needFont(this.#page, String(part))
    if (PICTURES.includes(step)) await this.#readPicture(part)
  }

  #writeStep(step: number, args: unknown[]): string | Promise<string> {
    if (WITHOUT_EFFECT.includes(step)) return ''
    if (this.#isLetter && NOT_IN_LETTERS.includes(step)) throw new Odd('A letter is made of others.')
    if (!ANYWHERE.includes(step) && this.#isInText !== IN_TEXT.includes(step))
      throw new Odd('Text and other drawings are mixed up.')
    if (this.#clip && step !== OPS.constructPath) throw new Odd('A place is cut out without a shape.')
    const plain = PLAIN_STEPS.get(step)
    if (plain) return this.#writePlain(step, plain, numbersIn(args))
    switch (step) {
      case OPS.save:
        return this.#save()
      case OPS.restore:
        return this.#restore()
      case OPS.constructPath:
        return this.#writePath(args)
      case OPS.clip:
      case OPS.eoClip:
        this.#clip = step === OPS.clip ? 'W' : 'W*'
        return ''
      case OPS.setDash:
        return this.#writeDash(args)
      case OPS.setFillRGBColor:
      case OPS.setStrokeRGBColor:
        return this.#writeColour(String(args[0]), step === OPS.setFillRGBColor ? 'rg' : 'RG')
      case OPS.setGState:
        return (args[0] as [string, unknown][]).map(([key, value]) => this.#writeState(key, value)).join('\n')
      case OPS.setFont:
        return this.#setFont(args)
      case OPS.setCharSpacing:
        this.#state = { ...this.#state, charSpacing: Number(args[0]) }
        return ''
      case OPS.setWordSpacing:
        this.#state = { ...this.#state, wordSpacing: Number(args[0]) }
        return ''
      case OPS.setTextRenderingMode:
        if (![FILLED, OUTLINED, BOTH, UNSEEN].includes(Number(args[0])))
          throw new Odd('Text cuts out a place.')
        this.#state = { ...this.#state, mode: Number(args[0]) }
        return writeAll(args, 'Tr')
      case OPS.showText:
        return this.#writeText(args[0] as (ShownLetter | number)[])
      case OPS.paintFormXObjectBegin:
        return this.#beginForm(args)
      case OPS.paintFormXObjectEnd:
        this.#floors.pop()
        return this.#restore()
      case OPS.beginGroup:
        if (this.#groups.length === DEEPEST) throw new Odd('Too many drawings are within each other.')
        this.#groups.push({ written: this.#written, state: this.#state, group: args[0] as Group })
        this.#written = []
        this.#state = { ...this.#state, cover: START.cover, isMultiplied: false }
        this.#letters = ''
        return ''
      case OPS.endGroup:
        return this.#endGroup()
      case OPS.beginMarkedContent:
      case OPS.beginMarkedContentProps:
        return this.#openMark(args)
      case OPS.endMarkedContent:
        return this.#marks.pop() === undefined ? '' : 'EMC'
      case OPS.paintImageXObject:
      case OPS.paintInlineImageXObject:
      case OPS.paintImageMaskXObject:
        return this.#writePicture(args[0])
      case OPS.paintSolidColorImageMask:
        return this.#isHidden ? '' : `${writeBox(0, 0, 1, 1)}\nf`
      default:
        throw new Odd(`There is a step of the kind ${step}.`)
    }
  }

  get #isHidden() {
    return this.#marks.includes(true)
  }

  #writePlain(step: number, [word, count]: [string, number], numbers: unknown[]): string {
    if (numbers.length !== count) throw new Odd('Numbers are missing.')
    if (step === OPS.beginText || step === OPS.endText) this.#isInText = step === OPS.beginText
    if (step === OPS.beginText) this.#state = { ...this.#state, textMatrix: UNMOVED }
    if (step === OPS.setTextMatrix) this.#state = { ...this.#state, textMatrix: numbers as Matrix }
    if (step === OPS.setLineWidth) this.#state = { ...this.#state, lineWidth: Number(numbers[0]) }
    if (step === OPS.setLineCap) this.#state = { ...this.#state, hasCaps: numbers[0] !== 0 }
    if (step === OPS.setHScale) this.#state = { ...this.#state, stretch: Number(numbers[0]) }
    if (step === OPS.setTextRise) this.#state = { ...this.#state, rise: Number(numbers[0]) }
    if (step === OPS.setLeading) this.#state = { ...this.#state, leading: Number(numbers[0]) }
    if (step === OPS.setLeadingMoveText) this.#state = { ...this.#state, leading: -Number(numbers[1]) }
    if (step === OPS.transform) {
      const matrix = multiply(this.#state.matrix, numbers as Matrix)
      if (!(Math.min(...sidesOf(matrix)) > FLATTEST)) throw new Odd('A drawing is pressed flat.')
      this.#state = { ...this.#state, matrix }
    }
    return writeAll(step === OPS.setMiterLimit ? [Math.min(Number(numbers[0]), SHARPEST)] : numbers, word)
  }

  #save(): string {
    this.#saved.push(this.#state)
    return 'q'
  }

  #restore(): string {
    if (this.#saved.length <= (this.#floors.at(-1) ?? 0)) {
      if (this.#floors.length === 0) return ''
      throw new Odd('A drawing changes what is around it.')
    }
    this.#state = this.#saved.pop()!
    this.#letters = ''
    return 'Q'
  }

  #writePath([paint, given]: unknown[]): string {
    const [data] = given as [Float32Array | null]
    const [clip, word] = [this.#clip, PAINTS.get(paint)]
    this.#clip = ''
    if (!word) throw new Odd('A shape is drawn in an unknown way.')
    if (!data) {
      if (clip) throw new Odd('A place is cut out without a shape.')
      return ''
    }
    const shape = writeShape(data)
    const { matrix, hasCaps, dash } = this.#state
    const corners = cornersOf(data, matrix)
    if (leadsAfar(corners)) throw new Odd('A shape leads far away.')
    if (this.#isLetter && /[SB]/.test(word)) throw new Odd('A letter is made of lines.')
    if (/[SB]/.test(word) && hasCaps && hasPoint(data)) throw new Odd('A line has no length.')
    const isDotted = dash === 0 && hasCaps
    if (/[SB]/.test(word) && !isDotted && dash * Math.min(...sidesOf(matrix)) < SHORTEST)
      throw new Odd('A line has dashes that nobody sees.')
    if (/[SB]/.test(word) && !isEven(...sidesOf(matrix))) throw new Odd('A line is wider than high.')
    if (clip || /[fB]/.test(word)) this.#hair += measureHair(corners)
    if (this.#hair > MOST_HAIR) throw new Odd('Shapes are as thin as a hair.')
    this.#countClear()
    return [shape, clip, this.#isHidden ? 'n' : word].filter(Boolean).join('\n')
  }

  /** Of many clear layers, each program sums up others. */
  #countClear(isClear = false) {
    const { cover, isMultiplied } = this.#state
    if (isClear || isMultiplied || cover.ca < 1 || cover.CA < 1) this.#clear++
    if (this.#clear > MOST_CLEAR) throw new Odd('Too much is seen through.')
  }

  #writeDash([lengths, phase]: unknown[]): string {
    const numbers = numbersIn([lengths]).map(write)
    if (numbers.some((one) => one.startsWith('-'))) throw new Odd('A line has dashes of less than nothing.')
    // Without a length, there are none.
    const isWhole = numbers.every((one) => Number(one) === 0)
    const dashes = numbers.filter((_, index) => index % 2 === 0 || numbers.length % 2 === 1)
    const isUnknown = numbers.length > 2 && numbers.some((one) => Number(one) === 0)
    const shortest = isUnknown ? -1 : Math.min(...dashes.map(Number))
    this.#state = { ...this.#state, dash: isWhole ? Infinity : shortest }
    if (isWhole) return '[] 0 d'
    return `[${numbers.join(' ')}] ${write(phase)} d`
  }

  #writeColour(colour: string, word: 'rg' | 'RG'): string {
    const parts = /^#(..)(..)(..)$/.exec(colour)?.slice(1)
    if (!parts) throw new Odd('A colour is unknown.')
    this.#state = { ...this.#state, colours: { ...this.#state.colours, [word]: colour } }
    return writeAll(
      parts.map((part) => Number((parseInt(part, 16) / 255).toFixed(4))),
      word,
    )
  }

  #writeState(key: string, value: unknown): string {
    const [first, second] = [value].flat()
    if (key === 'LW') return this.#writePlain(OPS.setLineWidth, ['w', 1], [first])
    if (key === 'LC') return this.#writePlain(OPS.setLineCap, ['J', 1], [first])
    if (key === 'LJ') return writeAll([first], 'j')
    if (key === 'ML') return this.#writePlain(OPS.setMiterLimit, ['M', 1], [first])
    if (key === 'D') return this.#writeDash(value as unknown[])
    if (key === 'Font') return this.#setFont([first, second])
    const isShare = typeof value === 'number' && value >= 0 && value <= 1
    if ((key === 'CA' || key === 'ca') && isShare) {
      this.#state = { ...this.#state, cover: { ...this.#state.cover, [key]: value } }
      return `/${this.#name('ExtGState', { [key]: value })} gs`
    }
    // Within a group, programs differ about what it mixes with.
    const isMultiplied = value === 'multiply' && this.#groups.length === 0
    if (key === 'BM' && (value === 'source-over' || isMultiplied)) {
      this.#state = { ...this.#state, isMultiplied }
      return `/${this.#name('ExtGState', { BM: isMultiplied ? 'Multiply' : 'Normal' })} gs`
    }
    if (key === 'RI' || key === 'FL' || !value) return ''
    throw new Odd(`Colours are mixed in an unusual way: ${key}.`)
  }

  #setFont([name, size]: unknown[]): string {
    const font = this.#around.needFont(this.#page, String(name))
    this.#state = { ...this.#state, font, fontSize: Number(size) }
    return ''
  }

  async #writeText(text: readonly (ShownLetter | number)[]): Promise<string> {
    const { font, fontSize, charSpacing, wordSpacing } = this.#state
    if (!font || fontSize === 0) return ''
    const { matrix, textMatrix, stretch } = this.#state
    const [length, up] = sidesOf(multiply(matrix, textMatrix))
    const across = (length * Math.abs(stretch)) / 100
    const largest = LARGEST / Math.max(across, up) / Math.abs(fontSize)
    if (largest < 1) throw new Odd('Letters are too large.')
    if (!this.#hasKnownOutlines(across, up)) throw new Odd('Outlines differ.')
    this.#countClear()
    const { cover, isMultiplied } = this.#state
    // Letters that have colours of their own, some programs draw as if they were not clear.
    if (font.isType3Font && (cover.ca < 1 || isMultiplied)) throw new Odd('A drawn letter is clear.')
    if (font.vertical) throw new Odd('Letters are drawn in an unusual way.')
    const written: string[] = []
    let parts: string[] = []
    const end = () => {
      if (parts.length > 0) written.push(`[${parts.join(' ')}] TJ`)
      parts = []
    }
    const move = (thousandths: number) => {
      if (Math.abs(thousandths) > 0.001) parts.push(write(-thousandths))
    }
    const place = async (letter: ShownLetter) => {
      const { ref, code, width, reach } = await this.#around.letterOf(this.#page, font, letter)
      if (reach > largest) throw new Odd('A letter is too large.')
      const letters = `/${this.#name('Font', ref)} ${write(fontSize)} Tf`
      if (letters !== this.#letters) {
        end()
        written.push(letters)
        this.#letters = letters
      }
      parts.push(`<${code}>`)
      return width
    }
    for (const letter of text) {
      if (typeof letter === 'number') {
        move(-letter)
        continue
      }
      const isSeen = !this.#isHidden && (letter.isInFont || font.missingFile || font.isType3Font)
      const drawn = isSeen ? await place(letter) : 0
      if (isSeen && letter.accent) throw new Odd('A letter has an accent of its own.')
      const spacing = charSpacing + (letter.isSpace ? wordSpacing : 0)
      move(widthOf(font, letter) - drawn + (spacing * 1000) / fontSize)
    }
    end()
    return written.join('\n')
  }

  /** The signers' program draws outlines as it fills letters, and others as they draw lines: at least as wide as a dot. */
  #hasKnownOutlines(across: number, up: number): boolean {
    const { mode, matrix, textMatrix, cover, colours, lineWidth, dash } = this.#state
    if (mode !== OUTLINED && mode !== BOTH) return true
    // In another colour, each letter's outline covers a part of the letter before.
    const isBold = mode === BOTH && colours.rg === colours.RG
    const isWide = mode === OUTLINED && lineWidth * Math.min(...sidesOf(matrix)) >= THINNEST_OUTLINE
    const isPlain = isEven(across, up) && isEven(1, sidesOf(textMatrix)[0])
    return isPlain && dash === Infinity && cover.ca === cover.CA && (isBold || isWide)
  }

  #beginForm([matrix, bbox]: unknown[]): string {
    const written = [this.#save()]
    this.#floors.push(this.#saved.length)
    if (matrix) written.push(this.#writePlain(OPS.transform, ['cm', 6], numbersIn([matrix])))
    const group = this.#groups.at(-1)?.group
    const box = bbox ?? (this.#written.length === 0 ? group?.bbox : null)
    if (box) written.push(`${writeBox(...(numbersIn([box]) as [number, number, number, number]))}\nW n`)
    return written.join('\n')
  }

  #endGroup(): string {
    const { context } = this.#around
    const { written, state, group } = this.#groups.pop()!
    // Some programs begin each group without these.
    const { stretch, rise, leading } = state
    const asBefore = [writeAll([stretch], 'Tz'), writeAll([rise], 'Ts'), writeAll([leading], 'TL')]
    const drawing = [...asBefore, ...this.#written].join('\n')
    this.#written = written
    this.#state = state
    this.#countClear()
    this.#letters = ''
    if (group.smask || !group.bbox) throw new Odd('A drawing is used as a mask.')
    const form = context.flateStream(drawing, {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: boundsOf(Array.from(group.bbox), Array.from(group.matrix ?? [])),
      Group: { S: 'Transparency' },
      Resources: this.#resources,
    })
    return `/${this.#name('XObject', context.register(form))} Do`
  }

  /** A mark tells programs that read aloud which part of the text this is, or puts it on a layer: that goes. */
  #openMark([tag, about]: unknown[]): string {
    const isLayer = tag === 'OC'
    this.#marks.push(isLayer && !this.#around.isShown(about))
    const name = typeof tag === 'string' && !isLayer && /^\w+$/.test(tag) ? tag : 'Span'
    const isNumbered = Number.isInteger(about) && this.#groups.length + this.#floors.length === 0
    return isNumbered ? `/${name} <</MCID ${String(about)}>> BDC` : `/${name} BMC`
  }

  async #readPicture(given: unknown): Promise<ShownPicture> {
    const id = typeof given === 'string' ? given : (given as { data: unknown }).data
    return typeof id === 'string' ? this.#around.needPicture(this.#page, id) : (given as ShownPicture)
  }

  async #writePicture(given: unknown): Promise<string> {
    if (this.#isHidden) return ''
    const read = await this.#readPicture(given)
    this.#countClear(read.kind === ImageKind.RGBA_32BPP)
    const [across, up] = sidesOf(this.#state.matrix)
    if (Math.min(across, up) < LOWEST) throw new Odd('A picture is as thin as a line.')
    if (Math.max(across, up) > FARTHEST_CORNER) throw new Odd('A picture is much larger than a page.')
    // Dots that are longer than wide some programs would leave out, and others mix.
    const interpolate = !isEven(across * read.height, up * read.width)
    const picture = this.#around.pictures.write({ ...read, interpolate })
    return `/${this.#name('XObject', picture)} Do`
  }

  /** What a part is called on this page. */
  #name(list: 'Font' | 'XObject' | 'ExtGState', part: object): string {
    const key = part instanceof PDFRef ? String(part) : JSON.stringify(part)
    const known = this.#names.get(key)
    if (known) return known
    const name = `${list[0]}${this.#names.size}`
    this.#names.set(key, name)
    this.#lists[list][name] = part
    return name
  }
}
