import { inflateSync } from 'node:zlib'
import { PNG } from 'pngjs'
import { recordOf } from '@protocol/fields'

/** Offsets in the header, with which every PNG begins. */
const HEADER = { width: 16, height: 20, depth: 24, colors: 25 }
const FIRST_CHUNK = 8
/** How many numbers make up a dot, by the kind of colors. */
const PARTS: Record<number, number> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 }
const FULL_COLORS = [2, 6]

function chunksOf(bytes: Buffer): { kind: string; data: Buffer }[] {
  const chunks = []
  for (let at = FIRST_CHUNK; at + 8 <= bytes.length;) {
    const start = at + 8
    const end = start + bytes.readUInt32BE(at)
    chunks.push({ kind: bytes.toString('latin1', at + 4, start), data: bytes.subarray(start, end) })
    at = end + 4
  }
  return chunks
}

function hasAllDots(bytes: Buffer): boolean {
  const parts = PARTS[bytes[HEADER.colors] ?? 0] ?? 0
  const rowBits = bytes.readUInt32BE(HEADER.width) * parts * (bytes[HEADER.depth] ?? 0)
  const size = bytes.readUInt32BE(HEADER.height) * (1 + Math.ceil(rowBits / 8))
  const packed = chunksOf(bytes).flatMap(({ kind, data }) => (kind === 'IDAT' ? data : []))
  try {
    return inflateSync(Buffer.concat(packed), { maxOutputLength: size }).length === size
  } catch (error) {
    // More data than needed does no harm.
    return recordOf(error).code === 'ERR_BUFFER_TOO_LARGE'
  }
}

/**
 * Reads a picture without interlacing. For dots that its file lacks, the library would show what
 * lies in the memory, so such a file is refused.
 */
export function readPng(bytes: Buffer): PNG {
  if (!hasAllDots(bytes)) throw new Error('This picture is not whole.')
  return PNG.sync.read(bytes)
}

/**
 * Whether the dots hold their colors themselves, as those of every canvas do, and need no palette,
 * which programs read differently.
 */
export const hasPlainDots = (bytes: Buffer): boolean =>
  FULL_COLORS.includes(bytes[HEADER.colors] ?? 0) &&
  bytes[HEADER.depth] === 8 &&
  !chunksOf(bytes).some(({ kind }) => kind === 'PLTE' || kind === 'tRNS')
