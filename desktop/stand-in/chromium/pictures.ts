import { inflateSync } from 'node:zlib'
import type { Page } from 'playwright-core'

const RGB_WITH_ALPHA = 6

/** The first row of a PNG as blue, green, red and alpha, as the runtime hands out its pixels. */
export function readTopRow(png: Buffer): Buffer {
  const width = png.readUInt32BE(16)
  const channels = png[25] === RGB_WITH_ALPHA ? 4 : 3
  const packed: Buffer[] = []
  for (let at = 8; at < png.length; at += png.readUInt32BE(at) + 12) {
    const isPixels = png.toString('latin1', at + 4, at + 8) === 'IDAT'
    if (isPixels) packed.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)))
  }
  const [filter = 0, ...row] = inflateSync(Buffer.concat(packed)).subarray(0, 1 + width * channels)
  // In the first row, there are no pixels above, so the PNG filters only use the left neighbor.
  const share = { 1: 1, 3: 0.5, 4: 1 }[filter] ?? 0
  for (let at = channels; at < row.length; at += 1) {
    row[at] = ((row[at] ?? 0) + Math.floor((row[at - channels] ?? 0) * share)) & 255
  }
  const pixels = Array.from({ length: width }, (_, index) =>
    row.slice(index * channels, (index + 1) * channels),
  )
  return Buffer.from(pixels.flatMap(([red = 0, green = 0, blue = 0]) => [blue, green, red, 255]))
}

export interface Layer {
  png: Buffer
  x: number
  y: number
  width: number
  height: number
}

/** Lays pictures over each other, the later ones above. */
export async function stitch(desk: Page, size: { width: number; height: number }, layers: Layer[]) {
  const images = layers.map(
    ({ png, x, y, width, height }) =>
      `<img style="position:absolute;left:${x}px;top:${y}px;width:${width}px;height:${height}px" src="data:image/png;base64,${png.toString('base64')}">`,
  )
  await desk.setViewportSize(size)
  await desk.setContent(`<body style="margin:0">${images.join('')}</body>`)
  return desk.screenshot()
}

/** A plain picture for a screen or window that can be shared. */
export async function drawCard(desk: Page, name: string, color: string): Promise<Buffer> {
  await desk.setViewportSize({ width: 480, height: 270 })
  await desk.setContent(
    `<body style="margin:0;display:grid;place-items:center;height:100vh;background:${color};color:#fff;font:600 28px sans-serif">${name}</body>`,
  )
  return desk.screenshot({ type: 'jpeg', quality: 90 })
}
