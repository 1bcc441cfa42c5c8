import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import fontkit from '@cantoo/fontkit'
import { Paragraph } from './Paragraph'
import type { PDFDocument, PDFFont, PDFPage } from './pdfLib'
import { ShapedFont, type TextLook } from './ShapedFont'

/** The fonts that a PDF knows by itself write every name outside the Latin alphabet as question marks. */
const FILES = {
  sans: 'dejavu-fonts-ttf/ttf/DejaVuSansCondensed.ttf',
  bold: 'dejavu-fonts-ttf/ttf/DejaVuSansCondensed-Bold.ttf',
  serif: 'dejavu-fonts-ttf/ttf/DejaVuSerifCondensed.ttf',
  script: '@expo-google-fonts/allura/400Regular/Allura_400Regular.ttf',
}

const { resolve } = createRequire(import.meta.url)

const shaped = (name: string, script: RegExp) => ({
  script,
  isShaped: true,
  file: () => resolve(`@fontsource/noto-sans-${name}/files/noto-sans-${name}-${name}-400-normal.woff`),
})

/** Letters that no other font has, and the font for them: read only for a text that needs it. */
const FONTS_OF_SCRIPTS: { script: RegExp; isShaped?: boolean; file: () => string }[] = [
  {
    script:
      /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Bopomofo}\u3000-\u303F\uFF00-\uFFEF]/u,
    file: () => join(resolve('@embedpdf/fonts-sc'), '../../fonts/NotoSansHans-Regular.otf'),
  },
  {
    script: /\p{Script=Hangul}/u,
    file: () => join(resolve('@embedpdf/fonts-kr'), '../../fonts/NotoSansKR-Regular.otf'),
  },
  shaped('devanagari', /\p{Script=Devanagari}/u),
  shaped('bengali', /\p{Script=Bengali}/u),
  shaped('gujarati', /\p{Script=Gujarati}/u),
  shaped('gurmukhi', /\p{Script=Gurmukhi}/u),
  shaped('tamil', /\p{Script=Tamil}/u),
  shaped('telugu', /\p{Script=Telugu}/u),
  shaped('kannada', /\p{Script=Kannada}/u),
  shaped('malayalam', /\p{Script=Malayalam}/u),
  shaped('oriya', /\p{Script=Oriya}/u),
  shaped('sinhala', /\p{Script=Sinhala}/u),
  shaped('thai', /\p{Script=Thai}/u),
  shaped('khmer', /\p{Script=Khmer}/u),
  { ...shaped('ethiopic', /\p{Script=Ethiopic}/u), isShaped: false },
]

/** The file of a font that has a letter, if any has. */
export const fileOfLetter = (letter: string): string =>
  FONTS_OF_SCRIPTS.find(({ script }) => script.test(letter))?.file() ?? resolve(FILES.sans)

/** A font in a document. */
interface Lettering {
  font: PDFFont
  /** At size 1. */
  widthOf: (text: string) => number
  draw: (page: PDFPage, text: string, look: TextLook) => void
}

async function embedFont(document: PDFDocument, file: string): Promise<Lettering> {
  const bytes = await readFile(file)
  document.registerFontkit(fontkit)
  const font = await document.embedFont(bytes, { subset: true })
  return {
    font,
    widthOf: (text) => font.widthOfTextAtSize(text, 1),
    draw: (page, text, look) => page.drawText(text, { ...look, font }),
  }
}

/** The fonts for what is written in other scripts somewhere in a record. */
export async function embedFontsFor(document: PDFDocument, written: object): Promise<Lettering[]> {
  const text = JSON.stringify(written)
  const fonts: Lettering[] = []
  for (const { script, isShaped, file } of FONTS_OF_SCRIPTS)
    if (script.test(text))
      fonts.push(
        await (isShaped ? ShapedFont.embed(document, await readFile(file())) : embedFont(document, file())),
      )
  return fonts
}

/**
 * If a text has one of these letters, the library writes all of it from right to left, also its
 * numbers and Latin words.
 */
const TURNS_TEXT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Nko}]/u

/** A part of a line in one direction and one font. */
interface Stretch {
  text: string
  font: Lettering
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
  hasWrittenCodes = false
  readonly #own: Lettering
  readonly #fonts: { font: Lettering; letters: Set<number> }[]
  /** Widths at size 1. Large fonts are slow to measure, and a signer may write a lot. */
  readonly #widths = new Map<string, number>()

  constructor(own: Lettering, others: readonly Lettering[] = []) {
    this.font = own.font
    this.#own = own
    this.#fonts = [own, ...others].map((one) => ({
      font: one,
      letters: new Set(one.font.getCharacterSet()),
    }))
  }

  static async embed(
    document: PDFDocument,
    name: keyof typeof FILES,
    others?: readonly Lettering[],
  ): Promise<Typeface> {
    return new Typeface(await embedFont(document, resolve(FILES[name])), others)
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
  draw(page: PDFPage, line: Line, look: TextLook) {
    let { x } = look
    const stretches = this.#stretchesOf(line.paragraph.seen(line.start, endOfWords(line)))
    if (line.isCut) stretches.push({ text: '…', font: this.#own })
    for (const [index, { text, font }] of stretches.entries()) {
      font.draw(page, text, { ...look, x })
      if (index < stretches.length - 1) x += font.widthOf(text) * look.size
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
    return words
      .flatMap((word) => (word.some((letter) => WITHOUT_SPACES.test(letter)) ? partsOf(WORDS, word) : [word]))
      .flatMap((word) =>
        this.#widthOf(word.join('').trimEnd(), size) > width ? partsOf(LETTERS, word) : [word],
      )
  }

  #widthOf(text: string, size: number): number {
    const known = this.#widths.get(text)
    if (known !== undefined) return known * size
    // As it is drawn, because Arabic letters are as wide as their neighbors let them be.
    const stretches = this.#stretchesOf(new Paragraph(text).seen())
    const width = stretches.reduce((sum, one) => sum + one.font.widthOf(one.text), 0)
    this.#widths.set(text, width)
    return width * size
  }

  #fontOf(letter: string): Lettering | undefined {
    const code = letter.codePointAt(0) ?? 0
    return this.#fonts.find(({ letters }) => letters.has(code))?.font
  }

  /** Letters in the order in which they are seen. One that all fonts lack is written as its code, so that nothing signed is lost. */
  #stretchesOf(seen: readonly { letter: string; level: number }[]): Stretch[] {
    const stretches: { letters: string[]; font: Lettering; level: number }[] = []
    for (const { letter, level } of seen) {
      const before = stretches.at(-1)
      // Without these joiners, "ශ්‍රී" is written as two letters.
      if (JOINER.test(letter) && before?.font instanceof ShapedFont) before.letters.push(letter)
      const written = asWritten(letter)
      if (!written) continue
      const known = this.#fontOf(written)
      if (!known) this.hasWrittenCodes = true
      const code = `[U+${written.codePointAt(0)?.toString(16).toUpperCase()}]`
      const part = known
        ? { letters: [written], font: known, level }
        : { letters: [code], font: this.#own, level: 0 }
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

/** A space at the end of a line is no part of it: after Arabic words, it would stand to their left. */
const endOfWords = ({ paragraph, start, end }: Line) =>
  start + 1 + paragraph.letters.slice(start, end).findLastIndex((letter) => asWritten(letter) !== ' ')

/** Scripts that have spaces between sentences, not between words. */
const WITHOUT_SPACES = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}]/u
const WORDS = new Intl.Segmenter('th', { granularity: 'word' })
/** Each with the marks on it: a struck digit stays struck. */
const LETTERS = new Intl.Segmenter('en', { granularity: 'grapheme' })
const partsOf = (segmenter: Intl.Segmenter, letters: readonly string[]) =>
  Array.from(segmenter.segment(letters.join('')), ({ segment }) => Array.from(segment))

/** Say whether the letters beside them are joined. */
const JOINER = /[\u200C\u200D]/
const BLANK = /[\s\p{Cc}]/u
/** Phones put one behind many pictures, and some Japanese names have one that chooses the form of a letter. */
const WITHOUT_LOOK = /\p{Cf}|\p{Variation_Selector}/u

/** White space of any kind becomes a space, and marks without a look nothing. */
function asWritten(letter: string): string {
  if (BLANK.test(letter)) return ' '
  return WITHOUT_LOOK.test(letter) ? '' : letter
}
