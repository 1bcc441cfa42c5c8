import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import { PDFDocument, StandardFonts } from './pdfLib'
import { preparePdf } from './preparePdf'

it.each([
  ['Highlight', 4],
  ['Redact', 1],
])('shows signers what other programs draw for a note (%s)', async (Subtype, F) => {
  const document = await PDFDocument.create()
  const page = document.addPage()
  const { context } = document
  const font = await document.embedFont(StandardFonts.Helvetica)
  const drawing = context.stream('BT /F 20 Tf (You owe 10,000 USD.) Tj ET', {
    Type: 'XObject',
    Subtype: 'Form',
    BBox: [0, 0, 300, 40],
    Resources: { Font: { F: font.ref } },
  })
  const note = { Type: 'Annot', Subtype, F, Rect: [60, 600, 360, 640], AP: { N: context.register(drawing) } }
  page.node.addAnnot(context.register(context.obj(note)))

  const { bytes } = await preparePdf(await document.save())
  const shown = await getDocument({ data: bytes, verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const first = await shown.getPage(1)
  expect((await first.getTextContent()).items).toMatchObject([{ str: 'You owe 10,000 USD.' }])
  expect(await first.getAnnotations()).toEqual([])
})
