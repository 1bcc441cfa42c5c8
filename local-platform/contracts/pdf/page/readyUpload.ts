import { drawEntries, flattenNotes } from '../flattenForm'
import { PDFDocument, PDFName, PDFNumber, type PDFPage, PDFRef, PDFStream } from '../pdfLib'
import { LAST } from './needWholePage'

/** For pictures in colors. Unpacked, a larger one could fill the machine's memory. */
const MAX_DOTS = 100_000_000
const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map((key) => PDFName.of(key))

function needSmallPictures({ context }: PDFDocument) {
  for (const [, part] of context.enumerateIndirectObjects()) {
    const [width, height, depth] = ['Width', 'Height', 'BitsPerComponent'].map((key) => {
      const number = part instanceof PDFStream ? part.dict.lookup(PDFName.of(key)) : null
      return number instanceof PDFNumber ? number.asNumber() : 0
    })
    if (width! * height! > MAX_DOTS && depth !== 1) throw new Error('A picture is too large.')
  }
}

/** Puts all pages into one list. Wrong counts in a tree could show one twice, another never. */
function listPages({ catalog, context }: PDFDocument, pages: readonly PDFPage[]) {
  const [list, ref] = [catalog.Pages(), catalog.get(PDFName.of('Pages'))]
  for (const { node } of pages) {
    for (const key of INHERITED) {
      const value = node.getInheritableAttribute(key)
      if (value) node.set(key, value)
    }
    if (ref instanceof PDFRef) node.setParent(ref)
  }
  for (const key of INHERITED) list.delete(key)
  const listed = new Set<PDFRef>()
  const kids = pages.map((page) => {
    const isTwice = listed.has(page.ref)
    listed.add(page.ref)
    return isTwice ? context.register(page.node.clone()) : page.ref
  })
  list.set(PDFName.of('Kids'), context.obj(kids))
  list.set(PDFName.of('Count'), PDFNumber.of(pages.length))
}

/** An upload as it can be drawn: with its form's entries and its notes on the pages, and a mark at the end of each. */
export async function readyUpload(upload: Uint8Array): Promise<Uint8Array> {
  const document = await PDFDocument.load(upload, { updateMetadata: false })
  const { context } = document
  needSmallPictures(document)
  await drawEntries(document)
  flattenNotes(document)
  const pages = document.getPages()
  for (const node of new Set(pages.map((page) => page.node)))
    node.addContentStream(context.register(context.stream(`\n/${LAST} BMC EMC`)))
  listPages(document, pages)
  return document.save({ updateFieldAppearances: false })
}
