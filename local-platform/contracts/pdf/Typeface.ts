import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import fontkit from '@cantoo/fontkit'
import type { Color, PDFDocument, PDFFont, PDFPage } from './pdfLib'
import { Paragraph } from './Paragraph'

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

/** A font sets any text that holds one of these from right to left, whole: its numbers and Latin words too. */
const TURNS_TEXT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Nko}]/u

/** A part of a line in one direction and one font. */
interface Stretch {
  text: string
  font: PDFFont
}

/** What stands on one line of a paragraph, from one of its letters up to another. */
interface Line {
  paragraph: Paragraph
  start: number
  end: number
  /** Ends in "…". */
  isCut?: boolean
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

  canWrite = (text: string) =>
    Array.from(text.normalize('NFC')).every((letter) => !asWritten(letter) || this.#fontOf(asWritten(letter)))

  /** The whole text on one line. */
  lineOf(text: string): Line {
    const paragraph = new Paragraph(text)
    return { paragraph, start: 0, end: paragraph.letters.length }
  }

  widthOf({ paragraph, start, end }: Line, size: number): number {
    return this.#widthOf(paragraph.letters.slice(start, end).join(''), size)
  }

  /** Draws a line, each of its parts in its own direction. */
  draw(page: PDFPage, line: Line, look: { x: number; y: number; size: number; color: Color }) {
    let { x } = look
    const stretches = this.#stretchesOf(line.paragraph.seen(line.start, line.end))
    if (line.isCut) stretches.push({ text: '…', font: this.font })
    for (const [index, { text, font }] of stretches.entries()) {
      page.drawText(text, { ...look, x, font })
      if (index < stretches.length - 1) x += font.widthOfTextAtSize(text, look.size)
    }
  }

  /** The text in lines of at most that width; its own line breaks are kept. Of more than `most` lines, the last is cut. */
  wrap(text: string, size: number, width: number, most = Infinity): Line[] {
    const lines = text.split(/\r\n?|\n/).flatMap((row) => this.#linesOf(new Paragraph(row), size, width))
    const last = lines[most - 1]
    if (last && lines.length > most)
      lines[most - 1] = { ...last, end: Math.max(last.start, last.end - 2), isCut: true }
    return lines.slice(0, most)
  }

  #linesOf(paragraph: Paragraph, size: number, width: number): Line[] {
    const lines: Line[] = []
    let [start, end, used] = [0, 0, 0]
    for (const piece of this.#piecesOf(paragraph, size, width)) {
      if (end > start && used + this.#widthOf(piece.join('').trimEnd(), size) > width) {
        lines.push({ paragraph, start, end })
        start = end
        used = 0
      }
      end += piece.length
      used += this.#widthOf(piece.join(''), size)
    }
    return [...lines, { paragraph, start, end }]
  }

  /** Words with the space after them; a word that is wider than a line falls into its letters. */
  #piecesOf({ letters }: Paragraph, size: number, width: number): string[][] {
    const words: string[][] = [[]]
    for (const letter of letters) {
      words.at(-1)?.push(letter)
      if (asWritten(letter) === ' ') words.push([])
    }
    return words.flatMap((word) =>
      this.#widthOf(word.join('').trimEnd(), size) > width ? lettersOf(word.join('')) : [word],
    )
  }

  #widthOf(text: string, size: number): number {
    const known = this.#widths.get(text)
    if (known !== undefined) return known * size
    const letters = Array.from(text, (letter) => ({ letter, level: 0 }))
    const width = this.#stretchesOf(letters).reduce(
      (sum, one) => sum + one.font.widthOfTextAtSize(one.text, 1),
      0,
    )
    this.#widths.set(text, width)
    return width * size
  }

  #fontOf(letter: string): PDFFont | undefined {
    const code = letter.codePointAt(0) ?? 0
    return this.#fonts.find(({ letters }) => letters.has(code))?.font
  }

  /** Letters in the order in which they are seen. One that all fonts lack is written as its code, so that nothing signed is lost. */
  #stretchesOf(seen: readonly { letter: string; level: number }[]): Stretch[] {
    const stretches: { letters: string[]; font: PDFFont; level: number }[] = []
    for (const { letter, level } of seen) {
      const written = asWritten(letter)
      if (!written) continue
      const known = this.#fontOf(written)
      const code = `[U+${written.codePointAt(0)?.toString(16).toUpperCase()}]`
      const part = { letters: [known ? written : code], font: known ?? this.font, level: known ? level : 0 }
      const last = stretches.at(-1)
      if (last?.font === part.font && last.level === part.level) last.letters.push(...part.letters)
      else stretches.push(part)
    }
    return stretches.map(({ letters, font }) => {
      const asSeen = letters.join('')
      return { text: TURNS_TEXT.test(asSeen) ? letters.toReversed().join('') : asSeen, font }
    })
  }
}

/** Each with the marks on it: a struck digit stays struck. */
const lettersOf = (word: string) =>
  Array.from(word.matchAll(/\P{M}\p{M}*|\p{M}+/gu), ([letter]) => Array.from(letter))

const BLANK = /[\s\p{Cc}]/u
const WITHOUT_LOOK = /\p{Cf}/u

/** White space of any kind becomes a space, and marks without a look nothing. */
function asWritten(letter: string): string {
  if (BLANK.test(letter)) return ' '
  return WITHOUT_LOOK.test(letter) ? '' : letter
}
