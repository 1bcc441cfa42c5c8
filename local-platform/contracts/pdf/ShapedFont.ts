import fontkit, { type Font, type GlyphRun } from '@cantoo/fontkit'
import {
  beginText,
  type Color,
  endText,
  type PDFDocument,
  type PDFFont,
  PDFHexString,
  type PDFPage,
  popGraphicsState,
  pushGraphicsState,
  setFillingColor,
  setFontAndSize,
  setTextMatrix,
  showText,
} from './pdfLib'

export interface TextLook {
  x: number
  y: number
  size: number
  color: Color
}

/** Bengali letters that are read together: up to a vowel, with all signs on them. */
const SYLLABLE =
  /\P{M}[\p{M}\u200C\u200D]*(?:(?<=\u09CD\u200D?)\P{M}[\p{M}\u200C\u200D]*)*|[\p{M}\u200C\u200D]+/gu

/**
 * Keeps the layout of each text: it is measured, drawn and encoded, and a signer may write a lot.
 * Bengali is laid out by the syllable. Otherwise the library joins letters of two syllables, and
 * "হিন" would be read as another name. Only a word's first letter has the initial shape.
 */
function keepRuns(font: Font) {
  const set = font.layout.bind(font)
  const isBengali = font.hasGlyphForCodePoint(0x0995)
  const known = new Map<string, GlyphRun>()
  const keep = (key: string, make: () => GlyphRun) => {
    const run = known.get(key) ?? make()
    known.set(key, run)
    return run
  }
  const setSyllables = (text: string) => {
    const runs = Array.from(text.matchAll(SYLLABLE), ([syllable], index) =>
      keep(`${index > 0} ${syllable}`, () => set(syllable, index > 0 ? { init: false } : undefined)),
    )
    return {
      glyphs: runs.flatMap(({ glyphs }) => glyphs),
      positions: runs.flatMap(({ positions }) => positions ?? []),
    } as GlyphRun
  }
  font.layout = (text) => keep(text, () => (isBengali ? setSyllables(text) : set(text)))
}

/** A font of a script whose letters change their order and their shapes within a word, and carry marks. */
export class ShapedFont {
  readonly font: PDFFont
  readonly #shaper: Font

  private constructor(font: PDFFont, shaper: Font) {
    this.font = font
    this.#shaper = shaper
  }

  static async embed(document: PDFDocument, file: Uint8Array): Promise<ShapedFont> {
    const shaper = fontkit.create(file) as Font
    keepRuns(shaper)
    document.registerFontkit({ create: () => shaper })
    return new ShapedFont(await document.embedFont(file, { subset: true }), shaper)
  }

  /** At size 1. */
  widthOf(text: string): number {
    return this.#place(text).reduce((sum, { xAdvance }) => sum + xAdvance, 0) / this.#shaper.unitsPerEm
  }

  draw(page: PDFPage, text: string, { x, y, size, color }: TextLook) {
    const scale = size / this.#shaper.unitsPerEm
    const codes = this.font.encodeText(text).asString()
    let pen = x
    const steps = this.#place(text).flatMap(({ xOffset, yOffset, xAdvance }, index) => {
      const place = setTextMatrix(1, 0, 0, 1, pen + xOffset * scale, y + yOffset * scale)
      pen += xAdvance * scale
      return [place, showText(PDFHexString.of(codes.slice(4 * index, 4 * index + 4)))]
    })
    const key = page.node.newFontDictionary(this.font.name, this.font.ref)
    page.pushOperators(
      pushGraphicsState(),
      beginText(),
      setFillingColor(color),
      setFontAndSize(key, size),
      ...steps,
      endText(),
      popGraphicsState(),
    )
  }

  /** Where each letter stands, and how far the next one is from it. */
  #place = (text: string) => this.#shaper.layout(text).positions ?? []
}
