import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import { settleDocument } from '../preparePdf'
import { AnnotationFlags, PDFDocument, PDFName } from '../pdfLib'
import { settleDrawing } from './settleDrawing'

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
  const [onScreenAlone, onPaperAlone] = [0, AnnotationFlags.NoView | AnnotationFlags.Print]
  for (const flags of [onScreenAlone, onPaperAlone, AnnotationFlags.Hidden]) addNote(flags)
  page.node.set(PDFName.of('AA'), context.obj({ O: script }))
  catalog.set(PDFName.of('OpenAction'), context.obj(script))
  catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [], D: { AS: [{ Event: 'Print' }] } }))
  document.addJavaScript('later', 'app.alert(1)')
  await document.attach(Buffer.from('You pay 10,000.'), 'terms.txt')
  catalog.set(PDFName.of('Collection'), context.obj({ D: 'terms.txt' }))
  const fixed = await PDFDocument.load(await document.save())
  await settleDocument(fixed)

  const shown = await getDocument({ data: await fixed.save(), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const first = await shown.getPage(1)
  expect([await shown.getAttachments(), await first.getAnnotations()]).toEqual([null, []])
  expect(String(fixed.catalog)).not.toMatch(/Collection|OCProperties/)
  expect(await Promise.all([shown.getJSActions(), shown.getOpenAction(), first.getJSActions()])).toEqual([
    null,
    null,
    null,
  ])
})

it('leaves no colours that another program, a printing press or a click shows differently', async () => {
  const document = await PDFDocument.create()
  const { context } = document
  const page = document.addPage()
  const nameOf = (text: string) => PDFName.of(text)
  const profile = context.register(context.stream('A profile by which white is black', { N: 3 }))
  const looks = {
    ColorSpace: {
      own: ['Indexed', ['ICCBased', profile], 1, 'colours'],
      grey: ['CalGray', { Gamma: 100 }],
      none: ['Separation', 'None', 'DeviceGray', profile],
    },
    ExtGState: { own: { op: true, ca: -1, SMask: { S: 'Alpha', BC: [1], G: profile } } },
  }
  page.node.set(nameOf('Resources'), context.obj(looks))
  page.node.set(nameOf('Group'), context.obj({ S: 'Transparency', K: true }))
  const fixed = await PDFDocument.load(await document.save())
  await settleDocument(fixed)

  const written = [fixed.getPage(0).node, fixed.getPage(0).node.Resources()].join(' ')
  expect(written).toMatch(/\/Indexed \[ \/DeviceRGB \]/)
  expect(written).not.toMatch(/ICCBased|CalGray|None|\/op|\/K |\/BC|\/ca/)
})

it('keeps fonts, whatever a document calls them', async () => {
  const document = await PDFDocument.create()
  const page = document.addPage()
  const font = document.context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Times-Roman' })
  page.node.set(PDFName.of('Resources'), document.context.obj({ Font: { TR: font, OP: font } }))
  await settleDocument(document)
  expect(String(page.node.Resources())).toMatch(/\/TR[^]*\/OP/)
})

it('leaves words readable that a browser has printed through a mask', async () => {
  const document = await PDFDocument.create()
  const page = document.addPage()
  const { context } = document
  const inverse = context.stream('{1 exch sub}', { FunctionType: 4, Domain: [0, 1], Range: [0, 1] })
  const group = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 300, 40], Group: { S: 'Transparency' } }
  const G = context.register(context.stream('0 0 300 40 re f', group))
  const mask = { S: 'Luminosity', G, TR: context.register(inverse) }
  page.node.set(PDFName.of('Resources'), context.obj({ ExtGState: { masked: { SMask: mask } } }))
  page.node.set(PDFName.of('Contents'), context.register(context.stream('/masked gs 0 0 300 40 re f')))
  await settleDocument(document)

  const shown = await getDocument({ data: await document.save(), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const { argsArray } = await (await shown.getPage(1)).getOperatorList()
  const { transferMap } = argsArray[0][0].smask
  // Black lets through, white hides.
  expect([transferMap[0], transferMap[255]]).toEqual([255, 0])
})

it.each([
  [
    'a letter whole, and in the colour of its text',
    '500 0 0 0 1 1 d1 1 g 0 0 4 7 re f',
    '500 0 d0\n0 0 4 7 re\nf',
  ],
  ['words by their codes', 'BT (1\\777\\60\\\r\n\r) Tj <3 1\n32> Tj ET', 'BT\n<31ff300d> Tj\n<3132> Tj\nET'],
  ['colours of as many numbers as they have', '/DeviceRGB cs 1 sc 0 1 0 sc', '/DeviceRGB cs\n0 1 0 sc'],
  ['words in ways that all programs know', 'BT -1 Tr 3 Tr ET', 'BT\n3 Tr\nET'],
])('draws %s', async (_, drawing, settled) => {
  const { context } = await PDFDocument.create()
  const around = { context, resources: undefined, isHidden: () => false, isGlyph: true, noteDrawn: () => {} }
  expect(settleDrawing(Buffer.from(drawing), around)).toBe(settled)
})

it('takes no document with colours that programs unpack differently', async () => {
  const document = await PDFDocument.create()
  const { context } = document
  const page = document.addPage()
  async function settleWith(bits: number) {
    const DecodeParms = { Predictor: 2, Columns: 1, BitsPerComponent: bits }
    const samples = context.flateStream(Buffer.alloc(4), { FunctionType: 0, DecodeParms })
    const colours = ['Separation', 'Own', 'DeviceGray', context.register(samples)]
    page.node.set(PDFName.of('Resources'), context.obj({ ColorSpace: { own: colours } }))
    await settleDocument(document)
  }
  await settleWith(8)
  await expect(settleWith(4)).rejects.toThrow('programs read differently')
})
