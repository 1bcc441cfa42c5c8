import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import fontkit from '@cantoo/fontkit'
import type { Color, PDFDocument, PDFFont, PDFPage } from './pdfLib'
import { runsOf } from './runsOf'

/** The fonts that a PDF knows by itself write every name outside the Latin alphabet as question marks. */
const FILES = {
  sans: 'dejavu-fonts-ttf/ttf/DejaVuSansCondensed.ttf',
  bold: 'dejavu-fonts-ttf/ttf/DejaVuSansCondensed-Bold.ttf',
  serif: 'dejavu-fonts-ttf/ttf/DejaVuSerifCondensed.ttf',
  script: '@expo-google-fonts/allura/400Regular/Allura_400Regular.ttf',
}

/** A font in a document. Only the letters that are used go into the file. */
export class Typeface {
  readonly font: PDFFont
  readonly #letters: Set<number>

  constructor(font: PDFFont) {
    this.font = font
    this.#letters = new Set(font.getCharacterSet())
  }

  static async embed(document: PDFDocument, name: keyof typeof FILES): Promise<Typeface> {
    document.registerFontkit(fontkit)
    const bytes = await readFile(createRequire(import.meta.url).resolve(FILES[name]))
    return new Typeface(await document.embedFont(bytes, { subset: true }))
  }

  canWrite = (text: string) => this.spell(text) === oneLine(text)

  /** One line of text. A letter that the font lacks is written as its code, so that nothing signed is lost. */
  spell(text: string): string {
    return oneLine(text).replace(/./gu, (letter) => {
      const code = letter.codePointAt(0) ?? 0
      return this.#letters.has(code) ? letter : `[U+${code.toString(16).toUpperCase()}]`
    })
  }

  widthOf = (line: string, size: number) =>
    runsOf(line).reduce((width, run) => width + this.font.widthOfTextAtSize(run, size), 0)

  /** Draws a line that was spelled or wrapped, each of its parts in its own direction. */
  draw(page: PDFPage, line: string, look: { x: number; y: number; size: number; color: Color }) {
    let { x } = look
    for (const run of runsOf(line)) {
      page.drawText(run, { ...look, x, font: this.font })
      x += this.font.widthOfTextAtSize(run, look.size)
    }
  }

  /** The text in lines of at most that width; its own line breaks are kept. */
  wrap(text: string, size: number, width: number): string[] {
    return text.split(/\r\n?|\n/).flatMap((paragraph) => {
      const lines: string[] = []
      let line = ''
      let used = 0
      for (const piece of this.#piecesOf(this.spell(paragraph), size, width)) {
        if (line && used + this.widthOf(piece.trimEnd(), size) > width) {
          lines.push(line.trimEnd())
          line = ''
          used = 0
        }
        line += piece
        used += this.widthOf(piece, size)
      }
      return [...lines, line.trimEnd()]
    })
  }

  /** Words with the space after them; a word that is wider than a line falls into its letters. */
  #piecesOf(line: string, size: number, width: number): string[] {
    return line
      .split(/(?<= )/)
      .flatMap((word) => (this.widthOf(word.trimEnd(), size) > width ? Array.from(word) : word))
  }
}

const oneLine = (text: string) =>
  text
    .normalize('NFC')
    .replace(/[\s\p{Cc}]/gu, ' ')
    .replace(/\p{Cf}/gu, '')
