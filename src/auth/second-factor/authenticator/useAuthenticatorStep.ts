/*
 * Keeps the state of the whole step and returns it with the actions that the views call. send and
 * submitCode go through run, which lets one action through at a time and turns failures into
 * words, or into onExpired when the challenge has run out. A sent text leads through expectText to
 * the 'sms' view and starts the wait for the next one; an accepted code goes on to onSignedIn.
 */
import { useRef, useState } from 'react'
import { serverNow } from '@/lib/time/serverNow'
import { CODE_TEXTS } from '../../doorTexts'
import { sendTotpTextCode, verifyTotpCode } from '../challenge/codes'
import type { AuthenticatorChallenge } from '../challenge/MfaChallenge'
import {
  isMfaChallengeExpired,
  isMfaResendNotReady,
  isMfaSendUnconfirmed,
  MfaLoginError,
} from '../challenge/MfaLoginError'
import { CODE_LENGTH } from '../shared/CodeInput'
import type { MfaStepProps } from '../shared/MfaStepProps'
import { useNowUntil } from '../shared/useNowUntil'
import { describeCodeError } from './describeCodeError'
import { readUsPhone } from './readUsPhone'

export type AuthenticatorView = 'choose' | 'phone' | 'sms' | 'totp'

const RESEND_WAIT_MS = 30_000
/** These refusals come before anything is sent, so the code of an earlier text is still good. */
const LEAVE_EARLIER_CODE = ['MFA_PHONE_REJECTED', 'MFA_RATE_LIMITED']

interface SentText {
  readonly last4: string
  /**
   * Empty when the text went to the phone on file.
   */
  readonly phone: string
}

export interface AuthenticatorStepProps extends Omit<MfaStepProps, 'challenge'> {
  challenge: AuthenticatorChallenge
}

/**
 * Without 'sms' the app is the one view left. Otherwise enrolling starts with the choice, and a
 * sign-in starts with the text even if the app is offered too.
 */
function firstView({ mode, methods }: AuthenticatorChallenge): AuthenticatorView {
  if (!methods.includes('sms')) return 'totp'
  return mode === 'enroll' ? 'choose' : 'sms'
}

const keepsEarlierCode = (error: unknown): boolean =>
  error instanceof MfaLoginError && LEAVE_EARLIER_CODE.includes(error.code)

/** Everything that happens between an authenticator challenge and its passed code. One action runs at a time. */
export function useAuthenticatorStep(props: AuthenticatorStepProps) {
  const { challenge, authSessionOptions, onSignedIn, onExpired } = props
  const isEnrolling = challenge.mode === 'enroll'
  // A ref changes at once, while isBusy changes with the next render; a quick second click would
  // still see the old state.
  const isRunning = useRef(false)
  /** The field of the view that is shown. */
  const field = useRef<HTMLInputElement>(null)
  const [isBusy, setIsBusy] = useState(false)
  const [view, setView] = useState(() => firstView(challenge))
  const [phone, setPhone] = useState('')
  const [sent, setSent] = useState<SentText | null>(null)
  const [resendAt, setResendAt] = useState(0)
  const [code, setCode] = useState('')
  const [error, setError] = useState('')
  const nowMs = useNowUntil(resendAt)

  const run = async (action: () => Promise<void>, wordsFor: (failure: unknown) => string) => {
    if (isRunning.current) return
    isRunning.current = true
    setIsBusy(true)
    setError('')
    try {
      await action()
    } catch (failure) {
      // The finally block still runs after this return, so the lock is released here too.
      if (isMfaChallengeExpired(failure)) return onExpired()
      setError(wordsFor(failure))
      field.current?.focus()
    } finally {
      isRunning.current = false
      setIsBusy(false)
    }
  }

  const expectText = (text: SentText) => {
    setSent(text)
    setResendAt(serverNow() + RESEND_WAIT_MS)
    setCode('')
    setView('sms')
  }

  // Without an argument, this texts the last number again.
  const send = (to = sent?.phone ?? '') => {
    const request = {
      challenge: challenge.challenge,
      phone: isEnrolling ? to : undefined,
      authSessionOptions,
    }
    const sendText = async () => {
      try {
        const { phoneLast4 } = await sendTotpTextCode(request)
        expectText({ last4: phoneLast4 || challenge.phoneLast4, phone: to })
        field.current?.focus()
      } catch (failure) {
        // Before the first text sent is null, so even an empty number counts as new. After a text
        // to A, "not ready" for B opens the code field for B, while for A it just sets the wait.
        const isNewPhone = to !== sent?.phone
        const isUnsure = isMfaSendUnconfirmed(failure) || (isMfaResendNotReady(failure) && isNewPhone)
        // The text may have been sent all the same, so the field for its code has to show.
        if (isUnsure) expectText({ last4: to.slice(-4) || challenge.phoneLast4, phone: to })
        else if (sent && isNewPhone && !keepsEarlierCode(failure)) setSent(null)
        // Has to come after expectText, whose 30-second wait it replaces with the time that the
        // error names.
        if (isMfaResendNotReady(failure)) setResendAt((failure as MfaLoginError).resendAfter)
        throw failure
      }
    }
    void run(sendText, (failure) => describeCodeError(failure, 'send'))
  }

  const submitPhone = () => {
    // "(201) 555-0123" becomes "+12015550123"; null stops here, before any request.
    const number = readUsPhone(phone)
    if (number) return send(number)
    setError(CODE_TEXTS.invalidUsNumber)
    field.current?.focus()
  }

  const submitCode = () => {
    if (code.length !== CODE_LENGTH) return
    const method = view === 'sms' ? 'sms' : 'totp'
    const verify = async () => {
      const request = { challenge: challenge.challenge, code, method, authSessionOptions } as const
      // The code is emptied when the check fails, but not when onSignedIn does. Throwing again
      // lets run choose the words.
      const result = await verifyTotpCode(request).catch((failure: unknown) => {
        setCode('')
        throw failure
      })
      await onSignedIn(result)
    }
    void run(verify, (failure) => describeCodeError(failure, method === 'sms' ? 'sms-code' : 'app-code'))
  }

  const show = (next: AuthenticatorView) => {
    // A running action may still change the view or set an error, so the view stays until it is
    // done.
    if (isRunning.current) return
    setError('')
    setCode('')
    setView(next)
  }

  // The seconds are rounded up: 12,300 ms left shows 13, and 0 appears when the wait is really
  // over.
  return {
    view,
    show,
    field,
    isBusy,
    isEnrolling,
    error,
    phone,
    setPhone,
    submitPhone,
    code,
    setCode,
    submitCode,
    sent,
    send,
    resendInSeconds: Math.max(0, Math.ceil((resendAt - nowMs) / 1_000)),
  }
}

export type AuthenticatorStep = ReturnType<typeof useAuthenticatorStep>
