import type { PDFDocumentLoadingTask, PDFDocumentProxy } from 'pdfjs-dist'
import { wait } from '../async/wait'
import { importSpare } from '../lazy/loadFailure'
import { pdfEngineFilesPath } from './engineFiles'
import { isPdfConnectionFailure, PdfConnectionError } from './pdfErrors'

type Engine = typeof import('pdfjs-dist')

/** What to open: an address, or the bytes of a file, which stay the caller's. */
export interface PdfSource {
  url?: string
  data?: Uint8Array | ArrayBuffer
  httpHeaders?: Record<string, string>
  withCredentials?: boolean
  disableRange?: boolean
  disableStream?: boolean
  disableAutoFetch?: boolean
  isEvalSupported?: boolean
}

export interface PdfLoading {
  promise: Promise<PDFDocumentProxy>
  /** Ends the loading, closes the document and its worker. Never fails. */
  destroy: () => Promise<void>
}

const QUIET_RETRY_MS = 1000

/** The "legacy" build also runs in older web views. The other one needs browsers of this year. */
async function loadEngine(): Promise<Engine> {
  return import('pdfjs-dist/legacy/build/pdf.mjs')
}

const startWorker = () => new Worker(new URL('./pdfWorkerEntry.ts', import.meta.url), { type: 'module' })

/** Loads the engine and its worker before a PDF is opened, which will report any failure. */
export function preloadPdfEngine(): void {
  importSpare(loadEngine).catch(() => {})
  const worker = startWorker()
  for (const lastWord of ['message', 'error']) worker.addEventListener(lastWord, () => worker.terminate())
}

/** The engine gives the bytes away to its worker, so it gets a copy: a retry needs them again. */
function copyBytes(data: Uint8Array | ArrayBuffer): Uint8Array {
  return new Uint8Array(data instanceof ArrayBuffer ? data.slice(0) : data)
}

function engineParameters(engine: Engine, source: PdfSource) {
  const files = new URL(pdfEngineFilesPath(engine.version), document.baseURI).href
  return {
    isEvalSupported: false,
    // Some browsers' own decoders apply color profiles within pictures, which can make words in
    // them invisible.
    isImageDecoderSupported: false,
    cMapUrl: `${files}cmaps/`,
    iccUrl: `${files}iccs/`,
    standardFontDataUrl: `${files}standard_fonts/`,
    wasmUrl: `${files}wasm/`,
    ...source,
    ...(source.data && { data: copyBytes(source.data) }),
  }
}

/** One attempt with a worker of its own, which ends with it. */
function startAttempt(engine: Engine, source: PdfSource): PdfLoading {
  const worker = startWorker()
  const workerFailure = new Promise<void>((resolve) => {
    worker.addEventListener('error', () => resolve(), { once: true })
  })
  let engineWorker: InstanceType<Engine['PDFWorker']>
  let task: PDFDocumentLoadingTask
  try {
    engineWorker = engine.PDFWorker.create({ port: worker })
    task = engine.getDocument({ ...engineParameters(engine, source), worker: engineWorker })
  } catch (error) {
    worker.terminate()
    throw error
  }

  const end = async () => {
    // After a failure, the worker never answers `destroy()`.
    await Promise.race([task.destroy().catch(() => {}), workerFailure])
    engineWorker.destroy()
    worker.terminate()
  }
  let ending: Promise<void> | undefined
  const destroy = () => (ending ??= end())

  const workerLost = workerFailure.then(() => {
    throw new PdfConnectionError()
  })
  const promise = Promise.race([task.promise, workerLost]).catch(async (error: unknown) => {
    await destroy()
    throw isPdfConnectionFailure(error) ? new PdfConnectionError() : error
  })
  return { promise, destroy }
}

/**
 * Opens a PDF for display. A lost connection is tried once more without a word, unless `quietRetry` is off;
 * `describePdfLoadError` turns whatever fails into a sentence.
 */
export function loadPdfDocument(source: PdfSource, { quietRetry = true } = {}): PdfLoading {
  const life = new AbortController()
  let current: PdfLoading | undefined

  const attempt = async () => {
    const engine = await loadEngine().catch((error: unknown) => {
      throw isPdfConnectionFailure(error) ? new PdfConnectionError() : error
    })
    life.signal.throwIfAborted()
    current = startAttempt(engine, source)
    return current.promise
  }
  const promise = attempt().catch(async (error: unknown) => {
    const canRetry = quietRetry && error instanceof PdfConnectionError && !life.signal.aborted
    if (!canRetry || !(await wait(QUIET_RETRY_MS, life.signal))) throw error
    return attempt()
  })
  const destroy = async () => {
    life.abort()
    await current?.destroy()
  }
  return { promise, destroy }
}
