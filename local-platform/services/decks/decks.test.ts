/*
 * Follows uploaded presentations through a running platform: the upload, the PDF that replaces it,
 * and the answer about its pages and notes. The helpers build small .pptx, .key and .ppt files in
 * memory, holding little beyond what the readers look at. Platform and token are created once and
 * shared, so files of earlier tests may still be stored. The test on refused files therefore
 * compares the folder with its own earlier state.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { deflateRawSync } from 'node:zlib'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'

let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  token = await platform.signIn()
})
afterAll(() => platform.stop())

const header = (size: number, write: (bytes: Buffer) => void) => {
  const bytes = Buffer.alloc(size)
  write(bytes)
  return bytes
}

/** A zip archive of these texts. */
function zip(texts: Record<string, string>): Buffer {
  // Where the next entry starts in the archive. The directory record must get this value before
  // the entry's own length is added.
  let at = 0
  const entries = Object.entries(texts).map(([name, inner]) => {
    // Strict XML allows a single root element, while some of the parts below hold several elements
    // side by side, as `presentation.xml` does.
    const text = `<?xml version="1.0"?>\n<root>${inner}</root>`
    const content = deflateRawSync(text)
    const local = header(30, (bytes) => {
      bytes.writeUInt32LE(0x04034b50, 0)
      bytes.writeUInt16LE(name.length, 26)
    })
    const listed = header(46, (bytes) => {
      bytes.writeUInt32LE(0x02014b50, 0)
      bytes.writeUInt16LE(8, 10)
      bytes.writeUInt32LE(content.length, 20)
      // `readZip` subtracts this size from its limit before it unpacks the entry.
      bytes.writeUInt32LE(Buffer.byteLength(text), 24)
      bytes.writeUInt16LE(name.length, 28)
      bytes.writeUInt32LE(at, 42)
    })
    const stored = Buffer.concat([local, Buffer.from(name), content])
    at += stored.length
    return { stored, listed: Buffer.concat([listed, Buffer.from(name)]) }
  })
  const directory = Buffer.concat(entries.map(({ listed }) => listed))
  const end = header(22, (bytes) => {
    bytes.writeUInt32LE(0x06054b50, 0)
    bytes.writeUInt16LE(entries.length, 10)
    bytes.writeUInt32LE(directory.length, 12)
    bytes.writeUInt32LE(at, 16)
  })
  return Buffer.concat([...entries.map(({ stored }) => stored), directory, end])
}

const shape = (kind: string, text: string) =>
  `<p:sp><p:ph type="${kind}"/><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:sp>`
const relation = (id: string, target: string) => `<Relationship Id="${id}" Target="${target}"/>`

/** Its slides are shown in another order than their files are called. */
const PARTS = {
  'ppt/presentation.xml': '<p:sldId id="256" r:id="rId7"/><p:sldId id="257" r:id="rId3"/>',
  'ppt/_rels/presentation.xml.rels':
    relation('rId3', 'slides/slide1.xml') + relation('rId7', 'slides/slide2.xml'),
  'ppt/slides/slide1.xml': shape('title', 'Thanks') + shape('body', 'Questions?'),
  'ppt/slides/slide2.xml': shape('sldNum', '1') + shape('title', 'Sales &amp; growth'),
  'ppt/slides/_rels/slide2.xml.rels': relation('rId1', '../notesSlides/notesSlide9.xml'),
  'ppt/notesSlides/notesSlide9.xml': shape('sldNum', '1') + shape('body', 'Smile first'),
}
const PPTX = zip(PARTS)

/**
 * Eight bytes of header, ending with the length of the content, then the content. `readPpt` moves
 * on by 8 plus that length.
 */
const atom = (kind: number, content: Buffer, version = 0) =>
  Buffer.concat([
    header(8, (bytes) => {
      bytes.writeUInt16LE(version, 0)
      bytes.writeUInt16LE(kind, 2)
      bytes.writeUInt32LE(content.length, 4)
    }),
    content,
  ])
/**
 * In the order that `readPpt` needs: the mark of a new slide, a text kind of 0, which makes the
 * next text a title, and the text.
 */
const slideOf97 = (title: string) =>
  Buffer.concat([
    atom(0x03f3, Buffer.alloc(20)),
    atom(0x0f9f, Buffer.alloc(4)),
    atom(0x0fa0, Buffer.from(title, 'utf16le')),
  ])
/**
 * In little-endian order, version 0x000f and kind 0x0ff0 become the bytes 0f 00 f0 0f, the mark by
 * which `readPpt` finds the outline.
 */
const PPT = Buffer.concat([
  Buffer.from('d0cf11e0a1b11ae1', 'hex'),
  Buffer.alloc(504),
  atom(0x0ff0, Buffer.concat([slideOf97('One'), slideOf97('Two'), slideOf97('Three')]), 0x000f),
])

async function upload(name: string, content: Buffer) {
  const form = new FormData()
  form.append('file', new Blob([new Uint8Array(content)]), name)
  return platform.call('POST', '/api/upload/single', { token, body: form })
}

const extract = async (fileUrl: string) =>
  (await platform.call('POST', '/api/integrations/extract-data', { token, body: { file_url: fileUrl } })).body

it('turns a presentation into a PDF with its slides in their order and the speaker’s notes', async () => {
  const { body } = await upload('Q4.final.pptx', PPTX)
  expect(body).toMatchObject({ converted: true, fileName: 'Q4.final.pdf', fileType: 'application/pdf' })
  const pdf = await (await fetch(body.file_url)).text()
  // Text stands in the PDF as hex digits, so it is searched in that form. A missing text gives -1,
  // which breaks the ascending order or fails the check that the first place is above 0.
  const places = ['Sales & growth', 'Thanks', 'Questions?'].map((text) =>
    pdf.indexOf(`<${Buffer.from(text).toString('hex')}>`),
  )
  expect(places).toEqual(places.toSorted((a, b) => a - b))
  expect(places[0]).toBeGreaterThan(0)
  expect(await extract(body.file_url)).toEqual({
    status: 'success',
    output: {
      page_count: 2,
      slides: [
        { slide_number: 1, notes: 'Smile first' },
        { slide_number: 2, notes: '' },
      ],
      notes_status: 'found',
    },
  })
})

it('leaves out what the author has hidden: slides, shapes and groups', async () => {
  // The first `p:cNvPr` inside a group decides about the whole group. The visible group needs its
  // own one before its shapes, or that of the hidden shape would be found first and "Offer" would
  // vanish too.
  const hidden = '<p:cNvPr id="2" hidden="1"/>'
  const { body } = await upload(
    'offer.pptx',
    zip({
      ...PARTS,
      'ppt/slides/slide1.xml': `<p:sld show="0">${shape('title', 'Our margin')}</p:sld>`,
      'ppt/slides/slide2.xml': `<p:sld><p:grpSp><p:cNvPr id="1"/>${shape('body', 'Offer')}
        ${shape('body', 'Lowest price').replace('<p:ph', `${hidden}<p:ph`)}</p:grpSp>
        <p:grpSp>${hidden}${shape('body', 'Other client')}</p:grpSp></p:sld>`,
    }),
  )
  const pdf = await (await fetch(body.file_url)).text()
  const isIn = (words: string) => pdf.includes(Buffer.from(words).toString('hex'))
  expect(['Offer', 'Our margin', 'Lowest price', 'Other client'].map(isIn)).toEqual([
    true,
    false,
    false,
    false,
  ])
  expect((await extract(body.file_url)).output.page_count).toBe(1)
})

// The Keynote file has three entries but gets two pages, because `MasterSlide-3` doesn't match the
// pattern for slides.
it.each([
  ['old.ppt', PPT, 3],
  ['apple.key', zip({ 'Index/Slide.iwa': '', 'Index/Slide-12.iwa': '', 'Index/MasterSlide-3.iwa': '' }), 2],
])('gives %s one page for each slide', async (name, content, pages) => {
  const { body } = await upload(name, content)
  expect((await extract(body.file_url)).output.page_count).toBe(pages)
})

it('refuses a presentation that cannot be read, and stores nothing of it', async () => {
  const files = () => readdir(join(platform.dataFolder, 'files'))
  const before = await files()
  // In turn: an archive cut off before its directory, one without slides, the false end record,
  // tags nested deeper than 200 levels, 70,000,000 bytes of text where 67,108,864 are allowed, and
  // 600,000 characters of notes where 500,000 are.
  const unreadable = [
    PPTX.subarray(0, 300),
    zip({ 'notes.txt': 'Hi' }),
    // An end record that promises a directory of 2 GB.
    Buffer.from('504b0506000000000100010000000090000000000000', 'hex'),
    zip({ 'ppt/presentation.xml': '<p:sp><a:p>'.repeat(200_000) }),
    zip({ 'ppt/presentation.xml': ' '.repeat(70_000_000) }),
    zip({ ...PARTS, 'ppt/notesSlides/notesSlide9.xml': shape('body', 'a'.repeat(600_000)) }),
  ]
  for (const content of unreadable) {
    const answer = await upload('broken.pptx', content)
    expect(answer).toMatchObject({ status: 400, body: { message: expect.stringContaining('PDF') } })
  }
  // Equal lists mean that the uploaded file is gone too, not just that no PDF was added.
  expect(await files()).toEqual(before)
})

it('shows another account the pages of a deck, but none of its notes', async () => {
  const { body } = await upload('secret.pptx', PPTX)
  const asked = { token: await platform.signIn('nora@example.com'), body: { file_url: body.file_url } }
  const { output } = (await platform.call('POST', '/api/integrations/extract-data', asked)).body
  expect(output.page_count).toBe(2)
  expect(JSON.stringify(output)).not.toContain('Smile')
})
