import { constants, inflateRawSync } from 'node:zlib'
import {
  decodePDFRawStream,
  PDFArray,
  PDFBool,
  PDFDict,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
} from '../pdfLib'
import { countNumbers, PLAIN_COLOURS } from './settleColours'

/** Ways of packing that keep bytes as they are. */
const PACKED = ['FlateDecode', 'LZWDecode', 'ASCII85Decode', 'ASCIIHexDecode', 'RunLengthDecode']
/** Ways of packing a picture, with the bits for each part of a dot. Those of the last are in its data. */
const DRAWN = new Map([
  ['DCTDecode', 8],
  ['CCITTFaxDecode', 1],
  ['JBIG2Decode', 1],
  ['JPXDecode', null],
])
const DEPTHS = [1, 2, 4, 8, 16]
/** The only ways of packing that know predictors: for others, every program passes over them. */
const PREDICTED = ['FlateDecode', 'LZWDecode']
const NO_PREDICTOR = 1
const DIFFERENCES = 2
const FIRST_OF_ROWS = 10
const MOST_OF_ROWS = 15
const WAYS_OF_ROWS = 4
const FLATE_HEADER = 2

/** What a picture may be for. */
export type PictureUse = 'picture' | 'softMask'

const fail = (what: string): never => {
  throw new Error(`A picture ${what}.`)
}

const listOf = (value: PDFObject | undefined) =>
  value instanceof PDFArray ? value.asArray().map((_, index) => value.lookup(index)) : value ? [value] : []

const numberOf = (dict: unknown, name: string, otherwise = 0) => {
  const value = dict instanceof PDFDict ? dict.lookup(PDFName.of(name)) : undefined
  return value instanceof PDFNumber ? value.asNumber() : otherwise
}

/** Whether a picture only says where its colour goes. */
export const isStencil = (dict: PDFDict) => dict.lookup(PDFName.of('ImageMask')) === PDFBool.True

/** How many parts a dot has in a JPEG: that stands in the header of its frame. */
function countInJpeg(data: Uint8Array): number {
  const bytes = Buffer.from(data)
  const start = bytes.indexOf(Buffer.from([0xff, 0xd8]))
  for (let at = start + 2; start >= 0 && at + 10 < bytes.length;) {
    const marker = bytes[at + 1] ?? 0
    if (bytes[at] !== 0xff || marker === 0xff) at += 1
    else if (marker >= 0xc0 && marker <= 0xc2) return bytes[at + 9] ?? 0
    else at += 2 + bytes.readUInt16BE(at + 2)
  }
  return fail('is no JPEG')
}

function unpack({ dict, contents }: PDFRawStream, filters: readonly string[]): Uint8Array {
  if (filters.length === 0) return contents
  const outer = dict.context.obj({ Filter: [...filters] })
  return decodePDFRawStream(PDFRawStream.of(outer, contents)).decode()
}

/** Many times as fast as the library, which also reads what is damaged. */
function unpackRows(picture: PDFRawStream, filters: readonly string[]): Uint8Array {
  const isPlain = filters.join() === 'FlateDecode'
  try {
    const data = picture.contents.subarray(FLATE_HEADER)
    if (isPlain) return inflateRawSync(data, { finishFlush: constants.Z_SYNC_FLUSH })
  } catch {}
  return unpack(picture, filters)
}

/** Before each row stands how it is written. By an unknown number, some programs leave the picture out. */
function needKnownRows(rows: Uint8Array, parms: PDFDict) {
  const bits =
    numberOf(parms, 'Colors', 1) * numberOf(parms, 'BitsPerComponent', 8) * numberOf(parms, 'Columns', 1)
  for (let at = 0; at < rows.length; at += 1 + Math.ceil(Math.max(0, bits) / 8))
    if ((rows[at] ?? 0) > WAYS_OF_ROWS) fail('has a row that is written in an unknown way')
}

/**
 * Programs differ about sizes that are no whole numbers, and about differences between dots smaller than a byte: one
 * read "$ 100" where another read "$ 90,000".
 */
function needExactSizes(parms: PDFDict, predictor: number) {
  const bits = numberOf(parms, 'BitsPerComponent', 8)
  const sizes = [bits, numberOf(parms, 'Colors', 1), numberOf(parms, 'Columns', 1)]
  const isExact = sizes.every((size) => Number.isInteger(size) && size > 0)
  if (!isExact || (predictor === DIFFERENCES && bits !== 8))
    fail('is packed in a way that programs read differently')
}

const filtersOf = ({ dict }: PDFRawStream) =>
  listOf(dict.lookup(PDFName.of('Filter'))).map((name) => (name instanceof PDFName ? name.decodeText() : ''))
const parmsOf = ({ dict }: PDFRawStream) => listOf(dict.lookup(PDFName.of('DecodeParms')))

const known = new WeakSet<PDFRawStream>()

/** Throws for data that programs unpack differently: of a picture, or of the colours or letters that one is made of. */
export function needKnownPacking(packed: PDFRawStream) {
  if (known.has(packed)) return
  const [filters, parms] = [filtersOf(packed), parmsOf(packed)]
  const last = filters.length - 1
  const isKnown = filters.every((name, at) => PACKED.includes(name) || (DRAWN.has(name) && at === last))
  if (!isKnown) fail('is packed in an unknown way')
  for (const [at, one] of parms.entries()) {
    if (!PREDICTED.includes(filters[at] ?? '')) continue
    const predictor = numberOf(one, 'Predictor', 1)
    if (!(one instanceof PDFDict) || predictor === NO_PREDICTOR) continue
    needExactSizes(one, predictor)
    if (predictor === DIFFERENCES) continue
    if (at !== last || predictor < FIRST_OF_ROWS || predictor > MOST_OF_ROWS)
      fail('is packed in an unknown way')
    needKnownRows(unpackRows(packed, filters), one)
  }
  known.add(packed)
}

/** `Decode` turns colours around, or names a place in a list of them. Programs differ about all else. */
function settleDecode(dict: PDFDict, count: number | null, depth: number | null) {
  const name = PDFName.of('Decode')
  const given = dict.lookup(name)
  if (given === undefined) return
  const numbers = listOf(given).map((one) => (one instanceof PDFNumber ? one.asNumber() : NaN))
  const isWhole = count === null || numbers.length === 2 * count
  const isTurn = numbers.join() === '0,1' || numbers.join() === '1,0'
  if (!isWhole || numbers.some(Number.isNaN)) dict.delete(name)
  else if (depth === 1 && !isTurn) fail('has colours that programs show differently')
}

/** Colours that are seen through. Programs round broken numbers differently. */
function settleClearColours(dict: PDFDict, count: number | null) {
  const name = PDFName.of('Mask')
  const given = dict.lookup(name)
  if (!(given instanceof PDFArray)) return
  const isWhole = listOf(given).every((one) => one instanceof PDFNumber && Number.isInteger(one.asNumber()))
  if (!isWhole || (count !== null && given.size() !== 2 * count)) dict.delete(name)
}

/**
 * Makes a picture look the same in every program: where its entries contradict its data, one shows words there and the
 * next one bare paper. Throws for one that no honest program makes.
 */
export function settlePicture(picture: PDFRawStream, use: PictureUse) {
  const { dict } = picture
  const set = (name: string, value: PDFObject) => dict.set(PDFName.of(name), value)
  needKnownPacking(picture)
  const [filters, parms] = [filtersOf(picture), parmsOf(picture)]
  if (!['Width', 'Height'].every((name) => Number.isInteger(numberOf(dict, name)))) fail('has no whole size')
  const way = filters.at(-1) ?? ''
  const isCut = isStencil(dict)
  const drawnDepth = DRAWN.get(way)
  const depth = isCut ? 1 : drawnDepth === undefined ? numberOf(dict, 'BitsPerComponent') : drawnDepth
  if (isCut && drawnDepth !== undefined && drawnDepth !== 1) fail('of colours is used as a stencil')
  if (depth !== null && !DEPTHS.includes(depth)) fail('has dots of an unknown size')
  if (depth !== null) set('BitsPerComponent', PDFNumber.of(depth))
  if (way === 'CCITTFaxDecode' && numberOf(parms.at(-1), 'Columns', 1728) < numberOf(dict, 'Width'))
    fail('is wider than its data')
  if (isCut) {
    dict.delete(PDFName.of('ColorSpace'))
    return settleDecode(dict, 1, 1)
  }

  const colours = PDFName.of('ColorSpace')
  let count = countNumbers(dict.lookup(colours))
  if (way === 'DCTDecode' || drawnDepth === 1) {
    const inData = drawnDepth === 1 ? 1 : countInJpeg(unpack(picture, filters.slice(0, -1)))
    const plain = PLAIN_COLOURS.get(inData) ?? fail('has dots of an unknown kind')
    if (count !== null ? count !== inData : !dict.has(colours)) set('ColorSpace', PDFName.of(plain))
    count = inData
  }
  const [family] = listOf(dict.lookup(colours))
  if (use === 'softMask' && way !== 'JPXDecode' && family !== PDFName.of('DeviceGray'))
    fail('in colours is used as a mask')
  settleClearColours(dict, count)
  return settleDecode(dict, count, depth)
}
