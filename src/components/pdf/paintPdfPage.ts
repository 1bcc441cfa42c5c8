import type { PDFPageProxy } from 'pdfjs-dist'

export const MAX_RENDER_PIXELS = 7.5 * 1024 * 1024

export interface Size {
  width: number
  height: number
}

/** How large a page is shown in a box (`scale`) and drawn (`pixelScale`), as factors of its own size. */
export function fitPdfPage(page: Size, box: Size, zoom: number, pixelRatio: number) {
  const fit = Math.min(box.width / page.width, box.height / page.height)
  const scale = Math.max(fit * (zoom || 1), 0.01)
  const largest = Math.sqrt(MAX_RENDER_PIXELS / (page.width * page.height))
  return { scale, pixelScale: Math.min(scale * (pixelRatio || 1), largest) }
}

const wholePixels = (length: number) => Math.max(1, Math.floor(length))

/** Draws a page out of sight and then copies it to the canvas, which therefore is never blank or half drawn. */
export async function paintPdfPage(
  page: PDFPageProxy,
  canvas: HTMLCanvasElement,
  { box, zoom, signal }: { box: Size; zoom: number; signal: AbortSignal },
): Promise<void> {
  const size = page.getViewport({ scale: 1 })
  const { scale, pixelScale } = fitPdfPage(size, box, zoom, window.devicePixelRatio)
  const viewport = page.getViewport({ scale: pixelScale })
  const buffer = document.createElement('canvas')
  buffer.width = wholePixels(viewport.width)
  buffer.height = wholePixels(viewport.height)
  try {
    const task = page.render({ canvas: buffer, viewport, background: '#ffffff' })
    signal.addEventListener('abort', () => task.cancel())
    await task.promise
    signal.throwIfAborted()
    canvas.style.width = `${wholePixels(size.width * scale)}px`
    canvas.style.height = `${wholePixels(size.height * scale)}px`
    canvas.width = buffer.width
    canvas.height = buffer.height
    canvas.getContext('2d')?.drawImage(buffer, 0, 0)
  } finally {
    // Phones free a canvas's memory late, unless it is emptied.
    buffer.width = 0
    buffer.height = 0
  }
}
