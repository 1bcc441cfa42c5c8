import { getDocument, OPS } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { readingFile } from '../../ground/apart/BadFile'
import { drawEntries, flattenNotes } from './flattenForm'
import { type MeasuredPage, measurePdf } from './measurePdf'
import { beginMarkedContent, endMarkedContent, PDFDocument } from './pdfLib'
import { CMAPS } from './page/codeLists'
import { isUsualFont } from './page/settleFonts'
import { settlePages } from './page/settlePages'

/** Makes a document show the same terms in every program, now and under the signatures. */
export async function settleDocument(document: PDFDocument) {
  await drawEntries(document)
  await settlePages(document)
  flattenNotes(document)
}

/** Marks the end of a page's drawing. */
const LAST = 'Last'

/** In place of a font may stand what was wrong with it. One of many letters cannot be replaced by just any other. */
const isReadable = (font: string | { composite?: boolean; missingFile?: boolean; name: string }) =>
  typeof font !== 'string' && !(font.composite && font.missingFile && !isUsualFont(font.name))

/**
 * The program that shows a document to its signers gives up a page where it fails, and others go on: what follows there,
 * also the signatures, would be seen by some alone. So would be words in a font that it cannot read: it leaves them out.
 */
async function needWholePages(bytes: Uint8Array) {
  // Pictures cannot end a page, and take long.
  const limits = { isEvalSupported: false, verbosity: 0, maxImageSize: 0, fontExtraProperties: true }
  const shown = await getDocument({ data: new Uint8Array(bytes), cMapUrl: CMAPS, ...limits }).promise
  try {
    for (let number = 1; number <= shown.numPages; number++) {
      const page = await shown.getPage(number)
      const { fnArray, argsArray } = await page.getOperatorList()
      const isWhole = fnArray.some(
        (step, index) => step === OPS.beginMarkedContent && argsArray[index]?.[0]?.name === LAST,
      )
      if (!isWhole) throw new Error(`Page ${number} cannot be drawn to its end.`)
      const fonts = new Set(
        fnArray.flatMap((step, index) => (step === OPS.setFont ? argsArray[index][0] : [])),
      )
      if (![...fonts].every((name) => isReadable(page.commonObjs.get(name))))
        throw new Error(`Page ${number} has a font that cannot be read.`)
      page.cleanup()
    }
  } finally {
    await shown.destroy()
  }
}

/**
 * The document as signers are shown it: written anew by the library that later writes the signed one. A file can hold
 * two versions of a page, or notes that only some programs show; this one holds what will stand above the signatures.
 * `BadFile` for one that can't be written anew, such as an encrypted one. Run it apart.
 */
export const rewritePdf = (upload: Uint8Array): Promise<Uint8Array> =>
  readingFile(async () => {
    const document = await PDFDocument.load(upload, { updateMetadata: false })
    await settleDocument(document)
    for (const page of document.getPages()) page.pushOperators(beginMarkedContent(LAST), endMarkedContent())
    const bytes = await document.save({ updateFieldAppearances: false })
    await needWholePages(bytes)
    return bytes
  })

/** The document as signers are shown it, with the places for their entries. `BadFile` as for `measurePdf`. */
export async function preparePdf(upload: Uint8Array): Promise<{ bytes: Uint8Array; pages: MeasuredPage[] }> {
  const bytes = await rewritePdf(upload)
  return { bytes, pages: await measurePdf(bytes) }
}
