import type { PDFDocumentProxy } from 'pdfjs-dist'
import {
  CONTRACT_FINAL_PDF_MAX_BYTES,
  CONTRACT_MAX_PAGES,
  CONTRACT_PDF_MAX_BYTES,
  isPdfBytes,
} from '@protocol/contracts/formats'
import type { ContractPageSize } from '@protocol/contracts/records'
import { recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { sha256Hex } from '../client/bytes'
import { loadContractPdf } from './loadContractPdf'

const LIMITS = {
  chosen: {
    bytes: CONTRACT_PDF_MAX_BYTES,
    pages: CONTRACT_MAX_PAGES,
    refusal: text('Choose a PDF up to 10 MiB.'),
  },
  finalArtifact: {
    bytes: CONTRACT_FINAL_PDF_MAX_BYTES,
    pages: Infinity,
    refusal: text('The signed PDF could not be read.'),
  },
}
type Limits = typeof LIMITS.chosen | typeof LIMITS.finalArtifact

const ENGINE_FAILURES = new Map<unknown, string>([
  ['PasswordException', text('This PDF needs a password. Upload an unlocked copy.')],
  ['InvalidPDFException', text('This PDF could not be read. Upload a valid PDF.')],
])

/** A PDF that has been opened once, with its digest and the size of each page as it is shown. */
export interface InspectedPdf {
  bytes: Uint8Array<ArrayBuffer>
  sha256: string
  pages: ContractPageSize[]
}

async function readBytes(file: Blob, limits: Limits) {
  const isAcceptable = file instanceof Blob && file.size > 0 && file.size <= limits.bytes
  const { name } = recordOf(file)
  if (!isAcceptable || (typeof name === 'string' && name && !/\.pdf$/i.test(name)))
    throw new Error(limits.refusal)
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (bytes.length !== file.size || !isPdfBytes(bytes)) throw new Error(text('This file is not a PDF.'))
  return bytes
}

async function measurePages(pdf: PDFDocumentProxy, limits: Limits, signal?: AbortSignal) {
  if (pdf.numPages < 1 || pdf.numPages > limits.pages) throw new Error(text('Use a PDF with 1 to 100 pages.'))
  const pages: ContractPageSize[] = []
  for (let number = 1; number <= pdf.numPages; number++) {
    signal?.throwIfAborted()
    const page = await pdf.getPage(number)
    const { width, height } = page.getViewport({ scale: 1 })
    pages.push({ width, height })
    page.cleanup()
  }
  return pages
}

/** Opens the file, measures it and closes it again. An abort waits for none of the three. */
async function openAndMeasure(bytes: Uint8Array, limits: Limits, signal?: AbortSignal) {
  const loading = loadContractPdf(bytes)
  const done = new AbortController()
  const aborted = new Promise<never>((_, reject) =>
    signal?.addEventListener('abort', reject, { signal: done.signal }),
  )
  try {
    return await Promise.race([loading.promise.then((pdf) => measurePages(pdf, limits, signal)), aborted])
  } catch (error) {
    const sentence = ENGINE_FAILURES.get(recordOf(error).name)
    throw sentence ? new Error(sentence) : error
  } finally {
    await Promise.race([loading.destroy(), aborted]).finally(() => done.abort())
  }
}

/**
 * Checks a PDF on this device before anything else happens to it. It fails with a sentence for the translator, or
 * with an "AbortError". A `finalArtifact` was written by the platform, and may be larger and longer.
 */
export async function inspectContractPdf(
  file: Blob,
  signal?: AbortSignal,
  { finalArtifact = false } = {},
): Promise<InspectedPdf> {
  const limits = finalArtifact ? LIMITS.finalArtifact : LIMITS.chosen
  try {
    signal?.throwIfAborted()
    const bytes = await readBytes(file, limits)
    const sha256 = await sha256Hex(bytes, signal)
    const pages = await openAndMeasure(bytes, limits, signal)
    signal?.throwIfAborted()
    return { bytes, sha256, pages }
  } catch (error) {
    throw signal?.aborted
      ? Object.assign(new Error('PDF inspection cancelled.'), { name: 'AbortError' })
      : error
  }
}
