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
  const { items } = await (await draw(name)).getTextContent()
  expect(items.map((item) => ('str' in item ? item.str.replaceAll(' ', '') : '')).join('')).toBe(seen)
})

it('puts a vowel below the letter that hangs under another one', async () => {
  const { fnArray, argsArray } = await (await draw('ម្ពុ')).getOperatorList()
  const heights = argsArray.flatMap((args, index) =>
    fnArray[index] === OPS.setTextMatrix ? [Array.from(args[0] as ArrayLike<number>)[5] ?? 0] : [],
  )
  expect(heights.map(Math.round)).toEqual([100, 99, 94])
})

it('breaks lines of Thai between words, and Hindi never within a syllable', async () => {
  const document = await PDFDocument.create()
  const names = ['ยอมรับเงื่อนไขทั้งหมด', 'क्ष्म्य'.repeat(9)]
  const face = await Typeface.embed(document, 'sans', await embedFontsFor(document, names))
  const rows = names.map((name) =>
    face.wrap(name, 10, 70).map(({ paragraph, start, end }) => paragraph.letters.slice(start, end).join('')),
  )
  expect(rows[0]).toEqual(['ยอมรับเงื่อนไข', 'ทั้งหมด'])
  expect(rows[1]?.length).toBeGreaterThan(1)
  for (const row of rows[1] ?? []) expect(row).toMatch(/^(क्ष्म्य)+$/)
})
