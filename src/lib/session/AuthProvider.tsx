import { createContext, useContext, type ReactNode } from 'react'
import type { AccountDeletionStatus } from './accountDeletion'
import type { User } from './user'

export type { TeamMembership } from './teamMembership'
export type { User } from './user'

export type AuthError =
  | { readonly type: 'signed_out' | 'session_ended' }
  | { readonly type: 'account_deletion'; readonly status: AccountDeletionStatus }
  | {
      readonly type: 'auth_required' | 'mfa_required' | 'profile_unavailable' | 'unknown'
      readonly message: string
    }

/** Who is signed in on this page. */
export interface AuthSessionState {
  readonly user: User | null
  readonly isAuthenticated: boolean
  readonly isLoadingAuth: boolean
  /** Why the session can't be used. */
  readonly authError: AuthError | null
  /** Ends the session here and, unless told otherwise, goes to the sign-in page. */
  readonly logout: (redirect?: boolean) => Promise<void>
  readonly navigateToLogin: () => void
  /** Restores and checks the session again. */
  readonly checkAppState: () => Promise<void>
}

const AuthContext = createContext<AuthSessionState | null>(null)

export function useAuth(): AuthSessionState {
  const session = useContext(AuthContext)
  if (!session) throw new Error('useAuth needs an AuthProvider around it')
  return session
}

const STARTING: AuthSessionState = {
  user: null,
  isAuthenticated: false,
  isLoadingAuth: true,
  authError: null,
  logout: async () => {},
  navigateToLogin: () => {},
  checkAppState: async () => {},
}

export function AuthProvider({ children }: { readonly children: ReactNode }) {
  return <AuthContext value={STARTING}>{children}</AuthContext>
}
