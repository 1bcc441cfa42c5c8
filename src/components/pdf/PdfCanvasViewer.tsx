import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { forceSecureUrl, mediaUrlIdentity } from '@/lib/links/mediaUrls'
import { logger } from '@/lib/logging/logger'
import { cn } from '@/lib/look/classNames'
import { useElementSize } from '@/lib/look/useElementSize'
import { openPdf, type PdfLoadFailure } from './openPdf'
import { PageDrawing } from './PageDrawing'
import { PdfPageText } from './PdfPageText'

const RENDER_FAILED = text('Failed to render presentation page.')

const drawingKey = (...facts: [page: number, zoom: number, width: number, height: number]) => facts.join()

export interface PdfCanvasViewerProps {
  fileUrl: string
  /** Counts from 1, and is kept within the document. */
  pageNumber?: number
  /** A factor over the size that fits the box. */
  zoom?: number
  panX?: number
  panY?: number
  /** Draws the next page ahead of time, so that it appears at once. */
  drawsAhead?: boolean
  className?: string
  ariaLabel?: string
  /** After the first page of a document is on the screen. */
  onLoaded?: (pageCount: number) => void
  /** After every drawing, with the page that it shows. */
  onPainted?: (pageNumber: number) => void
  /** Width by height of the page that is about to be drawn. */
  onPageAspect?: (aspect: number) => void
  /** The message is for the translator. */
  onError?: (message: string, details?: { reconnecting: boolean }) => void
}

/** Keeps the file of an address open. A new signature on the same file does not open it again. */
function useOpenPdf(fileUrl: string, onError: PdfCanvasViewerProps['onError']) {
  const [opened, setOpened] = useState<{ key: string; pdf?: PDFDocumentProxy; limitedUrl?: string }>()
  const [reloads, setReloads] = useState(0)
  const key = `${reloads} ${mediaUrlIdentity(forceSecureUrl(fileUrl))}`
  const current = opened?.key === key ? opened : undefined
  // If the server limited the requests until the end, a new signature is worth another try.
  if (current?.limitedUrl && current.limitedUrl !== fileUrl) setReloads(reloads + 1)

  const currentAddress = useEffectEvent(() => fileUrl)
  const fail = useEffectEvent(({ message, reconnecting, isRateLimited }: PdfLoadFailure) => {
    setOpened({ key, limitedUrl: isRateLimited ? fileUrl : undefined })
    onError?.(message, { reconnecting })
  })
  useEffect(() => {
    if (!currentAddress()) return undefined
    const life = new AbortController()
    void openPdf(
      () => currentAddress(),
      (failure) => fail(failure),
      life.signal,
    ).then((pdf) => pdf && setOpened({ key, pdf }))
    return () => {
      life.abort()
      setOpened(undefined)
    }
  }, [key])

  return { pdf: current?.pdf, hasFailed: !fileUrl || (!!current && !current.pdf) }
}

/** One page of a PDF, fitted into its box. The last page stays on the screen until the next one is complete. */
export function PdfCanvasViewer(props: PdfCanvasViewerProps) {
  const {
    fileUrl,
    pageNumber = 1,
    zoom = 1,
    panX = 0,
    panY = 0,
    drawsAhead = false,
    className,
    ariaLabel,
  } = props
  const t = useTranslation()
  const [{ width, height }, boxRef] = useElementSize()
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const { pdf, hasFailed } = useOpenPdf(fileUrl, props.onError)
  const page = Math.min(Math.max(1, Math.floor(pageNumber) || 1), pdf?.numPages ?? 1)

  const drawing = drawingKey(page, zoom, width, height)
  const [done, setDone] = useState<{ pdf: PDFDocumentProxy; drawing: string; state: 'ready' | 'error' }>()
  const [shown, setShown] = useState<{ pdf: PDFDocumentProxy; page: number }>()
  const tellAspect = useEffectEvent((aspect: number) => props.onPageAspect?.(aspect))
  const finish = useEffectEvent((drawn: PDFDocumentProxy, state: 'ready' | 'error') => {
    setDone({ pdf: drawn, drawing, state })
    if (state === 'error') return props.onError?.(RENDER_FAILED)
    setShown({ pdf: drawn, page })
    if (shown?.pdf !== drawn) props.onLoaded?.(drawn.numPages)
    return props.onPainted?.(page)
  })

  const ahead = useRef<{ key: string; next: PageDrawing }>(null)
  useEffect(
    () => () => {
      ahead.current?.next.discard()
      ahead.current = null
    },
    [pdf],
  )
  useEffect(() => {
    const canvas = canvasRef.current
    if (!pdf || !canvas || width === 0 || height === 0) return undefined
    const draw = (number: number) => new PageDrawing(pdf, number, { width, height }, zoom)
    const prepared = ahead.current
    ahead.current = null
    const current = prepared?.key === drawingKey(page, zoom, width, height) ? prepared.next : draw(page)
    if (current !== prepared?.next) prepared?.next.discard()

    let isWanted = true
    const paint = async () => {
      const size = await current.size
      if (isWanted) tellAspect(size.width / size.height)
      await current.showOn(canvas)
      current.discard()
      finish(pdf, 'ready')
      if (drawsAhead && page < pdf.numPages)
        ahead.current = { key: drawingKey(page + 1, zoom, width, height), next: draw(page + 1) }
    }
    paint().catch((error: unknown) => {
      if (!isWanted) return
      logger.error('[PdfCanvasViewer] Failed to render page:', error)
      finish(pdf, 'error')
    })
    return () => {
      isWanted = false
      current.discard()
    }
  }, [pdf, page, zoom, width, height, drawsAhead])

  const paintState = done && done.pdf === pdf && done.drawing === drawing ? done.state : 'loading'
  const isShown = !!shown && shown.pdf === pdf
  const label = isShown
    ? t('Presentation page {page} of {count}', { page: shown.page, count: shown.pdf.numPages })
    : t('Loading presentation page')
  return (
    <div
      ref={boxRef}
      data-pdf-render-state={hasFailed ? 'error' : paintState}
      className={cn('relative size-full overflow-hidden', className)}
    >
      <canvas
        ref={canvasRef}
        role="img"
        aria-label={ariaLabel ?? label}
        className={cn('absolute top-1/2 left-1/2 max-w-none', !isShown && 'invisible')}
        style={{ translate: `calc(${panX}px - 50%) calc(${panY}px - 50%)` }}
      />
      {shown && <PdfPageText {...shown} />}
    </div>
  )
}
