import type { EncoderConfiguration } from '../../tracks'

export interface LowStream {
  width: number
  height: number
  framerate?: number
  /** In kilobits per second. */
  bitrate?: number
}

export interface PictureEncoding {
  scaleDownBy: number
  frameRate: number | undefined
  maxKbps: number | undefined
}

interface Size {
  width?: number | undefined
  height?: number | undefined
}

/**
 * Without a server in the middle, each page encodes its picture once for every other one, and all of them may run on
 * one machine. So they share what one picture of 1280 × 720 with 30 frames takes. Only whole steps down are cheap: an
 * odd size somewhat above 640 × 480 takes the encoder ten times as long as one below.
 */
const ENCODED_PIXELS_A_SECOND = 1280 * 720 * 30

/** The full stream, of which each gets a little less when more people want it. */
export function encodeFull(
  captured: MediaTrackSettings,
  { width, height, frameRate, bitrateMax }: EncoderConfiguration,
  receivers: number,
): PictureEncoding {
  const scale = scaleFor(captured, { width, height })
  const pixels = ((captured.width ?? 0) * (captured.height ?? 0)) / scale ** 2
  const load = (pixels * (frameRate ?? captured.frameRate ?? 30) * receivers) / ENCODED_PIXELS_A_SECOND
  return { scaleDownBy: scale * Math.max(1, Math.ceil(Math.sqrt(load))), frameRate, maxKbps: bitrateMax }
}

/** The full stream of slides and text: they must stay readable, so more viewers get fewer frames of the same size. */
export function encodeDetail(
  captured: MediaTrackSettings,
  { width, height, frameRate = captured.frameRate ?? 30, bitrateMax }: EncoderConfiguration,
  receivers: number,
): PictureEncoding {
  const scaleDownBy = scaleFor(captured, { width, height })
  const pixels = ((captured.width ?? 0) * (captured.height ?? 0)) / scaleDownBy ** 2
  const affordable = Math.max(1, Math.floor(ENCODED_PIXELS_A_SECOND / (pixels * receivers)))
  return { scaleDownBy, frameRate: Math.min(frameRate, affordable), maxKbps: bitrateMax }
}

export const encodeLow = (captured: MediaTrackSettings, low: LowStream): PictureEncoding => ({
  scaleDownBy: scaleFor(captured, low),
  frameRate: low.framerate,
  maxKbps: low.bitrate,
})

/** A picture is only ever made smaller, and keeps its shape; a phone held upright may turn the sides around. */
function scaleFor(captured: Size, wanted: Size): number {
  const [longSide, shortSide] = sidesOf(captured)
  const [wantedLong, wantedShort] = sidesOf(wanted)
  if (!wantedLong || !wantedShort) return 1
  return Math.max(1, longSide / wantedLong, shortSide / wantedShort)
}

const sidesOf = ({ width = 0, height = 0 }: Size) =>
  [Math.max(width, height), Math.min(width, height)] as const
