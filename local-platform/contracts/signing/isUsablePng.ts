import { readPng } from '../readPng'

const MAX_PIXELS = 2_000_000
/** Every line costs time of its own, however short it is. */
const LONGEST_SIDE = 8000
/** Offsets in the header, with which every PNG begins. */
const HEADER = { width: 16, height: 20, interlace: 28 }

/**
 * Whether a signature's picture can be put into a PDF: one that cannot would spoil the signed contract for everybody.
 * Only a small picture without interlacing is unpacked, for then the decoder knows how much may come out.
 */
export function isUsablePng(bytes: Buffer, mostPixels = MAX_PIXELS, longestSide = LONGEST_SIDE): boolean {
  try {
    const [width, height] = [bytes.readUInt32BE(HEADER.width), bytes.readUInt32BE(HEADER.height)]
    const isSmall = width * height <= mostPixels && Math.max(width, height) <= longestSide
    if (width * height === 0 || !isSmall || bytes[HEADER.interlace] !== 0) return false
    // A second header could name another size, and an animation cannot be printed.
    if (bytes.includes('IHDR', HEADER.width) || bytes.includes('acTL')) return false
    return readPng(bytes).data.length > 0
  } catch {
    return false
  }
}
