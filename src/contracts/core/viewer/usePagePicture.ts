import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useEffectEvent, useState } from 'react'

const NEAR_VIEW_PX = 400
const MAX_PIXEL_RATIO = 2

/** Whether an element lies within a margin around the visible part of a scroll area, or of the window. */
export function useIsNearView(
  element: Element | null,
  root: Element | null,
  marginPx = NEAR_VIEW_PX,
): boolean {
  const [isNear, setIsNear] = useState(false)
  useEffect(() => {
    if (!element) return undefined
    const watcher = new IntersectionObserver((seen) => setIsNear(Boolean(seen.at(-1)?.isIntersecting)), {
      root,
      rootMargin: `${marginPx}px`,
    })
    watcher.observe(element)
    return () => watcher.disconnect()
  }, [element, root, marginPx])
  return isNear
}

/** Phones free a canvas's memory late, unless it is emptied. */
function free(canvas: HTMLCanvasElement) {
  canvas.width = 0
  canvas.height = 0
}

/** Draws out of sight, so that the old picture stays while a zoom or a resize makes a sharper one. */
async function paint(
  canvas: HTMLCanvasElement,
  pdf: PDFDocumentProxy,
  index: number,
  scale: number,
  life: AbortSignal,
) {
  const page = await pdf.getPage(index + 1)
  const buffer = document.createElement('canvas')
  try {
    life.throwIfAborted()
    const viewport = page.getViewport({ scale: scale * Math.min(devicePixelRatio || 1, MAX_PIXEL_RATIO) })
    buffer.width = Math.ceil(viewport.width)
    buffer.height = Math.ceil(viewport.height)
    const task = page.render({ canvas: buffer, viewport })
    life.addEventListener('abort', () => task.cancel())
    await task.promise
    life.throwIfAborted()
    canvas.width = buffer.width
    canvas.height = buffer.height
    canvas.getContext('2d')?.drawImage(buffer, 0, 0)
  } finally {
    free(buffer)
    page.cleanup()
  }
}

interface PagePicture {
  canvas: HTMLCanvasElement | null
  /** Null for a page far from the view: it frees the canvas. */
  pdf: PDFDocumentProxy | null
  index: number
  /** Screen pixels for each PDF point. While it is 0, nothing is drawn. */
  scale: number
  onPainted?: () => void
  onFailure?: () => void
}

/** Keeps one page of a PDF drawn on a canvas, and returns whether it is. */
export function usePagePicture({ canvas, pdf, index, scale, onPainted, onFailure }: PagePicture): boolean {
  const [isPainted, setIsPainted] = useState(false)
  const finish = useEffectEvent((didPaint: boolean) => {
    setIsPainted(didPaint)
    return didPaint ? onPainted?.() : onFailure?.()
  })
  useEffect(() => {
    if (!canvas || !pdf) return undefined
    return () => {
      free(canvas)
      setIsPainted(false)
    }
  }, [canvas, pdf, index])
  useEffect(() => {
    if (!canvas || !pdf || !scale) return undefined
    const life = new AbortController()
    paint(canvas, pdf, index, scale, life.signal).then(
      () => life.signal.aborted || finish(true),
      () => life.signal.aborted || finish(false),
    )
    return () => life.abort()
  }, [canvas, pdf, index, scale])
  return isPainted
}
