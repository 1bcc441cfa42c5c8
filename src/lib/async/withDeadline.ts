/** What `withDeadline` returns when the time ran out first. */
export const TIMED_OUT = Symbol('timed out')

/**
 * Waits for work that cannot be cancelled, until the signal aborts; then it fails with the signal's reason. What the
 * work yields after that goes to `onLate`, and a late failure is dropped.
 */
export function untilAborted<Value>(
  work: Promise<Value>,
  signal: AbortSignal,
  onLate?: (value: Value) => unknown,
): Promise<Value> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(signal.reason)
    if (signal.aborted) giveUp()
    signal.addEventListener('abort', giveUp)
    void work
      .finally(() => signal.removeEventListener('abort', giveUp))
      .then((value) => (signal.aborted ? onLate?.(value) : resolve(value)))
      .catch(reject)
  })
}

/** Waits for work that may never settle, at most `ms`. What it yields later goes to `onLate`. */
export async function withDeadline<Value>(
  work: Promise<Value>,
  ms: number,
  onLate?: (value: Value) => unknown,
): Promise<Value | typeof TIMED_OUT> {
  const deadline = new AbortController()
  const timer = setTimeout(() => deadline.abort(TIMED_OUT), ms)
  try {
    return await untilAborted(work, deadline.signal, onLate)
  } catch (error) {
    if (error === TIMED_OUT) return TIMED_OUT
    throw error
  } finally {
    clearTimeout(timer)
  }
}
