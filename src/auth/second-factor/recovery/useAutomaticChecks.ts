/*
 * While the code view is open with a code, no alert and no final status, checks the recovery
 * request on a timer, when the window gains focus and when the page's visibility changes. One
 * effect owns the timer and both listeners, and drops them together once following stops.
 */
import { useEffect } from 'react'
import { isFinalRecoveryState } from '../challenge/recovery'
import type { PhoneRecovery, PhoneRecoveryState } from './PhoneRecovery'

const CHECK_EVERY_MS = 120_000

/** Follows an open request while somebody looks at it. After a failure it waits for a check by hand. */
export function useAutomaticChecks(recovery: PhoneRecovery, state: PhoneRecoveryState): void {
  const { view, code, alert, status } = state
  const isOver = status !== null && isFinalRecoveryState(status.state)
  const isFollowing = view === 'code' && !!code && !alert && !isOver
  const { checkNowAndThen } = recovery

  useEffect(() => {
    if (!isFollowing) return
    // Read through `get()` and not from `state`, so the status needn't be a dependency: as one, a
    // new status would restart the interval.
    if (!recovery.get().status) checkNowAndThen()
    const timer = setInterval(checkNowAndThen, CHECK_EVERY_MS)
    window.addEventListener('focus', checkNowAndThen)
    document.addEventListener('visibilitychange', checkNowAndThen)
    return () => {
      clearInterval(timer)
      window.removeEventListener('focus', checkNowAndThen)
      document.removeEventListener('visibilitychange', checkNowAndThen)
    }
  }, [recovery, checkNowAndThen, isFollowing])
}
