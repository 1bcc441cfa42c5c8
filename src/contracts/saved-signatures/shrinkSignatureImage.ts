import { SIGNATURE_IMAGE_MAX_BYTES } from '@protocol/contracts/savedSignatures'
import { drawAsPng, pngToBase64 } from '../core/signature/pngText'
import { fitOnPad } from '../core/signature/trimDrawing'

const SCALES = [1, 0.5, 0.25]

/** A picture as a PNG in base64 that is small enough to be saved. It is never enlarged. */
export async function shrinkSignatureImage(file: Blob): Promise<string> {
  const picture = await createImageBitmap(file)
  try {
    const { width, height } = fitOnPad(picture, 0, 1)
    for (const scale of SCALES) {
      const scaled = (length: number) => Math.max(1, Math.round(length * scale))
      const png = await drawAsPng(picture, { width: scaled(width), height: scaled(height) })
      if (png && png.size <= SIGNATURE_IMAGE_MAX_BYTES) return await pngToBase64(png)
    }
    throw new Error('image_too_large')
  } finally {
    picture.close()
  }
}
