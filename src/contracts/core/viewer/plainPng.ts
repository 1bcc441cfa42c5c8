const SIGNATURE_LENGTH = 8
/** A chunk's length, kind and checksum. */
const FRAME_LENGTH = 12
const DOTS = ['IHDR', 'IDAT', 'IEND']

/**
 * Keeps only a PNG's pixels. Browsers apply color rules from its other chunks, and the signed PDF
 * doesn't: a browser could show white paper where the PDF has words.
 */
export async function plainPng(image: Blob): Promise<Blob> {
  const bytes = await image.arrayBuffer()
  const kept = [bytes.slice(0, SIGNATURE_LENGTH)]
  for (let at = SIGNATURE_LENGTH; at + FRAME_LENGTH <= bytes.byteLength;) {
    const end = at + FRAME_LENGTH + new DataView(bytes).getUint32(at)
    const kind = String.fromCharCode(...new Uint8Array(bytes, at + 4, 4))
    if (DOTS.includes(kind)) kept.push(bytes.slice(at, end))
    at = end
  }
  return new Blob(kept, { type: image.type })
}
