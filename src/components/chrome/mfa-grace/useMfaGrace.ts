import { useEffect, useLayoutEffect, useState } from 'react'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import { serverNow } from '@/lib/time/serverNow'

/** Very long timers fire early, and a computer may sleep through one, so the wait has steps. */
const LONGEST_STEP_MS = 5 * 60_000

// For as long as the page is loaded: what was done once for a deadline isn't done again.
const checkedKeys = new Set<string>()
const postponedKeys = new Set<string>()

export interface MfaGrace {
  /** User and deadline; null when there is no deadline to speak of. */
  key: string | null
  untilMs: number
  isDue: boolean
  postpone: () => void
}

/** Waits for the deadline in steps; returns the key whose deadline has passed. */
function useExpiredKey(key: string | null, untilMs: number): string | null {
  const [expiredKey, setExpiredKey] = useState<string | null>(null)
  // Before the first paint: a banner whose time is over must not flash.
  useLayoutEffect(() => {
    if (!key) return
    let timer: ReturnType<typeof setTimeout>
    const step = () => {
      const leftMs = untilMs - serverNow()
      if (leftMs <= 0) setExpiredKey(key)
      else timer = setTimeout(step, Math.min(leftMs, LONGEST_STEP_MS))
    }
    step()
    return () => clearTimeout(timer)
  }, [key, untilMs])
  return expiredKey
}

export interface MfaGraceView {
  isHidden: boolean
  /** The key whose phone verification is open. */
  openKey: string | null
}

/**
 * The time a user has left to verify a phone. Once it is over, the session is checked again, but not while the banner
 * may not show or while the user is verifying.
 */
export function useMfaGrace({ isHidden, openKey }: MfaGraceView): MfaGrace {
  const { user, isAuthenticated, checkAppState } = useAuth()
  const userId = getUserId(user)
  const untilMs = Number(user?.mfaGraceUntil)
  const key =
    isAuthenticated && userId && Number.isFinite(untilMs) && untilMs > 0 ? `${userId}:${untilMs}` : null
  const isExpired = useExpiredKey(key, untilMs) === key
  const isBusy = isHidden || (key !== null && openKey === key)
  const [postponedKey, setPostponedKey] = useState<string | null>(null)

  useEffect(() => {
    if (!key || !isExpired || isBusy || checkedKeys.has(key)) return
    checkedKeys.add(key)
    void checkAppState()
  }, [key, isExpired, isBusy, checkAppState])

  const isPostponed = key !== null && (postponedKey === key || postponedKeys.has(key))
  return {
    key,
    untilMs,
    isDue: key !== null && !isExpired && !isPostponed,
    postpone: () => {
      if (!key) return
      postponedKeys.add(key)
      setPostponedKey(key)
    },
  }
}
