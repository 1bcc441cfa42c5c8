import { canReadDrawings } from './canReadDrawings'

/** A PNG as base64, the form in which saved signatures travel. */
export async function pngToBase64(png: Blob): Promise<string> {
  const bytes = new Uint8Array(await png.arrayBuffer())
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
}

/** The PNG of a saved signature. */
export const pngFromBase64 = (image: string): Blob =>
  new Blob([Uint8Array.from(atob(image), (character) => character.charCodeAt(0))], { type: 'image/png' })

/**
 * Draws a picture into a box on a clear canvas, and returns the canvas as a PNG; null where the
 * browser hides it.
 */
export async function drawAsPng(
  picture: ImageBitmap,
  size: { width: number; height: number },
  { x, y, width, height } = { x: 0, y: 0, ...size },
): Promise<Blob | null> {
  if (!canReadDrawings()) return null
  const canvas = Object.assign(document.createElement('canvas'), size)
  const pen = canvas.getContext('2d')
  if (pen) pen.imageSmoothingQuality = 'high'
  pen?.drawImage(picture, x, y, width, height)
  return new Promise((resolve) => canvas.toBlob(resolve, 'image/png'))
}
