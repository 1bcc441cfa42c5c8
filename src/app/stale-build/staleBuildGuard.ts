import { unsavedWork } from '@/lib/guards/unsavedWork'
import {
  isCutOffScript,
  isOnlySpareLoading,
  LOAD_FAILURE_EVENT,
  type LoadFailureEvent,
} from '@/lib/lazy/loadFailure'
import { reloadUnderWay, reloadWithCacheBust, waitForServer } from '@/lib/lazy/reloadPage'
import { hasRecentReloadFor, recordReloadAttempt, restoreWindowName } from '@/lib/lazy/reloadRecord'
import { isLiveSessionPage } from '@/lib/live/liveSession'
import { logger } from '@/lib/logging/logger'
import { WEB_BUILD_INFO } from '@/lib/settings/buildEnv'

interface FailureFacts {
  isStyleSheet: boolean
  isLive: boolean
  hasUnsavedWork: boolean
  /** There is no network, or the page does without the file: a reload would only lose what is there. */
  isReloadUseless: boolean
  wasReloaded: boolean
}

interface Verdict {
  /** Keep the page running without the file, let the page's error screen show, or load the page anew. */
  action: 'continue' | 'fail' | 'reload'
  warning?: string
}

/** What to do about a file of the build that is gone. Nothing reloads a page with a meeting or with unsaved work. */
export function judgeLoadFailure(facts: FailureFacts): Verdict {
  const { isStyleSheet, isLive, hasUnsavedWork, isReloadUseless, wasReloaded } = facts
  if (isLive && isStyleSheet) {
    return {
      action: 'continue',
      warning:
        'Dependent CSS missing on a live session page - continuing with degraded styling until the next reload.',
    }
  }
  if (isLive) {
    return {
      action: 'fail',
      warning: 'Stale module on a live session page - not reloading, so as not to drop the meeting.',
    }
  }
  if (hasUnsavedWork) {
    return {
      action: isStyleSheet ? 'continue' : 'fail',
      warning: 'Stale asset beside unsaved work - not reloading, so as not to lose it.',
    }
  }
  if (isReloadUseless) return { action: 'fail' }
  if (wasReloaded && isStyleSheet) {
    return {
      action: 'continue',
      warning: 'Dependent CSS persists after reload for this build - continuing with degraded styling.',
    }
  }
  if (wasReloaded) {
    return {
      action: 'fail',
      warning:
        'Stale asset persists after reload for this build - letting error propagate to the page error boundary.',
    }
  }
  return {
    action: 'reload',
    warning: 'Stale asset detected after deployment - reloading to fetch current assets.',
  }
}

/** Failures that were judged already: the loader and the page that asked both report the same one. */
const judged = new WeakSet<object>()

function handleLoadFailure(event: LoadFailureEvent): void {
  const { payload, detail } = event
  if (reloadUnderWay.get()) {
    // The loader then answers nothing in place of the failure. Whoever can do without a file waits for either.
    if (!isOnlySpareLoading()) event.preventDefault()
    return
  }
  // Whoever loads a page reports its cut-off script again, as one that a reload mends.
  if (isCutOffScript(payload) && detail?.recoverableSyntaxError !== payload) return
  if (payload instanceof Error) {
    if (judged.has(payload)) return
    judged.add(payload)
  }
  const message = payload instanceof Error ? payload.message : ''
  const { action, warning } = judgeLoadFailure({
    isStyleSheet: message.startsWith('Unable to preload CSS'),
    isLive: isLiveSessionPage(),
    hasUnsavedWork: unsavedWork.size > 0,
    isReloadUseless: !navigator.onLine || isOnlySpareLoading(),
    wasReloaded: hasRecentReloadFor(WEB_BUILD_INFO.id),
  })
  if (warning) logger.warn(`[${LOAD_FAILURE_EVENT}] ${warning}`, detail?.chunkSignature ?? message)
  if (action === 'fail') return
  event.preventDefault()
  if (action === 'continue') return
  void reloadOnceServed()
}

async function reloadOnceServed(): Promise<void> {
  const isServed = await waitForServer()
  // Somebody may have joined a meeting meanwhile, or begun to write.
  if (!isServed || isLiveSessionPage() || unsavedWork.size > 0) return
  recordReloadAttempt(WEB_BUILD_INFO.id)
  reloadWithCacheBust()
}

/** Makes a tab that was opened on an older build load the current one when a file is missing. Installed once. */
export function installStaleBuildGuard(): void {
  restoreWindowName()
  window.addEventListener(LOAD_FAILURE_EVENT, handleLoadFailure)
}
