import {
  decodePDFRawStream,
  PDFArray,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  PDFStream,
  PDFString,
} from '../pdfLib'

export const PLAIN_COLOURS = new Map([
  [1, 'DeviceGray'],
  [3, 'DeviceRGB'],
  [4, 'DeviceCMYK'],
])

function plainColoursOf(family: string, rule: unknown) {
  if (family === 'CalGray') return 'DeviceGray'
  if (family === 'CalRGB') return 'DeviceRGB'
  const count = family === 'ICCBased' && rule instanceof PDFStream && rule.dict.lookup(PDFName.of('N'))
  return count instanceof PDFNumber ? PLAIN_COLOURS.get(count.asNumber()) : undefined
}

/** How many numbers name a colour; null where that stands elsewhere. */
export function countNumbers(colours: PDFObject | undefined): number | null {
  const list = colours instanceof PDFArray ? colours : undefined
  const head = list ? list.lookup(0) : colours
  const family = head instanceof PDFName ? head.decodeText() : ''
  const inks = family === 'DeviceN' && list?.lookup(1)
  if (inks instanceof PDFArray) return inks.size()
  if (family === 'Lab') return 3
  if (family === 'Indexed' || family === 'Separation') return 1
  return [...PLAIN_COLOURS].find(([, plain]) => plain === family)?.[0] ?? null
}

const LONGEST_LIST = 256

/** Beyond the end of a list of colours, some programs take its last one, and others black. */
function fillList(colours: PDFArray) {
  if (colours.size() < 4) return
  const [base, highest, list] = [1, 2, 3].map((index) => colours.lookup(index))
  const size = countNumbers(base)
  const count = highest instanceof PDFNumber ? highest.asNumber() + 1 : 0
  if (!size || !Number.isInteger(count) || count < 1 || count >= LONGEST_LIST) return
  const isText = list instanceof PDFString || list instanceof PDFHexString
  if (!isText && !(list instanceof PDFRawStream)) return
  const given = isText ? list.asBytes() : decodePDFRawStream(list).decode()
  const full = Buffer.alloc(size * LONGEST_LIST)
  full.set(given.subarray(0, size * count))
  const last = Buffer.from(full.subarray(size * (count - 1), size * count))
  full.fill(last, size * count)
  colours.set(2, PDFNumber.of(LONGEST_LIST - 1))
  colours.set(3, PDFHexString.of(full.toString('hex')))
}

/** Some programs leave out whatever has an ink of this name. */
const nameInk = (ink: PDFObject | undefined, index = 0) =>
  ink instanceof PDFName && ink !== PDFName.of('None') ? ink : PDFName.of(`Ink${index}`)

/**
 * Makes a way of naming colours mean the same everywhere: by a profile or rule of its own, a colour can be black in one
 * program and white in the next. False for one that no program knows.
 */
export function settleColours(colours: PDFObject | undefined): boolean {
  if (colours instanceof PDFName) return true
  if (!(colours instanceof PDFArray) || colours.size() === 0) return false
  const [head, rule] = [colours.lookup(0), colours.size() > 1 ? colours.lookup(1) : undefined]
  const family = head instanceof PDFName ? head.decodeText() : ''
  const plain = plainColoursOf(family, rule)
  if (plain) {
    while (colours.size() > 0) colours.remove(0)
    colours.push(PDFName.of(plain))
  } else if (family === 'Indexed' || family === 'Pattern') {
    if (rule !== undefined && !settleColours(rule)) return false
    if (family === 'Indexed') fillList(colours)
    return true
  } else if (family === 'Separation' || family === 'DeviceN') {
    if (rule instanceof PDFArray)
      for (const [index, ink] of rule.asArray().entries()) rule.set(index, nameInk(ink, index))
    else colours.set(1, nameInk(rule))
    // What a printing press would do with the inks.
    if (colours.size() > 4) colours.remove(4)
    return settleColours(colours.lookup(2))
  }
  return ['DeviceGray', 'DeviceRGB', 'DeviceCMYK', 'Lab'].includes(plain ?? family)
}
