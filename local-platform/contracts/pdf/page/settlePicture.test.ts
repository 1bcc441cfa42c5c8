/*
 * Checks what `settlePicture` does to the entries of a picture: it corrects those that the data
 * contradicts, drops those that programs read differently, or throws. `settle` makes a picture of
 * one dot from the entries of a case and returns its dictionary as text. No picture is drawn, so
 * the data needs to be just good enough for the checks, such as the start of a JPEG or one packed
 * row. The last test goes through `settleDrawing`, for a picture written among the steps.
 */
import { deflateSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { PDFDocument, type PDFRawStream } from '../pdfLib'
import { settleDrawing } from './settleDrawing'
import { settlePicture } from './settlePicture'

/**
 * `countInJpeg` looks for these two bytes and goes on behind them: in what `jpegOf` makes, the
 * frame starts at 2 and its count stands at 2 + 9 = 11.
 */
const START = [0xff, 0xd8]
/** As far as the frame, which has `count` parts for each dot. */
const jpegOf = (count: number) => Buffer.from([...START, 0xff, 0xc0, 0, 11, 8, 0, 1, 0, 1, count, 1, 17, 0])
const jpeg = { Filter: 'DCTDecode', BitsPerComponent: 8, ColorSpace: 'DeviceRGB' }
const grey = { BitsPerComponent: 8, ColorSpace: 'DeviceGray' }

async function settle(
  entries: object,
  data: Uint8Array = Buffer.alloc(9),
  use: 'picture' | 'softMask' = 'picture',
) {
  const { context } = await PDFDocument.create()
  // `entries` comes last, so a case can replace the size.
  const picture = context.stream(data, { Width: 1, Height: 1, ...entries }) as PDFRawStream
  settlePicture(picture, use)
  return String(picture.dict).replace(/\s+/g, ' ')
}

it.each([
  ['a JPEG with dots of one bit', { ...jpeg, BitsPerComponent: 1 }, jpegOf(3), '/BitsPerComponent 8'],
  ['a JPEG in other colours', { ...jpeg, ColorSpace: 'DeviceCMYK' }, jpegOf(3), '/ColorSpace /DeviceRGB'],
  ['a JPEG without colours', { ...jpeg, ColorSpace: undefined }, jpegOf(1), '/ColorSpace /DeviceGray'],
  [
    'a JPEG that is packed twice',
    { ...jpeg, Filter: ['FlateDecode', 'DCTDecode'], BitsPerComponent: 1 },
    deflateSync(jpegOf(3)),
    '/BitsPerComponent 8',
  ],
])('shows %s as its data has it', async (_, entries, data, expected) => {
  expect(await settle(entries, data)).toContain(expected)
})

it('heeds no rule for colours that programs read differently', async () => {
  // One colour needs two numbers. `Decode` has one too few; `Mask` has two, but broken ones.
  expect(await settle({ ...grey, Decode: [1], Mask: [0.5, 9.5] })).not.toMatch(/Decode|Mask/)
  expect(await settle({ ...grey, Decode: [1, 0], Mask: [0, 9] })).toMatch(/Decode.*Mask/)
})

/**
 * One row: the byte that says how it is written, then its single dot.
 */
const rows = (way: number) => deflateSync(Buffer.from([way, 0]))
/**
 * For predictor 2 the sizes alone decide: 4 bits are refused, 8 are taken, and the rows are never
 * unpacked.
 */
const inDifferences = (bits: number) => ({
  ...grey,
  Filter: 'FlateDecode',
  DecodeParms: { Predictor: 2, Columns: 1, BitsPerComponent: bits },
})
const inRows = { ...grey, Filter: 'FlateDecode', DecodeParms: { Predictor: 15, Columns: 1 } }

it.each<[string, object, Uint8Array?, 'softMask'?]>([
  ['rows written in an unknown way', inRows, rows(9)],
  [
    'such rows that are packed twice',
    { ...inRows, Filter: ['ASCIIHexDecode', 'FlateDecode'], DecodeParms: [null, inRows.DecodeParms] },
    Buffer.from(`${rows(9).toString('hex')}>`),
  ],
  ['differences between parts of a byte', inDifferences(4), rows(0)],
  ['rows of no colours', { ...inRows, DecodeParms: { ...inRows.DecodeParms, Colors: 0 } }, rows(0)],
  ['a broken width', { ...grey, Width: 1.5 }],
  ['an unknown way of packing', { ...grey, Filter: 'Other' }],
  ['dots of three bits', { ...grey, BitsPerComponent: 3 }],
  ['one bit that is neither black nor white', { ...grey, BitsPerComponent: 1, Decode: [1, 1] }],
  ['a mask in colours', { ...grey, ColorSpace: 'DeviceRGB' }, undefined, 'softMask'],
])('takes no picture with %s', async (_, entries, data, use) => {
  // Every refusal by `fail` begins with these words, so an error of another kind doesn't count as
  // one.
  await expect(settle(entries, data, use)).rejects.toThrow('A picture')
})

it('takes those that honest programs make', async () => {
  // 4 is the highest known way to write a row.
  await settle(inRows, rows(4))
  await settle(inDifferences(8), rows(0))
  await settle(grey, undefined, 'softMask')
  await settle({ ImageMask: true, Decode: [1, 0] })
  // Such data carries its own depth and colours, so neither entry is needed.
  await settle({ Filter: 'JPXDecode' })
  // A JPEG knows no predictors: the same entry that matters for `FlateDecode` is passed over here.
  await settle({ ...jpeg, DecodeParms: inRows.DecodeParms }, jpegOf(3))
  const fax = { Filter: 'CCITTFaxDecode', DecodeParms: { K: -1, Columns: 1 } }
  await settle({ ...fax, BitsPerComponent: 1, ColorSpace: 'DeviceGray' })
})

it('reads the entries of a picture among the steps once, by whichever name', async () => {
  const { context } = await PDFDocument.create()
  const around = { context, resources: undefined, isHidden: () => false, isGlyph: false, noteDrawn: () => {} }
  // Width and `Decode` are given twice, the short name first with the value that is to stay. The 9
  // and `[0 1]` of the long names must leave no trace.
  const steps = 'BI /W 1 /H 1 /Width 9 /BPC 8 /CS /G /D [1 0] /Decode [0 1] ID a EI\nn'
  const written = settleDrawing(Buffer.from(steps), around)
  expect(written).toContain('/Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray /Decode [1 0]')
  expect(written).not.toMatch(/9|\[0 1\]/)
})
