import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { scratchFolder } from '../../../scripts/folders'

const PICTURES_PER_SECOND = 5
const PICTURES = 10

/** Brightness, blue and red difference, as video has its colors. */
type Color = readonly [y: number, u: number, v: number]
const FACE: Color = [178, 110, 150]
const SHIRT: Color = [84, 168, 140]

/**
 * Writes a short film of somebody who sways before a wall, which Chromium plays as its camera;
 * returns its path.
 */
export function writeCameraFile(width: number, height: number): string {
  const header = `YUV4MPEG2 W${width} H${height} F${PICTURES_PER_SECOND}:1 Ip A1:1 C420jpeg\n`
  const pictures = Array.from({ length: PICTURES }, (_, index) => {
    const sway = 0.04 * Math.sin((2 * Math.PI * index) / PICTURES)
    const plane = (channel: 0 | 1 | 2, step: number) => drawPlane(width / step, height / step, channel, sway)
    return [Buffer.from('FRAME\n'), plane(0, 1), plane(1, 2), plane(2, 2)]
  })
  const folder = scratchFolder('cameras')
  const file = join(folder, `${width}x${height}.y4m`)
  // Written under another name first, because another worker's browser may be reading the file.
  const draft = `${file}.${process.pid}`
  mkdirSync(folder, { recursive: true })
  writeFileSync(draft, Buffer.concat([Buffer.from(header), ...pictures.flat()]))
  renameSync(draft, file)
  return file
}

function drawPlane(width: number, height: number, channel: 0 | 1 | 2, sway: number): Uint8Array {
  return Uint8Array.from({ length: width * height }, (_, index) => {
    const x = ((index % width) - width / 2) / height
    return colorAt(x - sway, Math.floor(index / width) / height)[channel]
  })
}

/** Both in heights of the picture: `x` from its middle, `y` from its top. */
function colorAt(x: number, y: number): Color {
  if (Math.hypot(x / 0.17, (y - 0.42) / 0.21) < 1) return FACE
  if (Math.hypot(x / 0.42, (y - 1.05) / 0.4) < 1) return SHIRT
  return [140 - 50 * y, 134, 116]
}
