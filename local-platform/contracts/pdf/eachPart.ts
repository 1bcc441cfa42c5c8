import { PDFArray, PDFDict, type PDFDocument, PDFStream } from './pdfLib'

/** Goes through all dictionaries and lists of a document, also those that lie in others. */
export function eachPart({ context }: PDFDocument, visit: (part: PDFDict | PDFArray) => void) {
  function enter(part: unknown) {
    if (part instanceof PDFStream) enter(part.dict)
    if (!(part instanceof PDFDict || part instanceof PDFArray)) return
    visit(part)
    for (const one of part instanceof PDFDict ? part.values() : part.asArray()) enter(one)
  }
  for (const [, part] of context.enumerateIndirectObjects()) enter(part)
}
