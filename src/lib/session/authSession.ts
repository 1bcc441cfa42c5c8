import { installSessionRejectionFetchHook, handleSessionRejected } from '@/lib/api/apiRequest'
import { authApi } from '@/lib/api/authApi'
import { addDiagnosticBreadcrumb } from '@/lib/diagnostics'
import { isLiveSessionPage } from '@/lib/liveSession'
import { logger } from '@/lib/logger'
import { createStillWanted } from '@/lib/stillWanted'
import {
  announceAccountDeletionStatus,
  fetchAccountDeletionStatus,
  isAccountDeletedLocally,
  type AccountDeletionStatus,
} from './accountDeletion'
import {
  ACCOUNT_DELETED_NOTICE,
  AUTH_NOTICE_KEY,
  parseAuthNotice,
  SESSION_REJECTED_NOTICE,
  SIGNED_OUT_NOTICE,
  type AuthNotice,
} from './authNotices'
import { restoreTokenFromCookie } from './authSessionRequests'
import {
  canStaySignedOut,
  endLocalSession,
  followSignOut,
  handleServerSignOut,
  mayRedirectAfterSessionEnd,
  SESSION_ENDED_EVENT,
  shouldIgnoreSessionRejection,
  SIGNED_OUT_EVENT,
  signOutCurrentUser,
  type SessionEnd,
} from './endSession'
import { getErrorStatus, isUnauthorizedError } from './isUnauthorizedError'
import { leaveForSignIn } from './leaveForSignIn'
import { answerSiblingTabs, probeSiblingTabSession } from './siblingTabs'
import { noteSessionRejectedForSignIn } from './signInNotice'
import {
  getAuthToken,
  getStoredUser,
  getTokenUserId,
  isAuthSessionBlocked,
  isDurableSessionConfirmed,
  isSignedOutHere,
  isSignInConfinedToTab,
  setAuthToken,
  setShownUserId,
  setUser,
} from './tokenStore'
import { getUserId, type User } from './user'

export type AuthError =
  | { readonly type: 'signed_out' | 'session_ended' }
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

const RETRY_DELAYS_MS = [2_000, 5_000, 15_000, 30_000]

/**
 * Who is signed in on this page, kept true from the first check on. Every check and every event that ends the session
 * begins a new piece of work, so an older answer can never bring an old session back.
 */
export class AuthSession {
  private snapshot: AuthSnapshot = { ...SIGNED_OUT, isLoadingAuth: true }
  private readonly listeners = new Set<() => void>()
  private readonly work = createStillWanted()
  private retryTimer: ReturnType<typeof setTimeout> | undefined
  private retries = 0
  /** The token last checked, and its user. */
  private checkedToken = ''
  private userId = ''
  /** The token that was last refused the profile: no kept record may stand in for it. */
  private forbiddenToken = ''
  /** A token that is gone from the store, but whose session was found to be no sign-out. */
  private confirmedToken = ''
  private isConfirming = false

  readonly get = (): AuthSnapshot => this.snapshot

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  /** Begins to watch over the session; gives back the function that ends it. */
  readonly start = (): (() => void) => {
    const life = new AbortController()
    const { signal } = life
    const uninstallHook = installSessionRejectionFetchHook()
    const stopAnswering = answerSiblingTabs()
    window.addEventListener(SESSION_ENDED_EVENT, this.onSessionEnded, { signal })
    window.addEventListener(SIGNED_OUT_EVENT, this.onSignedOut, { signal })
    window.addEventListener('storage', this.onStorage, { signal })
    window.addEventListener('focus', this.onReturn, { signal })
    window.addEventListener('pageshow', this.onReturn, { signal })
    document.addEventListener('visibilitychange', this.onReturn, { signal })
    queueMicrotask(() => {
      if (!signal.aborted) void this.checkAppState()
    })
    this.onReturn()
    return () => {
      life.abort()
      uninstallHook()
      stopAnswering()
      this.dropPendingWork()
    }
  }

  /** Restores the session from store, cookie or another tab, and checks it. */
  readonly checkAppState = async (): Promise<void> => {
    const signal = this.beginCheck()
    if (isSignedOutHere()) {
      this.set({ ...SIGNED_OUT, authError: { type: 'signed_out' } })
      return
    }
    this.set({ ...this.snapshot, authError: null })
    try {
      const token = getAuthToken() || (await this.restoreToken(signal))
      if (signal.aborted) return
      if (token) await this.checkProfile(token, signal)
      else this.set(SIGNED_OUT)
    } catch (error) {
      if (signal.aborted) return
      logger.error('Unexpected error:', error)
      const message = (error instanceof Error && error.message) || 'An unexpected error occurred'
      this.set({ ...this.snapshot, isLoadingAuth: false, authError: { type: 'unknown', message } })
    }
  }

  readonly logout = async (redirect = true): Promise<void> => {
    this.dropPendingWork()
    this.set(SIGNED_OUT)
    const mayLeave = await signOutCurrentUser()
    if (redirect && mayLeave) leaveForSignIn()
  }

  private set(snapshot: AuthSnapshot): void {
    this.snapshot = snapshot
    setShownUserId(getUserId(snapshot.user))
    for (const listener of this.listeners) listener()
  }

  private beginCheck(): AbortSignal {
    clearTimeout(this.retryTimer)
    return this.work.begin()
  }

  private dropPendingWork(): void {
    this.work.end()
    clearTimeout(this.retryTimer)
    this.retries = 0
    this.forbiddenToken = ''
  }

  private async restoreToken(signal: AbortSignal): Promise<string> {
    // Asked together, or visitors without a session would wait for one after the other.
    const [restored] = await Promise.all([restoreTokenFromCookie(), probeSiblingTabSession()])
    const token = getAuthToken()
    if (signal.aborted || token || !restored) return token
    setAuthToken(restored, { remember: true })
    return restored
  }

  private async checkProfile(token: string, signal: AbortSignal, isSilent = false): Promise<void> {
    this.userId = getTokenUserId(token)
    this.checkedToken = token
    if (!isSilent) this.set({ ...this.snapshot, isLoadingAuth: true })
    try {
      const user = await authApi.me({ authToken: token })
      if (!signal.aborted) await this.onProfile(user, token)
    } catch (error) {
      if (!signal.aborted) await this.onProfileFailure(error, token, signal)
    }
  }

  private async onProfile(user: User, token: string): Promise<void> {
    const isDeleted = isAccountDeletedLocally(this.userId)
    if (isDeleted || !getAuthToken()) {
      await endLocalSession(isDeleted ? { deletionStatus: { completed: true } } : {})
      return
    }
    if (getAuthToken() !== token) return this.checkChangedToken()
    this.dropPendingWork()
    setUser(user, { remember: isDurableSessionConfirmed() })
    this.set({ user, isAuthenticated: true, isLoadingAuth: false, authError: null })
  }

  private async onProfileFailure(error: unknown, token: string, signal: AbortSignal): Promise<void> {
    if (getAuthToken() !== token) return this.checkChangedToken()
    logger.warn('User auth check failed:', error)
    if (isUnauthorizedError(error)) await this.onProfileRejected(token, signal)
    else if (getErrorStatus(error) === 403) this.onProfileForbidden(error, token)
    else this.onProfileUnreachable(token)
  }

  /** Somebody signed in or out during the check: what counts is the session there is now. */
  private async checkChangedToken(): Promise<void> {
    // But a page that shows one user must not turn into another one's by itself.
    if (isAuthSessionBlocked()) this.set({ ...this.snapshot, isLoadingAuth: false })
    else await this.checkAppState()
  }

  private async onProfileRejected(token: string, signal: AbortSignal): Promise<void> {
    this.retries = 0
    await handleSessionRejected('/auth/profile', token)
    if (signal.aborted) return
    this.set(canStaySignedOut() ? SIGNED_OUT : { ...this.snapshot, isLoadingAuth: false })
  }

  private onProfileForbidden(error: unknown, token: string): void {
    this.retries = 0
    this.forbiddenToken = token
    const needsSecondFactor = (error as { code?: unknown }).code === 'MFA_REQUIRED'
    const authError: AuthError = needsSecondFactor
      ? { type: 'mfa_required', message: 'Sign-in verification is required.' }
      : PROFILE_UNAVAILABLE
    // Whoever is live stays signed in until the session is over.
    const session = isLiveSessionPage() ? this.snapshot : SIGNED_OUT
    this.set({ ...session, isLoadingAuth: false, authError })
  }

  /** A server that can't be reached says nothing about the session, so the record of the last sign-in stands in. */
  private onProfileUnreachable(token: string): void {
    const user = this.snapshot.user ?? getStoredUser()
    const isOwnRecord = user !== null && getUserId(user) === getTokenUserId(token)
    if (token === this.forbiddenToken || !isOwnRecord) {
      this.retries = 0
      this.set({ ...SIGNED_OUT, authError: PROFILE_UNAVAILABLE })
      return
    }
    this.set({ user, isAuthenticated: true, isLoadingAuth: false, authError: null })
    this.scheduleRetry()
  }

  private scheduleRetry(): void {
    const delayMs = RETRY_DELAYS_MS[this.retries]
    if (delayMs === undefined) return
    this.retries += 1
    this.retryTimer = setTimeout(() => {
      const token = getAuthToken()
      if (!token || isLiveSessionPage() || isAuthSessionBlocked()) return
      void this.checkProfile(token, this.beginCheck(), true)
    }, delayMs)
  }

  private readonly onSessionEnded = (event: Event): void => {
    const { deletionStatus, sessionRejected } = (event as CustomEvent<SessionEnd>).detail
    this.dropPendingWork()
    // Told once: the next return to this page finds nobody to tell.
    if (deletionStatus?.completed) this.userId = ''
    let authError: AuthError | null = null
    if (deletionStatus) authError = { type: 'account_deletion', status: deletionStatus }
    // A dead token that was dropped on a public page is no reason to cover that page.
    else if (sessionRejected || !canStaySignedOut()) authError = { type: 'session_ended' }
    this.set({ ...SIGNED_OUT, authError })
  }

  private readonly onSignedOut = (): void => {
    this.dropPendingWork()
    this.checkedToken = ''
    this.set({ ...SIGNED_OUT, authError: { type: 'signed_out' } })
    addDiagnosticBreadcrumb({ category: 'auth', message: 'signedOut', data: { isLive: isLiveSessionPage() } })
  }

  /** The user this page stands for, even after another tab took the token away. */
  private getPageUserId(): string {
    return getTokenUserId() || this.userId
  }

  private readonly onStorage = (event: StorageEvent): void => {
    if (event.key !== AUTH_NOTICE_KEY || !event.newValue) return
    const notice = parseAuthNotice(event.newValue)
    if (notice) void this.followNotice(notice)
  }

  private async isForThisPage({ reason, userId = '' }: AuthNotice): Promise<boolean> {
    if (reason === ACCOUNT_DELETED_NOTICE) return userId === this.getPageUserId()
    // A tab that slept may hear of an old sign-out after a new sign-in.
    const token = getAuthToken()
    if (token && token !== this.checkedToken) return false
    if (reason === SIGNED_OUT_NOTICE) return userId !== '' && userId === this.getPageUserId()
    return !isLiveSessionPage() && !isSignInConfinedToTab() && !(await shouldIgnoreSessionRejection())
  }

  /** Another tab says that its session ended; this page usually had the same one. */
  private async followNotice(notice: AuthNotice): Promise<void> {
    if (!(await this.isForThisPage(notice))) return
    if (notice.reason === ACCOUNT_DELETED_NOTICE) return this.followAccountDeletion()
    addDiagnosticBreadcrumb({
      category: 'auth',
      message: 'siblingTab',
      data: { reason: notice.reason, isLive: isLiveSessionPage() },
    })
    if (isLiveSessionPage()) {
      await followSignOut()
    } else if (canStaySignedOut()) {
      await endLocalSession()
    } else {
      await this.followToSignIn(notice)
    }
  }

  private async followToSignIn({ reason }: AuthNotice): Promise<void> {
    const isRejected = reason === SESSION_REJECTED_NOTICE
    const ended = isRejected ? endLocalSession({ sessionRejected: true }) : followSignOut()
    const message = 'You were signed out in another tab.'
    this.set({ ...SIGNED_OUT, authError: { type: 'auth_required', message } })
    if (!(await ended)) return
    if (isRejected) noteSessionRejectedForSignIn()
    leaveForSignIn()
  }

  private async followAccountDeletion(): Promise<void> {
    const mayRedirect = mayRedirectAfterSessionEnd()
    announceAccountDeletionStatus({ completed: true })
    const isEnded = await endLocalSession({ deletionStatus: { completed: true } })
    if (isEnded && mayRedirect) leaveForSignIn()
  }

  /** A page that comes back into view may have missed what happened to its session. */
  private readonly onReturn = (): void => {
    if (isAccountDeletedLocally(this.getPageUserId())) void this.followAccountDeletion()
    else void this.confirmLostToken()
  }

  /** Somebody live whose token vanished from the store: was it a sign-out, which ends the session here too? */
  private async confirmLostToken(): Promise<void> {
    const token = this.checkedToken
    const isLost = token !== '' && token !== this.confirmedToken && token !== getAuthToken()
    if (!isLost || this.isConfirming || !isLiveSessionPage() || document.visibilityState !== 'visible') return
    this.isConfirming = true
    const status = await fetchAccountDeletionStatus(token)
    this.isConfirming = false
    if (token !== this.checkedToken || !status) return
    if (status.signedOut) await handleServerSignOut()
    else this.confirmedToken = token
  }
}
