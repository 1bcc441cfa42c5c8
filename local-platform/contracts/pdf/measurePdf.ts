import { getDocument, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { CONTRACT_MAX_PAGES } from '@protocol/contracts/formats'
import type { ContractPageSize } from '@protocol/contracts/records'
import { readingFile } from '../../ground/apart/BadFile'
import { PDFDocument } from './pdfLib'

export type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number]

/** A page as people see it: turned, cropped and scaled. */
export interface MeasuredPage extends ContractPageSize {
  /** From points of the page as it is seen, counted from its lower left corner, to the file's own coordinates. */
  toFile: Matrix
}

function measurePage(page: PDFPageProxy): MeasuredPage {
  const viewport = page.getViewport({ scale: 1 })
  const { width, height } = viewport
  if (![width, height].every((side) => Number.isFinite(side) && side > 0))
    throw new Error('A page has no size.')
  const inFile = (x: number, y: number) => viewport.convertToPdfPoint(x, height - y) as [number, number]
  const [[left, bottom], [rightX, rightY], [upX, upY]] = [inFile(0, 0), inFile(1, 0), inFile(0, 1)]
  return { width, height, toFile: [rightX - left, rightY - bottom, upX - left, upY - bottom, left, bottom] }
}

/**
 * Measures an upload with the engine that shows it to signers, so that both agree on every page. `BadFile` also for one
 * that could be shown but not signed, such as an encrypted one. Run it apart.
 */
export const measurePdf = (bytes: Uint8Array): Promise<MeasuredPage[]> => readingFile(() => measure(bytes))

async function measure(bytes: Uint8Array): Promise<MeasuredPage[]> {
  const writable = await PDFDocument.load(bytes, { updateMetadata: false })
  const shown = await getDocument({ data: new Uint8Array(bytes), isEvalSupported: false, verbosity: 0 })
    .promise
  const count = shown.numPages
  if (count < 1 || count > CONTRACT_MAX_PAGES || count !== writable.getPageCount())
    throw new Error('The document has no pages, too many, or damaged ones.')
  const pages = await Promise.all(Array.from({ length: count }, (_, index) => shown.getPage(index + 1)))
  return pages.map(measurePage)
}
