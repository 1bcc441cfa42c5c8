import { CONTRACT_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import { readingFile } from '../../ground/apart/BadFile'
import { drawEntries, flattenNotes } from './flattenForm'
import { type MeasuredPage, measurePdf } from './measurePdf'
import { PDFDocument } from './pdfLib'
import type { Fineness } from './page/PictureWriter'
import { settlePages } from './page/settlePages'

/** How fine pictures are: coarser only if the document would otherwise be too large. */
const WAYS: Fineness[] = [
  { mostDots: 9_000_000, jpegQuality: 85 },
  { mostDots: 1_200_000, jpegQuality: 70 },
]

async function write(upload: Uint8Array, fineness: Fineness): Promise<Uint8Array> {
  const document = await PDFDocument.load(upload, { updateMetadata: false })
  await drawEntries(document)
  flattenNotes(document)
  await settlePages(document, fineness)
  return document.save({ updateFieldAppearances: false })
}

/**
 * The document as signers are shown it, written anew. A file can hold two versions of a page, or notes that only some
 * programs show; this one holds what will stand above the signatures. `BadFile` for one that can't be written anew, such
 * as an encrypted one. Run it apart.
 */
export const rewritePdf = (upload: Uint8Array): Promise<Uint8Array> =>
  readingFile(async () => {
    let written = upload
    for (const fineness of WAYS) {
      written = await write(upload, fineness)
      if (written.length <= CONTRACT_PDF_MAX_BYTES) break
    }
    return written
  })

/** The document as signers are shown it, with the places for their entries. `BadFile` as for `measurePdf`. */
export async function preparePdf(upload: Uint8Array): Promise<{ bytes: Uint8Array; pages: MeasuredPage[] }> {
  const bytes = await rewritePdf(upload)
  return { bytes, pages: await measurePdf(bytes) }
}
