import { wait } from '@/lib/async/wait'

export const FIRST_FRAME_TIMEOUT_MS = 5000
export const EFFECT_POLL_INTERVAL_MS = 16
/** Keeps the probing element for a while: a track may stall when it loses its only viewer. */
const PROBE_VIDEO_LINGER_MS = 1000
const FRAMES_WANTED = 3

/** Returns how many pictures the element has shown so far. */
function countFrames(video: HTMLVideoElement): () => number {
  if (typeof video.requestVideoFrameCallback !== 'function')
    return () => (video.readyState >= video.HAVE_CURRENT_DATA ? FRAMES_WANTED : 0)
  let presented = 0
  const onFrame = () => {
    presented += 1
    if (presented < FRAMES_WANTED) video.requestVideoFrameCallback(onFrame)
  }
  video.requestVideoFrameCallback(onFrame)
  // A hidden page presents nothing, although its pictures play.
  return () => (document.hidden ? video.getVideoPlaybackQuality().totalVideoFrames : presented)
}

/** Whether a track really delivers pictures: a track that stands still is "live", too. */
export async function waitForFirstFrames(track: MediaStreamTrack, signal: AbortSignal): Promise<boolean> {
  if (typeof document === 'undefined' || typeof MediaStream === 'undefined') return true
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true })
  video.srcObject = new MediaStream([track])
  const framesSoFar = countFrames(video)
  let deadline = Date.now() + FIRST_FRAME_TIMEOUT_MS
  video.play().catch(() => (deadline = 0))
  while (framesSoFar() < FRAMES_WANTED && Date.now() < deadline && !signal.aborted)
    await wait(EFFECT_POLL_INTERVAL_MS, signal)
  const hasFrames = framesSoFar() >= FRAMES_WANTED && !signal.aborted
  void wait(hasFrames ? PROBE_VIDEO_LINGER_MS : 0, signal).then(() => {
    video.pause()
    video.srcObject = null
  })
  return hasFrames
}
