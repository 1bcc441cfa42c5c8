import { onTestFinished } from 'vitest'
import { openAsSigners } from '../pdf/page/openAsSigners'

/** The dots of each page, as the program draws them that shows documents to their signers. */
export async function drawPages(data: Uint8Array): Promise<Uint8ClampedArray[]> {
  const shown = await openAsSigners(data)
  onTestFinished(() => shown.destroy())
  const factory = shown.canvasFactory as {
    create: (...size: number[]) => { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D }
  }
  const pages: Uint8ClampedArray[] = []
  for (let number = 1; number <= shown.numPages; number++) {
    const page = await shown.getPage(number)
    const viewport = page.getViewport({ scale: 1 })
    const { canvas, context } = factory.create(viewport.width, viewport.height)
    await page.render({ canvas, canvasContext: context, viewport }).promise
    pages.push(context.getImageData(0, 0, viewport.width, viewport.height).data)
  }
  return pages
}

/** How many of the dots of two pages are clearly different: a picture is not quite as sharp as text. */
export function countChanges(before: Uint8ClampedArray, after: Uint8ClampedArray, least = 60): number {
  if (before.length !== after.length) return Infinity
  return before.filter((part, index) => Math.abs(part - after[index]!) > least).length
}
