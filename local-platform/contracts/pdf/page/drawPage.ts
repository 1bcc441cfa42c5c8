import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { evenOut } from './evenOut'
import { createSheet } from './openAsSigners'
import { packDots } from './packDots'

/** How fine a page is drawn, from the finest: prints well, is legible in print, is legible on a screen. */
const WAYS = [
  { dotsPerInch: 250, jpegQuality: 80 },
  { dotsPerInch: 200, jpegQuality: 75 },
  { dotsPerInch: 150, jpegQuality: 70 },
  { dotsPerInch: 110, jpegQuality: 60 },
]
const POINTS_PER_INCH = 72
/** Phones show no larger picture. */
const MAX_DOTS = 16_000_000
/**
 * Sides are multiples of this. The signers' program halves large pictures, and with an odd side it
 * would choose different dots at each place.
 */
const EVEN = 16
/** Bytes for each dot. A page that takes more may be a photo. */
const PLAIN = 0.1

/** With four shades of each color, small print stays legible and takes half the room. */
const FEW_SHADES = new Uint8Array(256).fill(73, 36, 128).fill(182, 128, 219).fill(255, 219)

/** A page as a picture. */
export interface DrawnPage {
  dots: Int32Array
  width: number
  height: number
  /** Dots for each point of the page, along it and up. */
  scales: [along: number, up: number]
  look: object
  data: Buffer
}

async function draw(
  shown: PDFDocumentProxy,
  page: PDFPageProxy,
  { dotsPerInch, jpegQuality }: (typeof WAYS)[number],
  hasFewShades = false,
): Promise<DrawnPage> {
  const viewport = page.getViewport({ scale: 1 })
  const finest = Math.sqrt(MAX_DOTS / viewport.width / viewport.height)
  const scale = Math.min(dotsPerInch / POINTS_PER_INCH, finest)
  const dotsFor = (length: number) => Math.max(1, Math.round((length * scale) / EVEN)) * EVEN
  const [width, height] = [dotsFor(viewport.width), dotsFor(viewport.height)]
  const scales: DrawnPage['scales'] = [width / viewport.width, height / viewport.height]
  const { canvas, context } = createSheet(shown, width, height)
  const transform = [scales[0], 0, 0, scales[1], 0, 0]
  await page.render({ canvas: null, canvasContext: context, viewport, transform }).promise
  const sheet = context.getImageData(0, 0, width, height)
  if (hasFewShades) sheet.data.forEach((part, index) => (sheet.data[index] = FEW_SHADES[part]!))
  const dots = new Int32Array(sheet.data.buffer, sheet.data.byteOffset, width * height)
  evenOut(dots, width)
  context.putImageData(sheet, 0, 0)
  const drawn = { dots, width, height, scales }
  const packed = packDots(dots, width)
  if (packed.data.length < dots.length * PLAIN) return { ...drawn, ...packed }
  const photo = canvas.encodeSync('jpeg', jpegQuality)
  if (photo.length > packed.data.length) return { ...drawn, ...packed }
  const look = { ColorSpace: 'DeviceRGB', BitsPerComponent: 8, Filter: 'DCTDecode' }
  return { ...drawn, look, data: photo }
}

/** Draws a page as its signers' program shows it, as finely as that many bytes allow. */
export async function drawPage(
  shown: PDFDocumentProxy,
  page: PDFPageProxy,
  mostBytes: number,
): Promise<DrawnPage> {
  let drawn = await draw(shown, page, WAYS[0]!)
  for (const way of WAYS.slice(1)) {
    if (drawn.data.length <= mostBytes) break
    drawn = await draw(shown, page, way)
  }
  return drawn
}

/** Draws a page in as little room as leaves it legible. A photo keeps its shades. */
export async function drawSmallPage(shown: PDFDocumentProxy, page: PDFPageProxy): Promise<DrawnPage> {
  const way = WAYS.at(-1)!
  const drawn = await draw(shown, page, way)
  return 'Filter' in drawn.look && drawn.look.Filter === 'DCTDecode' ? drawn : draw(shown, page, way, true)
}
