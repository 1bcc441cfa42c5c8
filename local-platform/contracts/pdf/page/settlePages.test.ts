/*
 * Builds small PDF files in memory, runs them through `rewritePdf`, and checks what comes out.
 * `writePage` turns the drawing steps of a case into a page that begins with the word "Terms", and
 * the parts those steps use stand in the page's resources under the name "Own". The outcome is
 * judged by the dots that `drawPages` gives before and after, by the words that are left, and by
 * the entries and steps in the file. The words also tell which way a page went: kept as steps, it
 * still gives "Terms"; turned into a picture, it gives none.
 */
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { Glyph } from '@cantoo/fontkit'
import { expect, it, onTestFinished } from 'vitest'
import { countChanges, drawPages } from '../../testing/drawPages'
import {
  AnnotationFlags,
  decodePDFRawStream,
  type PDFArray,
  type PDFContext,
  PDFDict,
  PDFDocument,
  PDFName,
  type PDFRawStream,
  PDFString,
  StandardFonts,
} from '../pdfLib'
import { rewritePdf } from '../preparePdf'
import { openAsSigners } from './openAsSigners'
import { writeFont, writeOutline } from './writeOutlines'

const nameOf = (text: string) => PDFName.of(text)

/**
 * Ties the opened document to the running test, so that it is destroyed also when an expectation
 * fails. `onTestFinished` works only while a test runs, so this can't be called at the top of the
 * module.
 */
async function open(data: Uint8Array) {
  const shown = await openAsSigners(data)
  onTestFinished(() => shown.destroy())
  return shown
}

async function wordsOf(data: Uint8Array) {
  const { items } = await (await (await open(data)).getPage(1)).getTextContent()
  // The list also holds marks of marked content, which have no `str`; they count as empty.
  return items.map((item) => ('str' in item ? item.str : '')).join('')
}

it('leaves nothing in a document that shows other terms later, or on paper', async () => {
  const document = await PDFDocument.create()
  const { catalog, context } = document
  const page = document.addPage()
  const script = { S: 'JavaScript', JS: context.obj('this.getField("sum").value = "10,000"') }
  const addNote = (flags: number) =>
    page.node.addAnnot(
      context.register(
        context.obj({
          Type: 'Annot',
          Subtype: 'FreeText',
          Rect: [0, 0, 99, 99],
          F: flags,
          AA: { E: script },
        }),
      ),
    )
  // With no flags a note is on the screen but not printed; with these two it is printed but not on
  // the screen. A signer who looks at one of them would miss the other.
  const [onScreenAlone, onPaperAlone] = [0, AnnotationFlags.NoView | AnnotationFlags.Print]
  for (const flags of [onScreenAlone, onPaperAlone, AnnotationFlags.Hidden]) addNote(flags)
  page.node.set(nameOf('AA'), context.obj({ O: script }))
  catalog.set(nameOf('OpenAction'), context.obj(script))
  // `AS` names an event at which layers are switched by themselves, here when the document is
  // printed.
  catalog.set(nameOf('OCProperties'), context.obj({ OCGs: [], D: { AS: [{ Event: 'Print' }] } }))
  document.addJavaScript('later', 'app.alert(1)')
  await document.attach(Buffer.from('You pay 10,000.'), 'terms.txt')
  // `Collection` makes the attached file the one that a program may open first, in place of the
  // page.
  catalog.set(nameOf('Collection'), context.obj({ D: 'terms.txt' }))
  const settled = await rewritePdf(await document.save())

  const shown = await open(settled)
  const first = await shown.getPage(1)
  expect([await shown.getAttachments(), await first.getAnnotations()]).toEqual([null, []])
  // The catalog is read again from the saved bytes, since the calls above tell nothing of these
  // two entries.
  expect(String((await PDFDocument.load(settled)).catalog)).not.toMatch(/Collection|OCProperties/)
  expect(await Promise.all([shown.getJSActions(), shown.getOpenAction(), first.getJSActions()])).toEqual([
    null,
    null,
    null,
  ])
})

/**
 * What a case gets to build its part of a page. `context` registers streams and other objects;
 * `add` has to be called before `make` returns, as the resources are written right after it.
 */
interface Sheet {
  context: PDFContext
  /** Puts a part on one of the page's lists, by the name "Own". */
  add: (list: string, part: unknown) => void
}

/**
 * Writes one page of 200 by 200 with "Terms" near its top, followed by the steps that `make`
 * returns. Those come after `ET`, outside any text, so a case that writes words needs its own `BT`
 * and `ET`.
 */
async function writePage(make: (sheet: Sheet) => string) {
  const document = await PDFDocument.create()
  const { context } = document
  const { node } = document.addPage([200, 200])
  const font = await document.embedFont(StandardFonts.Helvetica)
  const lists: Record<string, unknown> = { Font: { F: font.ref } }
  // A list holds one part: adding again to the same list replaces the first. A part for `Font`
  // also takes the place of `F`, so steps that name `/F` can't be used along with it.
  const drawing = make({ context, add: (list, part) => (lists[list] = { Own: part }) })
  node.set(nameOf('Resources'), context.obj(lists as never))
  node.set(
    nameOf('Contents'),
    context.register(context.stream(`BT /F 20 Tf 20 150 Td (Terms) Tj ET ${drawing}`)),
  )
  return document.save({ updateFieldAppearances: false })
}

const SAMPLES = { FunctionType: 0, Domain: [0, 1], Size: [2], BitsPerSample: 8 }
/**
 * The box is as large as the page, so it cuts nothing off that the page would show.
 */
const GROUP = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 200, 200], Group: { S: 'Transparency' } }

/**
 * `look` is spread last and so can replace what stands before it, as a later test does with
 * `Width` and `Height`. The step returned makes the picture 100 wide and high from (20, 20): with
 * two dots each way, a dot measures 50.
 */
const addPicture = ({ context, add }: Sheet, data: Buffer, look: object) => {
  const about = { Type: 'XObject', Subtype: 'Image', Width: 2, Height: 2, ColorSpace: 'DeviceGray', ...look }
  add('XObject', context.register(context.stream(data, about)))
  return 'q 100 0 0 100 20 20 cm /Own Do Q'
}

/** A letter of a font whose letters are drawings. */
function writeDrawnLetter({ context, add }: Sheet, drawing: string) {
  // `d0` sets the width and leaves the letter free to choose its colours. 900 units by the matrix
  // of 0.001 at size 90 make 81 on the page.
  const letter = context.register(context.stream(`900 0 d0 ${drawing}`))
  const font = { Type: 'Font', Subtype: 'Type3', FontBBox: [0, 0, 900, 900], Widths: [900] }
  // 97 is the code of "a". As it is both the first and the last, `Widths` has just one entry.
  const codes = { FontMatrix: [0.001, 0, 0, 0.001, 0, 0], FirstChar: 97, LastChar: 97 }
  add('Font', { ...font, ...codes, CharProcs: { a: letter }, Encoding: { Differences: [97, 'a'] } })
  return 'BT /Own 90 Tf 20 20 Td (a) Tj ET'
}

// Each row has a name, a function that adds parts and returns the steps, and `true` where the page
// is to stay text and steps instead of becoming a picture.
it.each<[string, (sheet: Sheet) => string, isText?: boolean]>([
  [
    'colours that are worked out by a rule',
    ({ context, add }) => {
      // The rule subtracts from one: the 0.2 set below becomes 0.8, a light grey.
      const rule = context.register(
        context.stream('{1 exch sub}', { FunctionType: 4, Domain: [0, 1], Range: [0, 1] }),
      )
      add('ColorSpace', ['Separation', 'None', 'DeviceGray', rule])
      return '/Own cs 0.2 scn 20 20 100 100 re f'
    },
    true,
  ],
  [
    'colours that are looked up in a list',
    ({ add }) => {
      add('ColorSpace', ['Indexed', ['CalRGB', { WhitePoint: [1, 1, 1] }], 1, 'abcABC'])
      return '/Own cs 1 sc 20 20 100 100 re f'
    },
    true,
  ],
  [
    'shades',
    ({ context, add }) => {
      // Two samples of one byte, 255 and 0, over the domain 0 to 1: the shade runs from white at
      // the left edge to black at 200, with a middle grey at 100.
      const Function = context.register(context.stream('\xff\0', { ...SAMPLES, Range: [0, 1] }))
      add('Shading', { ShadingType: 2, ColorSpace: 'DeviceGray', Coords: [0, 0, 200, 0], Function })
      return 'q 20 20 100 100 re W n /Own sh Q'
    },
  ],
  [
    'tiles',
    ({ context, add }) => {
      // A tile is 9 wide and comes again after 20, so 11 stay bare between two of them. A fill in
      // one plain colour would not pass for it.
      const tile = { PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 9, 9], XStep: 20, YStep: 20 }
      add('Pattern', context.register(context.stream('0 0 9 9 re f', { ...tile, Resources: {} })))
      return '/Pattern cs /Own scn 20 20 100 100 re f'
    },
  ],
  [
    'what a browser has printed through a mask',
    ({ context, add }) => {
      const TR = context.register(
        context.stream('{1 exch sub}', { FunctionType: 4, Domain: [0, 1], Range: [0, 1] }),
      )
      const G = context.register(context.stream('0 0 90 200 re f', GROUP))
      add('ExtGState', { SMask: { S: 'Luminosity', G, TR } })
      return '/Own gs 20 20 100 100 re f'
    },
  ],
  ['a place that is cut out by words', () => 'BT /F 90 Tf 20 40 Td 7 Tr (abc) Tj ET 0 0 200 90 re f'],
  [
    'outlines of letters that are clear within',
    ({ add }) => {
      // `ca` holds for fills alone. `2 Tr` both fills and outlines, so the inside is clear while
      // the outline stays.
      add('ExtGState', { ca: 0 })
      return '/Own gs BT /F 40 Tf 20 40 Td 2 Tr (abc) Tj ET'
    },
  ],
  ['letters that are drawn in lines', (sheet) => `90 w ${writeDrawnLetter(sheet, '0 0 m 900 900 l S')}`],
  [
    'clear letters in colours of their own',
    (sheet) => {
      const letter = writeDrawnLetter(sheet, '1 0 0 rg 0 0 900 900 re f')
      // The letter sets its own red, yet the clearness set outside still holds for it: a fifth of
      // red over white. `/Own` means two things in these steps, the state after `gs` and the font
      // after `Tf`, as each is looked up in its own list.
      sheet.add('ExtGState', { ca: 0.2 })
      return `/Own gs ${letter}`
    },
  ],
  [
    'a letter that is much larger than its text',
    ({ context, add }) => {
      // With a thousand units to the em, 30,000 units at size 10 reach 300 to the right, beyond
      // the page of 200, and 9,000 reach 90 up.
      const commands = [
        { command: 'moveTo', args: [0, 0] },
        { command: 'lineTo', args: [30_000, 9000] },
        { command: 'lineTo', args: [0, 9000] },
      ]
      const letter = writeOutline({ path: { commands } } as unknown as Glyph, 1000, 1000)
      // The text `<0001>` is one code of two bytes under Identity-H and picks letter 1, so the
      // font needs another before it at 0.
      const file = context.flateStream(writeFont([letter, letter]), { Subtype: 'CIDFontType0C' })
      // `looks` is set further down the module. It can be read here because this runs within a
      // test, when the whole module has been evaluated.
      const about = { ...looks, Flags: 4, FontFile3: context.register(file) }
      // Wrapped as strings, since `context.obj` makes names of plain ones.
      const system = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 }
      const inner = { Type: 'Font', Subtype: 'CIDFontType0', BaseFont: 'Terms', CIDSystemInfo: system }
      const DescendantFonts = [context.register(context.obj({ ...inner, FontDescriptor: about } as never))]
      add('Font', {
        Type: 'Font',
        Subtype: 'Type0',
        BaseFont: 'Terms',
        Encoding: 'Identity-H',
        DescendantFonts,
      })
      return 'BT /Own 10 Tf 20 20 Td <0001> Tj ET'
    },
  ],
  [
    'a drawing within thirty others',
    ({ context, add }) => {
      // Starts with the group that draws, then wraps it thirty times: each round makes a group
      // whose `/Own` is the one before.
      let inner = context.register(context.stream('20 20 100 100 re f', GROUP))
      for (let count = 0; count < 30; count++)
        inner = context.register(
          context.stream('/Own Do', { ...GROUP, Resources: { XObject: { Own: inner } } }),
        )
      add('XObject', inner)
      return '/Own Do'
    },
  ],
  ['a shape whose corner is far away', () => '20 20 m 90000 40000 l 90000 50000 l f'],
  ['outlines of letters that are thinner than a dot', () => '0.01 w BT /F 40 Tf 20 40 Td 1 Tr (abc) Tj ET'],
  [
    'letters in an outline of another colour',
    () => '0.1 w 1 0 0 RG 2 Tr BT /F 1 Tf 40 0 0 40 20 40 Tm (abc) Tj ET',
  ],
  ['letters that cover each other in part', () => '9 w 0.9 G BT /F 40 Tf 20 40 Td 2 Tr (abc) Tj ET'],
  ['letters in dashed outlines', () => '9 w [3] 0 d BT /F 40 Tf 20 40 Td 1 Tr (abc) Tj ET'],
  ['dots that are lines without a length', () => '1 J 20 w 50 50 m 50 50 l S'],
  ['dashes that nobody sees', () => '20 w [0.01 1] 0 d 20 50 m 90 50 l S'],
  ['a drawing that breaks out of its place', () => 'Q Q 20 20 100 100 re f q q 1 0 0 1 50 0 cm', true],
  [
    'a drawing within itself',
    ({ context, add }) => {
      // The reference is taken before the stream exists, as the stream's own resources have to
      // point to it.
      const own = context.nextRef()
      context.assign(
        own,
        context.stream('0 0 9 9 re f /Own Do', { ...GROUP, Resources: { XObject: { Own: own } } }),
      )
      add('XObject', own)
      return '1 0 0 1 50 50 cm /Own Do'
    },
  ],
  [
    'a picture that is packed in differences smaller than a byte',
    (sheet) =>
      addPicture(sheet, Buffer.from('1f1f', 'hex'), {
        BitsPerComponent: 4,
        Filter: ['ASCIIHexDecode', 'LZWDecode'],
        DecodeParms: [null, { Predictor: 2, Columns: 2, BitsPerComponent: 4 }],
      }),
    true,
  ],
  [
    'a picture in turned colours, some of them clear',
    (sheet) =>
      addPicture(sheet, Buffer.from([0, 90, 200, 255]), {
        BitsPerComponent: 8,
        Decode: [1, 0],
        Mask: [90, 90],
      }),
    true,
  ],
])('keeps %s as the signers’ program draws it, in few words', async (_, make, isText = false) => {
  const upload = await writePage(make)
  const settled = await rewritePdf(upload)
  const [[before], [after]] = [await drawPages(upload), await drawPages(settled)]
  // A sheet of one even colour would equal another one however wrong both are, so something must
  // be drawn at all.
  expect(new Set(before).size).toBeGreaterThan(1)
  expect(countChanges(before!, after!)).toBeLessThan(isText ? 9 : 300)
  // A page that became a picture has lost even "Terms" as text; this also shows that a case didn't
  // go the other way unnoticed.
  expect(await wordsOf(settled)).toBe(isText ? 'Terms' : '')
  const document = await PDFDocument.load(settled)
  // Cut before the data, where packed bytes could match one of the words by chance.
  const parts = document.context.enumerateIndirectObjects().map(([, part]) => String(part).split('stream')[0])
  // `Own` is the name that `writePage` gives to added parts, so it must be gone from every
  // dictionary along with the kinds of colour and fill.
  expect(parts.join(' ')).not.toMatch(/Function|Separation|Cal|Pattern|Shading|TR|LZW|Decode \[|Own/)
})

const { resolve } = createRequire(import.meta.url)
const readFont = (name: string) => readFile(resolve(name))
/**
 * Awaited at the top of the module, so both fonts are read once and are there before the first
 * test runs.
 */
const TABLE = await readFont('pdfjs-dist/standard_fonts/FoxitSerif.pfb')
const TRUETYPE = await readFont('dejavu-fonts-ttf/ttf/DejaVuSansCondensed.ttf')
/**
 * Each font adds its own `Flags` and, where it has one, its file. `MissingWidth` serves for
 * letters without a width: 600 at size 40 moves on by 24.
 */
const looks = { Type: 'FontDescriptor', FontName: 'Terms', FontBBox: [0, 0, 1000, 1000], MissingWidth: 600 }

it.each<[string, (context: PDFContext) => object]>([
  [
    'has a second table for them',
    (context) => ({
      Subtype: 'TrueType',
      FontDescriptor: { ...looks, Flags: 32, FontFile2: context.register(context.flateStream(TRUETYPE)) },
    }),
  ],
  [
    'calls them by other names',
    (context) => ({
      Subtype: 'Type1',
      Encoding: { Differences: [0x61, 'uni0070', 0x8e, 'one', 0x9a, 'unknown'] },
      FontDescriptor: {
        ...looks,
        Flags: 4,
        FontFile3: context.register(context.flateStream(TABLE, { Subtype: 'Type1C' })),
      },
    }),
  ],
  ['is not in the file', () => ({ Subtype: 'Type1', BaseFont: 'Times-Roman' })],
])(
  'has all programs draw the letters that signers are shown, also of a font that %s',
  async (_, describe) => {
    const upload = await writePage(({ context, add }) => {
      // `describe` comes last, so the font that isn't in the file replaces the name "Terms" by its
      // own.
      add('Font', { Type: 'Font', BaseFont: 'Terms', ...describe(context) })
      // Three codes of one byte. The last two lie beyond ASCII, where tables differ: 8e is "Ž" in
      // the Windows table and "é" in the Macintosh one.
      return 'BT /Own 40 Tf 20 50 Td <618e9a> Tj ET'
    })
    const settled = await rewritePdf(upload)
    const [[before], [after]] = [await drawPages(upload), await drawPages(settled)]
    // A font's instructions put edges on whole dots; they go.
    expect(countChanges(before!, after!)).toBeLessThan(20)
    const lists = (await PDFDocument.load(settled)).getPage(0).node.Resources()!
    const fonts = lists.lookup(nameOf('Font'), PDFDict)
    // Under Identity-H a code is the number of a letter in the font, so no table of names is left
    // that programs could read differently.
    for (const key of fonts.keys())
      expect(String(fonts.lookup(key))).toMatch(/\/Type0[^]*\/Encoding \/Identity-H/)
  },
)

it('draws rectangles and lines as curves: some programs put them on whole dots, and so show words made of thin ones', async () => {
  const upload = await writePage(() => '20 20 99 0.2 re f q 20 60 99 0.2 re W n 0 0 200 200 re f Q')
  const settled = await PDFDocument.load(await rewritePdf(upload))
  const contents = settled.getPage(0).node.Contents() as PDFArray
  const drawing = Buffer.from(decodePDFRawStream(contents.lookup(0) as PDFRawStream).decode())
  // Split at spaces, so that `re` and `l` are found as whole steps and not within a name.
  const words = drawing.toString('latin1').split(/\s/)
  expect(words.filter((word) => ['re', 'l'].includes(word))).toEqual([])
  // The three rectangles have twelve sides: without this, a drawing that lost its shapes would
  // pass too.
  expect(words.filter((word) => word === 'c').length).toBeGreaterThan(9)
})

it.each(['20 20 99 0.01 re f', '20 40 m 99 40 l f', 'q 20 60 99 0.01 re W n 0 0 200 200 re f Q'])(
  'keeps a shape as thin as a hair in a picture of its page: some programs draw it as wide as a dot (%s)',
  async (drawing) => {
    // A height of 0.01, or none at all, is too thin for curves, while the 0.2 of the test before
    // is not. No words left means that the page became a picture.
    expect(await wordsOf(await rewritePdf(await writePage(() => drawing)))).toBe('')
  },
)

it('has what is set before a group hold within it: some programs begin it anew, and showed words that signers did not see', async () => {
  const upload = await writePage(({ context, add }) => {
    const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' }
    const words = 'BT /F 20 Tf 20 50 Td (and 9,000 EUR) Tj ET'
    add('XObject', context.register(context.stream(words, { ...GROUP, Resources: { Font: { F: font } } })))
    // `Ts` moves the words from 50 down to -250, below the page, and `Tz` takes their width. A
    // program that begins the group anew would show them at 50.
    return '0 Tz -300 Ts 12 TL /Own Do'
  })
  const settled = await PDFDocument.load(await rewritePdf(upload))
  const groups = settled.getPage(0).node.Resources()!.lookup(nameOf('XObject'), PDFDict)
  const [group] = groups.keys().map((key) => groups.lookup(key) as PDFRawStream)
  const drawing = Buffer.from(decodePDFRawStream(group!).decode()).toString('latin1')
  // The settings must stand at the very start of the group, since they have to hold before its
  // first words.
  expect(drawing).toMatch(/^0 Tz\n-300 Ts\n12 TL\n/)
})

it('unpacks no picture that would take all memory', async () => {
  // 20,000 by 20,000 are 400 million dots, four times what `needSmallPictures` allows. It goes by
  // the entries alone, so nine bytes of data are enough here.
  const upload = await writePage((sheet) =>
    addPicture(sheet, Buffer.alloc(9), { Width: 20_000, Height: 20_000, BitsPerComponent: 8 }),
  )
  await expect(rewritePdf(upload)).rejects.toThrow('too large')
})

it('writes what a font was to write that nobody has', async () => {
  const upload = await writePage(({ add }) => {
    // The font has neither a file nor a known name, so the names of its letters are all that tells
    // what to write: 61 is "1", 8e is "0" and 9a is "Ω".
    const Encoding = { Differences: [0x61, 'one', 0x8e, 'zero', 0x9a, 'Omega'] }
    add('Font', {
      Type: 'Font',
      Subtype: 'TrueType',
      BaseFont: 'Terms',
      Encoding,
      FontDescriptor: { ...looks, Flags: 32 },
    })
    return 'BT /Own 40 Tf 20 50 Td <618e9a> Tj ET'
  })
  expect(await wordsOf(await rewritePdf(upload))).toContain('10Ω')
})
