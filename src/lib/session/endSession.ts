import { isPublicPath } from '@protocol/addressBook'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { isCustomDomainHost } from '@/lib/links/isCustomDomainHost'
import { isLiveSessionPage } from '@/lib/live/liveSession'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { isNativeShellHost } from '@/lib/platform/hostKind'
import { STORAGE_KEYS, writeStorageItem } from '@/lib/platform/storage'
import { markAccountDeleted, type AccountDeletionStatus } from './accountDeletion'
import { clearTokenCookie } from './authSessionRequests'
import { broadcastAuthNotice, SIGNED_OUT_NOTICE } from './tabs/authNotices'
import { clearAuthStore, getAuthToken, getTokenUserId, markSignedOut, releaseOwnToken } from './tokenStore'

/** Window event: the user signed out. Code that holds camera or microphone releases them. */
export const SIGNED_OUT_EVENT = 'halvo:signed-out'

/** Window event: the session of this page ended without a sign-out. Its detail is a `SessionEnd`. */
export const SESSION_ENDED_EVENT = 'halvo:session-ended'

/** Window event: a sign-in of this tab alone is over, and the browser's shared one counts again. */
export const TAB_OVERRIDE_EVENT = 'halvo:tab-override'

export interface TabOverride {
  readonly reason: 'expired_tab_override'
}

/** Why a session ended; nothing when a dead token was merely dropped on a page that works without one. */
export interface SessionEnd {
  readonly deletionStatus?: AccountDeletionStatus
  readonly sessionRejected?: boolean
}

/** Whether this page works without a session, so that losing it sends nobody away. */
export function canStaySignedOut(): boolean {
  const { pathname } = window.location
  return isPublicPath(pathname) || (pathname === '/' && isCustomDomainHost())
}

/** Whether this page ignores a refused session: the recorder goes on until the server ends it. */
export async function shouldIgnoreSessionRejection(): Promise<boolean> {
  return isRecorderMode()
}

/** Whether this page may be sent to the sign-in page once the account is gone. */
export function mayRedirectAfterSessionEnd(): boolean {
  return !isLiveSessionPage() && !canStaySignedOut()
}

/**
 * Whether the page keeps unsaved work until the user has signed in again, as a session may run out
 * overnight. They sign in in another tab, so this can't work in an app with a single window.
 */
export const keepsUnsavedWork = ({ sessionRejected }: SessionEnd): boolean =>
  sessionRejected === true && unsavedWork.size > 0 && !isNativeShellHost()

/** Nobody signed in again while the old session was being ended. */
const isStillSignedOut = (): boolean => getAuthToken() === ''

/** Whether this page waits for its user with their unsaved work, after somebody else has signed in beside it. */
export const waitsForItsUser = (): boolean =>
  keepsUnsavedWork({ sessionRejected: true }) && !canStaySignedOut()

/** With the next page that loads, this tab forgets what it knows of its user. */
const noteSignOut = () => void writeStorageItem('sessionStorage', STORAGE_KEYS.lastUser, '')

/**
 * Forgets a session that the server no longer accepts, and tells the page. With `signOut`, the
 * server also has to end it. Resolves to true when the page may leave for the sign-in page.
 */
export async function endLocalSession(end: SessionEnd = {}, { signOut = false } = {}): Promise<boolean> {
  const token = getAuthToken()
  if (end.deletionStatus?.completed) markAccountDeleted(getTokenUserId(token))
  // Without a token another tab ended the session and clears the cookie. Not awaited: the request outlives the page.
  // It comes first: other tabs must not take the emptied store for a sign-in elsewhere, and keep this session.
  if (token) void clearTokenCookie({ authToken: token, signOut })
  if (signOut) noteSignOut()
  clearAuthStore()
  window.dispatchEvent(new CustomEvent<SessionEnd>(SESSION_ENDED_EVENT, { detail: end }))
  return isStillSignedOut() && !keepsUnsavedWork(end)
}

function showSignedOut(): void {
  markSignedOut()
  noteSignOut()
  window.dispatchEvent(new Event(SIGNED_OUT_EVENT))
}

/** Signs the user out, here, in the browser's other tabs and on the server. True when the page may leave. */
export async function signOutCurrentUser(): Promise<boolean> {
  const token = getAuthToken()
  const cleared = clearTokenCookie({ authToken: token, signOut: true })
  clearAuthStore()
  showSignedOut()
  if (token) broadcastAuthNotice({ reason: SIGNED_OUT_NOTICE, userId: getTokenUserId(token) })
  await cleared
  return isStillSignedOut()
}

/**
 * Signs this page out because its session was signed out elsewhere. A session that somebody began since then stays in
 * the store. It tells no other tab, or the notices would go round in circles.
 */
export async function followSignOut(endedToken: string): Promise<boolean> {
  releaseOwnToken()
  const token = getAuthToken()
  if (!token || token === endedToken) clearAuthStore()
  // The ended token is still stored here, so only this tab had it, and the server doesn't know that
  // it has ended.
  if (token && token === endedToken) void clearTokenCookie({ authToken: token, signOut: true })
  showSignedOut()
  return isStillSignedOut()
}

/** Ends the session here after the server said that it was signed out. */
export async function handleServerSignOut(): Promise<void> {
  await signOutCurrentUser()
}
