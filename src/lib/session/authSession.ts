import { installSessionRejectionFetchHook, handleSessionRejected } from '@/lib/api/apiRequest'
import { authApi } from '@/lib/api/authApi'
import { createStillWanted } from '@/lib/async/stillWanted'
import { isLiveSessionPage, subscribeLiveSession } from '@/lib/live/liveSession'
import { addDiagnosticBreadcrumb } from '@/lib/logging/diagnostics'
import { logger } from '@/lib/logging/logger'
import { createSignal } from '../live/Live'
import { isAccountDeletedLocally, type AccountDeletionStatus } from './accountDeletion'
import { restoreTokenFromCookie } from './authSessionRequests'
import {
  canStaySignedOut,
  endLocalSession,
  keepsUnsavedWork,
  SESSION_ENDED_EVENT,
  SIGNED_OUT_EVENT,
  signOutCurrentUser,
  TAB_OVERRIDE_EVENT,
  waitsForItsUser,
  type SessionEnd,
  type TabOverride,
} from './endSession'
import { getErrorStatus, isUnauthorizedError } from './isUnauthorizedError'
import { leaveForSignIn } from './leaveForSignIn'
import { SessionWatch } from './tabs/sessionWatch'
import { answerSiblingTabs, probeSiblingTabSession } from './tabs/siblingTabs'
import {
  forgetTabSignIn,
  getAuthToken,
  getStoredUser,
  getTokenUserId,
  holdOwnToken,
  isAuthSessionBlocked,
  isDurableSessionConfirmed,
  isRestoreSuppressed,
  isSignedOutHere,
  releaseOwnToken,
  setAuthToken,
  setShownUserId,
  setUser,
} from './tokenStore'
import { getUserId, type User } from './user'

export type AuthError =
  | { readonly type: 'signed_out' | 'session_ended' | 'account_changed' }
  /** The session has ended while somebody was writing: their page waits, covered, until they have signed in again. */
  | { readonly type: 'sign_in_again' }
  | { readonly type: 'account_deletion'; readonly status: AccountDeletionStatus }
  | {
      readonly type: 'auth_required' | 'mfa_required' | 'profile_unavailable' | 'unknown'
      readonly message: string
    }

export interface AuthSnapshot {
  readonly user: User | null
  readonly isAuthenticated: boolean
  readonly isLoadingAuth: boolean
  /** Why the session can't be used. */
  readonly authError: AuthError | null
}

const SIGNED_OUT: AuthSnapshot = {
  user: null,
  isAuthenticated: false,
  isLoadingAuth: false,
  authError: null,
}

const PROFILE_UNAVAILABLE: AuthError = {
  type: 'profile_unavailable',
  message: 'Could not verify your session. Please try again.',
}

const SIGNED_OUT_ELSEWHERE: AuthError = {
  type: 'auth_required',
  message: 'You were signed out in another tab.',
}

const RETRY_DELAYS_MS = [2_000, 5_000, 15_000, 30_000]

/**
 * Who is signed in on this page. Each new check, and each event that ends the session, cancels the
 * work before it, so that an old answer can't bring an ended session back.
 */
export class AuthSession {
  #snapshot: AuthSnapshot = { ...SIGNED_OUT, isLoadingAuth: true }
  readonly #changed = createSignal()
  readonly #work = createStillWanted()
  #retryTimer: ReturnType<typeof setTimeout> | undefined
  #retries = 0
  #checkedToken = ''
  /** The user of the token last checked. */
  #userId = ''
  /** The token for which the server last refused the profile: no stored user replaces that. */
  #forbiddenToken = ''

  readonly get = (): AuthSnapshot => this.#snapshot

  readonly subscribe = this.#changed.subscribe

  /** Begins to watch over the session; returns the function that ends it. */
  readonly start = (): (() => void) => {
    const life = new AbortController()
    const { signal } = life
    const uninstallHook = installSessionRejectionFetchHook()
    const stopAnswering = answerSiblingTabs()
    window.addEventListener(SESSION_ENDED_EVENT, this.#onSessionEnded, { signal })
    window.addEventListener(SIGNED_OUT_EVENT, this.#onSignedOut, { signal })
    window.addEventListener(TAB_OVERRIDE_EVENT, this.#onTabOverride, { signal })
    const stopWatchingLive = subscribeLiveSession(this.#onLiveSessionChange)
    queueMicrotask(() => {
      if (!signal.aborted) void this.checkAppState()
    })
    new SessionWatch({
      getUserId: () => getTokenUserId() || this.#userId,
      getCheckedToken: () => this.#checkedToken,
      onSignedOutElsewhere: () => this.#set({ ...SIGNED_OUT, authError: SIGNED_OUT_ELSEWHERE }),
      onSignInRemoved: this.#keepOwnSignIn,
      onSessionSeen: this.#coverForOthers,
      onShownTooLate: this.#beginAnew,
    }).start(signal)
    return () => {
      life.abort()
      uninstallHook()
      stopAnswering()
      stopWatchingLive()
      this.#dropPendingWork()
    }
  }

  /** Restores the session from store, cookie or another tab, and checks it. */
  readonly checkAppState = async (): Promise<void> => {
    if (this.#isWaiting()) return this.#goOn()
    const signal = this.#beginCheck()
    if (isSignedOutHere()) {
      this.#set({ ...SIGNED_OUT, authError: { type: 'signed_out' } })
      return
    }
    // Clearing an error without the loading state would show this user as signed out for a moment.
    if (this.#snapshot.authError) this.#set({ ...this.#snapshot, isLoadingAuth: true, authError: null })
    try {
      const token = getAuthToken() || (await this.#restoreToken(signal))
      if (signal.aborted) return
      if (token) await this.#checkProfile(token, signal)
      else this.#set(SIGNED_OUT)
    } catch (error) {
      if (signal.aborted) return
      logger.error('Unexpected error:', error)
      const message = (error instanceof Error && error.message) || 'An unexpected error occurred'
      this.#set({ ...this.#snapshot, isLoadingAuth: false, authError: { type: 'unknown', message } })
    }
  }

  /** Reads the user again after they changed something of their own. Their page stays on screen. */
  readonly reloadUser = async (): Promise<void> => {
    const token = getAuthToken()
    if (token) await this.#checkProfile(token, this.#beginCheck())
  }

  readonly logout = async (redirect = true): Promise<void> => {
    this.#dropPendingWork()
    this.#set(SIGNED_OUT)
    const mayLeave = await signOutCurrentUser()
    if (redirect && mayLeave) leaveForSignIn()
  }

  #set(snapshot: AuthSnapshot): void {
    this.#snapshot = snapshot
    setShownUserId(getUserId(snapshot.user))
    this.#changed.emit()
  }

  #beginCheck(): AbortSignal {
    clearTimeout(this.#retryTimer)
    return this.#work.begin()
  }

  #dropPendingWork(): void {
    this.#work.end()
    clearTimeout(this.#retryTimer)
    this.#retries = 0
    this.#forbiddenToken = ''
  }

  async #restoreToken(signal: AbortSignal): Promise<string> {
    // Both at once, so that visitors without a session don't wait for two answers in a row.
    const [restored] = await Promise.all([restoreTokenFromCookie(), probeSiblingTabSession()])
    const token = getAuthToken()
    if (signal.aborted || token || !restored) return token
    setAuthToken(restored, { remember: true })
    return restored
  }

  async #checkProfile(token: string, signal: AbortSignal): Promise<void> {
    this.#userId = getTokenUserId(token)
    this.#checkedToken = token
    const isShown = this.#snapshot.isAuthenticated && getUserId(this.#snapshot.user) === this.#userId
    // The user's page may hold something that they are writing: a loading screen would remove it.
    if (!isShown) this.#set({ ...this.#snapshot, isLoadingAuth: true })
    try {
      const user = await authApi.me({ authToken: token })
      if (!signal.aborted) await this.#onProfile(user, token)
    } catch (error) {
      if (!signal.aborted) await this.#onProfileFailure(error, token, signal)
    }
  }

  async #onProfile(user: User, token: string): Promise<void> {
    const isDeleted = isAccountDeletedLocally(this.#userId)
    if (isDeleted || !getAuthToken()) {
      await endLocalSession(isDeleted ? { deletionStatus: { completed: true } } : {})
      return
    }
    if (getAuthToken() !== token) return this.#checkChangedToken()
    this.#dropPendingWork()
    setUser(user, { remember: isDurableSessionConfirmed() })
    this.#set({ user, isAuthenticated: true, isLoadingAuth: false, authError: null })
  }

  async #onProfileFailure(error: unknown, token: string, signal: AbortSignal): Promise<void> {
    if (getAuthToken() !== token) return this.#checkChangedToken()
    logger.warn('User auth check failed:', error)
    if (isUnauthorizedError(error)) await this.#onProfileRejected(token, signal)
    else if (getErrorStatus(error) === 403) this.#onProfileForbidden(error, token)
    else this.#onProfileUnreachable(token)
  }

  /** Somebody signed in or out during the check, so the present session is checked instead. */
  async #checkChangedToken(): Promise<void> {
    if (isAuthSessionBlocked()) this.#cover()
    else await this.checkAppState()
  }

  /**
   * The browser now has another user's session. This page covers itself: it must not become theirs
   * by itself, and any data that it loads now would be theirs. It keeps its own user, so that
   * nothing is saved into the other account. What somebody was writing stays under the cover.
   */
  #cover(): void {
    this.#dropPendingWork()
    if (waitsForItsUser()) holdOwnToken('')
    this.#set({ ...this.#snapshot, isLoadingAuth: false, authError: { type: 'account_changed' } })
  }

  /**
   * A sign-in without "Remember me" removes the one that the browser's tabs share. Nobody has signed
   * out here, so this tab keeps its session for itself: it may be in a meeting. A page that was
   * covered for somebody else stays so when they sign out.
   */
  readonly #keepOwnSignIn = (): void => {
    const { user, isAuthenticated, authError } = this.#snapshot
    if (!isAuthenticated || !user || authError?.type === 'account_changed') return
    if (getAuthToken() || isSignedOutHere() || isRestoreSuppressed()) return
    setAuthToken(this.#checkedToken, { remember: false })
    setUser(user, { remember: false })
  }

  /** At a shared computer, "Back" would show the next person what the one before had left open. */
  readonly #beginAnew = (): void => {
    this.#dropPendingWork()
    this.#set({ ...SIGNED_OUT, isLoadingAuth: true })
    window.location.reload()
  }

  readonly #coverForOthers = (): void => {
    // Otherwise the host of a meeting could no longer record it, for one.
    if (isLiveSessionPage() && isAuthSessionBlocked()) return holdOwnToken(this.#checkedToken)
    if (this.#isWaiting()) void this.#goOn()
    const { isLoadingAuth, authError } = this.#snapshot
    const isCovered = authError?.type === 'account_changed'
    // A check that is under way sees the other token by itself.
    if (!isLoadingAuth && !isCovered && !isLiveSessionPage() && isAuthSessionBlocked()) this.#cover()
  }

  /** Whether the page waits, covered, until its user has signed in again. */
  #isWaiting(): boolean {
    const type = this.#snapshot.authError?.type
    return type === 'sign_in_again' || (type === 'account_changed' && waitsForItsUser())
  }

  /** Takes up the session of a new sign-in in another tab, if it is the same person's. */
  async #goOn(): Promise<void> {
    const signal = this.#beginCheck()
    releaseOwnToken()
    const token = getAuthToken() || (await this.#restoreToken(signal))
    if (signal.aborted || !token) return
    if (isAuthSessionBlocked()) this.#cover()
    else await this.#checkProfile(token, signal)
  }

  async #onProfileRejected(token: string, signal: AbortSignal): Promise<void> {
    this.#retries = 0
    await handleSessionRejected('/auth/profile', token)
    if (signal.aborted) return
    this.#set(canStaySignedOut() ? SIGNED_OUT : { ...this.#snapshot, isLoadingAuth: false })
  }

  #onProfileForbidden(error: unknown, token: string): void {
    this.#retries = 0
    this.#forbiddenToken = token
    const needsSecondFactor = (error as { code?: unknown }).code === 'MFA_REQUIRED'
    const authError: AuthError = needsSecondFactor
      ? { type: 'mfa_required', message: 'Sign-in verification is required.' }
      : PROFILE_UNAVAILABLE
    // Somebody who is live stays signed in until the live session is over.
    const session = isLiveSessionPage() ? this.#snapshot : SIGNED_OUT
    this.#set({ ...session, isLoadingAuth: false, authError })
  }

  /** A server that can't be reached says nothing about the session, so the record of the last sign-in stands in. */
  #onProfileUnreachable(token: string): void {
    const user = this.#snapshot.user ?? getStoredUser()
    const isOwnRecord = user !== null && getUserId(user) === getTokenUserId(token)
    if (token === this.#forbiddenToken || !isOwnRecord) {
      this.#retries = 0
      this.#set({ ...SIGNED_OUT, authError: PROFILE_UNAVAILABLE })
      return
    }
    this.#set({ user, isAuthenticated: true, isLoadingAuth: false, authError: null })
    this.#scheduleRetry()
  }

  #scheduleRetry(): void {
    const delayMs = RETRY_DELAYS_MS[this.#retries]
    if (delayMs === undefined) return
    this.#retries += 1
    this.#retryTimer = setTimeout(() => {
      const token = getAuthToken()
      if (!token || isLiveSessionPage() || isAuthSessionBlocked()) return
      void this.#checkProfile(token, this.#beginCheck())
    }, delayMs)
  }

  readonly #onSessionEnded = (event: Event): void => {
    const { deletionStatus, sessionRejected } = (event as CustomEvent<SessionEnd>).detail
    this.#dropPendingWork()
    if (this.#snapshot.user && keepsUnsavedWork({ sessionRejected })) {
      this.#set({ ...this.#snapshot, isLoadingAuth: false, authError: { type: 'sign_in_again' } })
      return
    }
    // Reported once: without a user id, this page's next return to view doesn't report it again.
    if (deletionStatus?.completed) this.#userId = ''
    // A public page works on after dropping a dead token.
    const mustTell = sessionRejected || !canStaySignedOut()
    let authError: AuthError | null = mustTell ? { type: 'session_ended' } : null
    if (deletionStatus) authError = { type: 'account_deletion', status: deletionStatus }
    this.#set({ ...SIGNED_OUT, authError })
  }

  readonly #onSignedOut = (): void => {
    this.#dropPendingWork()
    this.#checkedToken = ''
    this.#set({ ...SIGNED_OUT, authError: { type: 'signed_out' } })
    addDiagnosticBreadcrumb({ category: 'auth', message: 'signedOut', data: { isLive: isLiveSessionPage() } })
  }

  /** Hides the user shown until now while the browser's other sign-in is checked. */
  readonly #onTabOverride = (event: Event): void => {
    if ((event as CustomEvent<TabOverride>).detail.reason !== 'expired_tab_override') return
    this.#dropPendingWork()
    forgetTabSignIn()
    this.#set({ ...SIGNED_OUT, isLoadingAuth: true })
    void this.checkAppState()
  }

  readonly #onLiveSessionChange = (): void => {
    // Changes of the session were ignored while somebody was live. Now they count.
    if (!isLiveSessionPage()) releaseOwnToken()
    const isChanged = this.#snapshot.isAuthenticated && getAuthToken() !== this.#checkedToken
    if (isChanged && !isLiveSessionPage()) void this.#checkChangedToken()
  }
}
