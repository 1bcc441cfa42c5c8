/**
 * A signal that aborts with the caller's own one or after a time limit, whichever comes first; null sets no limit.
 * (`AbortSignal.any` is missing in browsers that many phones still have.)
 */
export function limitSignal(
  signal: AbortSignal | undefined,
  timeoutMs: number | null,
): AbortSignal | undefined {
  if (timeoutMs === null) return signal
  const limit = AbortSignal.timeout(timeoutMs)
  if (!signal) return limit
  const either = new AbortController()
  for (const source of [signal, limit]) {
    const abort = () => either.abort(source.reason)
    if (source.aborted) abort()
    else source.addEventListener('abort', abort, { signal: either.signal })
  }
  return either.signal
}
