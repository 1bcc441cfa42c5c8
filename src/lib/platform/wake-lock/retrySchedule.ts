export interface RetrySchedule {
  /** Runs the retry after the next delay, unless one is waiting or all delays are used up. */
  schedule: () => void
  /** Gives up the waiting retry; the delays used so far stay used. */
  cancel: () => void
  reset: () => void
}

/** A limited number of retries, each after its own delay. */
export function createRetrySchedule(delaysMs: readonly number[], retry: () => void): RetrySchedule {
  let used = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => {
    clearTimeout(timer)
    timer = undefined
  }
  return {
    schedule() {
      const delayMs = delaysMs[used]
      if (timer !== undefined || delayMs === undefined) return
      used += 1
      timer = setTimeout(() => {
        timer = undefined
        retry()
      }, delayMs)
    },
    cancel,
    reset() {
      cancel()
      used = 0
    },
  }
}
