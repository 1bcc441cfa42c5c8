/*
 * Waits a grace period after a track's ended event and then asks the track itself whether it is
 * live. A live track is only reported; a dead one is detached first and then torn down, so the
 * teardown cannot run twice. Detaching clears the pending timer and drops the listeners together.
 */
import { logger } from '@/lib/logging/logger'

const END_GRACE_MS = 250

type Interruption = 'mute' | 'unmute' | 'unmute-after-ended' | 'ended-recovered'

/**
 * Runs the teardown once when a capture has really ended; a short interruption is only reported.
 * Returns the function that detaches it.
 */
export function watchScreenCaptureLifecycle(
  track: MediaStreamTrack | null | undefined,
  teardown: () => unknown,
  {
    onInterruption,
    graceMs = END_GRACE_MS,
  }: { onInterruption?: (kind: Interruption) => void; graceMs?: number } = {},
): () => void {
  const watching = new AbortController()
  let grace: ReturnType<typeof setTimeout> | undefined
  const detach = () => {
    clearTimeout(grace)
    watching.abort()
  }
  const hasEnded = () => track?.readyState !== 'live'
  const afterGrace = async () => {
    if (!hasEnded()) return onInterruption?.('ended-recovered')
    detach()
    try {
      await teardown()
    } catch (error) {
      logger.error('[screenCaptureLifecycle] screen-share teardown rejected:', error)
    }
  }
  const on = (event: string, listener: () => void) =>
    track?.addEventListener(event, listener, { signal: watching.signal })
  on('ended', () => {
    clearTimeout(grace)
    grace = setTimeout(afterGrace, graceMs)
  })
  on('mute', () => onInterruption?.('mute'))
  on('unmute', () => {
    // An unmute cancels the pending teardown only while the track reads live, and then no
    // ended-recovered follows. Otherwise the timer keeps running.
    if (!hasEnded()) clearTimeout(grace)
    onInterruption?.(hasEnded() ? 'unmute-after-ended' : 'unmute')
  })
  return detach
}
