import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it, onTestFinished } from 'vitest'
import { PDFBool, PDFDict, PDFDocument, PDFName, StandardFonts } from './pdfLib'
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
    Group: { S: 'Transparency' },
  })
  const note = { Type: 'Annot', Subtype, F, Rect: [60, 600, 360, 640], AP: { N: context.register(drawing) } }
  page.node.addAnnot(context.register(context.obj(note)))

  const { bytes } = await preparePdf(await document.save())
  const shown = await getDocument({ data: bytes, verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const first = await shown.getPage(1)
  expect((await first.getTextContent()).items).toMatchObject([{ str: 'You owe 10,000 USD.' }])
  expect(await first.getAnnotations()).toEqual([])
  // A highlight would hide what is under it.
  expect((await first.getOperatorList()).fnArray).not.toContain(OPS.beginGroup)
})

it('leaves nothing above the text that each program draws in its own way, or that can be taken away later', async () => {
  const document = await PDFDocument.create()
  const page = document.addPage()
  const { context } = document
  const white = { C: [1, 1, 1], IC: [1, 1, 1] }
  const addNote = (Subtype: string, more: object) =>
    page.node.addAnnot(
      context.register(
        context.obj({ Type: 'Annot', Subtype, F: 4, Rect: [0, 0, 300, 40], ...white, ...more }),
      ),
    )
  addNote('Square', {})
  addNote('FreeText', { Contents: 'and nothing else', DA: '/Helv 12 Tf 0 g' })
  addNote('Link', { Border: [0, 0, 40], A: { S: 'URI', URI: 'https://example.com/terms' } })
  // One damaged blank does not leave the others open.
  const form = document.getForm()
  for (const name of ['damaged', 'fee']) {
    const blank = form.createTextField(name)
    blank.setText(name)
    blank.addToPage(page, { x: 60, y: 600 })
  }
  const [damaged] = form.getTextField('damaged').acroField.getWidgets()
  damaged?.dict.set(PDFName.of('Rect'), context.obj([0, 'X', 5, 5]))
  form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)

  const { bytes } = await preparePdf(await document.save({ updateFieldAppearances: false }))
  const shown = await getDocument({ data: bytes.slice(), verbosity: 0 }).promise
  onTestFinished(() => shown.destroy())
  const first = await shown.getPage(1)
  expect((await first.getTextContent()).items).toMatchObject([{ str: 'fee' }])
  expect(await first.getAnnotations()).toMatchObject([{ subtype: 'Link' }])
  const link = (await PDFDocument.load(bytes)).getPage(0).node.Annots()?.lookup(0, PDFDict)
  expect(String(link?.get(PDFName.of('Border')))).toBe('[ 0 0 0 ]')
  expect(await shown.getFieldObjects()).toBeNull()
})
