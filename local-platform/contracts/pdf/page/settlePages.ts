import {
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFInvalidObject,
  PDFName,
  PDFNull,
  PDFNumber,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '../pdfLib'
import { settleFonts } from './settleFonts'
import { needKnownPacking } from './settlePicture'
import { PartSettler, readStream } from './PartSettler'

/** Of the parts of a document, by its format. */
const HIGHEST_NUMBER = 8_388_607
const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map((key) => PDFName.of(key))

/**
 * Puts all pages into one list. Some programs find a page by the numbers in a tree of lists: where these are wrong, they
 * show another page than the others.
 */
function listPages({ catalog, context }: PDFDocument, pages: readonly PDFPage[]) {
  // Who signs one of them would sign the other.
  if (new Set(pages.map(({ node }) => node)).size < pages.length) throw new Error('A page is there twice.')
  const [list, ref] = [catalog.Pages(), catalog.get(PDFName.of('Pages'))]
  for (const { node } of pages) {
    for (const key of INHERITED) {
      const value = node.getInheritableAttribute(key)
      if (value) node.set(key, value)
    }
    if (ref instanceof PDFRef) node.setParent(ref)
  }
  for (const key of INHERITED) list.delete(key)
  list.set(PDFName.of('Kids'), context.obj(pages.map((page) => page.ref)))
  list.set(PDFName.of('Count'), PDFNumber.of(pages.length))
}

/** All the drawings that make up a page, one after the other. */
export function readPage({ node, doc }: PDFPage): Buffer {
  const contents = node.Contents()
  const entries = contents instanceof PDFArray ? contents.asArray() : [contents]
  const streams = entries.map((entry) => entry && doc.context.lookup(entry))
  return Buffer.concat(
    streams.flatMap((stream) => (stream instanceof PDFStream ? [readStream(stream), Buffer.from('\n')] : [])),
  )
}

/** Removes whatever no page needs any more, and references to nothing: they would lead to what is added later. */
function sweep({ context }: PDFDocument) {
  const { Root, Info } = context.trailerInfo
  const used = new Set<unknown>()
  const open: unknown[] = [Root, Info]
  function isSound(entry: PDFObject) {
    const part = context.lookup(entry)
    return part !== undefined && !(part instanceof PDFInvalidObject)
  }
  while (open.length > 0) {
    const next = open.pop()
    if (used.has(next)) continue
    used.add(next)
    const part = next instanceof PDFRef ? context.lookup(next) : next
    const within = part instanceof PDFStream ? part.dict : part
    if (next instanceof PDFRef) open.push(within)
    if (within instanceof PDFDict)
      for (const [key, value] of within.entries()) {
        if (isSound(value)) open.push(value)
        else within.delete(key)
      }
    else if (within instanceof PDFArray)
      for (const [index, value] of within.asArray().entries()) {
        if (isSound(value)) open.push(value)
        else within.set(index, PDFNull)
      }
  }
  for (const [ref] of context.enumerateIndirectObjects()) if (!used.has(ref)) context.delete(ref)
}

/**
 * Writes a document's pages anew, out of what all programs understand alike. Otherwise its author could have other terms
 * shown above the same signatures, by another program, on paper or later, or move and hide what the signers enter.
 */
export async function settlePages(document: PDFDocument) {
  const { context } = document
  // Some programs take a larger one for a small one, and find another part there.
  if (context.largestObjectNumber > HIGHEST_NUMBER) throw new Error('A part has a number that none may have.')
  const pages = document.getPages()
  listPages(document, pages)
  const settler = new PartSettler(document)
  settler.settle(pages)
  for (const page of pages) {
    const { angle } = page.getRotation()
    if (angle % 90 !== 0) page.node.delete(PDFName.of('Rotate'))
    const drawing = settler.write(readPage(page), page.node.Resources())
    page.node.set(PDFName.of('Contents'), context.obj([context.register(context.flateStream(drawing))]))
  }
  await settleFonts(context, settler.fonts)
  sweep(document)
  for (const [, part] of context.enumerateIndirectObjects())
    if (part instanceof PDFRawStream) needKnownPacking(part)
}
