const BUFFER_AHEAD_SECONDS = 3
const BUFFER_WAIT_MS = 5000
/** The ready state from which a media element has data beyond its position. */
export const HAVE_FUTURE_DATA = 3
/** Buffered data that ends this close to the end of the file counts as reaching it. */
export const END_MARGIN_SECONDS = 0.25

type Buffered = Pick<HTMLMediaElement, 'readyState' | 'buffered' | 'currentTime' | 'duration'>

/** Whether a video or a sound can play on for some seconds, or to its end, without waiting for data. */
function isVideoBufferedAhead(media: Buffered | null, secondsAhead = BUFFER_AHEAD_SECONDS): boolean {
  if (!media || media.readyState < HAVE_FUTURE_DATA) return false
  const { buffered, currentTime, duration } = media
  const end = Number.isFinite(duration) ? duration - END_MARGIN_SECONDS : Infinity
  const needed = Math.min(currentTime + Math.max(0, secondsAhead), end)
  const ranges = Array.from({ length: buffered.length }, (_, index) => index)
  return ranges.some((range) => buffered.start(range) <= currentTime && buffered.end(range) >= needed)
}

/** Calls back once: when enough is buffered, or when that takes too long. The answer calls it off. */
export function waitForVideoBufferedAhead(media: HTMLMediaElement, onReady: () => void): () => void {
  const waiting = new AbortController()
  const cancel = () => {
    clearTimeout(timer)
    waiting.abort()
  }
  const finish = () => {
    cancel()
    onReady()
  }
  const check = () => isVideoBufferedAhead(media) && finish()
  const timer = setTimeout(finish, BUFFER_WAIT_MS)
  for (const name of ['canplay', 'progress', 'canplaythrough'])
    media.addEventListener(name, check, { signal: waiting.signal })
  check()
  return cancel
}

/** Whether a clip starts by itself: never twice, and never against a room that has paused it. */
export const shouldStartStageMedia = (facts: {
  shouldStart: boolean
  alreadyStarted: boolean
  canonicalPaused: boolean
}): boolean => facts.shouldStart && !facts.alreadyStarted && !facts.canonicalPaused

/** Whether the browser refused to play because the person has not touched the page yet. */
export const isAutoplayRefusal = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'NotAllowedError'
