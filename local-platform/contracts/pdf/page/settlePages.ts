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
  PDFRef,
  PDFStream,
} from '../pdfLib'
import { DocumentWriter } from './DocumentWriter'
import { keepKnown } from './keepKnown'
import { openAsSigners } from './openAsSigners'
import { LAST } from './DrawingWriter'
import type { Fineness } from './PictureWriter'

/** Of the parts of a document, by its format. */
const HIGHEST_NUMBER = 8_388_607
/** Of a picture in colours: unpacked, a larger one could take all memory of the machine. */
const MOST_DOTS = 100_000_000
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

function needSmallPictures({ context }: PDFDocument) {
  for (const [, part] of context.enumerateIndirectObjects()) {
    const [width, height, depth] = ['Width', 'Height', 'BitsPerComponent'].map((key) => {
      const number = part instanceof PDFStream ? part.dict.lookup(PDFName.of(key)) : null
      return number instanceof PDFNumber ? number.asNumber() : 0
    })
    if (width! * height! > MOST_DOTS && depth !== 1) throw new Error('A picture is too large.')
  }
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
 * Writes a document's pages anew, as the program has read them that shows them to their signers: in a few steps that all
 * programs draw alike, or else as a picture. Otherwise its author could have other terms shown above the same signatures,
 * by another program, on paper or later, or move and hide what the signers enter.
 */
export async function settlePages(document: PDFDocument, fineness: Fineness) {
  const { context } = document
  // Some programs take a larger one for a small one, and find another part there.
  if (context.largestObjectNumber > HIGHEST_NUMBER) throw new Error('A part has a number that none may have.')
  needSmallPictures(document)
  const pages = document.getPages()
  listPages(document, pages)
  for (const { node } of pages) node.addContentStream(context.register(context.stream(`\n/${LAST} BMC EMC`)))
  const shown = await openAsSigners(await document.save({ updateFieldAppearances: false }))
  try {
    const writer = new DocumentWriter(context, shown, await shown.getOptionalContentConfig(), fineness)
    for (const [index, page] of pages.entries()) await writer.write(index + 1, page)
    writer.end()
  } finally {
    await shown.destroy()
  }
  for (const { node } of pages) keepKnown(node, 'page')
  keepKnown(document.catalog, 'catalog')
  sweep(document)
}
