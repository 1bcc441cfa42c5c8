/*
 * Turns the two requests of the phone panel into calls of sendMfaCode and verifyMfaCode, and keeps
 * what comes of them: the waits, whether a text counts as sent, and which part of a code check is
 * running. A refusal goes two ways: tellPage gives the page the original error, and toPanelFailure
 * gives the panel a PhoneFailure where one fits. The signal is checked after the answers, so a
 * request that was ended does not report to the page.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { isHumanVerificationError } from '../../human-verification/HumanVerificationError'
import type { VerifiedFetch } from '../../human-verification/VerifiedFetch'
import { sendMfaCode, verifyMfaCode } from '../challenge/codes'
import {
  isMfaChallengeExpired,
  isMfaRateLimited,
  isMfaResendNotReady,
  isMfaSendUnconfirmed,
  MfaLoginError,
} from '../challenge/MfaLoginError'
import type { MfaStepProps } from '../shared/MfaStepProps'
import type { PhoneCheckProps } from './PhoneCheck'
import { PhoneFailure } from './phoneFailure'

interface SendTimes {
  readonly resendAfter: number
  readonly sendAfter: number
  readonly sendIssue: '' | 'rate-limited'
}

/** The waits that a refused text brings. A later wait is never made shorter. */
function afterRefusal(times: SendTimes, error: unknown): SendTimes {
  if (!(error instanceof MfaLoginError)) return times
  const { resendAfter, retryAfter } = error
  // Sets both times, because readSendWindow ignores resendAfter as long as no text counts as sent.
  if (isMfaResendNotReady(error) && resendAfter > 0) return { ...times, resendAfter, sendAfter: resendAfter }
  if (!isMfaRateLimited(error)) return times
  // With sendAfter at 9000 and a retryAfter of 6000 the wait stays at 9000.
  return { ...times, sendIssue: 'rate-limited', sendAfter: Math.max(times.sendAfter, retryAfter) }
}

/** The failure in the words that the phone panel understands. */
function toPanelFailure(error: unknown, limitMessage: string): unknown {
  if (isMfaRateLimited(error)) return new PhoneFailure('rate-limited', limitMessage)
  if (isMfaResendNotReady(error)) return new PhoneFailure('too-early', 'A text was sent a moment ago.')
  const code = error instanceof MfaLoginError ? error.code : ''
  if (code === 'MFA_PHONE_REJECTED') return new PhoneFailure('phone-rejected', 'The number was refused.')
  if (code === 'MFA_CODE_INVALID') return new PhoneFailure('wrong-code', 'The code was refused.')
  // An error without a matching case goes on unchanged, and reasonOf sorts it later.
  return error
}

export interface SmsCallOptions {
  readonly fetchImpl: VerifiedFetch
  readonly rememberDevice: boolean
}

/** Sends and checks the codes of a text-message challenge, and keeps what the answers say about waiting. */
export function useSmsCalls(props: MfaStepProps, { fetchImpl, rememberDevice }: SmsCallOptions) {
  const { challenge, authSessionOptions, authToken } = props
  // Other kinds of challenge start with 0, which counts as no known time.
  const firstResend = challenge.method === undefined ? challenge.resendAfter : 0
  const [times, setTimes] = useState<SendTimes>({ resendAfter: firstResend, sendAfter: 0, sendIssue: '' })
  const [isSent, setIsSent] = useState(false)
  const [busyWith, setBusyWith] = useState<'verifying' | 'signing-in' | null>(null)
  // An answer can arrive several renders after its request began. Reading the callbacks from here
  // calls the current ones, not those of the old render.
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const call = { challenge: challenge.challenge, authSessionOptions, authToken }
  const tellPage = (error: unknown) => {
    if (isMfaChallengeExpired(error)) latest.current.onExpired()
    else latest.current.onFailure?.(error)
  }
  const takeSent = (resendAfter: number) => {
    setTimes((current) => ({ ...current, resendAfter }))
    setIsSent(true)
  }

  const onRequestCode: PhoneCheckProps['onRequestCode'] = async (phone, { signal }) => {
    setTimes((current) => ({ ...current, sendIssue: '' }))
    try {
      const { resendAfter } = await sendMfaCode({ ...call, phone, signal, fetchImpl })
      if (!signal.aborted) takeSent(resendAfter)
      return { ok: true }
    } catch (error) {
      // These errors leave the waits alone and never reach the page.
      if (signal.aborted || isHumanVerificationError(error)) throw error
      // The text may have gone out, so it counts as sent, and the panel gets an answer instead of
      // an exception.
      if (isMfaSendUnconfirmed(error)) {
        takeSent((error as MfaLoginError).resendAfter)
        return { ok: false, unconfirmed: true }
      }
      setTimes((current) => afterRefusal(current, error))
      // Being too early means that a text went out before, so the step treats one as sent.
      if (isMfaResendNotReady(error)) setIsSent(true)
      tellPage(error)
      throw toPanelFailure(error, 'Code requests are rate limited.')
    }
  }

  const onVerifyCode: PhoneCheckProps['onVerifyCode'] = async ({ code, phone }, { signal }) => {
    setBusyWith('verifying')
    try {
      // This catch covers the check of the code alone. An error from onSignedIn still reaches the
      // panel, but is neither translated nor passed to tellPage.
      const result = await verifyMfaCode({ ...call, code, phone, rememberDevice, signal }).catch(
        (error: unknown) => {
          if (!signal.aborted) tellPage(error)
          throw toPanelFailure(error, 'Verification attempts are rate limited.')
        },
      )
      // Somebody who closed the step meanwhile must not find themselves signed in.
      signal.throwIfAborted()
      setBusyWith('signing-in')
      await latest.current.onSignedIn(result)
      return { ok: true }
    } finally {
      // Also runs after a refusal or an abort. Without it the step could stay inert after a failed
      // sign-in.
      setBusyWith(null)
    }
  }

  return { times, isSent, busyWith, onRequestCode, onVerifyCode, forgetSent: () => setIsSent(false) }
}
