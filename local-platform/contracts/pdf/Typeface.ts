import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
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

const { resolve } = createRequire(import.meta.url)

/** Letters that no other font has, and the large font for them: read only for a text that needs it. */
const FONTS_OF_SCRIPTS = [
  {
    script:
      /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303F\uFF00-\uFFEF]/u,
    file: () => join(resolve('@embedpdf/fonts-sc'), '../../fonts/NotoSansHans-Regular.otf'),
  },
  {
    script: /\p{Script=Hangul}/u,
    file: () => join(resolve('@embedpdf/fonts-kr'), '../../fonts/NotoSansKR-Regular.otf'),
  },
]

/** The fonts for what is written in Chinese, Japanese or Korean somewhere in a record. */
export async function embedFontsFor(document: PDFDocument, written: object): Promise<PDFFont[]> {
  document.registerFontkit(fontkit)
  const text = JSON.stringify(written)
  const files = FONTS_OF_SCRIPTS.filter(({ script }) => script.test(text)).map(({ file }) => readFile(file()))
  return Promise.all(files.map(async (bytes) => document.embedFont(await bytes, { subset: true })))
}

/** A font in a document, and others for the letters that it lacks. Only the letters that are used go into the file. */
export class Typeface {
  readonly font: PDFFont
  readonly #fonts: { font: PDFFont; letters: Set<number> }[]
  /** Of each piece of text at size 1. Fonts of large scripts take long to tell, and a signer may write a lot. */
  readonly #widths = new Map<string, number>()

  constructor(font: PDFFont, others: readonly PDFFont[] = []) {
    this.font = font
    this.#fonts = [font, ...others].map((one) => ({ font: one, letters: new Set(one.getCharacterSet()) }))
  }

  static async embed(
    document: PDFDocument,
    name: keyof typeof FILES,
    others?: readonly PDFFont[],
  ): Promise<Typeface> {
    document.registerFontkit(fontkit)
    return new Typeface(
      await document.embedFont(await readFile(resolve(FILES[name])), { subset: true }),
      others,
    )
  }

  canWrite = (text: string) => this.spell(text) === oneLine(text)

  /** One line of text. A letter that the font lacks is written as its code, so that nothing signed is lost. */
  spell(text: string): string {
    return oneLine(text).replace(/./gu, (letter) => {
      const code = letter.codePointAt(0) ?? 0
      return this.#fontOf(letter) ? letter : `[U+${code.toString(16).toUpperCase()}]`
    })
  }

  widthOf(line: string, size: number): number {
    const known = this.#widths.get(line)
    if (known !== undefined) return known * size
    const width = this.#stretchesOf(line).reduce(
      (sum, { text, font }) => sum + font.widthOfTextAtSize(text, 1),
      0,
    )
    this.#widths.set(line, width)
    return width * size
  }

  /** Draws a line that was spelled or wrapped, each of its parts in its own direction. */
  draw(page: PDFPage, line: string, look: { x: number; y: number; size: number; color: Color }) {
    let { x } = look
    const stretches = this.#stretchesOf(line)
    for (const [index, { text, font }] of stretches.entries()) {
      page.drawText(text, { ...look, x, font })
      if (index < stretches.length - 1) x += font.widthOfTextAtSize(text, look.size)
    }
  }

  #fontOf(letter: string): PDFFont | undefined {
    const code = letter.codePointAt(0) ?? 0
    return this.#fonts.find(({ letters }) => letters.has(code))?.font
  }

  /** The line in parts of one direction and one font. */
  #stretchesOf(line: string): { text: string; font: PDFFont }[] {
    const stretches: { text: string; font: PDFFont }[] = []
    for (const run of runsOf(line)) {
      const first = stretches.length
      for (const letter of run) {
        const font = this.#fontOf(letter) ?? this.font
        const last = stretches.length > first ? stretches.at(-1) : undefined
        if (last?.font === font) last.text += letter
        else stretches.push({ text: letter, font })
      }
    }
    return stretches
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
