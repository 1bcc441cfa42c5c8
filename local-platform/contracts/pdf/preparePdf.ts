import { readFile } from 'node:fs/promises'
import type { PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { CONTRACT_PDF_MAX_BYTES } from '@protocol/contracts/formats'
import { readingFile } from '../../ground/apart/BadFile'
import { type MeasuredPage, measurePdf } from './measurePdf'
import { drawPage, drawSmallPage } from './page/drawPage'
import { needWholePage } from './page/needWholePage'
import { openAsSigners } from './page/openAsSigners'
import { readyUpload } from './page/readyUpload'
import { WordWriter } from './page/WordWriter'
import { PDFDocument, PDFName } from './pdfLib'

/** Of all pictures together. The rest is for the words, and for pages that are added for signatures. */
const MAX_BYTES = 0.85 * CONTRACT_PDF_MAX_BYTES

async function writePictures(shown: PDFDocumentProxy, areSmall = false): Promise<Uint8Array> {
  const document = await PDFDocument.create({ updateMetadata: false })
  const { context } = document
  const words = new WordWriter(context)
  let room = MAX_BYTES
  for (let number = 1; number <= shown.numPages; number++) {
    const page = await shown.getPage(number)
    const drawn = areSmall
      ? await drawSmallPage(shown, page)
      : await drawPage(shown, page, room / (shown.numPages - number + 1))
    await needWholePage(page)
    room -= drawn.data.length
    const { width, height } = page.getViewport({ scale: 1 })
    const about = { Type: 'XObject', Subtype: 'Image', Width: drawn.width, Height: drawn.height }
    const picture = context.stream(drawn.data, { ...about, Interpolate: true, ...drawn.look })
    const lists = { XObject: { Page: context.register(picture) }, Font: { Words: words.font } }
    const drawing = `${await words.write(page, drawn)}\nq ${width} 0 0 ${height} 0 0 cm /Page Do Q`
    const { node } = document.addPage([width, height])
    node.set(PDFName.of('Resources'), context.obj(lists))
    node.set(PDFName.of('Contents'), context.register(context.flateStream(drawing)))
    page.cleanup()
  }
  words.end()
  return document.save()
}

/**
 * The document as signers are shown it: a picture of each page, with its words behind it. Nothing else of the upload is kept.
 * Programs can draw the same file differently, and its author could have had other terms above the signatures than the signers
 * had read. `BadFile` for one that cannot be drawn, such as an encrypted one. Run it apart.
 */
export const rewritePdf = (upload: Uint8Array): Promise<Uint8Array> =>
  readingFile(async () => {
    const shown = await openAsSigners(await readyUpload(upload))
    try {
      const written = await writePictures(shown)
      // As with a hundred pages of small print.
      return written.length > CONTRACT_PDF_MAX_BYTES ? await writePictures(shown, true) : written
    } finally {
      await shown.destroy()
    }
  })

/** The same for a stored upload, by its path: handing over a large file blocks the platform. */
export const rewritePdfAt = (path: string): Promise<Uint8Array> =>
  readingFile(async () => rewritePdf(await readFile(path)))

/** The document as signers are shown it, with the places for their entries. `BadFile` as for `measurePdf`. */
export async function preparePdf(upload: Uint8Array): Promise<{ bytes: Uint8Array; pages: MeasuredPage[] }> {
  // Refuses a document of too many pages before any is drawn.
  await measurePdf(upload)
  const bytes = await rewritePdf(upload)
  return { bytes, pages: await measurePdf(bytes) }
}
