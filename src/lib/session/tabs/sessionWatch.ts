import { isLiveSessionPage } from '@/lib/live/liveSession'
import { addDiagnosticBreadcrumb } from '@/lib/logging/diagnostics'
import {
  announceAccountDeletionStatus,
  fetchAccountDeletionStatus,
  isAccountDeletedLocally,
} from '../accountDeletion'
import {
  canStaySignedOut,
  endLocalSession,
  followSignOut,
  keepsUnsavedWork,
  mayRedirectAfterSessionEnd,
  shouldIgnoreSessionRejection,
} from '../endSession'
import { leaveForSignIn } from '../leaveForSignIn'
import { noteSessionRejectedForSignIn } from '../signInNotice'
import { getAuthToken, isSignInRemoval } from '../tokenStore'
import {
  ACCOUNT_DELETED_NOTICE,
  AUTH_NOTICE_KEY,
  parseAuthNotice,
  SESSION_REJECTED_NOTICE,
  SIGNED_OUT_NOTICE,
  type AuthNotice,
} from './authNotices'

/** What the watch has to know of the session it looks after. */
export interface WatchedSession {
  /** The user this page stands for, even after another tab took the token away. */
  readonly getUserId: () => string
  /** The token that the page last had checked. */
  readonly getCheckedToken: () => string
  readonly onSignedOutElsewhere: () => void
  /** Another tab has removed the sign-in that the tabs share. */
  readonly onSignInRemoved: () => void
  /** Another tab may have changed whose session the browser has. */
  readonly onSessionSeen: () => void
  /** "Back" shows this page as it was left, and its session is no longer the browser's. */
  readonly onShownTooLate: () => void
}

/** Notices when the session of this page ends somewhere else, in another tab or while the page slept. */
export class SessionWatch {
  readonly #session: WatchedSession
  /** A token that is missing in the store, but that the server still accepts. */
  #confirmedToken = ''
  #isConfirming = false

  constructor(session: WatchedSession) {
    this.#session = session
  }

  /** Watches until the signal aborts. */
  start(signal: AbortSignal): void {
    window.addEventListener('storage', this.#onStorage, { signal })
    window.addEventListener('focus', this.#onReturn, { signal })
    window.addEventListener('pageshow', this.#onShow, { signal })
    document.addEventListener('visibilitychange', this.#onReturn, { signal })
    this.#onReturn()
  }

  readonly #onStorage = (event: StorageEvent): void => {
    if (isSignInRemoval(event)) this.#session.onSignInRemoved()
    const { key, newValue } = event
    this.#session.onSessionSeen()
    const notice = key === AUTH_NOTICE_KEY && newValue ? parseAuthNotice(newValue) : null
    if (notice) void this.#follow(notice)
  }

  async #isForThisPage({ reason, userId }: AuthNotice): Promise<boolean> {
    if (!userId || userId !== this.#session.getUserId()) return false
    if (reason === ACCOUNT_DELETED_NOTICE) return true
    const token = getAuthToken()
    // A tab that slept may hear of an old sign-out after a new sign-in.
    if (reason !== SESSION_REJECTED_NOTICE) return !token || token === this.#session.getCheckedToken()
    // A tab that still holds a token has a sign-in of its own, which nobody refused.
    return !token && !isLiveSessionPage() && !(await shouldIgnoreSessionRejection())
  }

  async #follow(notice: AuthNotice): Promise<void> {
    if (!(await this.#isForThisPage(notice))) return
    if (notice.reason === ACCOUNT_DELETED_NOTICE) return this.#followAccountDeletion()
    const isLive = isLiveSessionPage()
    const data = { reason: notice.reason, isLive }
    addDiagnosticBreadcrumb({ category: 'auth', message: 'siblingTab', data })
    if (isLive) await followSignOut(this.#session.getCheckedToken())
    else if (canStaySignedOut()) await endLocalSession({}, { signOut: notice.reason === SIGNED_OUT_NOTICE })
    else await this.#followToSignIn(notice.reason === SESSION_REJECTED_NOTICE)
  }

  async #followToSignIn(isRejected: boolean): Promise<void> {
    const ended = isRejected
      ? endLocalSession({ sessionRejected: true })
      : followSignOut(this.#session.getCheckedToken())
    if (!keepsUnsavedWork({ sessionRejected: isRejected })) this.#session.onSignedOutElsewhere()
    if (!(await ended)) return
    if (isRejected) noteSessionRejectedForSignIn()
    leaveForSignIn({ comesBack: isRejected })
  }

  async #followAccountDeletion(): Promise<void> {
    const mayRedirect = mayRedirectAfterSessionEnd()
    announceAccountDeletionStatus({ completed: true })
    const isEnded = await endLocalSession({ deletionStatus: { completed: true } })
    if (isEnded && mayRedirect) leaveForSignIn()
  }

  readonly #onShow = ({ persisted }: PageTransitionEvent): void => {
    const token = this.#session.getCheckedToken()
    if (persisted && token !== '' && token !== getAuthToken()) this.#session.onShownTooLate()
    else this.#onReturn()
  }

  /** A page that comes back into view may have missed what happened to its session. */
  readonly #onReturn = (): void => {
    if (isAccountDeletedLocally(this.#session.getUserId())) void this.#followAccountDeletion()
    else void this.#confirmLostToken()
    this.#session.onSessionSeen()
  }

  /** If a live page's token is gone from the store, asks the server whether it was signed out. */
  async #confirmLostToken(): Promise<void> {
    const token = this.#session.getCheckedToken()
    const isLost = token !== '' && token !== getAuthToken()
    if (!isLost || token === this.#confirmedToken || this.#isConfirming) return
    if (!isLiveSessionPage() || document.visibilityState !== 'visible') return
    this.#isConfirming = true
    const status = await fetchAccountDeletionStatus(token)
    this.#isConfirming = false
    if (token !== this.#session.getCheckedToken() || !status) return
    if (status.signedOut) await followSignOut(token)
    else this.#confirmedToken = token
  }
}
