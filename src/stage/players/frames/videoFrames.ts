import { clamp } from '@/lib/numbers'
import { type AnyTrack, readSafely, toMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import { isPositive } from '../../geometry/boxes'

const PROBE = { width: 16, height: 9 }
const BLACK_BELOW = { meanLuma: 4, brightestLuma: 14 }
const OPAQUE_FROM_ALPHA = 200
const COPY_LONG_SIDE_PX = { least: 160, most: 1280 }

let probe: CanvasRenderingContext2D | null = null

export const hasFrame = (video: HTMLVideoElement) => video.readyState >= 2 && video.videoWidth > 0

/** Whether the element plays this very track, and not the one before it. */
export function showsTrack({ srcObject }: HTMLVideoElement, track: AnyTrack | null | undefined): boolean {
  const wanted = toMediaStreamTrack(track)
  return (
    !wanted ||
    (srcObject instanceof MediaStream && srcObject.getVideoTracks().some(({ id }) => id === wanted.id))
  )
}

/** The brightness of the picture at a few points; null when it cannot be read. */
const sampleLumas = (video: HTMLVideoElement) =>
  readSafely(() => {
    probe ??= Object.assign(document.createElement('canvas'), PROBE).getContext('2d', {
      willReadFrequently: true,
    })
    if (!probe) return null
    probe.clearRect(0, 0, PROBE.width, PROBE.height)
    probe.drawImage(video, 0, 0, PROBE.width, PROBE.height)
    const { data } = probe.getImageData(0, 0, PROBE.width, PROBE.height)
    return Array.from({ length: data.length / 4 }, (_, pixel) => {
      const [red = 0, green = 0, blue = 0, alpha = 0] = data.subarray(pixel * 4, pixel * 4 + 4)
      return alpha < OPAQUE_FROM_ALPHA ? 0 : 0.299 * red + 0.587 * green + 0.114 * blue
    })
  })

/** Whether anything at all can be seen in the current frame. */
export const hasVisiblePicture = (video: HTMLVideoElement) =>
  hasFrame(video) && !!sampleLumas(video)?.some((luma) => luma >= BLACK_BELOW.brightestLuma)

export function isBlackFrame(video: HTMLVideoElement): boolean {
  const lumas = sampleLumas(video)
  if (!lumas) return false
  const mean = lumas.reduce((total, luma) => total + luma, 0) / lumas.length
  return mean < BLACK_BELOW.meanLuma && Math.max(...lumas) < BLACK_BELOW.brightestLuma
}

/** Copies a frame at the resolution that the canvas is shown in; returns whether it drew. */
export function drawFrameToCanvas(
  canvas: HTMLCanvasElement | null,
  source: CanvasImageSource | null,
  sourceWidth: number,
  sourceHeight: number,
): boolean {
  if (!canvas || !source || !isPositive(sourceWidth) || !isPositive(sourceHeight)) return false
  const shown = Math.round(
    Math.max(canvas.clientWidth, canvas.clientHeight) * (window.devicePixelRatio || 1) * 1.5,
  )
  const longSide = clamp(shown || Infinity, COPY_LONG_SIDE_PX.least, COPY_LONG_SIDE_PX.most)
  const scale = Math.min(1, longSide / Math.max(sourceWidth, sourceHeight))
  const size = {
    width: Math.max(1, Math.round(sourceWidth * scale)),
    height: Math.max(1, Math.round(sourceHeight * scale)),
  }
  return !!readSafely(() => {
    const context = canvas.getContext('2d')
    if (!context) return false
    let picture = source
    if (canvas.width !== size.width || canvas.height !== size.height) {
      // Resizing clears the canvas. Draw the frame elsewhere first, since drawing may fail.
      const scratch = Object.assign(document.createElement('canvas'), size)
      scratch.getContext('2d')?.drawImage(source, 0, 0, size.width, size.height)
      Object.assign(canvas, size)
      picture = scratch
    }
    context.drawImage(picture, 0, 0, size.width, size.height)
    return true
  })
}

/** Calls back at each new frame until the signal aborts. Some browsers need a timer for it. */
export function onEachFrame(video: HTMLVideoElement, onFrame: () => void, signal: AbortSignal, pollMs = 100) {
  let seenTime = video.currentTime
  let presentedAt = -Infinity
  const awaitFrame = () =>
    video.requestVideoFrameCallback?.(() => {
      if (signal.aborted) return
      presentedAt = performance.now()
      awaitFrame()
      onFrame()
    })
  const timer = setInterval(() => {
    const hasMoved = video.currentTime !== seenTime
    seenTime = video.currentTime
    if (hasMoved && hasFrame(video) && performance.now() - presentedAt > pollMs * 2) onFrame()
  }, pollMs)
  signal.addEventListener('abort', () => clearInterval(timer))
  awaitFrame()
}
