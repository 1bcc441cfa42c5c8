import { readingFile } from '../../ground/apart/BadFile'
import { type MeasuredPage, measurePdf } from './measurePdf'
import { PDFDocument } from './pdfLib'

/**
 * The document as signers are shown it: written anew by the library that later writes the signed one. A file can hold
 * two versions of a page, of which every program picks its own; this one holds what will stand above the signatures.
 * `BadFile` as for `measurePdf`. Run it apart.
 */
export async function preparePdf(upload: Uint8Array): Promise<{ bytes: Uint8Array; pages: MeasuredPage[] }> {
  const bytes = await readingFile(async () => {
    const document = await PDFDocument.load(upload, { updateMetadata: false })
    return document.save({ updateFieldAppearances: false })
  })
  return { bytes, pages: await measurePdf(bytes) }
}
