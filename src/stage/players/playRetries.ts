/** The waits between attempts, which come 0.5, 1, 2, 3.5, 5.5 and 8 seconds after the failure. */
const RETRY_WAITS_MS = [500, 500, 1000, 1500, 2000, 2500]

/**
 * Tries now, and again with growing waits until `attempt` succeeds; returns the function that stops
 * trying.
 */
export function playWithRetries(attempt: (retries: number) => boolean): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const run = (retries: number) => {
    const waitMs = RETRY_WAITS_MS[retries]
    if (!attempt(retries) && waitMs) timer = setTimeout(() => run(retries + 1), waitMs)
  }
  run(0)
  return () => clearTimeout(timer)
}

const HAVE_FUTURE_DATA = 3

/** Plays at once, and once more when the element can play; returns the function that cancels. */
export function playWhenReady(
  media: HTMLMediaElement,
  { onFailure }: { onFailure?: (error: unknown, isRetry: boolean) => void } = {},
): () => void {
  const wanted = new AbortController()
  const { signal } = wanted
  const attempt = async (isRetry: boolean) => {
    try {
      if (!signal.aborted) await media.play()
    } catch (error) {
      if (signal.aborted) return
      onFailure?.(error, isRetry)
      if (isRetry) return
      if (media.readyState >= HAVE_FUTURE_DATA) queueMicrotask(() => void attempt(true))
      else media.addEventListener('canplay', () => void attempt(true), { once: true, signal })
    }
  }
  void attempt(false)
  return () => wanted.abort()
}
