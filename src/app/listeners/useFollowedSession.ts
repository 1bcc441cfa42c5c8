import { useEffect, useEffectEvent } from 'react'
import { importSpare } from '@/lib/lazy/loadFailure'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'

/**
 * Lets the page's own scripts and requests go first. If the session ends meanwhile, the server
 * refuses the connection, so nothing is missed.
 */
const CONNECT_AFTER_MS = 2_000

/** Signs an open page out as soon as its session is ended elsewhere. Live pages hear that from their room. */
export function useFollowedSession(isWanted: boolean) {
  const { user, authError, checkAppState } = useAuth()
  const isCovered = authError?.type === 'sign_in_again' || authError?.type === 'account_changed'
  // A new sign-in needs a new connection: the one before is of another session.
  const userId = isCovered ? '' : getUserId(user)
  const checkSession = useEffectEvent(() => void checkAppState())
  useEffect(() => {
    if (!isWanted || !userId) return
    const life = new AbortController()
    const connect = () =>
      importSpare(() => import('./followSignIn')).then(
        ({ followSignIn }) => followSignIn(checkSession, life.signal),
        () => {},
      )
    const timer = setTimeout(() => void connect(), CONNECT_AFTER_MS)
    return () => {
      clearTimeout(timer)
      life.abort()
    }
  }, [isWanted, userId])
}
