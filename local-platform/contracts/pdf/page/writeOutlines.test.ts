/*
 * Builds a document around a single letter of a font, has `rewritePdf` rewrite it, and inspects
 * the font file that comes out. The fonts to upload are made by `writeOutline` and `writeFont`, or
 * read from a package for the TrueType case. Results are compared byte by byte or by size.
 */
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { Glyph } from '@cantoo/fontkit'
import { expect, it } from 'vitest'
import {
  decodePDFRawStream,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFRawStream,
  PDFString,
} from '../pdfLib'
import { rewritePdf } from '../preparePdf'
import { writeFont, writeOutline } from './writeOutlines'

const nameOf = (text: string) => PDFName.of(text)

/** Uploads a document with a letter of a font, and answers with the font's file as signers get it. */
async function uploadLetter(code: string, file: Uint8Array, isTrueType = false) {
  const document = await PDFDocument.create()
  const { context } = document
  // `Length1` is the size of a TrueType file before compression. `CIDFontType0C` says that the
  // data is a bare font in the compact format, as `writeFont` makes it.
  const data = context.register(
    context.flateStream(file, isTrueType ? { Length1: file.length } : { Subtype: 'CIDFontType0C' }),
  )
  const looks = {
    Type: 'FontDescriptor',
    FontName: 'Terms',
    Flags: 4,
    FontBBox: [0, 0, 1000, 1000],
    [isTrueType ? 'FontFile2' : 'FontFile3']: data,
  }
  const letters = {
    Type: 'Font',
    Subtype: isTrueType ? 'CIDFontType2' : 'CIDFontType0',
    BaseFont: 'Terms',
    CIDSystemInfo: {
      Registry: PDFString.of('Adobe'),
      Ordering: PDFString.of('Identity'),
      Supplement: 0,
    },
    FontDescriptor: context.register(context.obj(looks)),
  }
  const font = {
    Type: 'Font',
    Subtype: 'Type0',
    BaseFont: 'Terms',
    Encoding: 'Identity-H',
    DescendantFonts: [context.register(context.obj(letters))],
  }
  const { node } = document.addPage([200, 200])
  node.set(nameOf('Resources'), context.obj({ Font: { F: context.register(context.obj(font)) } }))
  // Under `Identity-H`, two bytes are the number of a letter: `0001` is the second outline, after
  // the one for unknown letters.
  node.set(nameOf('Contents'), context.register(context.stream(`BT /F 40 Tf 20 50 Td <${code}> Tj ET`)))

  const settled = await PDFDocument.load(await rewritePdf(await document.save()))
  const fonts = settled.getPage(0).node.Resources()!.lookup(nameOf('Font'), PDFDict)
  const [written] = fonts.keys().map((key) => fonts.lookup(key, PDFDict))
  const about = written!.lookup(nameOf('DescendantFonts'), PDFArray).lookup(0, PDFDict)
  const kept = about.lookup(nameOf('FontDescriptor'), PDFDict).lookup(nameOf('FontFile3'))
  return kept instanceof PDFRawStream ? Buffer.from(decodePDFRawStream(kept).decode()) : null
}

const SQUARE = { moveTo: [100, 100], lineTo: [400, 100], quadraticCurveTo: [400, 400, 100, 400] }
/**
 * Relies on `Object.entries` keeping the order of the keys, so the path begins with its move.
 */
const path = { commands: Object.entries(SQUARE).map(([command, args]) => ({ command, args })) }

it('keeps nothing of a font but outlines: letters that calculate, or are moved by instructions, differ between programs', async () => {
  const [MOVE, SEVEN, DROP] = [21, 146, [12, 18]]
  const plain = writeOutline({ path } as unknown as Glyph, 1000, 1000)
  const at = plain.indexOf(MOVE)
  // Puts a 7 on the stack and drops it again, just before the move: the drawing stays the same,
  // but its bytes don't. `plain` begins with 28, 3, 232 for the width of 1000 and 239 twice for
  // the start at 100, 100, so the first 21 is the move itself.
  const calculating = Buffer.from([...plain.subarray(0, at), SEVEN, ...DROP, ...plain.subarray(at)])
  const [kept, settled] = [
    await uploadLetter('0001', writeFont([plain, plain])),
    await uploadLetter('0001', writeFont([plain, calculating])),
  ]
  expect(kept!.includes(plain)).toBe(true)
  expect(settled).toEqual(kept)

  const hinted = await readFile(
    createRequire(import.meta.url).resolve('dejavu-fonts-ttf/ttf/DejaVuSansCondensed.ttf'),
  )
  // Under 1000 bytes there is no room for the instructions and other letters of the whole font.
  expect((await uploadLetter('0024', hinted, true))!.length).toBeLessThan(1000)
})
