const RETRY_MS = 5000
const MAX_TIMED_RETRIES = 3
const GESTURES = ['click', 'touchend', 'keydown'] as const
const GESTURE_OPTIONS = { capture: true, passive: true } as const

export interface WebWakeLockOptions {
  /** Whether the browser should keep the screen on now. */
  isNeeded: () => boolean
}

/**
 * The browser's own way to keep the screen on. Browsers refuse it without a touch of the person and take it away when
 * the page is covered, so it is asked for again at the next touch and a few times after a pause.
 */
export function createWebWakeLock({ isNeeded }: WebWakeLockOptions) {
  let lock: WakeLockSentinel | null = null
  let isRequesting = false
  let timedRetries = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const isVisible = () => document.visibilityState === 'visible'

  function stopWaitingForGesture(): void {
    for (const gesture of GESTURES) window.removeEventListener(gesture, retryAtGesture, GESTURE_OPTIONS)
  }

  function retryAtGesture(): void {
    // Where the browser has `userActivation`, it says whether this event counts as a touch.
    // Elsewhere each of these events does.
    if ((navigator.userActivation as UserActivation | undefined)?.isActive === false) return
    stopWaitingForGesture()
    void requestWebWakeLock({ fromUserGesture: true })
  }

  function waitForGesture(): void {
    for (const gesture of GESTURES) window.addEventListener(gesture, retryAtGesture, GESTURE_OPTIONS)
  }

  function retryLater(): void {
    clearTimeout(timer)
    if (timedRetries >= MAX_TIMED_RETRIES) return
    timedRetries += 1
    timer = setTimeout(() => {
      if (isVisible()) void requestWebWakeLock()
    }, RETRY_MS)
  }

  function hold(sentinel: WakeLockSentinel): void {
    lock = sentinel
    sentinel.addEventListener('release', () => {
      if (lock !== sentinel) return
      lock = null
      // A hidden page asks again when it returns. Here the battery may be low, so another try later
      // can help.
      if (isNeeded() && isVisible()) retryLater()
    })
  }

  /** Asks the browser to keep the screen on. After a refused touch, further touches don't ask. */
  async function requestWebWakeLock({ fromUserGesture = false } = {}): Promise<void> {
    const wakeLock = navigator.wakeLock as WakeLock | undefined
    if (!wakeLock || lock || isRequesting || !isNeeded() || !isVisible()) return
    isRequesting = true
    try {
      const sentinel = await wakeLock.request('screen')
      if (!isNeeded()) return void sentinel.release().catch(() => {})
      hold(sentinel)
      stopRetries()
    } catch {
      if (!isNeeded()) return
      if (!fromUserGesture) waitForGesture()
      retryLater()
    } finally {
      isRequesting = false
    }
  }

  function stopRetries(): void {
    clearTimeout(timer)
    stopWaitingForGesture()
  }

  return {
    requestWebWakeLock,
    stopRetries,
    /** A new start or a return to the page: the retries count from zero. */
    renewRetries: () => void (timedRetries = 0),
    releaseWebWakeLock(): void {
      const held = lock
      lock = null
      held?.release().catch(() => {})
    },
  }
}
