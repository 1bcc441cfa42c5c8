/** What the renderer of a recording leaves on the page whose clock it steps. */
interface VirtualClock {
  realDateNow?: () => number
  realSetTimeout?: (run: () => void, ms: number) => unknown
}

const virtualClock = () => (globalThis as { __vclock?: VirtualClock }).__vclock

/** Whether the page's clock and timers are stepped by a renderer. */
export const hasVirtualClock = (): boolean => virtualClock() !== undefined

/** The wall clock, also on a page whose own clock is stepped. */
export const realNow = (): number => virtualClock()?.realDateNow?.() ?? Date.now()

/** Runs after a time that has really passed, as time-outs of requests must. The answer calls it off. */
export function realTimeout(run: () => void, ms: number): () => void {
  const clock = virtualClock()
  if (!clock?.realSetTimeout) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  }
  let isWanted = true
  clock.realSetTimeout(() => isWanted && run(), ms)
  return () => void (isWanted = false)
}

/** Runs a request with a signal that aborts after a real time, or with the caller's own. */
export async function withRealDeadline<Result>(
  ms: number,
  outer: AbortSignal | undefined,
  request: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  outer?.throwIfAborted()
  const own = new AbortController()
  const follow = () => own.abort(outer?.reason)
  outer?.addEventListener('abort', follow)
  const callOff = realTimeout(() => own.abort(new DOMException('No answer in time', 'TimeoutError')), ms)
  try {
    return await request(own.signal)
  } finally {
    callOff()
    outer?.removeEventListener('abort', follow)
  }
}

/**
 * Waits a time that really passes; an abort ends the wait at once. Returns whether the whole time
 * has passed.
 */
export function realWait(ms: number, signal: AbortSignal): Promise<boolean> {
  if (signal.aborted) return Promise.resolve(false)
  return new Promise((resolve) => {
    const finish = () => {
      callOff()
      signal.removeEventListener('abort', finish)
      resolve(!signal.aborted)
    }
    const callOff = realTimeout(finish, ms)
    signal.addEventListener('abort', finish)
  })
}
