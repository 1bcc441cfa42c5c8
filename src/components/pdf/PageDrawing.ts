import type { PDFDocumentProxy } from 'pdfjs-dist'

export const MAX_RENDER_PIXELS = 7.5 * 1024 * 1024

interface Size {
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

/** A page that is drawn out of sight, so that the canvas on the screen is never blank or half drawn. */
export class PageDrawing {
  readonly #buffer = document.createElement('canvas')
  readonly #life = new AbortController()
  /** The page's size on the screen, once it is drawn. */
  readonly #drawn: Promise<Size>
  /** The page's own size, known before it is drawn. */
  readonly size: Promise<Size>

  constructor(pdf: PDFDocumentProxy, pageNumber: number, box: Size, zoom: number) {
    const page = pdf.getPage(pageNumber)
    this.size = page.then((content) => content.getViewport({ scale: 1 }))
    this.#drawn = Promise.all([page, this.size]).then(async ([content, size]) => {
      const { signal } = this.#life
      signal.throwIfAborted()
      const { scale, pixelScale } = fitPdfPage(size, box, zoom, window.devicePixelRatio)
      const viewport = content.getViewport({ scale: pixelScale })
      this.#buffer.width = wholePixels(viewport.width)
      this.#buffer.height = wholePixels(viewport.height)
      const task = content.render({ canvas: this.#buffer, viewport, background: '#ffffff' })
      signal.addEventListener('abort', () => task.cancel())
      await task.promise.finally(() => content.cleanup())
      return { width: wholePixels(size.width * scale), height: wholePixels(size.height * scale) }
    })
    // A failure is reported by `showOn`, if the page is ever shown.
    this.#drawn.catch(() => undefined)
  }

  /** Copies the page to a canvas as soon as it is drawn. */
  async showOn(canvas: HTMLCanvasElement): Promise<void> {
    const { width, height } = await this.#drawn
    this.#life.signal.throwIfAborted()
    canvas.style.width = `${width}px`
    canvas.style.height = `${height}px`
    canvas.width = this.#buffer.width
    canvas.height = this.#buffer.height
    canvas.getContext('2d')?.drawImage(this.#buffer, 0, 0)
  }

  /** Ends the drawing. Phones free a canvas's memory late, unless it is emptied. */
  discard(): void {
    this.#life.abort()
    this.#buffer.width = 0
    this.#buffer.height = 0
  }
}
