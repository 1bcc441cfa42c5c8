import type { PDFDocumentProxy } from 'pdfjs-dist'
import { statusOf } from '@/lib/api/ApiError'
import { forceSecureUrl, mediaProxyHeaders, toMediaProxyUrl } from '@/lib/links/mediaUrls'
import { logger } from '@/lib/logging/logger'
import { loadPdfDocument } from '@/lib/pdf/loadPdfDocument'
import { describePdfLoadError, PdfConnectionError } from '@/lib/pdf/pdfErrors'
import { realWait } from '@/lib/time/realTime'

const PDF_LOAD_MAX_ATTEMPTS = 10
const RATE_LIMIT_BASE_DELAY_MS = 1500
const RATE_LIMIT_MAX_DELAY_MS = 270_000
const RECOVERY_BASE_DELAY_MS = 2000
const RECOVERY_MAX_DELAY_MS = 15_000

export interface PdfLoadFailure {
  message: string
  /** The network dropped; opening goes on by itself. */
  reconnecting: boolean
  isRateLimited: boolean
}

/** Between half and all of a doubling delay, so that a room's pages do not all come back at once. */
const backOffMs = (attempt: number, baseMs: number, maxMs: number) =>
  Math.round(Math.min(baseMs * 2 ** attempt, maxMs) * (0.5 + Math.random() / 2))

const isRateLimit = (error: unknown) => statusOf(error) === 429

function openOnce(address: string, quietRetry: boolean, life: AbortSignal): Promise<PDFDocumentProxy> {
  const url = forceSecureUrl(address)
  const loading = loadPdfDocument(
    {
      url: toMediaProxyUrl(url),
      httpHeaders: mediaProxyHeaders(url),
      disableRange: true,
      disableStream: true,
      disableAutoFetch: true,
      withCredentials: false,
    },
    { quietRetry },
  )
  life.addEventListener('abort', () => void loading.destroy())
  return loading.promise
}

async function openPatiently(open: () => Promise<PDFDocumentProxy>, life: AbortSignal) {
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await open()
    } catch (error) {
      if (life.aborted || !isRateLimit(error) || attempt + 1 >= PDF_LOAD_MAX_ATTEMPTS) throw error
      const ms = backOffMs(attempt, RATE_LIMIT_BASE_DELAY_MS, RATE_LIMIT_MAX_DELAY_MS)
      logger.warn(
        `[PdfCanvasViewer] Media proxy rate-limited (429); retrying in ${ms}ms (attempt ${attempt + 2}/${PDF_LOAD_MAX_ATTEMPTS}).`,
      )
      if (!(await realWait(ms, life))) throw error
    }
  }
}

/** Waits for this time, or until the browser is online again if that is sooner. */
async function waitForNetwork(ms: number, life: AbortSignal) {
  const waiting = new AbortController()
  const end = () => waiting.abort()
  window.addEventListener('online', end, { signal: waiting.signal })
  life.addEventListener('abort', end, { signal: waiting.signal })
  await realWait(ms, waiting.signal)
  end()
}

/**
 * Opens a PDF through rate limits and network drops; it stays open until `life` ends. Null when it cannot be opened.
 * Each attempt asks for the address again, whose signature may have been renewed.
 */
export async function openPdf(
  currentAddress: () => string,
  onFailure: (failure: PdfLoadFailure) => void,
  life: AbortSignal,
): Promise<PDFDocumentProxy | null> {
  for (let drops = 0; !life.aborted; drops += 1) {
    try {
      const pdf = await openPatiently(() => openOnce(currentAddress(), drops === 0, life), life)
      return life.aborted ? null : pdf
    } catch (error) {
      if (life.aborted) break
      logger.error('[PdfCanvasViewer] Failed to load PDF:', error)
      const reconnecting = error instanceof PdfConnectionError
      if (!reconnecting || drops === 0)
        onFailure({ message: describePdfLoadError(error), reconnecting, isRateLimited: isRateLimit(error) })
      if (!reconnecting) break
      await waitForNetwork(backOffMs(drops, RECOVERY_BASE_DELAY_MS, RECOVERY_MAX_DELAY_MS), life)
    }
  }
  return null
}
