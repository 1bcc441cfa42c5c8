import { createContext, useContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { ReactNode } from 'react'
import { AuthSession, type AuthSnapshot } from './authSession'
import { leaveForSignIn } from './leaveForSignIn'

export type { AuthError } from './authSession'

/** Who is signed in on this page, and what can be done about it. */
export interface AuthSessionState extends AuthSnapshot {
  /** Ends the session here and, unless told otherwise, goes to the sign-in page. */
  readonly logout: (redirect?: boolean) => Promise<void>
  readonly navigateToLogin: () => void
  /** Restores and checks the session again. */
  readonly checkAppState: () => Promise<void>
  /** Reads the user again without a loading screen. */
  readonly reloadUser: () => Promise<void>
}

const AuthContext = createContext<AuthSessionState | null>(null)

export function useAuth(): AuthSessionState {
  const session = useContext(AuthContext)
  if (!session) throw new Error('useAuth needs an AuthProvider around it')
  return session
}

/** Watches over the session of the page and tells everything inside it who is signed in. */
export function AuthProvider({ children }: { readonly children: ReactNode }) {
  const [session] = useState(() => new AuthSession())
  const snapshot = useSyncExternalStore(session.subscribe, session.get)
  useEffect(() => session.start(), [session])
  const value = useMemo(
    () => ({
      ...snapshot,
      logout: session.logout,
      navigateToLogin: leaveForSignIn,
      checkAppState: session.checkAppState,
      reloadUser: session.reloadUser,
    }),
    [session, snapshot],
  )
  return <AuthContext value={value}>{children}</AuthContext>
}
