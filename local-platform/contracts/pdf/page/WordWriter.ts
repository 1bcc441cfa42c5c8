import { readFileSync } from 'node:fs'
import fontkit, { type Font } from '@cantoo/fontkit'
import { type PDFPageProxy, Util } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { Paragraph } from '../Paragraph'
import { type PDFContext, PDFName, type PDFRef, PDFString } from '../pdfLib'
import { fileOfLetter } from '../Typeface'
import type { DrawnPage } from './drawPage'
import { BOTTOM, TOP, writeBlankFont } from './writeBlankFont'

type Matrix = number[]

/** A line of text, or a part of one, as the signers' program has read it. */
interface Run {
  str: string
  dir: string
  width: number
  height: number
  transform: Matrix
  fontName: string
}

/**
 * Codes for a letter's shape at one place of a word or in columns, and for parts of Chinese
 * characters. Nobody searches for these, so they become plain letters.
 */
const DRAWN_FORMS = /[\u2E80-\u2FDF\uFB50-\uFDFF\uFE10-\uFE1F\uFE30-\uFE4F\uFE70-\uFEFC]+/g

/** Marks on the letter before them, and signs without a look. */
const ON_OTHERS = /[\p{Mn}\p{Cf}]/u

const hexOf = (number: number) => number.toString(16).padStart(4, '0')

/** Says which text the letters stand for, for those who search or copy it. */
function writeMeanings(letters: readonly string[]): string {
  const lines = letters.map((letter, index) => {
    const signs = Array.from({ length: letter.length }, (_, index) => hexOf(letter.charCodeAt(index)))
    return `1 beginbfchar <${hexOf(index + 1)}> <${signs.join('')}> endbfchar`
  })
  return `/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def
/CMapName /Adobe-Identity-UCS def /CMapType 2 def
1 begincodespacerange <0000> <ffff> endcodespacerange
${lines.join('\n')}
endcmap CMapName currentdict /CMap defineresource pop end end`
}

/** Whether anything is drawn where a text stands. Hidden words are left out. */
function isSeen(
  { dots, width, height, scales: [along, up] }: DrawnPage,
  [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0]: Matrix,
) {
  const across = [x, x + a, x + c, x + a + c].map((place) => Math.round(place * along))
  const down = [y, y + b, y + d, y + b + d].map((place) => Math.round(height - place * up))
  const [left, right] = [Math.max(0, Math.min(...across)), Math.min(width, Math.max(...across))]
  const [top, bottom] = [Math.max(0, Math.min(...down)), Math.min(height, Math.max(...down))]
  const first = dots[top * width + left]
  for (let row = top; row < bottom; row++)
    for (let at = row * width + left; at < row * width + right; at++) if (dots[at] !== first) return true
  return false
}

/** Writes invisible words over a page's picture, to be found, copied and read aloud. */
export class WordWriter {
  readonly font: PDFRef
  readonly #context: PDFContext
  readonly #measure = fontkit.create(readFileSync(fileOfLetter('a'))) as Font
  readonly #codes = new Map<string, { code: string; width: number }>()

  constructor(context: PDFContext) {
    this.#context = context
    this.font = context.nextRef()
  }

  /** A letter's code and its approximate width. The exact width is known for whole runs only. */
  #codeOf(letter: string) {
    const known = this.#codes.get(letter)
    if (known) return known
    const added = { code: hexOf(this.#codes.size + 1), width: this.#widthOf(letter) }
    this.#codes.set(letter, added)
    return added
  }

  #widthOf(letter: string): number {
    if (ON_OTHERS.test(letter)) return 0
    const drawn = this.#measure.glyphForCodePoint(letter.codePointAt(0) ?? 0)
    return drawn?.id ? Math.round((drawn.advanceWidth * 1000) / this.#measure.unitsPerEm) : 1000
  }

  async write(page: PDFPageProxy, drawn: DrawnPage): Promise<string> {
    const { items, styles } = await page.getTextContent()
    const { transform, height } = page.getViewport({ scale: 1 })
    const toSheet = Util.transform([1, 0, 0, -1, 0, height], transform)
    const lines = items.flatMap((item) => {
      const run = 'str' in item && item.str.trim() ? (item as Run) : null
      return run ? this.#writeRun(run, toSheet, styles[run.fontName]?.vertical === true, drawn) : []
    })
    return ['BT 3 Tr /Words 1 Tf', ...lines, 'ET'].join('\n')
  }

  #writeRun(run: Run, toSheet: Matrix, isVertical: boolean, drawn: DrawnPage): string[] {
    const text = run.str.replace(DRAWN_FORMS, (letters) => letters.normalize('NFKC'))
    const letters = new Paragraph(text, run.dir === 'rtl' ? 'rtl' : 'ltr').seen().map(({ letter }) => letter)
    const codes = letters.map((letter) => this.#codeOf(letter))
    const natural = codes.reduce((sum, { width }) => sum + width, 0) / 1000 || 1
    const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = Util.transform(toSheet, run.transform) as Matrix
    const [along, up] = [Math.hypot(a, b), Math.hypot(c, d)]
    const unit = Math.hypot(toSheet[0]!, toSheet[1]!)
    const [length, size] = (isVertical ? [run.height, run.width] : [run.width, run.height]).map(
      (one) => one * unit,
    )
    if (!(along * up * length! * size! > 0)) return []
    const ahead = isVertical ? [-c / up, -d / up] : [a / along, b / along]
    const over = isVertical ? [a / along, b / along] : [c / up, d / up]
    const box = [...ahead.map((part) => part * length!), ...over.map((part) => part * size!), x, y]
    if (!isSeen(drawn, box)) return []
    const matrix = [...ahead.map((part) => (part * length!) / natural), ...box.slice(2)]
    return [
      `${matrix.map((part) => part.toFixed(4)).join(' ')} Tm <${codes.map(({ code }) => code).join('')}> Tj`,
    ]
  }

  /** Once all pages are written. */
  end() {
    const context = this.#context
    const name = PDFName.of('Words')
    const widths = [...this.#codes.values()].map(({ width }) => width)
    const file = context.flateStream(writeBlankFont(widths), { Subtype: 'CIDFontType0C' })
    const looks = {
      Type: 'FontDescriptor',
      FontName: name,
      // "Symbolic": the font has letters of its own.
      Flags: 4,
      FontBBox: [0, BOTTOM, 1000, TOP],
      ItalicAngle: 0,
      Ascent: TOP,
      Descent: BOTTOM,
      CapHeight: TOP,
      StemV: 0,
      FontFile3: context.register(file),
    }
    const inner = {
      Type: 'Font',
      Subtype: 'CIDFontType0',
      BaseFont: name,
      CIDSystemInfo: { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 },
      FontDescriptor: context.register(context.obj(looks)),
      W: [1, widths],
    }
    const font = {
      Type: 'Font',
      Subtype: 'Type0',
      BaseFont: name,
      Encoding: 'Identity-H',
      DescendantFonts: [context.register(context.obj(inner))],
      ToUnicode: context.register(context.flateStream(writeMeanings([...this.#codes.keys()]))),
    }
    context.assign(this.font, context.obj(font))
  }
}
