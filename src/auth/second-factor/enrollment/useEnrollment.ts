import { useRef, useState } from 'react'
import { useStillWanted } from '@/lib/async/useStillWanted'
import { text } from '@/lib/language/translate'
import { getAuthToken, isDurableSessionConfirmed } from '@/lib/session/tokenStore'
import { AUTH_SESSION_OPTIONS } from '../../session/authSessionOptions'
import { keepSignIn } from '../../session/keepSignIn'
import { startMfaEnrollment, type MfaSignInResult } from '../challenge/codes'
import { useChallenge } from '../challenge/useChallenge'
import { mayTryAgain, stateAfterPanel, stateAfterStart, type EnrollmentState } from './enrollmentState'

export interface EnrollmentWays {
  /** The session has a proven phone now. */
  onVerified: () => void
  onSignOut: () => void
  /** Given where somebody may still put it off. */
  onClose?: () => void
}

const EXPIRED = text('Your verification expired. Please start again.')

/** Adds a phone to the account that is signed in. While there is a challenge, its step is shown. */
export function useEnrollment({ onVerified, onSignOut, onClose }: EnrollmentWays) {
  const starts = useStillWanted()
  const [state, setState] = useState<EnrollmentState>('intro')
  const [notice, setNotice] = useState('')
  const [isPasswordWrong, setIsPasswordWrong] = useState(false)
  const [isSigningOut, setIsSigningOut] = useState(false)
  /** The session in which the enrollment began. All of its requests use this one. */
  const [authToken, setAuthToken] = useState('')
  const isVerified = useRef(false)
  const { challenge, open, close } = useChallenge(() => undefined)

  const show = (next: EnrollmentState) => {
    close()
    setState(next)
  }

  const start = async (password: string) => {
    if (state === 'starting' || isSigningOut) return
    const token = getAuthToken()
    if (!token) return setState('ended')
    const signal = starts.begin()
    setAuthToken(token)
    setNotice('')
    setIsPasswordWrong(false)
    setState('starting')
    try {
      const enrollment = await startMfaEnrollment({
        password,
        signal,
        authSessionOptions: AUTH_SESSION_OPTIONS,
        authToken: token,
      })
      if (signal.aborted) return
      setState('intro')
      open(enrollment)
    } catch (error) {
      if (signal.aborted) return
      const next = stateAfterStart(error)
      setState(next)
      setIsPasswordWrong(next === 'intro')
      // The phone was added in another window, or in a try whose answer was lost. The session may
      // be good, so it is checked again.
      if (next === 'alreadyEnrolled') onVerified()
    }
  }

  const signOut = () => {
    if (isSigningOut) return
    starts.end()
    setIsSigningOut(true)
    onSignOut()
  }

  const postpone = () => {
    if (isSigningOut) return
    starts.end()
    onClose?.()
  }

  const keepSession = async (result: MfaSignInResult) => {
    const kept = await keepSignIn(result, isDurableSessionConfirmed()).catch(() => 'lost' as const)
    if (kept === 'lost') return show('storage')
    isVerified.current = true
    onVerified()
  }

  const dismiss = () => {
    if (onClose) return postpone()
    // Somebody who has proved the phone isn't signed out for closing the panel.
    if (isVerified.current) return onVerified()
    close()
    signOut()
  }

  const mayPostpone = state === 'intro' || state === 'starting' || mayTryAgain(state)
  return {
    state,
    notice,
    isPasswordWrong,
    isSigningOut,
    start: (password: string) => void start(password),
    signOut,
    postpone: onClose && mayPostpone ? postpone : undefined,
    challenge,
    step: {
      authToken,
      onSignedIn: keepSession,
      onExpired: () => {
        setNotice(EXPIRED)
        show('intro')
      },
      onDismiss: dismiss,
      onFailure: (error: unknown) => {
        const next = stateAfterPanel(error)
        if (next !== 'unavailable' && !isSigningOut) show(next)
      },
    },
  }
}

export type Enrollment = ReturnType<typeof useEnrollment>
