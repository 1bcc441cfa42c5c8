import type { Locator } from '@playwright/test'
import jsQR from 'jsqr'

/** Reads a QR code off the screen, as a phone's camera would; empty when nothing can be read. */
export async function scanQrCode(code: Locator): Promise<string> {
  const picture = (await code.screenshot()).toString('base64')
  const { width, height, pixels } = await code.page().evaluate(async (png) => {
    const image = new Image()
    image.src = `data:image/png;base64,${png}`
    await image.decode()
    const canvas = new OffscreenCanvas(image.width, image.height)
    const context = canvas.getContext('2d')!
    context.drawImage(image, 0, 0)
    const { data } = context.getImageData(0, 0, image.width, image.height)
    return { width: image.width, height: image.height, pixels: [...data] }
  }, picture)
  return jsQR(Uint8ClampedArray.from(pixels), width, height)?.data ?? ''
}
