import type { Pcm } from '@protocol/room/translation'

/** Samples from -1 to 1 as signed 16-bit little-endian numbers, in a buffer of their own. */
export function encodePcm(samples: Float32Array): ArrayBuffer {
  const bytes = new DataView(new ArrayBuffer(samples.length * 2))
  samples.forEach((sample, index) => {
    const clamped = Math.max(-1, Math.min(1, sample))
    bytes.setInt16(index * 2, clamped * (clamped < 0 ? 32_768 : 32_767), true)
  })
  return bytes.buffer
}

/** Reads what `encodePcm` has written. An odd last byte is left out. */
export function decodePcm(pcm: Pcm): Float32Array<ArrayBuffer> {
  const bytes = ArrayBuffer.isView(pcm)
    ? new DataView(pcm.buffer, pcm.byteOffset, pcm.byteLength)
    : new DataView(pcm)
  return new Float32Array(bytes.byteLength >> 1).map((_, index) => bytes.getInt16(index * 2, true) / 32_768)
}

/** The effective value of a stretch of sound. */
export const loudnessOf = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / (samples.length || 1))
