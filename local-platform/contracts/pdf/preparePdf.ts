import { readingFile } from '../../ground/apart/BadFile'
import { fixLook } from './fixLook'
import { flattenForm } from './flattenForm'
import { type MeasuredPage, measurePdf } from './measurePdf'
import { PDFDocument } from './pdfLib'
import { Typeface } from './Typeface'

/**
 * The document as signers are shown it: written anew by the library that later writes the signed one. A file can hold
 * two versions of a page, or notes that only some programs show; this one holds what will stand above the signatures.
 * `BadFile` as for `measurePdf`. Run it apart.
 */
export async function preparePdf(upload: Uint8Array): Promise<{ bytes: Uint8Array; pages: MeasuredPage[] }> {
  const bytes = await readingFile(async () => {
    const document = await PDFDocument.load(upload, { updateMetadata: false })
    fixLook(document)
    flattenForm(document, (await Typeface.embed(document, 'sans')).font)
    return document.save({ updateFieldAppearances: false })
  })
  return { bytes, pages: await measurePdf(bytes) }
}
