/**
 * All timers of the main process use this, so that tests can move the time. Each call returns a
 * function that cancels the timer.
 */
export interface Clock {
  now: () => number
  after: (delayMs: number, run: () => void, options?: TimerOptions) => () => void
  every: (periodMs: number, run: () => void, options?: TimerOptions) => () => void
}

interface TimerOptions {
  /** False lets the process end while the timer still waits. */
  holdsProcess?: boolean
}

export const systemClock: Clock = {
  now: Date.now,
  after: (delayMs, run, options) => {
    const timer = setTimeout(run, delayMs)
    if (options?.holdsProcess === false) timer.unref()
    return () => clearTimeout(timer)
  },
  every: (periodMs, run, options) => {
    const timer = setInterval(run, periodMs)
    if (options?.holdsProcess === false) timer.unref()
    return () => clearInterval(timer)
  },
}
