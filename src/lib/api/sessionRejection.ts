import { isLiveSessionPage } from '@/lib/live/liveSession'
import { logger } from '@/lib/logging/logger'
import {
  fetchAccountDeletionStatus,
  isAccountDeletedLocally,
  type AccountDeletionStatus,
} from '@/lib/session/accountDeletion'
import {
  canStaySignedOut,
  endLocalSession,
  handleServerSignOut,
  mayRedirectAfterSessionEnd,
  shouldIgnoreSessionRejection,
} from '@/lib/session/endSession'
import { leaveForSignIn } from '@/lib/session/leaveForSignIn'
import { noteSessionRejectedForSignIn } from '@/lib/session/signInNotice'
import {
  ACCOUNT_DELETED_NOTICE,
  broadcastAuthNotice,
  SESSION_REJECTED_NOTICE,
} from '@/lib/session/tabs/authNotices'
import { getAuthToken, getTokenUserId } from '@/lib/session/tokenStore'
import { API_BASE_URL } from '@/lib/settings/appParams'

async function endDeletedAccount(status: AccountDeletionStatus, userId: string): Promise<void> {
  const mayRedirect = mayRedirectAfterSessionEnd()
  const isEnded = await endLocalSession({ deletionStatus: status })
  // While the deletion still runs, the page stays and shows its progress.
  if (!status.completed) return
  broadcastAuthNotice({ reason: ACCOUNT_DELETED_NOTICE, userId })
  if (isEnded && mayRedirect) leaveForSignIn()
}

async function endDeadSession(userId: string): Promise<void> {
  if (isLiveSessionPage()) return
  const staysHere = canStaySignedOut()
  const isEnded = await endLocalSession(staysHere ? {} : { sessionRejected: true })
  broadcastAuthNotice({ reason: SESSION_REJECTED_NOTICE, userId })
  if (staysHere || !isEnded) return
  noteSessionRejectedForSignIn()
  leaveForSignIn({ comesBack: true })
}

async function endRejectedSession(token: string): Promise<void> {
  const userId = getTokenUserId(token)
  const status = isAccountDeletedLocally(userId)
    ? { completed: true }
    : await fetchAccountDeletionStatus(token)
  if (getAuthToken() !== token) return
  // A page that works without a session drops the dead token and goes on, however the session ended.
  const mustSignOut = isLiveSessionPage() || !canStaySignedOut()
  if (status?.signedOut && mustSignOut) return handleServerSignOut()
  if (status?.pending || status?.completed) return endDeletedAccount(status, userId)
  return endDeadSession(userId)
}

async function endSafely(token: string): Promise<void> {
  try {
    await endRejectedSession(token)
  } catch (error) {
    logger.error('[Session] The refused session could not be ended:', error)
  }
}

/** One refused token usually fails several requests at once: the first starts the flow, the others wait for its end. */
let running: Promise<void> | null = null

/**
 * What the page does when the API refuses its session token: shows the deletion of the account, signs out, or goes to
 * the sign-in page. A live session goes on. Call it only while the refused token is the current one. Never rejects.
 */
export async function handleSessionRejected(path = '', token = getAuthToken()): Promise<void> {
  // Somebody who deletes the account must learn how it ends, on every page.
  if (path !== '/auth/delete-account' && (await shouldIgnoreSessionRejection())) return
  if (token !== getAuthToken()) return
  running ??= endSafely(token).finally(() => {
    running = null
  })
  await running
}

function readBearerToken(input: RequestInfo | URL, init?: RequestInit): string {
  const headers = init?.headers ?? (input instanceof Request ? input.headers : undefined)
  return new Headers(headers).get('Authorization')?.replace(/^bearer\s+/i, '') ?? ''
}

function readPath(input: RequestInfo | URL): string | null {
  const api = new URL(API_BASE_URL, window.location.href)
  const url = new URL(input instanceof Request ? input.url : input, window.location.href)
  const isApi = url.origin === api.origin && url.pathname.startsWith(`${api.pathname}/`)
  return isApi ? url.pathname.slice(api.pathname.length) : null
}

/**
 * Watches all requests of the page, so that a refused session is noticed whoever made the request. Gives back the
 * function that ends it.
 */
export function installSessionRejectionFetchHook(): () => void {
  const originalFetch = globalThis.fetch
  const watchedFetch: typeof fetch = async (input, init) => {
    const response = await originalFetch(input, init)
    if (response.status === 401) {
      const token = readBearerToken(input, init)
      const path = readPath(input)
      if (path !== null && token && token === getAuthToken()) void handleSessionRejected(path, token)
    }
    return response
  }
  globalThis.fetch = watchedFetch
  return () => {
    if (globalThis.fetch === watchedFetch) globalThis.fetch = originalFetch
  }
}
