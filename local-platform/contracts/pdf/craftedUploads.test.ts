/*
 * Builds small PDFs with deliberate oddities and checks by their pixels that signing them changes
 * nothing outside the signer's field. A test hands craft a function that spoils a plain three-page
 * document just before it is saved. For the entries of TRICKS, signAndCompare then prepares the
 * upload, signs it, and draws it before and after to count the changed pixels. The last test stops
 * after preparePdf and checks which pages come out, and in what order.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import type { ContractViewField } from '@protocol/contracts/records'
import type { StoredCopy } from '../copies/copyRecord'
import { countChanges, drawPages } from '../testing/drawPages'
import { PDFDict, PDFDocument, PDFName, type PDFPage, StandardFonts } from './pdfLib'
import { preparePdf } from './preparePdf'
import { writeSignedPdf } from './writeSignedPdf'

const SIZE = { width: 300, height: 400 }
/**
 * Places and sizes are shares of the page, with y counted from the top. On 300 by 400 points, the
 * field starts 30 from the left and 200 from the top, and is 180 wide and 40 high. The terms stand
 * near the top, well clear of it.
 */
const FIELD = { id: 'text', type: 'text', roleId: 'client', page: 0, x: 0.1, y: 0.5, width: 0.6, height: 0.1 }
const TERMS = 'BT /F 12 Tf 30 360 Td (You owe nothing.) Tj ET'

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
  // Replaces the page's whole drawing instead of adding to it, so a trick that wants to keep the
  // terms has to repeat them.
  const draw = (drawing: string, page = pages[0]!) =>
    page.node.set(nameOf('Contents'), context.register(context.stream(drawing)))
  for (const [index, page] of pages.entries()) {
    page.node.set(nameOf('Resources'), context.obj({ Font: { F: font.ref } }))
    // The number makes each page look different, such as "You owe nothing for part 2." The test of
    // the page order can tell pages apart only by this.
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
  // A drawing finds the layer by the name Hidden in its page's Properties, and the catalog's OFF
  // list is what hides it. Only the first page gets that name.
  const layer = context.register(context.obj({ Type: 'OCG', Name: 'Hidden' }))
  catalog.set(nameOf('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer] } }))
  page.node.Resources()?.set(nameOf('Properties'), context.obj({ Hidden: layer }))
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
  // The prepared file is the measure, not the raw upload, so what preparePdf itself changes does
  // not count.
  const [before, after] = [await drawPages(bytes), await drawPages(signed)]
  const changed = { inField: 0, elsewhere: 0 }
  for (const [index, page] of before.entries())
    for (let at = 0; at < page.length; at += 4) {
      // Counts on one pixel per point and four bytes per pixel. Byte 240120 is pixel 60030, thus
      // column 30 of row 200: x 0.1 and y 0.5, the field's upper left corner.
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
  'leaves a hidden layer open': (on) => {
    addHiddenLayer(on)
    // No EMC follows, so whatever is added after this drawing would belong to the hidden layer.
    on.draw(`${TERMS} /OC /Hidden BDC`)
  },
  'ends in the middle of a name': ({ draw }) => draw(`${TERMS} 1 0 0 1 0 -100 cm /`),
  'breaks out of a drawing within it': ({ draw, document: { context }, page }) => {
    const stamp = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, SIZE.width, SIZE.height] }
    // Takes back more states than it has saved, then doubles the scale. The page's own q and Q
    // still match, so counting those alone shows nothing odd.
    const inner = context.register(context.stream('Q Q Q Q 2 0 0 2 0 0 cm', stamp))
    page.node.Resources()?.set(nameOf('XObject'), context.obj({ Stamp: inner }))
    draw(`q /Stamp Do Q ${TERMS}`)
  },
  'shares its list of drawings with another one': ({ pages, document: { context } }) => {
    // All three pages now show the first one's terms from a single list. An entry added to that
    // list in place would appear on the other pages too, and count as elsewhere.
    const shared = context.register(context.obj([pages[0]!.node.get(nameOf('Contents'))!]))
    const lists = { XObject: context.register(context.obj({})), ExtGState: context.register(context.obj({})) }
    for (const { node } of pages) {
      node.set(nameOf('Contents'), shared)
      for (const [kind, list] of Object.entries(lists)) node.Resources()?.set(nameOf(kind), list)
    }
  },
}

it.each(Object.entries(TRICKS))(
  'adds nothing to a page but what its signer has written, even if it %s',
  async (_, trick) => {
    const { inField, elsewhere } = await signAndCompare(await craft(trick))
    // The first half guards against an empty success: if the entry were not drawn at all, nothing
    // would change elsewhere either.
    expect([inField > 200, elsewhere]).toEqual([true, 0])
  },
)

it('shows signers every page in order, even if the document counts them wrong or has one twice', async () => {
  const upload = await craft(({ document: { catalog, context } }) => {
    const root = catalog.Pages()
    const [first, second, third] = root.Kids().asArray()
    // By these numbers, the second page comes twice and the third never.
    const branch = { Type: 'Pages', Parent: catalog.get(nameOf('Pages')), Count: 2, Kids: [first] }
    const pages = [context.register(context.obj(branch as never)), second, third, second]
    root.set(nameOf('Kids'), context.obj(pages as never))
    root.set(nameOf('Count'), context.obj(4))
  })
  const { bytes } = await preparePdf(upload)
  const pages = await drawPages(bytes)
  expect(pages).toHaveLength(4)
  // Gives for each page the first one that looks the same. The fourth repeats the second, hence 1
  // at the end.
  expect(pages.map((page) => pages.findIndex((other) => countChanges(page, other) === 0))).toEqual([
    0, 1, 2, 1,
  ])
})
