/*
 * Writes names and longer texts with Typeface and checks the result. Most tests save a real PDF
 * and read it back with pdfjs, so they cover the finished file: which letters it yields, how high
 * each glyph sits, how wide a line is. The last test looks only at the lines that `wrap` returns.
 */
import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it } from 'vitest'
import { PDFDocument, rgb } from './pdfLib'
import { embedFontsFor, Typeface } from './Typeface'

async function draw(name: string) {
  const document = await PDFDocument.create()
  const face = await Typeface.embed(document, 'sans', await embedFontsFor(document, { name }))
  face.draw(document.addPage(), face.lineOf(name), { x: 10, y: 100, size: 20, color: rgb(0, 0, 0) })
  const pdf = await getDocument({ data: await document.save(), verbosity: 0 }).promise
  return pdf.getPage(1)
}

// Letter by letter, from the left, as browsers show them.
it.each([
  ['Hindi', 'हिन्दी', 'िहन्दी'],
  ['Bengali, and no letter of two neighbors', 'কোহিনূর', 'েকািহনূর'],
  ['Gujarati', 'ક્ષિતિજ', 'િક્ષિતજ'],
  ['Punjabi', 'ਸਿੰਘ', 'ਿਸੰਘ'],
  ['Tamil', 'கௌரி', 'ெகௗரி'],
  ['Telugu', 'శ్రీ', 'శీ్ర'],
  ['Kannada', 'ಶ್ರೀ', 'ಶಿ್ರೕ'],
  ['Malayalam', 'ശ്രീ', '്രശീ'],
  ['Odia', 'ଶ୍ରୀ', 'ଶ୍ରୀ'],
  ['Sinhala, with what joins its letters', 'ශ්‍රී', 'ශී්‍ර'],
  ['Thai', 'สมชาย', 'สมชาย'],
  ['Khmer', 'ស្រី', '្រសី'],
  ['Amharic', 'አበበ', 'አበበ'],
])('sets a name in %s as it is read', async (_, name, seen) => {
  // Glyphs are placed one by one, so pdfjs may split a name into several items or put spaces
  // between them. Joining the items and dropping spaces leaves only the order.
  const { items } = await (await draw(name)).getTextContent()
  expect(items.map((item) => ('str' in item ? item.str.replaceAll(' ', '') : '')).join('')).toBe(seen)
})

it('puts a vowel below the letter that hangs under another one', async () => {
  const { fnArray, argsArray } = await (await draw('ម្ពុ')).getOperatorList()
  // ShapedFont sets a text matrix for each glyph, and the sixth number of a matrix is its height.
  const heights = argsArray.flatMap((args, index) =>
    fnArray[index] === OPS.setTextMatrix ? [Array.from(args[0] as ArrayLike<number>)[5] ?? 0] : [],
  )
  // The baseline is 100, from `draw`. At size 20 the vowel ends up 6 points below it, which fails
  // if the vertical offsets of the glyphs are ignored.
  expect(heights.map(Math.round)).toEqual([100, 99, 94])
})

it('keeps each line of an Arabic text within its width', async () => {
  const document = await PDFDocument.create()
  const face = await Typeface.embed(document, 'sans')
  const page = document.addPage()
  const [left, width] = [10, 110]
  const lines = face.wrap('تسعة آلاف ريال سعودي '.repeat(6), 10, width)
  for (const [index, line] of lines.entries())
    face.draw(page, line, { x: left, y: 500 - 20 * index, size: 10, color: rgb(0, 0, 0) })
  const pdf = await getDocument({ data: await document.save(), verbosity: 0 }).promise
  const { items } = await (await pdf.getPage(1)).getTextContent()
  const words = items.flatMap((item) => ('str' in item && item.str.trim() ? item : []))
  // Without this, the loop below would pass on a page without text.
  expect(words.length).toBeGreaterThan(3)
  for (const word of words) {
    // A wrapped line ends in a space. Drawn, it would stand left of the Arabic words and push them
    // away from 10.
    expect(word.transform[4]).toBe(left)
    expect(word.width).toBeLessThanOrEqual(width)
  }
})

it('breaks lines of Thai between words, and Hindi never within a syllable', async () => {
  const document = await PDFDocument.create()
  const names = ['ยอมรับเงื่อนไขทั้งหมด', 'क्ष्म्य'.repeat(9)]
  const face = await Typeface.embed(document, 'sans', await embedFontsFor(document, names))
  const rows = names.map((name) =>
    face.wrap(name, 10, 70).map(({ paragraph, start, end }) => paragraph.letters.slice(start, end).join('')),
  )
  expect(rows[0]).toEqual(['ยอมรับเงื่อนไข', 'ทั้งหมด'])
  // A single unbroken row would also match the pattern below.
  expect(rows[1]?.length).toBeGreaterThan(1)
  for (const row of rows[1] ?? []) expect(row).toMatch(/^(क्ष्म्य)+$/)
})
