/*
 * Builds PDF uploads in memory, sends them through `rewritePdf`, `preparePdf` or the functions
 * that draw a page, and checks the looks, words and size of what comes out. `writePage` makes an
 * upload from a case's function, which fills the resource lists and returns the drawing to put
 * after the word Terms. `drawPages` and `countChanges` then compare looks, while `wordsOf` reads
 * the words of the first page.
 */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import { CONTRACT_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import { countChanges, drawPages } from '../testing/drawPages'
import { drawPage, drawSmallPage } from './page/drawPage'
import { openAsSigners } from './page/openAsSigners'
import {
  AnnotationFlags,
  decodePDFRawStream,
  degrees,
  PDFBool,
  type PDFContext,
  PDFDocument,
  PDFName,
  type PDFPage,
  type PDFRawStream,
  PDFString,
  StandardFonts,
} from './pdfLib'
import { preparePdf, rewritePdf } from './preparePdf'

const nameOf = (text: string) => PDFName.of(text)

/**
 * Reads the first page only, with a line break where pdf.js reports the end of a line. Call it
 * within a running test, because it registers its own clean-up there.
 */
async function wordsOf(data: Uint8Array) {
  // pdf.js may take over the buffer that it is given, so it gets a copy and the caller can go on
  // using `data`.
  const shown = await getDocument({ data: data.slice(), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const { items } = await (await shown.getPage(1)).getTextContent()
  return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
}

it('keeps only the pictures and words of an upload, because the rest could run, hide or add something later', async () => {
  const document = await PDFDocument.create()
  const { catalog, context } = document
  const page = document.addPage()
  page.drawText('Terms')
  const script = { S: 'JavaScript', JS: context.obj('this.getField("sum").value = "10,000"') }
  const note = { Type: 'Annot', Subtype: 'FreeText', Rect: [0, 0, 99, 99], AA: { E: script } }
  page.node.addAnnot(context.register(context.obj({ ...note, F: AnnotationFlags.Hidden })))
  page.node.set(nameOf('AA'), context.obj({ O: script }))
  catalog.set(nameOf('OpenAction'), context.obj(script))
  catalog.set(nameOf('OCProperties'), context.obj({ OCGs: [], D: { AS: [{ Event: 'Print' }] } }))
  document.addJavaScript('later', 'app.alert(1)')
  document.getForm().createTextField('sum').addToPage(page)
  await document.attach(Buffer.from('You pay 10,000.'), 'terms.txt')

  const prepared = await PDFDocument.load(await rewritePdf(await document.save()))
  // Cuts each part off where its stream begins, so that only dictionaries are searched for names
  // and not compressed data.
  const kept = prepared.context.enumerateIndirectObjects().map(([, part]) => String(part).split('stream')[0])
  const keys = new Set(kept.join(' ').match(/\/[A-Z]\w+/g))
  for (const key of [
    'AA',
    'AcroForm',
    'Annots',
    'JavaScript',
    'Names',
    'OCProperties',
    'OpenAction',
    'Helvetica',
  ])
    expect(keys).not.toContain(`/${key}`)
  const contents = decodePDFRawStream(prepared.getPage(0).node.Contents() as unknown as PDFRawStream).decode()
  // `3 Tr` makes the words invisible but leaves them readable for programs. The picture comes
  // last, and the pattern allows nothing after it.
  expect(Buffer.from(contents).toString()).toMatch(/^BT 3 Tr [^"]*ET\nq [\d. ]+ cm \/Page Do Q$/)
})

interface Sheet {
  context: PDFContext
  page: PDFPage
  /** Puts a part on one of the page's lists, by the name "Own". */
  add: (list: string, part: unknown) => void
}

/**
 * Every upload holds the word Terms in a sound font, so a test can tell whether the rest of the
 * page survived a difficult part.
 */
async function writePage(make: (sheet: Sheet) => string) {
  const document = await PDFDocument.create()
  const { context } = document
  const page = document.addPage([200, 200])
  const font = await document.embedFont(StandardFonts.Helvetica)
  const lists: Record<string, unknown> = { Font: { F: font.ref } }
  // `make` has to run before the resources are set, since it fills `lists`. Each list gets the
  // font `F` as well: a case that adds its own `Font` would otherwise lose the one for Terms. A
  // second part for the same list replaces the first.
  const drawing = make({ context, page, add: (list, part) => (lists[list] = { F: font.ref, Own: part }) })
  page.node.set(nameOf('Resources'), context.obj(lists as never))
  const terms = 'BT /F 20 Tf 20 150 Td (Terms) Tj ET'
  page.node.set(nameOf('Contents'), context.register(context.stream(`${terms} ${drawing}`)))
  return document.save({ updateFieldAppearances: false })
}

/**
 * A small program that turns a value into 1 minus that value: the 0.2 of the case below becomes a
 * grey of 0.8.
 */
const rule = ({ context }: Sheet) =>
  context.register(context.stream('{1 exch sub}', { FunctionType: 4, Domain: [0, 1], Range: [0, 1] }))

/** A picture of that many dots on each side, by its shades from 0 to 255. */
function addPicture({ context, add }: Sheet, side: number, shadeOf: (dot: number) => number, look = {}) {
  const about = { Type: 'XObject', Subtype: 'Image', Width: side, Height: side, BitsPerComponent: 8 }
  // One byte for each dot, row by row, so `data` has `side * side` bytes unless `look` claims
  // another size or filter.
  const data = Buffer.from(Array.from({ length: side * side }, (_, dot) => shadeOf(dot)))
  add('XObject', context.register(context.stream(data, { ...about, ColorSpace: 'DeviceGray', ...look })))
  return 'q 100 0 0 100 20 20 cm /Own Do Q'
}

// Each case gives a title and the function for `writePage`. In the picture with turned colours,
// `Decode` swaps the ends of the scale: the dots 0, 60, 120 and 180 are shown as 255, 195, 135 and
// 75.
it.each<[string, (sheet: Sheet) => string]>([
  [
    'colors that are worked out by a rule',
    (sheet) => {
      sheet.add('ColorSpace', ['Separation', 'None', 'DeviceGray', rule(sheet)])
      return '/Own cs 0.2 scn 20 20 100 100 re f'
    },
  ],
  [
    'shades of many colors',
    (sheet) => {
      const { context, add } = sheet
      const Function = context.obj({ FunctionType: 2, Domain: [0, 1], C0: [1, 0, 0], C1: [0, 1, 1], N: 1 })
      add('Shading', { ShadingType: 2, ColorSpace: 'DeviceRGB', Coords: [0, 0, 200, 0], Function })
      return 'q 20 20 100 100 re W n /Own sh Q'
    },
  ],
  [
    'what is clear in part',
    ({ add }) => {
      // The blue area overlaps the red one, so both the opacity and the blending show in the
      // result.
      add('ExtGState', { ca: 0.3, BM: 'Multiply' })
      return '1 0 0 rg 20 20 100 100 re f /Own gs 0 0 1 rg 60 60 100 60 re f'
    },
  ],
  ['a picture in turned colors', (sheet) => addPicture(sheet, 2, (dot) => 60 * dot, { Decode: [1, 0] })],
  ['a photo', (sheet) => addPicture(sheet, 99, (dot) => 128 + 90 * Math.sin(dot / 7) * Math.cos(dot / 990))],
  ['dashes without a length, which would end the process', () => '9 w [0 0] 0 d 20 50 m 90 50 l S'],
  [
    'a page that is turned, and cropped',
    ({ page }) => {
      // Cropped to 150 by 170 and then turned, the page is shown 170 wide and 150 high. A mistake
      // in either step would move the whole drawing.
      page.setRotation(degrees(90))
      page.setCropBox(10, 20, 150, 170)
      return '20 20 100 50 re f'
    },
  ],
])('draws %s as the signers’ program does', async (_, make) => {
  const upload = await writePage(make)
  const prepared = await rewritePdf(upload)
  const [[before], [after]] = [await drawPages(upload), await drawPages(prepared)]
  // An upload drawn as one even area would prove nothing, because an empty result would match it.
  expect(new Set(before).size).toBeGreaterThan(1)
  // Leaves room for small differences, since a drawn picture doesn't repeat every edge exactly.
  expect(countChanges(before!, after!)).toBeLessThan(150)
  expect(await wordsOf(prepared)).toBe('Terms')
})

it('draws a page as finely as there is room for it', async () => {
  const upload = await writePage((sheet) => addPicture(sheet, 99, (dot) => (dot * dot) % 251))
  const shown = await openAsSigners(upload)
  onTestFinished(() => shown.destroy())
  const page = await shown.getPage(1)
  // The last argument is the room in bytes: one drawing without a limit, one with hardly any. On a
  // page 200 wide, the widths below are 3.44 and 1.52 dots for each unit.
  const [fine, coarse] = [await drawPage(shown, page, Infinity), await drawPage(shown, page, 1000)]
  expect([fine.width, coarse.width]).toEqual([688, 304])
  expect(coarse.data.length).toBeLessThan(fine.data.length)
})

it('draws small print in so little room that a hundred pages of it can be signed', async () => {
  const document = await PDFDocument.create()
  const sheet = document.addPage([612, 792])
  const font = await document.embedFont(StandardFonts.TimesRoman)
  for (let line = 1; line < 68; line++) {
    // Looks random but is the same in each run: the first word of the first line is 7 * 7919 =
    // 55433, or `16rt` in base 36. Words have at least four letters, so thirty of them always fill
    // the 120 that are kept.
    const words = Array.from({ length: 30 }, (_, word) => ((word + 7) * line * 7919).toString(36)).join(' ')
    sheet.drawText(words.slice(0, 120), { x: 72, y: 72 + line * 9.6, size: 8, font })
  }
  const shown = await openAsSigners(await document.save())
  onTestFinished(() => shown.destroy())
  const { data, dots } = await drawSmallPage(shown, await shown.getPage(1))
  // A hundred such pages take less than 95% of the limit, which leaves the rest for everything
  // else in the file.
  expect(data.length).toBeLessThan((0.95 * CONTRACT_PDF_MAX_BYTES) / 100)
  // A picture could also be small because it is empty. More than 5% of the dots must be dark in
  // their lowest byte.
  expect(dots.filter((dot) => (dot & 255) < 128).length / dots.length).toBeGreaterThan(0.05)
})

it('contains all words that are visible on a page, also of forms and notes', async () => {
  const upload = await writePage(({ context, page, add }) => {
    const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' }
    // Adds a note with a drawing of its own, at height `y`. `more` brings the flags that decide
    // whether it is seen.
    const addNote = (words: string, y: number, more: object) => {
      const look = {
        Type: 'XObject',
        Subtype: 'Form',
        BBox: [0, 0, 150, 20],
        Resources: { Font: { F: font } },
      }
      const N = context.register(context.stream(`BT /F 12 Tf 0 5 Td (${words}) Tj ET`, look))
      const note = { Type: 'Annot', Subtype: 'Stamp', Rect: [20, y, 170, y + 20], AP: { N }, ...more }
      page.node.addAnnot(context.register(context.obj(note)))
    }
    addNote('Paid', 100, { F: 4 })
    addNote('and hidden', 80, { F: AnnotationFlags.Hidden })
    // The layer is listed as off in the catalog, and `/OC /Own BDC` finds it through the page's
    // `Properties`.
    const layer = context.register(context.obj({ Type: 'OCG', Name: 'Hidden' }))
    page.doc.catalog.set(nameOf('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer] } }))
    add('Properties', layer)
    return [
      '1 g BT /F 12 Tf 20 60 Td (and white) Tj ET 0 g',
      '/OC /Own BDC BT /F 12 Tf 20 40 Td (and in a hidden layer) Tj ET EMC',
      'BT /F 12 Tf 20 -40 Td (and below the page) Tj ET',
    ].join(' ')
  })
  // Of six texts, two are left: those in white, in the hidden layer, below the page and in the
  // hidden note are not to be found.
  expect(await wordsOf(await rewritePdf(upload))).toBe('Terms\nPaid')
})

it('draws forms and notes that have no drawing of their own', async () => {
  const document = await PDFDocument.create()
  const page = document.addPage([300, 300])
  const { context } = document
  const mark = {
    Type: 'Annot',
    Subtype: 'Line',
    F: 4,
    C: [1, 0, 0],
    Rect: [20, 30, 120, 50],
    L: [20, 40, 120, 40],
  }
  page.node.addAnnot(context.register(context.obj(mark)))
  // One damaged blank does not leave out the others.
  const form = document.getForm()
  for (const name of ['damaged', 'fee']) {
    const blank = form.createTextField(name)
    blank.setText(name)
    blank.addToPage(page, { x: 60, y: 200 })
  }
  const [damaged] = form.getTextField('damaged').acroField.getWidgets()
  // A letter in place of a number makes this rectangle unreadable, while the field `fee` stays
  // sound.
  damaged?.dict.set(nameOf('Rect'), context.obj([0, 'X', 5, 5]))
  // Asks the program that shows the form to draw its fields itself.
  form.acroForm.dict.set(nameOf('NeedAppearances'), PDFBool.True)

  const { bytes } = await preparePdf(await document.save({ updateFieldAppearances: false }))
  expect(await wordsOf(bytes)).toBe('fee')
  const [dots] = await drawPages(bytes)
  // Rows count from the top, with four bytes for each dot. A height of 40 is row 260, and the byte
  // read is the green one: low on the red line, 255 on white paper. At 50 the line must be over.
  const isRed = (y: number) => dots![((300 - y) * 300 + 70) * 4 + 1]! < 200
  expect([isRed(40), isRed(50)]).toEqual([true, false])
})

/**
 * The descriptor names no font file, so a program has to manage with `order`, the set of
 * characters, and `list`, the encoding. The cases below differ only in these two.
 */
const brokenFont = (order: string, list: string) => (sheet: Sheet) => {
  const { context, add } = sheet
  const CIDSystemInfo = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of(order), Supplement: 0 }
  const FontDescriptor = { Type: 'FontDescriptor', FontName: 'Song', Flags: 4, Ascent: 900, Descent: -200 }
  const inner = { Type: 'Font', Subtype: 'CIDFontType0', BaseFont: 'Song', CIDSystemInfo, FontDescriptor }
  const DescendantFonts = [context.register(context.obj(inner))]
  add('Font', { Type: 'Font', Subtype: 'Type0', BaseFont: 'Song', Encoding: list, DescendantFonts })
  return 'BT /Own 12 Tf 30 30 Td <0061> Tj ET'
}

// The unreadable picture has plain shades that are labelled as JPEG. The huge one claims 400
// million dots but brings data for nine.
it.each<[string, (sheet: Sheet) => string]>([
  ['breaks off in the middle of a list', () => '['],
  ['has words in a font that cannot be read', brokenFont('GB1', 'Nonsense-H')],
  ['numbers letters of a font that nobody has', brokenFont('Identity', 'Identity-H')],
  ['has a picture that cannot be read', (sheet) => addPicture(sheet, 9, () => 7, { Filter: 'DCTDecode' })],
  [
    'has a picture that would take all memory',
    (sheet) => addPicture(sheet, 3, () => 7, { Width: 20_000, Height: 20_000 }),
  ],
])('refuses an upload that %s, because its signers would miss something', async (_, make) => {
  // Passes on only the length, so that an upload accepted by mistake is reported as a number and
  // not as all its bytes.
  const outcome = writePage(make).then(rewritePdf)
  await expect(outcome.then(({ length }) => length)).rejects.toBeInstanceOf(Error)
})

it('accepts an older Chinese document whose font is not in the file', async () => {
  // `UniGB-UCS2-H` is a standard encoding whose codes are Unicode, so `0061` can be read as the
  // letter a without the font.
  const upload = await writePage(brokenFont('GB1', 'UniGB-UCS2-H'))
  expect(await wordsOf(await rewritePdf(upload))).toBe('Terms\na')
})
