import { readFile, stat } from 'node:fs/promises'
import { PNG } from 'pngjs'
import { BadFile, readingFile } from '../ground/apart/BadFile'
import { readPng } from './readPng'
import { isUsablePng } from './signing/isUsablePng'

/** A letter, scanned at 600 dots to the inch, has two thirds of it. */
const MAX_PIXELS = 50_000_000
/** A scanned letter has some megabytes. Everybody waits while a picture is handed back to the platform. */
const MAX_BYTES = 30_000_000
/** A page that was captured while it was scrolled is long. */
const LONGEST_SIDE = 50_000

const START = 0xffd8
const PROFILE = 0xffe2
const PICTURE = 0xffda

/** A JPEG without its color profile, which some programs heed and others don't. */
function withoutProfile(upload: Buffer): Buffer {
  const kept = [upload.subarray(0, 2)]
  let at = 2
  for (let marker = START; marker !== PICTURE;) {
    // Any number of 0xff bytes may stand before a marker.
    while (upload[at + 1] === 0xff) at += 1
    marker = upload.readUInt16BE(at)
    const end = at + 2 + upload.readUInt16BE(at + 2)
    if (marker < 0xff00 || end > upload.length) throw new BadFile('This JPEG is damaged.')
    if (marker !== PROFILE) kept.push(upload.subarray(at, end))
    at = end
  }
  return Buffer.concat([...kept, upload.subarray(at)])
}

/** Puts a PNG on white. A transparent one could show other words on a dark page. */
function onPaper(upload: Buffer): Buffer {
  if (!isUsablePng(upload, MAX_PIXELS, LONGEST_SIDE))
    throw new BadFile('This PNG is damaged, moves, or is too large.')
  return PNG.sync.write(readPng(upload), { colorType: 2, deflateLevel: 6 })
}

/**
 * The picture of a document as its signers are shown it: the same for everybody, in every program.
 * `BadFile` for one that can't be written again. Run it apart.
 */
export const rewritePicture = (upload: Uint8Array): Promise<Uint8Array> =>
  readingFile(async () => {
    const bytes = Buffer.from(upload)
    return bytes.readUInt16BE(0) === START ? withoutProfile(bytes) : onPaper(bytes)
  })

/** The same for a stored upload. */
export const rewritePictureAt = (path: string): Promise<Uint8Array> =>
  readingFile(async () => {
    if ((await stat(path)).size > MAX_BYTES) throw new BadFile('This picture is too large.')
    return rewritePicture(await readFile(path))
  })
