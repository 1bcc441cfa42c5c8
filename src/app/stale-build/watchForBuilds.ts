/*
 * Runs one guarded check from several triggers: a timer after a minute, another every ten minutes,
 * and events that suggest the person is back. A check that finds a newer build hands it to the
 * callback, again on each later check, so the receiver must cope with repeats. The returned
 * function stops the timers, the listeners and a request under way.
 */
import { logger } from '@/lib/logging/logger'
import { fetchBuildInfo, readNewerBuild, type BuildInfo } from './buildInfo'

const FIRST_CHECK_MS = 60_000
const CHECK_EVERY_MS = 600_000

/** Asks for a newer build now and then, and whenever the person comes back to the page. */
export function watchForBuilds(onNewerBuild: (build: BuildInfo) => void): () => void {
  const session = new AbortController()
  const { signal } = session
  // Focus and visibility often change together; the flag lets the second trigger return while the
  // first one's request runs.
  let isChecking = false

  const check = async () => {
    if (document.visibilityState === 'hidden' || isChecking) return
    isChecking = true
    try {
      const newer = readNewerBuild(await fetchBuildInfo(signal))
      if (newer && !signal.aborted) onNewerBuild(newer)
    } catch (error) {
      if (signal.aborted) return
      logger.debug(
        '[BuildUpdateNotifier] Build check skipped:',
        error instanceof Error ? error.message : error,
      )
    } finally {
      isChecking = false
    }
  }
  const onEvent = () => void check()
  const onAppState = (event: Event) => {
    if ((event as CustomEvent<{ isActive?: boolean } | null>).detail?.isActive === true) void check()
  }

  const first = setTimeout(onEvent, FIRST_CHECK_MS)
  const repeated = setInterval(onEvent, CHECK_EVERY_MS)
  window.addEventListener('focus', onEvent, { signal })
  window.addEventListener('online', onEvent, { signal })
  window.addEventListener('halvo:app-state', onAppState, { signal })
  document.addEventListener('visibilitychange', onEvent, { signal })
  return () => {
    session.abort()
    clearTimeout(first)
    clearInterval(repeated)
  }
}
