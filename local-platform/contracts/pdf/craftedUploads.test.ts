import { createHash } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ContractViewField } from '@protocol/contracts/records'
import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import type { StoredCopy } from '../copies/copyRecord'
import { countChanges, drawPages } from '../testing/drawPages'
import { PDFDict, PDFDocument, PDFName, type PDFPage, PDFRef, PDFString, StandardFonts } from './pdfLib'
import { preparePdf } from './preparePdf'
import { writeSignedPdf } from './writeSignedPdf'

const SIZE = { width: 300, height: 400 }
const FIELD = { id: 'text', type: 'text', roleId: 'client', page: 0, x: 0.1, y: 0.5, width: 0.6, height: 0.1 }
const TERMS = 'BT /F 12 Tf 30 360 Td (You owe nothing.) Tj ET'
const SHIFT = 'q 1 0 0 1 0 100 cm'
const MANY = Array.from({ length: 90 }, (_, index) => index)

const nameOf = (text: string) => PDFName.of(text)

interface Craft {
  page: PDFPage
  pages: PDFPage[]
  document: PDFDocument
  draw: (drawing: string, page?: PDFPage) => void
  add: (kind: string, name: string, part: object) => void
}

async function craft(make: (on: Craft) => void) {
  const document = await PDFDocument.create()
  const { context } = document
  const font = await document.embedFont(StandardFonts.Helvetica)
  const pages = [1, 2, 3].map(() => document.addPage([SIZE.width, SIZE.height]))
  const draw = (drawing: string, page = pages[0]!) =>
    page.node.set(nameOf('Contents'), context.register(context.stream(drawing)))
  for (const [index, page] of pages.entries()) {
    page.node.set(nameOf('Resources'), context.obj({ Font: { F: font.ref } }))
    draw(TERMS.replace('nothing', `nothing for part ${index + 1}`), page)
  }
  const add: Craft['add'] = (kind, name, part) => {
    const { [kind as 'XObject']: list } = pages[0]!.node.normalizedEntries() as unknown as {
      XObject: PDFDict
    }
    list.set(nameOf(name), part as PDFDict)
  }
  make({ page: pages[0]!, pages, document, draw, add })
  return document.save({ updateFieldAppearances: false })
}

/** A layer that is hidden. */
function addHiddenLayer({ page, document: { context, catalog } }: Craft) {
  const layer = context.register(context.obj({ Type: 'OCG', Name: 'Hidden' }))
  catalog.set(nameOf('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer] } }))
  page.node.Resources()?.set(nameOf('Properties'), context.obj({ Hidden: layer }))
}

/** Words in a font that says which letters it means by the name of a list. */
function addWords({ page, document: { context }, draw }: Craft, list: string, order = 'GB1') {
  const letters = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of(order), Supplement: 0 }
  const FontDescriptor = { Type: 'FontDescriptor', FontName: 'Song', Flags: 4, Ascent: 900, Descent: -200 }
  const inner = {
    Type: 'Font',
    Subtype: 'CIDFontType0',
    BaseFont: 'Song',
    CIDSystemInfo: letters,
    FontDescriptor,
  }
  const DescendantFonts = [context.register(context.obj(inner))]
  const font = { Type: 'Font', Subtype: 'Type0', BaseFont: 'Song', Encoding: list, DescendantFonts }
  page.node.Resources()?.set(nameOf('Font'), context.obj({ F: font }))
  draw('BT /F 12 Tf 30 330 Td <0061> Tj ET')
}

/** Signs an upload, and counts what has changed on its pages: in the signer's field, and elsewhere. */
async function signAndCompare(upload: Uint8Array) {
  const { bytes, pages } = await preparePdf(upload)
  const folder = await mkdtemp(join(tmpdir(), 'halvo-pdf-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const sourcePath = join(folder, 'source.pdf')
  await writeFile(sourcePath, bytes)
  const signedAt = '2030-05-01T12:00:00.000Z'
  const party = { roleId: 'client', roleName: 'Client', name: 'Anna', email: 'anna@example.com' }
  const proof = { signerEmail: party.email, signedAt, timeZone: 'UTC', road: 'link', address: '::1' }
  const copy = {
    id: 'copy',
    title: 'Lease',
    revision: 1,
    createdAt: signedAt,
    amendments: '',
    settings: {},
    sender: { name: 'Hana', email: 'hana@example.com' },
    document: { sha256: createHash('sha256').update(bytes).digest('hex') },
    parties: [party],
    fields: [FIELD as ContractViewField],
    signatures: [{ ...party, ...proof, legalName: 'Anna', values: { text: 'Until the end of May' } }],
  } as unknown as StoredCopy
  const signed = await writeSignedPdf({ copy, edition: 'final', sourcePath, pages, imagePaths: {} })
  const [before, after] = [await drawPages(bytes), await drawPages(signed)]
  const changed = { inField: 0, elsewhere: 0 }
  for (const [index, page] of before.entries())
    for (let at = 0; at < page.length; at += 4) {
      const [x, y] = [((at / 4) % SIZE.width) / SIZE.width, Math.floor(at / 4 / SIZE.width) / SIZE.height]
      // The platform's own note stands at the foot.
      if (y > 0.95 || Math.abs(page[at]! - after[index]![at]!) < 8) continue
      const isInField =
        index === 0 && x > FIELD.x - 0.01 && x < FIELD.x + FIELD.width + 0.01 && y > 0.49 && y < 0.61
      changed[isInField ? 'inField' : 'elsewhere'] += 1
    }
  return changed
}

const TRICKS: Record<string, (on: Craft) => void> = {
  'foretells the names of what is added to it': ({ draw, document: { context } }) => {
    const names = MANY.map(() => context.addRandomSuffix('', 10))
    const pens = names.map((name) => `/Pen${name} gs`).join(' ')
    const entries = names.map((name) => `/Entry${name} Do`).join(' ')
    draw(`${TERMS} ${SHIFT} ${entries} Q q ${pens} 1 g 0 350 300 50 re f Q`)
  },
  'refers to what does not exist yet': ({ draw, add }) => {
    for (const index of MANY) add('XObject', `Later${index}`, PDFRef.of(index + 15))
    draw(`${TERMS} ${SHIFT} ${MANY.map((index) => `/Later${index} Do`).join(' ')} Q`)
  },
  'leaves a hidden layer open': (on) => {
    addHiddenLayer(on)
    on.draw(`${TERMS} /OC /Hidden BDC`)
  },
  'ends in the middle of a name': ({ draw }) => draw(`${TERMS} 1 0 0 1 0 -100 cm /`),
  'breaks out of a drawing within it': ({ draw, document: { context }, page }) => {
    const stamp = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, SIZE.width, SIZE.height] }
    const inner = context.register(context.stream('Q Q Q Q 2 0 0 2 0 0 cm', stamp))
    page.node.Resources()?.set(nameOf('XObject'), context.obj({ Stamp: inner }))
    draw(`q /Stamp Do Q ${TERMS}`)
  },
  'takes itself for a letter of a font': ({ draw }) => draw(`${TERMS} 9 0 0 0 9 9 d1`),
  'hides its closing words behind a picture': ({ draw }) =>
    draw(`${TERMS} q BI /W 1 /H 1 /BPC 8 /CS /G ID Q EI 2 0 0 2 0 0 cm`),
  'shares its list of drawings with another one': ({ pages, document: { context } }) => {
    const shared = context.register(context.obj([pages[0]!.node.get(nameOf('Contents'))!]))
    const lists = { XObject: context.register(context.obj({})), ExtGState: context.register(context.obj({})) }
    for (const { node } of pages) {
      node.set(nameOf('Contents'), shared)
      for (const [kind, list] of Object.entries(lists)) node.Resources()?.set(nameOf(kind), list)
    }
  },
}

it.each(Object.entries(TRICKS))(
  'adds to a page what its signer has written, and nothing else, also when it %s',
  async (_, trick) => {
    const { inField, elsewhere } = await signAndCompare(await craft(trick))
    expect([inField > 200, elsewhere]).toEqual([true, 0])
  },
)

it('shows signers every page, and keeps nothing that is hidden from them', async () => {
  const upload = await craft((on) => {
    const { catalog, context } = on.document
    addHiddenLayer(on)
    on.draw(`/OC /Hidden BDC ${TERMS} 0 0 99 99 re f EMC`)
    const root = catalog.Pages()
    const [first, ...others] = root.Kids().asArray()
    // By these numbers, the second page comes twice and the third never.
    const branch = { Type: 'Pages', Parent: catalog.get(nameOf('Pages')), Count: 2, Kids: [first] }
    root.set(
      nameOf('Kids'),
      context.obj([context.register(context.obj(branch as never)), ...others] as never),
    )
  })
  const { bytes } = await preparePdf(upload)
  const pages = await drawPages(bytes)
  expect(pages[1]).not.toEqual(pages[2])
  const shown = await getDocument({ data: new Uint8Array(bytes), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const { fnArray } = await (await shown.getPage(1)).getOperatorList()
  expect(fnArray).not.toContain(OPS.showText)
})

it.each<[string, (on: Craft) => void]>([
  [
    'has a page twice: who signs one would sign the other',
    ({ document: { catalog, context } }) => {
      const list = catalog.Pages()
      const [first, second] = list.Kids().asArray()
      list.set(nameOf('Kids'), context.obj([first, second, first] as never))
    },
  ],
  [
    'numbers its parts as only some programs can count',
    ({ document: { context }, add }) => {
      context.largestObjectNumber = 2 ** 32
      add('XObject', 'Far', context.register(context.stream('')))
    },
  ],
  [
    'has a page that ends for its signers where other programs go on',
    ({ page, draw, document: { context } }) => {
      const rule = context.stream('{no rule}', { FunctionType: 4, Domain: [0, 1], Range: [0, 1] })
      const ink = ['Separation', 'Ink', 'DeviceGray', context.register(rule)]
      page.node.Resources()?.set(nameOf('ColorSpace'), context.obj({ Ink: ink }))
      draw(`/Ink cs 1 scn 0 0 9 9 re f 0 g ${TERMS}`)
    },
  ],
  ['breaks off in the middle of a list', ({ draw }) => draw(`${TERMS} [`)],
  [
    'has a damaged list',
    ({ page, document: { context } }) => page.node.Resources()?.set(nameOf('ExtGState'), context.obj(5)),
  ],
  [
    'has words in a font that the signers’ program cannot read: it leaves them out, and others show them',
    (on) => addWords(on, 'Nonsense-H'),
  ],
  [
    'numbers the letters of a font that it does not hold: each program takes another font',
    (on) => addWords(on, 'Identity-H', 'Identity'),
  ],
])('refuses an upload that %s', async (_, make) => {
  await expect(craft(make).then(preparePdf)).rejects.toBeInstanceOf(Error)
})

it('takes an older Chinese document', async () => {
  const { pages } = await preparePdf(await craft((on) => addWords(on, 'UniGB-UCS2-H')))
  expect(pages).toHaveLength(3)
})

it('keeps what honest programs draw to the last dot: letters made of pictures, stamps without lists of their own', async () => {
  const upload = await craft(({ page, draw, document: { context } }) => {
    const stream = (drawing: string, about = {}) => context.register(context.stream(drawing, about))
    const bitmap = 'BI /W 8 /H 8 /IM true /BPC 1 ID \xff\x81\xbd\xa5\xa5\xbd\x81\xff EI'
    const letter = stream(`10 0 0 0 8 8 d1 q 8 0 0 8 0 0 cm ${bitmap} Q`)
    const box = [0, 0, SIZE.width, SIZE.height]
    const lists = {
      Font: {
        F: page.node.Resources()?.lookup(nameOf('Font'), PDFDict).get(nameOf('F')),
        Bits: {
          Type: 'Font',
          Subtype: 'Type3',
          FontBBox: [0, 0, 8, 8],
          FontMatrix: [0.1, 0, 0, 0.1, 0, 0],
          FirstChar: 65,
          LastChar: 65,
          Widths: [10],
          Encoding: { Type: 'Encoding', Differences: [65, 'box'] },
          CharProcs: { box: letter },
        },
      },
      XObject: { Stamp: stream(TERMS, { Type: 'XObject', Subtype: 'Form', BBox: box }) },
    }
    page.node.set(nameOf('Resources'), context.obj(lists as never))
    draw(
      `/Stamp Do BT/Bits 40 Tf 30 300 Td(AAA)Tj ET 0 1 0RG 5 w 30 50 m 200 50 l S % "Q Q" closes nothing here`,
    )
  })
  const { bytes } = await preparePdf(upload)
  const [[drawn], [kept]] = [await drawPages(upload), await drawPages(bytes)]
  expect(countChanges(drawn!, kept!)).toBe(0)
})
