/** The pad's size in pixels, whatever its size on the screen; also that of every drawn signature. */
export const PAD = { width: 640, height: 240 }
const MARGIN_PX = 12
const MAX_ENLARGEMENT = 4

interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** The smallest box around all pixels that are not fully transparent; null without any. */
export function findInk({ data, width }: Pick<ImageData, 'data' | 'width'>): Box | null {
  const ink = { left: Infinity, top: Infinity, right: -1, bottom: -1 }
  for (let pixel = 0; pixel * 4 < data.length; pixel++) {
    if (!data[pixel * 4 + 3]) continue
    ink.left = Math.min(ink.left, pixel % width)
    ink.right = Math.max(ink.right, pixel % width)
    ink.bottom = Math.floor(pixel / width)
    ink.top = Math.min(ink.top, ink.bottom)
  }
  if (ink.right < 0) return null
  return { x: ink.left, y: ink.top, width: ink.right - ink.left + 1, height: ink.bottom - ink.top + 1 }
}

/** Where a picture lies when it is centered on the pad, as large as a margin and a largest scale allow. */
export function fitOnPad(
  size: { width: number; height: number },
  marginPx = MARGIN_PX,
  mostScale = MAX_ENLARGEMENT,
): Box {
  const scale = Math.min(
    (PAD.width - 2 * marginPx) / size.width,
    (PAD.height - 2 * marginPx) / size.height,
    mostScale,
  )
  const [width, height] = [size.width * scale, size.height * scale]
  return { x: (PAD.width - width) / 2, y: (PAD.height - height) / 2, width, height }
}

/** The drawing on a pad, centered and enlarged, so that a small signature still fills its field. */
export function trimDrawing(pen: CanvasRenderingContext2D): HTMLCanvasElement {
  const ink = findInk(pen.getImageData(0, 0, PAD.width, PAD.height))
  if (!ink) return pen.canvas
  const trimmed = Object.assign(document.createElement('canvas'), PAD)
  const { x, y, width, height } = fitOnPad(ink)
  trimmed.getContext('2d')?.drawImage(pen.canvas, ink.x, ink.y, ink.width, ink.height, x, y, width, height)
  return trimmed
}
