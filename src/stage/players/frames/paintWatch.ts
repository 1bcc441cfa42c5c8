import type { AnyTrack } from '@/realtime/local-media/surfaces/trackTools'
import { hasFrame, hasVisiblePicture, onEachFrame, showsTrack } from './videoFrames'

/** After this time even a dark camera picture counts as real. */
const COVER_PATIENCE_MS = 2500
const COVER_PAUSED_START_MS = 1500
export const COVER_MAX_WAIT_MS = 8000
const COVER_CHECK_MIN_WIDTH_PX = 64
const COVER_RECHECK_MS = 5000
const COVER_RECHECK_FAILURES = 3
/** Reading pixels is slow, so all tiles together do it no more often than this. */
const SAMPLING_GAP_MS = 150

/** The tracks whose picture has been judged real. A player of such a track starts without a cover. */
export const paintedTracks = new WeakSet<object>()

let sampledAt = -Infinity

function maySample(): boolean {
  if (performance.now() - sampledAt < SAMPLING_GAP_MS) return false
  sampledAt = performance.now()
  return true
}

interface PaintWatch {
  video: HTMLVideoElement
  track: AnyTrack
  signal: AbortSignal
}

const hasFrameOf = ({ video, track }: PaintWatch) => hasFrame(video) && showsTrack(video, track)

/** Calls back once the video has moved and shows something. A shared screen may be dark from the start. */
export function awaitFirstPaint(watch: PaintWatch, isScreen: boolean, onPainted: () => void) {
  const { video, signal } = watch
  const startedAt = performance.now()
  const check = () => {
    const mayBeDark = isScreen || performance.now() - startedAt > COVER_PATIENCE_MS
    if (!video.paused && hasFrameOf(watch) && (mayBeDark || hasVisiblePicture(video))) onPainted()
  }
  onEachFrame(video, check, signal, 200)
  // A still screen sends no second frame, and a paused video none. So the timer checks them.
  const timer = setInterval(() => {
    if (isScreen) check()
    // On a slow connection there may be no frame yet. Then the cover stays.
    if (video.paused && hasFrame(video) && performance.now() - startedAt > COVER_PAUSED_START_MS) onPainted()
  }, 400)
  signal.addEventListener('abort', () => clearInterval(timer))
}

/** Looks at a camera's picture now and then, and calls back when one that was real has been gone for a while. */
export function watchForLostPicture(watch: PaintWatch, onLost: () => void) {
  const { video, track, signal } = watch
  let failures = 0
  const recheck = (isFirst: boolean) => {
    const needsPixels = hasFrameOf(watch) && video.videoWidth >= COVER_CHECK_MIN_WIDTH_PX
    if (document.hidden || (needsPixels && !isFirst && !maySample())) return
    if (needsPixels ? hasVisiblePicture(video) : hasFrameOf(watch)) {
      paintedTracks.add(track)
      failures = 0
    } else if (paintedTracks.has(track) && !isFirst && ++failures >= COVER_RECHECK_FAILURES) {
      paintedTracks.delete(track)
      onLost()
    }
  }
  const recheckAfter = (delayMs: number) =>
    setTimeout(() => {
      timer = recheckAfter(COVER_RECHECK_MS)
      recheck(false)
    }, delayMs)
  let timer = recheckAfter(Math.random() * COVER_RECHECK_MS)
  signal.addEventListener('abort', () => clearTimeout(timer))
  if (!paintedTracks.has(track)) recheck(true)
}
