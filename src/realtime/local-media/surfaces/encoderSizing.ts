import type { EncoderConfiguration } from '@/realtime/media/tracks'

const BITRATES = {
  fullHd: { bitrateMin: 2_080, bitrateMax: 4_780 },
  hd: { bitrateMin: 1_200, bitrateMax: 3_000 },
  small: { bitrateMin: 600, bitrateMax: 1_800 },
}

function bitratesFor(pixels: number) {
  if (pixels >= 1920 * 1080) return BITRATES.fullHd
  return pixels >= 1280 * 720 ? BITRATES.hd : BITRATES.small
}

interface EncoderWish {
  /** The size of the source. */
  width?: number | undefined
  height?: number | undefined
  frameRate?: number
  maxLongEdge?: number
  /** Sets no size for an unknown or small source: a size would turn a phone's picture sideways. */
  bitrateOnlyWhenUnknown?: boolean
  /** Never scales a small source up. */
  sizeToSource?: boolean
}

/** How a camera is sent: in the shape of its source, with the bitrate that its size needs. */
export function computeEncoderConfig(wish: EncoderWish): EncoderConfiguration {
  const { width = 0, height = 0, frameRate = 30, maxLongEdge = 1280 } = wish
  const isKnown = width > 0 && height > 0
  const longEdge = Math.max(width, height)
  if (wish.bitrateOnlyWhenUnknown && (!isKnown || longEdge <= maxLongEdge))
    return { frameRate, ...BITRATES.small }
  if (!isKnown) return { width: 1280, height: 720, frameRate, ...BITRATES.hd }
  const scale = (wish.sizeToSource ? Math.min(maxLongEdge, longEdge) : maxLongEdge) / longEdge
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
  return { ...size, frameRate, ...bitratesFor(size.width * size.height) }
}
