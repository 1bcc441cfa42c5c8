import { createHash } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32 } from 'node:zlib'
import { getDocument, OPS, Util } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import type { ContractFieldValue } from '@protocol/contracts/records'
import type { Signature, StoredCopy } from '../copies/copyRecord'
import { makeSampleContract } from '../samples/sampleContract'
import { isUsablePng } from '../signing/isUsablePng'
import { drawTestSignature } from '../testing/sendTestContract'
import { measurePdf } from './measurePdf'
import { degrees, PDFArray, PDFBool, PDFDocument, PDFName, PDFRawStream, PDFStream } from './pdfLib'
import { preparePdf } from './preparePdf'
import { writeSignedPdf } from './writeSignedPdf'

const sample = await makeSampleContract([{ name: 'Client', kind: 'signer' }])

const DRAWN = { method: 'drawn', sha256: 'e'.repeat(64), mimeType: 'image/png' } as const

/** Signs the sample's fields on this PDF, and opens the result with the engine that shows it. */
async function sign(
  pdf: Uint8Array,
  values: Record<string, ContractFieldValue>,
  amendments = '',
  proof: Partial<Signature> = { road: 'link' },
  drawn?: Uint8Array,
) {
  const folder = await mkdtemp(join(tmpdir(), 'halvo-pdf-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const sourcePath = join(folder, 'source.pdf')
  await writeFile(sourcePath, pdf)
  const picturePath = join(folder, 'drawn.png')
  if (drawn) await writeFile(picturePath, drawn)
  const signedAt = '2030-05-01T12:00:00.000Z'
  const copy = {
    ...sample.template,
    id: 'c'.repeat(24),
    title: 'Lease',
    revision: 1,
    createdAt: signedAt,
    amendments,
    sender: { name: 'Hana', email: 'hana@example.com' },
    document: { sha256: createHash('sha256').update(pdf).digest('hex') },
    parties: [{ roleId: 'client', roleName: 'Client', name: 'Anna', email: 'anna@example.com' }],
    signatures: [
      {
        roleId: 'client',
        legalName: 'Анна Ковальчук',
        signerEmail: 'anna@example.com',
        signedAt,
        timeZone: 'UTC',
        address: '::1',
        values,
        ...proof,
      },
    ],
  } as unknown as StoredCopy
  const data = await writeSignedPdf({
    copy,
    edition: 'final',
    sourcePath,
    pages: await measurePdf(pdf),
    imagePaths: drawn ? { [DRAWN.sha256]: picturePath } : {},
  })
  const signed = await getDocument({ data, verbosity: 0 }).promise
  onTestFinished(() => signed.destroy())
  return signed
}

it('writes what has been signed even on a document of an earlier version that would be refused today', async () => {
  const document = await PDFDocument.load(sample.pdf)
  const [first] = document.getPages()
  const note = document.context.obj({ Type: 'XObject', Subtype: 'Image', Width: 20_000, Height: 20_000 })
  first!.node.set(
    PDFName.of('PieceInfo'),
    document.context.register(PDFRawStream.of(note, new Uint8Array(9))),
  )
  const sent = await document.save()
  await expect(preparePdf(sent)).rejects.toThrow('too large')
  expect((await sign(sent, {})).numPages).toBe(document.getPageCount() + 1)
})

/** The same, and reads each text, and where it is seen. */
async function signAndRead(...wishes: Parameters<typeof sign>) {
  const signed = await sign(...wishes)
  const readPage = async (_: unknown, index: number) => {
    const page = await signed.getPage(index + 1)
    const { transform, width, height } = page.getViewport({ scale: 1 })
    const items = (await page.getTextContent()).items.filter((item) => 'str' in item)
    return items.map((item) => {
      const [along = 0, slope = 0, , , x = 0, y = 0] = Util.transform(transform, item.transform) as number[]
      const isUpright = along > 0 && Math.abs(slope) < 1e-6
      return {
        text: item.str,
        isUpright,
        left: x / width,
        right: (x + item.width) / width,
        baseline: y / height,
      }
    })
  }
  return Promise.all(Array.from({ length: signed.numPages }, readPage))
}

async function turned(pdf: Uint8Array, angle: number) {
  const document = await PDFDocument.load(pdf)
  for (const page of document.getPages()) page.setRotation(degrees(page.getRotation().angle + angle))
  return document.save()
}

it.each([0, 90, 180, 270])(
  'writes every value upright inside its field, on mixed and cropped pages turned by %d°',
  async (angle) => {
    const texts = {
      'client:text': 'Łódź Média',
      'client:email': 'billing@example.com',
      'client:initials': 'AK',
      'client:signature': 'Анна Ковальчук',
      'client:date': '2030-05-01',
    }
    const typed = (text: string) => ({ method: 'typed', font: 'script', text }) as const
    const values = { ...texts, 'client:initials': typed('AK'), 'client:signature': typed('Анна Ковальчук') }
    const pages = await signAndRead(await turned(sample.pdf, angle), values)
    for (const [id, text] of Object.entries(texts)) {
      const { page, x, y, width, height } = sample.template.fields.find((field) => field.id === id)!
      const seen = pages[page]?.find((item) => item.text === text)
      const isInside =
        seen && seen.left >= x && seen.right <= x + width && seen.baseline > y && seen.baseline < y + height
      expect({ id, isInside, isUpright: seen?.isUpright }).toEqual({ id, isInside: true, isUpright: true })
    }
  },
)

it.each([
  ['1 0 0 1 0 -200 cm', 'is moved at its end'],
  ['1 0 0 1 0 -200 cm q q', 'leaves a state open'],
  ['Q Q 1 0 0 1 0 -200 cm q q', 'ends a state that is not its own'],
  ['% Q Q\n1 0 0 1 0 -200 cm q q (\\) Q Q) Tj', 'hides that in words and comments'],
])('writes entries where their signers have put them on a page that ends with "%s": it %s', async (tail) => {
  const document = await PDFDocument.load(sample.pdf)
  for (const { node } of document.getPages()) {
    node.normalize()
    const contents = node.Contents()
    if (contents instanceof PDFArray) contents.push(document.context.register(document.context.stream(tail)))
  }
  const [page = []] = await signAndRead((await preparePdf(await document.save())).bytes, {
    'client:text': 'Here',
  })
  const { y, height } = sample.template.fields.find(({ id }) => id === 'client:text')!
  const { baseline = 0 } = page.find(({ text }) => text === 'Here') ?? {}
  expect([baseline > y, baseline < y + height]).toEqual([true, true])
})

it('loses nothing: amendments, a text too long for its field, letters that no font has, and empty fields', async () => {
  const pages = await signAndRead(
    sample.pdf,
    { 'client:text': `က ${'word '.repeat(700)}END` },
    `${'Clause\n'.repeat(60)}LAST`,
  )
  const [amendments = '', more = '', ...rest] = pages
    .slice(3)
    .map((items) => items.map(({ text }) => text).join(' '))
  expect(`${amendments} ${more}`).toMatch(/^Amendments.*LAST/)
  expect(rest.join(' ')).toMatch(
    /^Entries in full.*\[U\+1000\].*END.*Record of signing.*Анна Ковальчук \(Signer\).*Filled in +Company \(page 1\): "[^"]*…".*Left empty +Email for invoices \(page 1\)/,
  )
})

it('says on each page that a long entry fills whose words these are', async () => {
  const pages = await signAndRead(sample.pdf, {
    'client:text': `1${'\n'.repeat(60)}The host pays 9,000 EUR.`,
  })
  const added = pages.map((items) => items.map(({ text }) => text).join(' '))
  expect(added.find((text) => text.includes('The host pays'))).toMatch(
    /^Entries in full · Company on page 1 · continued/,
  )
})

it.each([
  ['a code sent to anna@example.com', { road: 'link' }],
  ['Only the name given in the live session: Anna', { road: 'room' }],
  ['Signed in as anna@work.example', { road: 'room', accountEmail: 'anna@work.example' }],
  ['What was signed in that moment by Hana Host', { road: 'link', unseen: ['Hana Host'] }],
] as const)('says how a signer was identified, and what they had not seen: "%s"', async (sentence, proof) => {
  const record = (await signAndRead(sample.pdf, {}, '', proof)).at(-1) ?? []
  expect(record.map(({ text }) => text).join(' ')).toContain(sentence)
})

/** A drawn signature with one more chunk before its end, as the format allows. */
async function drawWith(type: string, content: string) {
  const png = Buffer.from(await drawTestSignature().arrayBuffer())
  const chunk = Buffer.from(type + content)
  const number = (value: number) => Buffer.from([value >>> 24, value >>> 16, value >>> 8, value])
  const added = [number(content.length), chunk, number(crc32(chunk))]
  return Buffer.concat([png.subarray(0, -12), ...added, png.subarray(-12)])
}

it.each([
  ['a note that cannot be unpacked', 'zTXt', 'Note'],
  ['a note without an end', 'iTXt', ''],
])('writes the contract even if the file of a drawn signature holds %s', async (_, type, content) => {
  const picture = await drawWith(type, content)
  expect(isUsablePng(picture)).toBe(true)
  const pages = await signAndRead(sample.pdf, { 'client:signature': DRAWN }, '', { road: 'link' }, picture)
  expect(pages.length).toBeGreaterThan(3)
})

it('lets the terms show through a drawn signature, and frames it, because it may come after the others have signed', async () => {
  const picture = Buffer.from(await drawTestSignature().arrayBuffer())
  const signed = await sign(sample.pdf, { 'client:signature': DRAWN }, '', { road: 'link' }, picture)
  const { fnArray, argsArray } = await (await signed.getPage(3)).getOperatorList()
  const at = fnArray.lastIndexOf(OPS.paintImageXObject)
  expect(argsArray.slice(0, at)).toContainEqual([[['BM', 'multiply']]])
  expect(fnArray.slice(at)).toContain(OPS.constructPath)
})

it('writes Chinese, Japanese, Korean and Thai names', async () => {
  const names = '李雷, さくら, 김민준, สมชาย & Søn'
  const signature = { method: 'typed', font: 'script', text: names } as const
  const pages = await signAndRead(sample.pdf, { 'client:text': names, 'client:signature': signature }, names)
  const texts = pages.map((items) => items.map(({ text }) => text).join(''))
  expect(texts.join('').split(names)).toHaveLength(5)
})

it.each([
  ['葛\u{E0100}城 ✓\uFE0F', '葛城✓', false],
  ['Hi 👋\uFE0F', 'Hi[U+1F44B]', true],
])('writes %j as %s, and explains codes: %s', async (text, written, isExplained) => {
  const pages = await signAndRead(sample.pdf, { 'client:text': text })
  const words = pages.flatMap((items) => items.map((item) => item.text.replaceAll(/\s/g, ''))).join('')
  expect(words).toContain(written)
  expect(words.includes('itsnumberinUnicode')).toBe(isExplained)
})

it('keeps numbers and Latin words the right way round beside right-to-left text', async () => {
  const [page = []] = await signAndRead(sample.pdf, { 'client:text': 'רחוב הרצל 125, Tel Aviv' })
  const texts = page.map(({ text }) => text).join('|')
  for (const part of ['רחוב הרצל', '125', 'Tel Aviv']) expect(texts).toContain(part)
})

// The last value is what screens show, and what signers have read there.
it.each([
  ['a line that goes on', `א ${'. '.repeat(130)}15 / 85`, '85/15....'],
  ['a number with a space in it', 'א 1\u00A0000 / 9', '9/1000א'],
  ['a picture', 'א 👩 15 / 85', '85/15[U+1F469]א'],
])('sets numbers after a Hebrew word in the order in which signers read them: %s', async (_, text, seen) => {
  const [, , , page = []] = await signAndRead(sample.pdf, {}, text)
  const lowest = Math.max(...page.map(({ baseline }) => baseline).filter((baseline) => baseline < 0.9))
  const line = page.filter(({ baseline }) => baseline === lowest).toSorted((a, b) => a.left - b.left)
  const letters = line.map((item) => item.text.replaceAll(/\s/g, '')).join('')
  expect(letters.slice(0, seen.length)).toBe(seen)
})

it('prints the entries of a form as the signers saw them: drawn or not, each in its box, and no hidden ones', async () => {
  const document = await PDFDocument.load(sample.pdf)
  const form = document.getForm()
  const addBlank = (text: string, y: number, hidden = false) => {
    const blank = form.createTextField(text)
    blank.setText(text)
    blank.addToPage(document.getPage(0), { x: 306, y, hidden })
    return blank.acroField.getWidgets()[0]!
  }
  addBlank('Drawn', 300)
  addBlank('Hidden', 240, true)
  addBlank('Left to the reader', 180).dict.delete(PDFName.of('AP'))
  const drawing = addBlank('Shifted', 120).getAppearances()?.normal
  if (drawing instanceof PDFStream)
    drawing.dict.set(PDFName.of('Matrix'), document.context.obj([1, 0, 0, 1, -200, 0]))
  const entriesOf = async () => {
    const [page = []] = await signAndRead(await document.save({ updateFieldAppearances: false }), {})
    return page.flatMap(({ left, baseline, text }) => (left > 0.5 && baseline > 0.5 && text) || [])
  }
  expect(await entriesOf()).toEqual(['Drawn', 'Shifted'])
  form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)
  expect(await entriesOf()).toEqual(['Drawn', 'Left to the reader', 'Shifted'])
})

it('measures pages as people see them, and refuses pages that could not be signed', async () => {
  expect(JSON.stringify(await measurePdf(sample.pdf))).toBe(JSON.stringify(sample.pages))
  const locked = await PDFDocument.load(sample.pdf)
  locked.encrypt({ ownerPassword: 'owner', userPassword: '' })
  await expect(measurePdf(await locked.save())).rejects.toThrow(/encrypted/)
  await expect(measurePdf((await makeSampleContract([], 101)).pdf)).rejects.toThrow(/too many/)
  await expect(measurePdf(Buffer.from('%PDF-1.7 and nothing more'))).rejects.toBeInstanceOf(Error)
})
