import { open, readFile } from 'node:fs/promises'
import { inflateSync } from 'node:zlib'
import { limitAtOnce } from '../../ground/fairQueue'

/**
 * The most pixels of a picture, more than phones produce. A page needs four bytes for each, however
 * small the file is. A white picture of some kilobytes could freeze everybody's page.
 */
export const MAX_DOTS = 120_000_000
/** Larger files are not checked. Tricks that unpack to a huge picture need only a small file. */
const LARGEST_BYTES = 32 * 2 ** 20

type Size = readonly [width: number, height: number]

/**
 * Only a decoder could tell how large these pictures are, because the sizes in the file may be
 * wrong. So they are refused.
 */
const UNKNOWN: Size = [Infinity, 1]

/**
 * Browsers redraw moving pictures all the time, so their pixels count this many times. The limit is
 * then the size of the largest screens.
 */
const MOVING_COUNTS = 12
const moving = ([width, height]: Size): Size => [width, height * MOVING_COUNTS]

/** The most parts that are read of a picture. One of many megabytes may consist of empty ones. */
const MAX_PARTS = 100_000
/** Of a photo, the most places that look like the start of a part. There is one for each 256 bytes. */
const MAX_MARKERS = 1_000_000

const LARGEST_PROFILE = 16 * 2 ** 20

/**
 * Whether the color profile of a PNG has a usual size. Browsers unpack it before they show the
 * picture, and a megabyte can become a thousand.
 */
function isUsualProfile(profile: Buffer): boolean {
  try {
    inflateSync(profile.subarray(profile.indexOf(0) + 2), { maxOutputLength: LARGEST_PROFILE })
    return true
  } catch (error) {
    // A damaged one is left out.
    return !(error instanceof RangeError)
  }
}

function sizeOfPng(bytes: Buffer): Size {
  const size = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)] as const
  let hasProfile = false
  let parts = 0
  for (let at = 8, part = ''; part !== 'IDAT' && at + 8 <= bytes.length; at += 12 + bytes.readUInt32BE(at)) {
    parts += 1
    if (parts > MAX_PARTS) return UNKNOWN
    part = bytes.toString('latin1', at + 4, at + 8)
    if (part === 'iCCP') {
      const profile = bytes.subarray(at + 8, at + 8 + bytes.readUInt32BE(at))
      // No program writes two profiles. Unpacking a thousand here would delay all rooms.
      if (hasProfile || !isUsualProfile(profile)) return UNKNOWN
      hasProfile = true
    }
    if (part === 'acTL') return moving(size)
  }
  return size
}

/** Whether this marker is followed by the size of a JPEG. Three others only look similar. */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
const [SCAN, END] = [0xda, 0xd9]
const hasContent = (marker: number) => marker > 0x01 && !(marker >= 0xd0 && marker <= 0xd7)

/** Cameras write one, and pages for slow connections have up to this many. */
const USUAL_SCANS = 20

/**
 * Reads a JPEG like browsers do: they skip unknown bytes between two parts, where another size
 * could be hidden.
 * They also decode the whole picture again for each scan, which may be only ten bytes long.
 */
function sizeOfJpeg(bytes: Buffer): Size {
  let size: Size = [0, 0]
  let scans = 0
  let markers = 0
  for (let at = bytes.indexOf(0xff, 2); at >= 0; at = bytes.indexOf(0xff, at)) {
    while (bytes[at] === 0xff) at += 1
    markers += 1
    if (markers > MAX_MARKERS) return UNKNOWN
    const marker = bytes[at] ?? END
    if (marker === END) break
    at += 1
    if (isFrame(marker) && size[0] === 0) size = [bytes.readUInt16BE(at + 5), bytes.readUInt16BE(at + 3)]
    if (marker === SCAN) scans += 1
    if (hasContent(marker) && at + 2 <= bytes.length) at += bytes.readUInt16BE(at)
  }
  return [size[0], size[1] * Math.ceil(Math.max(scans, 1) / USUAL_SCANS)]
}

/** The first picture of a GIF may be larger than the size in the file's header. */
function sizeOfGif(bytes: Buffer): Size {
  const flags = bytes.readUInt8(10)
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let parts = 0
  while (bytes.readUInt8(at) === 0x21) {
    at += 2
    while (bytes.readUInt8(at) > 0 && parts <= MAX_PARTS) {
      at += 1 + bytes.readUInt8(at)
      parts += 1
    }
    at += 1
    parts += 1
    if (parts > MAX_PARTS) return UNKNOWN
  }
  const sides = [6, 8].map((side, index) =>
    Math.max(bytes.readUInt16LE(side), bytes.readUInt16LE(at + 5 + 2 * index)),
  )
  return moving([sides[0] ?? 0, sides[1] ?? 0])
}

function sizeOfWebp(bytes: Buffer): Size {
  const kind = bytes.toString('latin1', 12, 16)
  if (kind === 'VP8X') {
    const size = [bytes.readUIntLE(24, 3) + 1, bytes.readUIntLE(27, 3) + 1] as const
    return bytes.readUInt8(20) & 2 ? moving(size) : size
  }
  if (kind === 'VP8 ') return [bytes.readUInt16LE(26) & 0x3fff, bytes.readUInt16LE(28) & 0x3fff]
  const sides = bytes.readUInt32LE(21)
  return [(sides & 0x3fff) + 1, ((sides >> 14) & 0x3fff) + 1]
}

/** It names the size of each of its parts, such as a small copy; the largest is the picture, or should be. */
function sizeOfAvif(bytes: Buffer): Size {
  const kinds = bytes.readUInt32BE(0)
  // Some video files begin in the same way.
  if (!/avi[fs]/.test(bytes.toString('latin1', 8, kinds < 16 ? bytes.length : kinds))) return [0, 0]
  if (bytes.includes('tkhd')) return UNKNOWN
  const size: [number, number] = [0, 0]
  let parts = 0
  for (let at = bytes.indexOf('ispe'); at > 0; at = bytes.indexOf('ispe', at + 16)) {
    parts += 1
    if (parts > MAX_PARTS) return UNKNOWN
    size[0] = Math.max(size[0], bytes.readUInt32BE(at + 8))
    size[1] = Math.max(size[1], bytes.readUInt32BE(at + 12))
  }
  return [Math.max(size[0] * size[1], MAX_DOTS), 1]
}

/** Formats are recognized by the first bytes, like browsers do, not by the file name. */
const PICTURES: readonly (readonly [start: RegExp, sizeOf: (bytes: Buffer) => Size])[] = [
  [/^\x89PNG/, sizeOfPng],
  [/^\xff\xd8/, sizeOfJpeg],
  [/^GIF8/, sizeOfGif],
  [/^RIFF[^]{4}WEBP/, sizeOfWebp],
  [/^BM/, (bytes) => [Math.abs(bytes.readInt32LE(18)), Math.abs(bytes.readInt32LE(22))]],
  [/^[^]{4}ftyp/, sizeOfAvif],
  [/^(\xff\n|[^]{4}JXL )/, () => UNKNOWN],
]

async function readStart(path: string) {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(12), 0, 12, 0)
    return { start: buffer.toString('latin1', 0, bytesRead), size: (await file.stat()).size }
  } finally {
    await file.close()
  }
}

/** Somebody may finish a hundred large uploads in the same moment. */
const runInTurn = limitAtOnce(2)

/**
 * The number of pixels of a stored picture. 0 for other files, and for damaged ones, which browsers
 * don't show either.
 */
export async function countDots(path: string): Promise<number> {
  const { start, size } = await readStart(path)
  const sizeOf = PICTURES.find(([pattern]) => pattern.test(start))?.[1]
  if (!sizeOf || size > LARGEST_BYTES) return 0
  try {
    const [width, height] = await runInTurn(null, async () => sizeOf(await readFile(path)))
    return width * height
  } catch (error) {
    if (error instanceof RangeError) return 0
    throw error
  }
}
