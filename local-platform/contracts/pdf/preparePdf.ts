import { readingFile } from '../../ground/apart/BadFile'
import { drawEntries, flattenNotes } from './flattenForm'
import { type MeasuredPage, measurePdf } from './measurePdf'
import { PDFDocument } from './pdfLib'
import { settlePages } from './page/settlePages'

const FINE = { dotsPerInch: 200, jpegQuality: 85 }

/**
 * The document as signers are shown it: written anew by the library that later writes the signed one. A file can hold
 * two versions of a page, or notes that only some programs show; this one holds what will stand above the signatures.
 * `BadFile` for one that can't be written anew, such as an encrypted one. Run it apart.
 */
export const rewritePdf = (upload: Uint8Array): Promise<Uint8Array> =>
  readingFile(async () => {
    const document = await PDFDocument.load(upload, { updateMetadata: false })
    await drawEntries(document)
    flattenNotes(document)
    await settlePages(document, FINE)
    return document.save({ updateFieldAppearances: false })
  })

/** The document as signers are shown it, with the places for their entries. `BadFile` as for `measurePdf`. */
export async function preparePdf(upload: Uint8Array): Promise<{ bytes: Uint8Array; pages: MeasuredPage[] }> {
  const bytes = await rewritePdf(upload)
  return { bytes, pages: await measurePdf(bytes) }
}
