/*
 * Each test builds a one-page document with a single font F, sends it through rewritePdf, and
 * checks the font that comes out. Most look at the entries of the rewritten font dictionary; the
 * first also has pdf.js read the page before and after, and compares the letters and widths. The
 * fonts are real files, a small program ciphered here, damaged bytes, or none at all, so that
 * different branches of the font settling are reached.
 */
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import fontkit, { type Font } from '@cantoo/fontkit'
import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import { PDFArray, PDFDict, PDFDocument, PDFName, PDFStream } from '../pdfLib'
import { rewritePdf } from '../preparePdf'
import { readStream } from './PartSettler'

const FILE = createRequire(import.meta.url).resolve('dejavu-fonts-ttf/ttf/DejaVuSansCondensed.ttf')
const TABLE = createRequire(import.meta.url).resolve('pdfjs-dist/standard_fonts/FoxitSerif.pfb')
/** One program reads "aéö" and the next "aŽš", for each takes another table of the font. */
const CODES = [0x61, 0x8e, 0x9a]

/**
 * Entries in `more` come last and replace the defaults, such as Subtype. The file goes under
 * FontFile2 whatever its kind; with null the font is only named.
 */
async function writePdf(file: Uint8Array | null, more = {}) {
  const document = await PDFDocument.create()
  const { context } = document
  const { node } = document.addPage()
  // Widths covers 0x61 alone, so that letter is 550 wide and the other two codes fall back to
  // MissingWidth, 600.
  const font = {
    Type: 'Font',
    Subtype: 'TrueType',
    BaseFont: 'Terms',
    FirstChar: 0x61,
    LastChar: 0x61,
    Widths: [550],
    FontDescriptor: {
      Type: 'FontDescriptor',
      FontName: 'Terms',
      Flags: 32,
      FontBBox: [0, 0, 1000, 1000],
      MissingWidth: 600,
      ...(file && { FontFile2: context.register(context.flateStream(file)) }),
    },
    ...more,
  }
  node.set(PDFName.of('Resources'), context.obj({ Font: { F: font } }))
  const drawing = `BT /F 12 Tf 10 10 Td <${Buffer.from(CODES).toString('hex')}> Tj ET`
  node.set(PDFName.of('Contents'), context.register(context.stream(drawing)))
  return document.save()
}

async function readLetters(data: Uint8Array) {
  // pdf.js may take over the memory of the array it is given, so it gets a copy and the caller's
  // bytes stay usable.
  const shown = await getDocument({ data: new Uint8Array(data), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const { fnArray, argsArray } = await (await shown.getPage(1)).getOperatorList()
  const letters: { unicode: string; width: number }[] = argsArray[fnArray.indexOf(OPS.showText)][0]
  return letters.map(({ unicode, width }) => [unicode, width])
}

async function fontOf(data: Uint8Array) {
  const document = await PDFDocument.load(data)
  const fonts = document.getPage(0).node.Resources()?.lookup(PDFName.of('Font'), PDFDict)
  return fonts!.lookup(PDFName.of('F'), PDFDict)
}

it('has every program draw the letters of a font that its signers are shown', async () => {
  const file = await readFile(FILE)
  const upload = await writePdf(file)
  const settled = await rewritePdf(upload)
  expect(await readLetters(settled)).toEqual(await readLetters(upload))

  const inner = (await fontOf(settled)).lookup(PDFName.of('DescendantFonts'), PDFArray).lookup(0, PDFDict)
  const glyphs = Buffer.from(readStream(inner.lookup(PDFName.of('CIDToGIDMap'), PDFStream)))
  const font = fontkit.create(file) as Font
  // The map holds two bytes for each code, high byte first: the letter for 0x61 is at byte 194.
  // Mac Roman reads 0x8e and 0x9a as "é" and "ö", Windows as "Ž" and "š"; the first reading is the
  // one expected.
  expect(CODES.map((code) => glyphs.readUInt16BE(code * 2))).toEqual(
    Array.from('aéö', (letter) => font.glyphForCodePoint(letter.codePointAt(0)!)?.id),
  )
})

/**
 * The test below asks for "uni0070" and "one", the other way of naming these two. Only "p" is
 * found, so "one" ends as .notdef. The size in "3 dict" has to keep up with this list.
 */
const LETTERS = ['.notdef', 'p', 'uni0031']

/** A font of the first kind: a program, ciphered from its middle on. */
function writeProgram() {
  const letters = LETTERS.map((name) => `/${name} 6 RD \x8b\xf8\x88\x0d\x8b\x0e ND\n`).join('')
  let key = 55665
  const cipher = (letter: number) => {
    const byte = letter ^ (key >> 8)
    // The key moves on by the ciphered byte, not the plain one, and stays within 16 bits. The
    // first letter, "b" (0x62), meets 0xd9 and becomes 0xbb.
    key = ((byte + key) * 52845 + 22719) & 0xffff
    return byte
  }
  // Readers drop the first four bytes after eexec, here "by c", so nothing that matters may stand
  // there.
  const rest = `by chance /lenIV -1 def /CharStrings 3 dict dup begin\n${letters}end`
  const head = '%!PS-AdobeFont-1.0: Terms\n/Encoding StandardEncoding def\ncurrentfile eexec\n'
  // Latin-1 keeps each sign one byte, as the length 6 before RD demands; UTF-8 would make two of
  // \x8b.
  return Buffer.concat([Buffer.from(head), Buffer.from(rest, 'latin1').map(cipher)])
}

it.each([
  ['a program', writeProgram(), ['p', '.notdef', '.notdef']],
  ['a table', await readFile(TABLE), ['p', 'one', '.notdef']],
])('calls the letters of a font that is %s by the names that it has for them', async (_, file, names) => {
  const Differences = [0x61, 'uni0070', 0x8e, 'one', 0x9a, 'unknown']
  const font = await fontOf(
    await rewritePdf(await writePdf(file, { Subtype: 'Type1', Encoding: { Differences } })),
  )
  const list = font.lookup(PDFName.of('Encoding'), PDFDict).lookup(PDFName.of('Differences'), PDFArray)
  // Codes and names take turns in the list, so the name for 0x61 is at 195. This holds only while
  // no earlier code is left out.
  const given = CODES.map((code) => String(list.get(code * 2 + 1)))
  expect(given).toEqual(names.map((name) => `/${name}`))
})

it('has every program find the letters of a font by one list of codes, and by no second one', async () => {
  const document = await PDFDocument.load(await writePdf(await readFile(TABLE)))
  const { context } = document
  const font = document.getPage(0).node.Resources()!.lookup(PDFName.of('Font'), PDFDict)
  const inner = { Type: 'Font', Subtype: 'CIDFontType0', BaseFont: 'Terms', DW: 600 }
  const codes = '/Identity-H usecmap 1 begincidchar <618e> 40 endcidchar'
  // Every pair of bytes in this CIDToGIDMap is 0x0101, so a program that goes by it would draw
  // letter 257 where others draw letter 40.
  const outer = context.obj({
    Type: 'Font',
    Subtype: 'Type0',
    BaseFont: 'Terms',
    Encoding: context.register(context.stream(codes, { Type: 'CMap', CMapName: 'Codes' })),
    DescendantFonts: [
      {
        ...inner,
        FontDescriptor: font.lookup(PDFName.of('F'), PDFDict).get(PDFName.of('FontDescriptor'))!,
        CIDToGIDMap: context.register(context.stream(Buffer.alloc(200, 1))),
      },
    ],
  })
  // Here `font` is the page's list of fonts, so this replaces the font that writePdf made.
  font.set(PDFName.of('F'), outer)
  const settled = await fontOf(await rewritePdf(await document.save({ updateFieldAppearances: false })))
  expect(String(settled.lookup(PDFName.of('DescendantFonts'), PDFArray).lookup(0))).not.toContain(
    'CIDToGIDMap',
  )
  const list = Buffer.from(readStream(settled.lookup(PDFName.of('Encoding'), PDFStream))).toString()
  // 24832 is 0x6100: up to 618d each code keeps its own number, then 618e alone leads to 40
  // instead of 24974.
  expect(list).toContain('<618d> 24832 endcidrange\n1 begincidrange <618e> <618e> 40 endcidrange')
  expect(list).not.toContain('usecmap')
})

it('leaves out a font that its signers are not shown', async () => {
  const font = await fontOf(await rewritePdf(await writePdf(Buffer.from('damaged'))))
  // The text also matches FontFile2 and FontFile3.
  expect(String(font.lookup(PDFName.of('FontDescriptor')))).not.toContain('FontFile')
})

it('leaves a font that is not in the file only one way to say what its letters are', async () => {
  // Some programs go by the names, some by the codes, and some by the second list.
  const Differences = [0x61, 'one', 0x8e, 'zero', 0x9a, 'zero']
  const upload = await writePdf(null, { Encoding: { Differences }, ToUnicode: 'Identity-H' })
  const font = await fontOf(await rewritePdf(upload))
  expect(String(font.lookup(PDFName.of('Subtype')))).toBe('/Type1')
  expect(font.has(PDFName.of('ToUnicode'))).toBe(false)
})
