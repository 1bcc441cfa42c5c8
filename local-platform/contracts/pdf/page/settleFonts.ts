import fontkit, { type Font } from '@cantoo/fontkit'
import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import {
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFNumber,
  PDFObjectCopier,
  PDFStream,
  PDFString,
} from '../pdfLib'
import { CMAPS, type CodeList, hexOf, systemOf, writeCodeList, writeCodes } from './codeLists'
import { isPlainTable, readLetterNames, UNKNOWN_LETTER } from './letterNames'
import { readStream } from './PartSettler'

const nameOf = (text: string) => PDFName.of(text)
const CODES = Array.from({ length: 256 }, (_, code) => code)
const FILES = ['FontFile', 'FontFile2', 'FontFile3'].map(nameOf)
/** Of a letter that the font lacks: nothing is drawn. */
const NO_GLYPH = 0xffff

/** Says of a font that its letters are its own, or those of the Latin script. */
const [SYMBOLIC, NOT_SYMBOLIC] = [4, 32]

/** What the signers' program draws for a code. */
interface Letter {
  fontChar: string
  isInFont: boolean
  unicode: string
  width: number
}

/** A font as the signers' program has read it. */
interface ReadFont {
  font: PDFDict
  type?: string
  data?: Uint8Array
  /** For each code, the place of its letter in `data`. */
  toFontChar: (number | undefined)[]
  /** Of a font of many letters. */
  cMap?: CodeList
  letters: Letter[]
}

const looksOf = (font: PDFDict) => {
  const looks = font.lookup(nameOf('FontDescriptor'))
  return looks instanceof PDFDict ? looks : undefined
}

const readFile = (font: PDFDict) => Buffer.from(readStream(looksOf(font)!.lookup(fileOf(font)!, PDFStream)))

const fileOf = (font: PDFDict) => FILES.find((key) => looksOf(font)?.lookup(key) instanceof PDFStream)

/** The usual fonts of scripts whose letters have numbers that every program knows. */
const FONTS_BY_ORDER = new Map([
  ['GB1', 'STSong-Light'],
  ['CNS1', 'MSung-Light'],
  ['Japan1', 'HeiseiMin-W3'],
  ['Korea1', 'HYSMyeongJo-Medium'],
])

/** Whether all programs know what the letters of a font are that is not in the file. */
export const isUsualFont = (name: string) => [...FONTS_BY_ORDER.values()].includes(name)

/**
 * Older Chinese, Japanese and Korean documents only name their fonts. Such a font can say a second time which letters it
 * means, or have the name of one with other letters, and only some programs would go by that.
 */
function settleNamedFont(font: PDFDict, inner: PDFDict) {
  const system = inner.lookup(nameOf('CIDSystemInfo'))
  const order = system instanceof PDFDict ? system.lookup(nameOf('Ordering')) : undefined
  const name = order instanceof PDFString ? FONTS_BY_ORDER.get(order.decodeText()) : undefined
  const looks = looksOf(inner)
  if (!looks) throw new Error('A font is not described.')
  // Another one is left as it is, but must not pass for a usual font.
  const known = looks.lookup(nameOf('FontName'))
  if (name || !(known instanceof PDFName) || isUsualFont(known.decodeText()))
    for (const [part, key] of [
      [font, 'BaseFont'],
      [inner, 'BaseFont'],
      [looks, 'FontName'],
    ] as const)
      part.set(nameOf(key), nameOf(name ?? 'Unknown'))
  if (!name) return
  font.delete(nameOf('ToUnicode'))
  inner.set(nameOf('Subtype'), nameOf('CIDFontType0'))
}

function settleManyLetters(font: PDFDict) {
  const list = font.lookup(nameOf('DescendantFonts'))
  const inner = list instanceof PDFArray ? list.lookup(0) : undefined
  if (!(inner instanceof PDFDict)) return
  if (!fileOf(inner)) settleNamedFont(font, inner)
  // Signers are shown the letters by their own numbers; some programs would look these up in a second list.
  else if (isPlainTable(readFile(inner))) inner.delete(nameOf('CIDToGIDMap'))
}

/**
 * A font that is not in the file, with letters that the document names one by one. Programs go by these names in a font of
 * the first kind, and some in no other; a second list of letters would speak for names that nobody knows.
 */
function settleNamedLetters(font: PDFDict) {
  if (fileOf(font) || !(font.lookup(nameOf('Encoding')) instanceof PDFDict)) return
  font.delete(nameOf('ToUnicode'))
  if (font.lookup(nameOf('Subtype')) !== nameOf('TrueType')) return
  font.set(nameOf('Subtype'), nameOf('Type1'))
  looksOf(font)?.set(nameOf('Flags'), PDFNumber.of(NOT_SYMBOLIC))
}

/**
 * In fonts of the first kind, letters have names. Each code gets the name of the letter that signers are shown, as the
 * font has it: some programs also know "p" by "uni0070", and others draw nothing then.
 */
function nameLetters(font: PDFDict, shownFont: Font, places: readonly (number | undefined)[]) {
  const names = readLetterNames(readFile(font))
  // The program that signers see adds one.
  if (names.length < shownFont.numGlyphs - 1) throw new Error('The letters of a font have no names.')
  const Differences = CODES.flatMap((code) => {
    const place = places[code]
    const glyph = place === undefined ? 0 : (shownFont.glyphForCodePoint(place)?.id ?? 0)
    const name = names[glyph] || UNKNOWN_LETTER
    // Of two letters with one name, the second is known by its code alone, in every program.
    const isKnownByName = name === UNKNOWN_LETTER || names.indexOf(name) === glyph
    return isKnownByName ? [code, nameOf(name.replaceAll('#', '#23'))] : []
  })
  font.set(nameOf('Subtype'), nameOf('Type1'))
  font.set(nameOf('Encoding'), font.context.obj({ Type: 'Encoding', Differences }))
  // Else, some programs look for letters that it lacks in other fonts.
  looksOf(font)!.set(nameOf('Flags'), PDFNumber.of(SYMBOLIC))
}

/** Has the signers' program read each of the fonts: a page for each, with all the letters that it can have. */
async function readFonts(context: PDFContext, fonts: readonly PDFDict[]): Promise<ReadFont[]> {
  const sheet = await PDFDocument.create()
  const copier = PDFObjectCopier.for(context, sheet.context)
  const drawing = `BT /F 1 Tf <${CODES.map((code) => hexOf(code, 2)).join('')}> Tj ET`
  for (const font of fonts) {
    const { node } = sheet.addPage()
    node.set(nameOf('Resources'), sheet.context.obj({ Font: { F: copier.copy(font) } }))
    node.set(nameOf('Contents'), sheet.context.register(sheet.context.stream(drawing)))
  }
  const data = await sheet.save()
  const limits = { isEvalSupported: false, verbosity: 0, fontExtraProperties: true }
  const shown = await getDocument({ data, cMapUrl: CMAPS, ...limits }).promise
  try {
    const read: ReadFont[] = []
    for (const [index, font] of fonts.entries()) {
      const page = await shown.getPage(index + 1)
      const { fnArray, argsArray } = await page.getOperatorList()
      const { type, data, toFontChar, cMap } = page.commonObjs.get(argsArray[fnArray.indexOf(OPS.setFont)][0])
      const text = argsArray[fnArray.indexOf(OPS.showText)][0] as (Letter | number)[]
      const letters = text.filter((part) => typeof part === 'object')
      read.push({ font, type, data, toFontChar, cMap, letters })
    }
    return read
  } finally {
    await shown.destroy()
  }
}

const writeText = ({ unicode }: Letter, code: number) =>
  `1 beginbfchar <${hexOf(code, 2)}> <${Array.from({ length: unicode.length }, (_, at) => hexOf(unicode.charCodeAt(at), 4)).join('')}> endbfchar`

/**
 * A TrueType font can lead one code to several letters, and each program chooses among them in its own way. Here each
 * code gets the number of the one letter that signers are shown.
 */
function numberLetters(context: PDFContext, font: PDFDict, shownFont: Font, letters: readonly Letter[]) {
  const glyphs = letters.map(({ fontChar, isInFont }) => {
    const glyph = isInFont && shownFont.glyphForCodePoint(fontChar.codePointAt(0) ?? 0)?.id
    // The program keeps the box that stands for an unknown letter at the end; in the file it comes first.
    return glyph === shownFont.numGlyphs - 1 ? 0 : glyph || NO_GLYPH
  })
  const BaseFont = font.get(nameOf('BaseFont')) ?? nameOf('Font')
  const looks = looksOf(font)!
  const file = looks.get(fileOf(font)!)!
  for (const key of FILES) looks.delete(key)
  looks.set(nameOf('FontFile2'), file)
  const letterNumbers = Buffer.from(glyphs.flatMap((glyph) => [glyph >> 8, glyph & 0xff]))
  const inner = context.obj({
    Type: 'Font',
    Subtype: 'CIDFontType2',
    BaseFont,
    CIDSystemInfo: systemOf(),
    FontDescriptor: font.get(nameOf('FontDescriptor'))!,
    W: [0, letters.map(({ width }) => width)],
    CIDToGIDMap: context.register(context.flateStream(letterNumbers)),
  })
  for (const key of font.keys()) font.delete(key)
  const settled = context.obj({
    Type: 'Font',
    Subtype: 'Type0',
    BaseFont,
    Encoding: writeCodes(context, '1 begincidrange <00> <ff> 0 endcidrange'),
    DescendantFonts: [context.register(inner)],
    ToUnicode: writeCodes(context, letters.map(writeText).join('\n')),
  })
  for (const [key, value] of settled.entries()) font.set(key, value)
}

/** Has all programs draw the letters that signers are shown. */
export async function settleFonts(context: PDFContext, fonts: Iterable<PDFDict>) {
  const read: PDFDict[] = []
  for (const font of fonts) {
    if (font.has(nameOf('DescendantFonts'))) {
      settleManyLetters(font)
      if (font.lookup(nameOf('Encoding')) instanceof PDFStream) read.push(font)
    } else if (fileOf(font)) read.push(font)
    else if (!font.has(nameOf('CharProcs'))) settleNamedLetters(font)
  }
  if (read.length === 0) return
  for (const { font, type, data, toFontChar, cMap, letters } of await readFonts(context, read)) {
    if (font.has(nameOf('DescendantFonts'))) {
      if (cMap) font.set(nameOf('Encoding'), writeCodeList(context, cMap))
      continue
    }
    // Signers are shown another font in its place, and so is everybody.
    if (!data) for (const key of FILES) looksOf(font)?.delete(key)
    if (!data) continue
    const shownFont = fontkit.create(Buffer.from(data)) as Font
    if (type === 'TrueType') numberLetters(context, font, shownFont, letters)
    else nameLetters(font, shownFont, toFontChar)
  }
}
