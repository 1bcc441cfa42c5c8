import { eachPart } from './eachPart'
import { PDFArray, PDFDict, type PDFDocument, PDFInvalidObject, PDFName, PDFRef, PDFStream } from './pdfLib'

const LAYERS: unknown[] = [PDFName.of('OCG'), PDFName.of('OCMD')]
const USAGE = PDFName.of('Usage')

/**
 * Shows what all layers hold. Programs and printers differ about which they hide, and a page that leaves a hidden one
 * open would hide its signatures with it.
 */
function showLayers(document: PDFDocument) {
  document.catalog.delete(PDFName.of('OCProperties'))
  eachPart(document, (part) => {
    if (part instanceof PDFArray) return
    const usage = part.lookup(USAGE)
    // Some programs take anything for a layer that says when it is seen.
    const isLayer =
      LAYERS.includes(part.lookup(PDFName.of('Type'))) ||
      (usage instanceof PDFDict && ['View', 'Print', 'Export'].some((use) => usage.has(PDFName.of(use))))
    if (isLayer) for (const key of part.keys()) part.delete(key)
  })
}

/** Refuses a page with a part that can't be read: nobody could say what it will show beside the signatures. */
function needSoundPages(document: PDFDocument) {
  const { context } = document
  const known = new Set<unknown>()
  function enter(entry: unknown) {
    const part = entry instanceof PDFRef ? context.lookup(entry) : entry
    if (known.has(part)) return
    known.add(part)
    if (part instanceof PDFInvalidObject) throw new Error('A part of a page is damaged.')
    if (part instanceof PDFStream) enter(part.dict)
    if (part instanceof PDFDict) part.values().forEach(enter)
    if (part instanceof PDFArray) part.asArray().forEach(enter)
  }
  const pages = document.getPages().map(({ node }) => node)
  // Who signs one of them would sign the other.
  if (new Set(pages).size < pages.length) throw new Error('A page stands in the document twice.')
  for (const node of pages) {
    // Also the lists to which its signers' entries will be added must be there.
    const { Contents, Resources } = node.normalizedEntries()
    enter(Contents)
    enter(Resources)
  }
}

/** Settles what an upload shows, before anybody reads it. Whatever is signed already must stay as it was read. */
export function settleUpload(document: PDFDocument) {
  needSoundPages(document)
  for (const [ref, part] of document.context.enumerateIndirectObjects())
    if (part instanceof PDFInvalidObject) document.context.delete(ref)
  showLayers(document)
}
