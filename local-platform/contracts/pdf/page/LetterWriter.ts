import fontkit, { type Font } from '@cantoo/fontkit'
import { type PDFContext, PDFName, type PDFRef, PDFString } from '../pdfLib'
import type { DrawingWriter, Steps } from './DrawingWriter'
import { Odd } from './Odd'
import { writeFont, writeOutline } from './writeOutlines'

/** A letter as the signers' program draws it. */
export interface ShownLetter {
  /** By which it finds the letter in its own copy of the font. */
  fontChar: string
  unicode: string
  width: number
  isSpace: boolean
  isInFont: boolean
  /** In a font whose letters are drawings, which of them it is. */
  operatorListId?: string
  /** Drawn over the letter. */
  accent?: { fontChar: string; offset: { x: number; y: number } } | null
}

/** A font as the signers' program has read it. */
export interface ShownFont {
  loadedName: string
  /** Its own copy of the font. */
  data?: Uint8Array
  fontMatrix?: number[]
  isType3Font: boolean
  /** Its letters, if they are drawings. */
  charProcOperatorList?: Record<string, Steps>
  missingFile: boolean
  /** Whether its letters have numbers of several bytes. */
  composite?: boolean
  toUnicode?: { _map?: unknown }
  vertical: boolean
}

const PLAIN_MATRIX = [0.001, 0, 0, 0.001, 0, 0]

/** In thousandths of the size of the text. */
export const widthOf = ({ fontMatrix = PLAIN_MATRIX }: ShownFont, { width }: ShownLetter): number =>
  width * fontMatrix[0]! * 1000

const hexOf = (number: number) => number.toString(16).padStart(4, '0')

/** Says which text the letters stand for, for those who search or copy it. */
function writeMeanings(context: PDFContext, meanings: readonly string[], digits: number): PDFRef {
  const codeOf = (code: number) => code.toString(16).padStart(digits, '0')
  const lines = meanings.flatMap((text, code) => {
    const signs = Array.from({ length: text.length }, (_, at) => hexOf(text.charCodeAt(at)))
    return text ? `1 beginbfchar <${codeOf(code)}> <${signs.join('')}> endbfchar` : []
  })
  const list = `/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def
/CMapName /Adobe-Identity-UCS def /CMapType 2 def
1 begincodespacerange <${codeOf(0)}> <${'f'.repeat(digits)}> endcodespacerange
${lines.join('\n')}
endcmap CMapName currentdict /CMap defineresource pop end end`
  return context.register(context.flateStream(list))
}

/** Letters of one font, numbered as they are used. */
export class LetterWriter {
  readonly ref: PDFRef
  readonly #context: PDFContext
  readonly #font: Font
  /** By their places in the font. */
  readonly #numbers = new Map<number, number>()
  readonly #outlines: Buffer[] = []
  readonly #widths: number[] = []
  readonly #reaches: number[] = []
  readonly #meanings: string[] = []

  constructor(context: PDFContext, file: Uint8Array) {
    this.#context = context
    this.ref = context.nextRef()
    this.#font = fontkit.create(Buffer.from(file)) as Font
    this.#keep(0, '', 0)
  }

  /** The letter's number, how far the next one stands from it, and how much larger it is than the text. */
  use(sign: string, unicode: string, width: number): { code: string; width: number; reach: number } {
    const place = this.#font.glyphForCodePoint(sign.codePointAt(0) ?? 0)?.id ?? 0
    const number = this.#numbers.get(place) ?? this.#keep(place, unicode, width)
    return { code: hexOf(number), width: this.#widths[number] ?? 0, reach: this.#reaches[number] ?? 0 }
  }

  #keep(place: number, unicode: string, width: number): number {
    const letter = this.#font.getGlyph(place)
    if (!letter) throw new Odd('A font lacks a letter.')
    const outline = writeOutline(letter, this.#font.unitsPerEm, width)
    const { width: across, height: up } = letter.path.cbox
    this.#numbers.set(place, this.#outlines.length)
    this.#widths.push(width)
    this.#reaches.push(Math.max(across, up, 0) / this.#font.unitsPerEm)
    this.#meanings.push(unicode)
    return this.#outlines.push(outline) - 1
  }

  /** Once all its letters are known. */
  write() {
    const context = this.#context
    const { ascent, descent, bbox, unitsPerEm } = this.#font
    const inThousandths = (length: number) => Math.round((length * 1000) / unitsPerEm)
    const name = PDFName.of(`Letters${this.ref.objectNumber}`)
    const file = context.flateStream(writeFont(this.#outlines), { Subtype: 'CIDFontType0C' })
    const looks = {
      Type: 'FontDescriptor',
      FontName: name,
      // Its letters are its own.
      Flags: 4,
      FontBBox: [bbox.minX, bbox.minY, bbox.maxX, bbox.maxY].map(inThousandths),
      ItalicAngle: 0,
      Ascent: inThousandths(ascent),
      Descent: inThousandths(descent),
      CapHeight: inThousandths(ascent),
      StemV: 0,
      FontFile3: context.register(file),
    }
    const system = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 }
    const inner = {
      Type: 'Font',
      Subtype: 'CIDFontType0',
      BaseFont: name,
      CIDSystemInfo: system,
      FontDescriptor: context.register(context.obj(looks)),
      W: [0, this.#widths],
    }
    const font = {
      Type: 'Font',
      Subtype: 'Type0',
      BaseFont: name,
      Encoding: 'Identity-H',
      DescendantFonts: [context.register(context.obj(inner))],
      ToUnicode: writeMeanings(context, this.#meanings, 4),
    }
    context.assign(this.ref, context.obj(font))
  }
}

/** Letters that are drawings, as some browsers print them. */
export class DrawnLetterWriter {
  readonly ref: PDFRef
  readonly #context: PDFContext
  readonly #font: ShownFont
  readonly #writer: DrawingWriter
  readonly #drawings = new Map<string, PDFRef>()
  readonly #widths: number[] = []
  readonly #meanings: string[] = []

  constructor(context: PDFContext, font: ShownFont, writer: DrawingWriter) {
    this.#context = context
    this.ref = context.nextRef()
    this.#font = font
    this.#writer = writer
  }

  async use(used: ShownLetter) {
    const { operatorListId = '', unicode, width } = used
    const key = `${operatorListId} ${width}`
    if (!this.#drawings.has(key)) {
      const steps = this.#font.charProcOperatorList?.[operatorListId]
      const drawing = steps ? await this.#writer.write(steps) : ''
      if (this.#writer.odd) throw this.#writer.odd
      const { length } = this.#widths
      if (length > 255) throw new Odd('A font of drawings has too many letters.')
      const letter = this.#context.flateStream(`${width} 0 d0\n${drawing}`)
      this.#drawings.set(key, this.#context.register(letter))
      this.#widths.push(width)
      this.#meanings.push(unicode)
    }
    const code = [...this.#drawings.keys()].indexOf(key)
    return { code: code.toString(16).padStart(2, '0'), width: widthOf(this.#font, used), reach: 0 }
  }

  write() {
    const context = this.#context
    const names = this.#widths.map((_, code) => `g${code}`)
    const drawings = [...this.#drawings.values()].map((ref, code) => [`g${code}`, ref])
    const font = {
      Type: 'Font',
      Subtype: 'Type3',
      FontBBox: [0, 0, 0, 0],
      FontMatrix: this.#font.fontMatrix ?? PLAIN_MATRIX,
      CharProcs: Object.fromEntries(drawings),
      Encoding: { Type: 'Encoding', Differences: [0, ...names] },
      FirstChar: 0,
      LastChar: names.length - 1,
      Widths: this.#widths,
      Resources: this.#writer.writeLists(),
      ToUnicode: writeMeanings(context, this.#meanings, 2),
    }
    context.assign(this.ref, context.obj(font as never))
  }
}
