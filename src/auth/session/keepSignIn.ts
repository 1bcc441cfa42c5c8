import { isRecord } from '@protocol/fields'
import { restoreTokenFromCookie } from '@/lib/session/authSessionRequests'
import { isDurableSessionConfirmed, setAuthToken, setUser } from '@/lib/session/tokenStore'

export interface SignIn {
  readonly token: string
  /** The profile record, where the answer had one. */
  readonly user?: unknown
}

/**
 * Whether a sign-in outlives this page. "unconfirmed": this tab keeps it, a restart of the browser may not. "lost":
 * the browser keeps nothing, and the next page would be signed out.
 */
export type KeptSignIn = 'kept' | 'unconfirmed' | 'lost'

/** Stores what a door or a second factor answered. */
export async function keepSignIn({ token, user }: SignIn, remember = true): Promise<KeptSignIn> {
  const isStored = setAuthToken(token, { remember })
  const isDurable = remember && (isDurableSessionConfirmed() || (await restoreTokenFromCookie()) === token)
  if (!isStored && !isDurable) return 'lost'
  if (isRecord(user)) setUser(user, { remember })
  return isDurable || !remember ? 'kept' : 'unconfirmed'
}
