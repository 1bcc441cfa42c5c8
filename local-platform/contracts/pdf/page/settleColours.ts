import { PDFArray, type PDFObject, PDFName, PDFNumber, PDFStream } from '../pdfLib'

const PLAIN_COLOURS = new Map([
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
  } else if (family === 'Indexed' || family === 'Pattern') return rule === undefined || settleColours(rule)
  else if (family === 'Separation' || family === 'DeviceN') {
    if (rule instanceof PDFArray)
      for (const [index, ink] of rule.asArray().entries()) rule.set(index, nameInk(ink, index))
    else colours.set(1, nameInk(rule))
    // What a printing press would do with the inks.
    if (colours.size() > 4) colours.remove(4)
    return settleColours(colours.lookup(2))
  }
  return ['DeviceGray', 'DeviceRGB', 'DeviceCMYK', 'Lab'].includes(plain ?? family)
}
