import { isDoorPath } from '@protocol/addressBook'
import type { AccountDeletionStatus } from '@/lib/session/accountDeletion'
import type { AuthError } from '@/lib/session/AuthProvider'
import type { User } from '@/lib/session/user'
import type { RouteClass } from './classifyRoutePath'

export interface GateFacts {
  pathname: string
  route: RouteClass
  user: User | null
  isAuthenticated: boolean
  isLoadingAuth: boolean
  authError: AuthError | null
  /** What the page heard about the deletion of this user's account. */
  deletionNotice: AccountDeletionStatus | null
  /** The page stays, covered, with what its user was writing when somebody else signed in. */
  isWaiting: boolean
  /** The host is a customer's own domain, and whose it is is not known yet. */
  isBrandPending: boolean
}

type GateView =
  | { show: 'account-deletion'; status?: AccountDeletionStatus }
  | {
      show:
        | 'signed-out'
        | 'session-ended'
        | 'loading'
        | 'mfa-enrollment'
        | 'profile-unavailable'
        | 'account-changed'
        | 'sign-in'
        | 'page'
    }

function deletionOf({ deletionNotice, user, route }: GateFacts): GateView | null {
  const isAnnounced = deletionNotice?.pending || deletionNotice?.completed
  if (!isAnnounced && (!user?.deletionPending || route.isPublicPage)) return null
  return { show: 'account-deletion', status: deletionNotice ?? user?.deletionStatus }
}

/** What stands between the visitor and the page, if anything. The first rule that fits wins. */
export function decideGateView(facts: GateFacts): GateView {
  const { authError, isLoadingAuth, isAuthenticated, route } = facts
  if (authError?.type === 'account_deletion') return { show: 'account-deletion', status: authError.status }
  // Somebody who was signed out needs the doors, such as the sign-in page.
  if (!isDoorPath(facts.pathname)) {
    if (authError?.type === 'signed_out') return { show: 'signed-out' }
    if (authError?.type === 'session_ended') return { show: 'session-ended' }
  }
  const deletion = !isLoadingAuth && isAuthenticated ? deletionOf(facts) : null
  if (deletion) return deletion
  // A customer's visitors must not see our name and colors first, and the root's page depends on whose site it is.
  if (facts.isBrandPending) return { show: 'loading' }
  // The root page waits for the sign-in check. Otherwise members of an agency would see its public
  // sales page for a moment.
  if (route.isPublicPage && !(route.isRootPath && isLoadingAuth)) return { show: 'page' }
  if (isLoadingAuth) return { show: 'loading' }
  if (authError?.type === 'mfa_required') return { show: 'mfa-enrollment' }
  if (authError?.type === 'profile_unavailable') return { show: 'profile-unavailable' }
  if (authError?.type === 'account_changed' && !facts.isWaiting) return { show: 'account-changed' }
  return { show: isAuthenticated ? 'page' : 'sign-in' }
}
