/*
 * Exercises the file service over HTTP on one test platform that is started once, so the tests
 * share its data folder and a single signed-in token. Tests that look for leftovers compare the
 * folder with a listing taken at their own start, because earlier uploads remain there. Some tests
 * restart or crash the platform, so its origin is read when it is needed. A full disk is imitated
 * by replacing `freeBytes` on the prototype of `FileStore`, which reaches the running store
 * because `hasSpace` calls that method on each look.
 */
import { chmodSync, readdirSync, statSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { deflateSync } from 'node:zlib'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'
import { FileStore } from './fileStore'

let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
})
afterAll(() => platform.stop())

/**
 * `type` becomes the content type that the uploader claims for the part, and the field must be
 * called `file`, which is the one the route reads.
 */
async function upload(name: string, content: string | Buffer<ArrayBuffer>, type = '') {
  const form = new FormData()
  form.append('file', new Blob([content], { type }), name)
  return platform.call('POST', '/api/upload/single', { token, body: form })
}

// The capital ending of `photo.JPG` must be found in the lower-case table, and `../../escape` has
// no extension, so it becomes a download.
it.each([
  ['drawing.svg', 'image/svg+xml', { 'content-security-policy': /^sandbox; default-src 'none'/ }],
  ['page.html', 'application/octet-stream', { 'content-disposition': /^attachment/ }],
  ['script.js', 'application/octet-stream', { 'content-disposition': /^attachment/ }],
  ['photo.JPG', 'image/jpeg', {}],
  ['../../escape', 'application/octet-stream', { 'content-disposition': /^attachment/ }],
])('serves %s in a way that it cannot run on the pages’ origin', async (name, type, headers) => {
  // The uploader's own claim about the type must not count.
  const { body } = await upload(name, '<svg onload="alert(1)"/>', 'text/html')
  // No token is sent here, because the address is open to everybody who knows it.
  const file = await fetch(body.file_url)
  expect(file.headers.get('content-type')).toBe(type)
  expect(file.headers.get('x-content-type-options')).toBe('nosniff')
  expect(file.headers.get('access-control-allow-origin')).toBe('*')
  for (const [header, value] of Object.entries(headers)) expect(file.headers.get(header)).toMatch(value)
  expect(await file.text()).toBe('<svg onload="alert(1)"/>')
})

/** The first bytes of a picture with this many pixels on each side, by format. */
function startsOfPictures(side: number): Record<string, Buffer<ArrayBuffer>> {
  // With latin1 each character becomes one byte; UTF-8 would turn `\xff` into two.
  const inFront = (start: string) => Buffer.from(start, 'latin1')
  const big = Buffer.alloc(4)
  big.writeUInt32BE(side)
  const little = Buffer.from(big).reverse()
  // For a side of 12,000 (0x2ee0), `high` is 2e e0 and `low` is e0 2e. Two bytes are enough for
  // sides up to 65,535.
  const [high, low] = [big.subarray(2), little.subarray(0, 2)]
  const less = Buffer.alloc(4)
  // WebP stores each side of the canvas less one, in three bytes with the lowest first: 12,000
  // becomes df 2e 00.
  less.writeUInt32LE(side - 1)
  const canvas = less.subarray(0, 3)
  const part = (size: Buffer) => [inFront('ispe\0\0\0\0'), size, size]
  // The picture itself has one pixel; here the side sets how much the profile unpacks to, which is
  // 6 MB of zeros for 3,000.
  const profile = deflateSync(Buffer.alloc(side * 2_000))
  const length = ({ length: packed }: Buffer) => {
    const bytes = Buffer.alloc(4)
    // The length of the chunk also counts the three bytes before the packed data: the name `x`,
    // its closing zero and the compression method.
    bytes.writeUInt32BE(packed + 3)
    return bytes
  }
  // A segment's length includes its own two bytes, so 0xffff leaves 0xfffd for content. Two such
  // segments push the size of the JPEG more than 131,000 bytes into the file.
  const padding = Buffer.concat([inFront('\xff\xe1\xff\xff'), Buffer.alloc(0xfffd)])
  // The order matters, because the expected lists below follow it. In `jpeg of many scans` the
  // picture stays at 2,000 by 2,000 and the side sets the number of scans instead, 800 for 12,000.
  // The first `avif` names a part of 9 by 9 before the large one, so reading only the first size
  // would let it through.
  const pieces = {
    png: [inFront('\x89PNG\r\n\x1a\n\0\0\0\rIHDR'), big, big],
    'png with a profile': [
      inFront('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\x01\0\0\0\x01\x08\0\0\0\0\0\0\0\0'),
      length(profile),
      inFront('iCCPx\0\0'),
      profile,
    ],
    jpeg: [inFront('\xff\xd8'), padding, padding, inFront('\xff\xc2\0\x11\x08'), high, high],
    // Browsers ignore a size between two parts, and parts without content.
    'jpeg in disguise': [
      inFront(
        '\xff\xd8\xff\xd0\xff\xe0\0\x02\0\xc0\0\x0b\x08\0\x01\0\x01\xff\0\xff\x01\xff\xff\xc0\0\x11\x08',
      ),
      high,
      high,
    ],
    'jpeg of many scans': [
      inFront('\xff\xd8\xff\xc2\0\x0b\x08\x07\xd0\x07\xd0\x01\x01\x11\0'),
      inFront('\xff\xda\0\x08\x01\x01\0\x3f\0\0\x7f\xff\0'.repeat(side / 15)),
      inFront('\xff\xe0'),
    ],
    // A first picture that is larger than the file's own size, after a comment.
    gif: [inFront('GIF89a\x01\0\x01\0\0\0\0!\xfe\x02hi\0,\0\0\0\0'), low, low],
    webp: [inFront('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\0\0\0\0'), canvas, canvas],
    bmp: [inFront(`BM${'\0'.repeat(16)}`), little, little],
    avif: [inFront('\0\0\0\x20ftypavif'), ...part(Buffer.from([0, 0, 0, 9])), ...part(big)],
    'moving png': [
      inFront('\x89PNG\r\n\x1a\n\0\0\0\rIHDR'),
      big,
      big,
      Buffer.alloc(9),
      inFront('\0\0\0\x08acTL'),
    ],
    'moving webp': [inFront('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\x02\0\0\0'), canvas, canvas],
    'avif in disguise': [inFront('\0\0\0\x18ftypmif1\0\0\0\0miafavif'), ...part(big)],
    'moving avif': [inFront('\0\0\0\x14ftypavis\0\0\0\0avif\0\0\0\x5ctkhd')],
    jxl: [inFront('\xff\x0a'), big],
    'jxl in a box': [inFront('\0\0\0\x0cJXL \r\n\x87\n'), big],
  }
  return Object.fromEntries(Object.entries(pieces).map(([format, parts]) => [format, Buffer.concat(parts)]))
}

it('refuses pictures that make pages freeze, whatever they are called', async () => {
  // Gives the formats that were answered with 400. `Promise.all` keeps the order of the samples,
  // however the uploads overtake each other.
  const refused = async (side: number) => {
    const answers = Object.entries(startsOfPictures(side)).map(async ([format, content]) => {
      const { status } = await upload('photo.png', content)
      return status === 400 ? [format] : []
    })
    return (await Promise.all(answers)).flat()
  }
  expect(await refused(12_000)).toEqual(Object.keys(startsOfPictures(1)))
  // Browsers redraw moving pictures all the time.
  const unknown = ['moving avif', 'jxl', 'jxl in a box']
  // At 7,900 a side, about 62 million pixels, still pictures pass, but moving ones and the GIF do
  // not. At 3,000 these pass too, and only the formats without a readable size are left.
  expect(await refused(7_900)).toEqual(['gif', 'moving png', 'moving webp', ...unknown])
  expect(await refused(3_000)).toEqual(unknown)
  const { 'png with a profile': picture = Buffer.alloc(0) } = startsOfPictures(3_000)
  expect((await upload('photo.png', picture)).status).toBe(200)
  // Each profile would be unpacked.
  const again = picture.subarray(33)
  // The first 33 bytes are the signature and the header chunk, so `again` is the profile chunk
  // alone. The four zeros take the place of the first profile's checksum; without them the second
  // chunk would not begin where a reader expects it.
  expect((await upload('photo.png', Buffer.concat([picture, Buffer.alloc(4), again]))).status).toBe(400)
  // An ordinary video has the same `tkhd` box as the moving AVIF and must still be accepted.
  expect((await upload('clip.mp4', Buffer.from('\0\0\0\x14ftypisom\0\0\0\0mp41\0\0\0\x5ctkhd'))).status).toBe(
    200,
  )
})

it('refuses pictures of countless empty parts, which would keep everybody waiting', async () => {
  // An empty PNG chunk takes 12 bytes (length, type and checksum), so 101,000 of them make only
  // 1.2 MB. The size of the file alone would not give these pictures away.
  const emptyParts = {
    png: [Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), Buffer.alloc(12 * 101_000, '\0\0\0\0tEXt\0\0\0\0')],
    jpeg: [Buffer.from([0xff, 0xd8]), Buffer.alloc(2 * 1_001_000, Buffer.from([0xff, 0x01]))],
    gif: [Buffer.from('GIF89a'), Buffer.alloc(7), Buffer.alloc(3 * 101_000, Buffer.from([0x21, 0xf9, 0]))],
    avif: [Buffer.from('\0\0\0\x10ftypavif'), Buffer.alloc(16 * 101_000, 'ispe')],
  }
  for (const [format, parts] of Object.entries(emptyParts))
    expect([format, (await upload('photo.png', Buffer.concat(parts))).status]).toEqual([format, 400])
})

it('sends parts of a video, so that people can jump in it', async () => {
  const { body } = await upload('clip.webm', '0123456789')
  // Both ends of a range are included, so 4-6 means three bytes.
  const part = await fetch(body.file_url, { headers: { Range: 'bytes=4-6' } })
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    'bytes 4-6/10',
    '456',
  ])
})

it('accepts files only from signed-in people, and says when a request has none', async () => {
  const form = new FormData()
  form.append('note', 'no file')
  expect((await platform.call('POST', '/api/upload/single', { token, body: form })).status).toBe(400)
  expect((await platform.call('POST', '/api/upload/single', { body: form })).status).toBe(401)
  // The header names no boundary, so the form reader fails, and `receiveUpload` must turn that
  // into a 400.
  const headers = { 'Content-Type': 'multipart/form-data' }
  expect((await platform.call('POST', '/api/upload/single', { token, body: 'x', headers })).status).toBe(400)
})

it('keeps the addresses of files working when the server starts with another address', async () => {
  const { body } = await upload('logo.png', 'picture')
  await platform.call('PATCH', '/api/auth/profile', { token, body: { logo: body.file_url } })
  const former = platform.origin
  await platform.restart()
  // With an unchanged origin the rest would prove nothing.
  expect(platform.origin).not.toBe(former)
  const { body: profile } = await platform.call('GET', '/api/auth/profile', { token })
  expect(await (await fetch(profile.user.logo)).text()).toBe('picture')
})

it('lets no other user of the machine read the files, nor those of an earlier version', async () => {
  const folder = join(platform.dataFolder, 'files')
  const readRights = () => statSync(folder).mode & 0o777
  expect(readRights()).toBe(0o700)
  // Imitates a folder that others may read; the next start has to close it again.
  chmodSync(folder, 0o755)
  await platform.restart()
  expect(readRights()).toBe(0o700)
})

it('leaves nothing of an upload that a crash cuts off', async () => {
  const listFiles = () => readdirSync(join(platform.dataFolder, 'files'))
  const before = listFiles()
  // A raw request can stay unfinished: the closing boundary is never sent, so the server keeps
  // waiting for more of the film.
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'multipart/form-data; boundary=end' }
  const upload = request(`${platform.origin}/api/upload/single`, { method: 'POST', headers })
  // The crash cuts the connection, and Node throws an `error` event that nobody listens to.
  upload.on('error', () => {})
  upload.write(
    '--end\r\nContent-Disposition: form-data; name="file"; filename="film.mp4"\r\n\r\nThe first scene',
  )
  // Crashing before the file exists would test nothing.
  await vi.waitFor(() => expect(listFiles()).toHaveLength(before.length + 1))
  await platform.crash()
  expect(listFiles()).toEqual(before)
})

/**
 * The same amount that `hasSpace` keeps free, so `GB - 1` is one byte too little even for an empty
 * upload.
 */
const GB = 2 ** 30

it('stores small data while an account has filled the disk, but nothing large', async () => {
  vi.spyOn(FileStore.prototype, 'freeBytes').mockReturnValue(GB - 1)
  const save = async (characters: number) => {
    const body = { type: 'text', name: 'Notes', data: { text: 'x'.repeat(characters) } }
    return (await platform.call('POST', '/api/entities/element', { token, body })).status
  }
  expect([await save(1_000), await save(200_000)]).toEqual([201, 507])

  // Many small records must not fill the disk either.
  const saveMany = () => Promise.all(Array.from({ length: 50 }, () => save(99_000)))
  const answers: number[] = []
  // Ends at the first refusal, or after 1,000 answers if none comes. At 99,000 characters each,
  // the accepted range below means roughly 40 to 60 MB.
  while (answers.length < 1_000 && !answers.includes(507)) answers.push(...(await saveMany()))
  const count = answers.filter((status) => status === 201).length
  expect(count).toBeGreaterThan(400)
  expect(count).toBeLessThan(600)
  expect(await save(1_000)).toBe(507)
  // One account's use must not block the small changes of another.
  const other = await platform.signIn('other@example.com')
  const profile = { token: other, body: { name: 'Otto' } }
  expect((await platform.call('PATCH', '/api/auth/profile', profile)).status).toBe(200)
  vi.restoreAllMocks()
  expect(await save(1_000)).toBe(201)
})

it.each([
  ['has begun', 1],
  ['was under way', 2],
])('stops an upload when the disk gets full after it %s', async (_, looks) => {
  const listFiles = () => readdirSync(join(platform.dataFolder, 'files'))
  const before = listFiles()
  // The single values are used up first, then each further look finds `GB - 1`. The 600,000 bytes
  // arrive in several pieces, and `leavingSpace` looks before passing on each, so the upload fails
  // after it has started.
  const disk = vi.spyOn(FileStore.prototype, 'freeBytes').mockReturnValue(GB - 1)
  for (let look = 0; look < looks; look += 1) disk.mockReturnValueOnce(9 * GB)
  const { status, body } = await upload('film.mp4', 'scene '.repeat(100_000))
  expect([status, body.code, body.message]).toEqual([
    507,
    'DISK_FULL',
    expect.stringContaining('too little space'),
  ])
  expect(listFiles()).toEqual(before)
})
