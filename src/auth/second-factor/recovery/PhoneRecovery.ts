/*
 * Holds the state of a phone recovery and the operations that move it between views. Request,
 * check and completion each pass through one gate that refuses a second operation while busyWith
 * is set, and each looks at its signal after the await so that an outdated answer changes nothing.
 * A request or a resumed check leads to the code view, a final status to the closed one. The code
 * is also reported to the owner, which can hand it back as initialCode. An approved request ends
 * in onEnroll, an expired sign-in in onExpired.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import type { AuthSessionOptions } from '@/lib/session/authSessionRequests'
import { RECOVERY_TEXTS } from '../../doorTexts'
import { isHumanVerificationError } from '../../human-verification/HumanVerificationError'
import type { VerifiedFetch } from '../../human-verification/VerifiedFetch'
import type { MfaChallenge } from '../challenge/MfaChallenge'
import {
  isMfaChallengeExpired,
  isMfaMalformedAnswer,
  isMfaRateLimited,
  isMfaRecoveryOpen,
  isMfaRecoveryUnavailable,
} from '../challenge/MfaLoginError'
import {
  completeMfaRecovery,
  getMfaRecoveryStatus,
  isFinalRecoveryState,
  isMfaRecoveryCode,
  requestMfaRecovery,
  type MfaRecoveryStatus,
} from '../challenge/recovery'
import { StepModel } from '../shared/StepModel'

export const LONGEST_PASTE = 64
/**
 * The least time between the start of one check and an automatic one after it.
 */
const CHECK_SPACING_MS = 10_000

export interface PhoneRecoveryProps {
  /** The sign-in whose phone is to be replaced. */
  readonly challenge: string
  /** A recovery code from earlier in this visit. */
  readonly initialCode: string
  readonly authSessionOptions: AuthSessionOptions
  readonly fetchImpl: VerifiedFetch
  readonly onCodeChange: (code: string) => void
  readonly onEnroll: (challenge: MfaChallenge) => void
  readonly onExpired: () => void
  readonly onBack: () => void
}

/** "ask" begins a request, "resume" takes the code of an earlier one, "code" follows it, "closed" says how it ended. */
export type RecoveryView = 'ask' | 'resume' | 'code' | 'closed'

/**
 * What the views draw. busyWith doubles as the lock on operations, and checkedAt is null when the
 * status came with the request itself and not from a check.
 */
export interface PhoneRecoveryState {
  readonly view: RecoveryView
  readonly code: string
  readonly pasted: string
  readonly status: MfaRecoveryStatus | null
  readonly checkedAt: number | null
  readonly busyWith: 'request' | 'status' | 'complete' | null
  readonly alert: string
  readonly fieldError: string
  readonly copyNote: string
  /** What gets the focus next; a new record each time. */
  readonly focus: { readonly on: 'first' | 'alert' } | null
}

const NO_MESSAGES = { alert: '', fieldError: '', copyNote: '' } as const
const NOTHING_KNOWN = { pasted: '', status: null, checkedAt: null, ...NO_MESSAGES } as const

/** Replaces a lost phone: asks for it, follows the request, and hands over to adding the new phone. */
export class PhoneRecovery extends StepModel<PhoneRecoveryProps, PhoneRecoveryState> {
  readonly #operations = createStillWanted()
  #lastCheckBegan = 0

  constructor(props: PhoneRecoveryProps) {
    // An initial code of the wrong form is dropped without telling the owner, and the visit starts
    // at ask.
    const code = isMfaRecoveryCode(props.initialCode) ? props.initialCode : ''
    super(props, {
      view: code ? 'code' : 'ask',
      code,
      ...NOTHING_KNOWN,
      busyWith: null,
      focus: { on: 'first' },
    })
  }

  readonly end = (): void => this.#operations.end()

  readonly request = async (): Promise<void> => {
    const signal = this.#begin('request')
    if (!signal) return
    const { challenge, authSessionOptions, fetchImpl } = this.props
    try {
      const { requestToken, state, waitUntil, expiresAt } = await requestMfaRecovery({
        challenge,
        signal,
        authSessionOptions,
        fetchImpl,
      })
      if (signal.aborted) return
      // Kept before the view changes, so the code view has its code from the first draw.
      this.#keepCode(requestToken)
      const status = { state, waitUntil, expiresAt }
      this.#show('code', { status, checkedAt: null, busyWith: null })
    } catch (error) {
      if (signal.aborted) return
      if (isMfaChallengeExpired(error)) return this.props.onExpired()
      // A failed human check gets an empty alert: the button is freed, but no message is added
      // here and the focus stays where it is.
      this.#fail(isHumanVerificationError(error) ? '' : wordsForRequest(error))
    }
  }

  /** Asks how far the request has come, by the pasted code or the kept one. */
  readonly checkStatus = async (): Promise<void> => {
    const isResuming = this.state.view === 'resume'
    // Spaces around a pasted code are forgiven here, not in paste, so the field keeps showing what
    // was typed.
    const code = isResuming ? this.state.pasted.trim() : this.state.code
    if (this.state.busyWith) return
    if (!isMfaRecoveryCode(code)) {
      this.change({ ...NO_MESSAGES, fieldError: RECOVERY_TEXTS.invalidCode, focus: { on: 'first' } })
      return
    }
    const signal = this.#begin('status')
    if (!signal) return
    // Set once the check has really begun; a malformed code or a busy model does not put off the
    // next automatic check.
    this.#lastCheckBegan = Date.now()
    try {
      const { authSessionOptions } = this.props
      const status = await getMfaRecoveryStatus({ requestToken: code, signal, authSessionOptions })
      if (!signal.aborted) this.#takeStatus(status, code)
    } catch (error) {
      if (!signal.aborted) this.#failCheck(error, isResuming)
    }
  }

  /** An automatic check, unless the last one was only a moment ago. */
  readonly checkNowAndThen = (): void => {
    // Checks by hand count too. If one began at 0 s, a call at 4 s is skipped and one at 10 s goes
    // through. Hidden pages do not check.
    const isDue = Date.now() - this.#lastCheckBegan >= CHECK_SPACING_MS
    if (isDue && document.visibilityState === 'visible') void this.checkStatus()
  }

  /** Goes on to the new phone once the request is approved. */
  readonly complete = async (): Promise<void> => {
    const signal = this.#begin('complete')
    if (!signal) return
    const { challenge, authSessionOptions } = this.props
    const request = { requestToken: this.state.code, challenge, signal, authSessionOptions }
    try {
      const enrollment = await completeMfaRecovery(request)
      // busyWith stays set after success, so no other operation can begin while the owner moves on
      // to enrollment.
      if (!signal.aborted) this.props.onEnroll(enrollment)
    } catch (error) {
      if (signal.aborted) return
      if (isMfaChallengeExpired(error)) return this.props.onExpired()
      const isGone = isMfaRecoveryUnavailable(error)
      // Without a status the view no longer counts as approved, so Continue disappears until
      // another check.
      if (isGone) this.change({ status: null })
      this.#fail(isGone ? RECOVERY_TEXTS.noLongerAvailable : RECOVERY_TEXTS.completionFailed)
    }
  }

  readonly paste = (text: string): void => {
    // Ignored during an operation, so the field still shows the code being checked. Cut before
    // trimming: 70 characters become the first 64, leading spaces included.
    if (!this.state.busyWith) this.change({ pasted: text.slice(0, LONGEST_PASTE), fieldError: '' })
  }

  readonly copyCode = async (): Promise<void> => {
    const isCopied = await copyTextWithFallback(this.state.code)
    this.change({ copyNote: isCopied ? RECOVERY_TEXTS.copied : RECOVERY_TEXTS.copyFailed })
  }

  readonly resume = (): void => {
    if (!this.state.busyWith) this.#show('resume', NO_MESSAGES)
  }

  readonly leaveResume = (): void => {
    if (!this.state.busyWith) this.#show('ask', { pasted: '', ...NO_MESSAGES })
  }

  /** Forgets the request on this page. It goes on until the link in the email cancels it. */
  readonly startOver = (): void => {
    if (this.state.busyWith) return
    this.#keepCode('')
    this.#show('ask', NOTHING_KNOWN)
  }

  readonly back = (): void => {
    // Ended first, so that an answer still on its way finds its signal aborted and cannot change
    // the view after the person has left it.
    this.end()
    this.change({ busyWith: null })
    this.props.onBack()
  }

  /**
   * The gate before each operation: returns null when one is running, otherwise clears old
   * messages, marks the new one as running and hands out its signal. Callers must stop on null.
   */
  #begin(busyWith: PhoneRecoveryState['busyWith']): AbortSignal | null {
    if (this.state.busyWith) return null
    this.change({ ...NO_MESSAGES, busyWith })
    return this.#operations.begin()
  }

  #show(view: RecoveryView, change: Partial<PhoneRecoveryState>): void {
    this.change({ ...change, view, focus: { on: 'first' } })
  }

  /**
   * Frees the model and moves the focus to the alert, if there is one to read.
   */
  #fail(alert: string): void {
    this.change({ busyWith: null, alert, ...(alert ? { focus: { on: 'alert' as const } } : {}) })
  }

  /**
   * Changes the code here and at the owner together; an unchanged code is not reported again.
   */
  #keepCode(code: string): void {
    if (code === this.state.code) return
    this.change({ code })
    this.props.onCodeChange(code)
  }

  /**
   * Sorts a check's answer. A final state forgets the code and closes the request, a resumed code
   * is kept now that the server has answered for it, and otherwise the figures are refreshed in
   * place, without moving the focus.
   */
  #takeStatus(status: MfaRecoveryStatus, code: string): void {
    const known = { status, checkedAt: Date.now(), busyWith: null }
    if (isFinalRecoveryState(status.state)) {
      this.#keepCode('')
      this.#show('closed', { ...known, pasted: '' })
    } else if (this.state.view === 'resume') {
      this.#keepCode(code)
      this.#show('code', { ...known, pasted: '' })
    } else {
      this.change(known)
    }
  }

  /**
   * While resuming, an expired code is a fault of the field, so the text stays there to be
   * corrected. For the kept code it means the request is over: the code is forgotten and the view
   * returns to ask with an alert.
   */
  #failCheck(error: unknown, isResuming: boolean): void {
    if (!isMfaChallengeExpired(error)) {
      return this.#fail(isMfaRateLimited(error) ? RECOVERY_TEXTS.tooManyTries : RECOVERY_TEXTS.statusFailed)
    }
    if (isResuming) {
      const fieldError = RECOVERY_TEXTS.expiredCode
      return this.change({ busyWith: null, fieldError, focus: { on: 'first' } })
    }
    this.#keepCode('')
    this.change({ view: 'ask', status: null })
    this.#fail(RECOVERY_TEXTS.expiredRequest)
  }
}

function wordsForRequest(error: unknown): string {
  if (isMfaRecoveryOpen(error)) return RECOVERY_TEXTS.alreadyOpen
  if (isMfaRateLimited(error)) return RECOVERY_TEXTS.tooManyTries
  return isMfaMalformedAnswer(error) ? RECOVERY_TEXTS.couldNotStart : RECOVERY_TEXTS.requestFailed
}
