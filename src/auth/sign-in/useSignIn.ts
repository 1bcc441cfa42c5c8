/*
 * Runs a visit to the sign-in page from the typed fields to the departure. submit checks the
 * fields and sends them, then goOn either finishes, shows the deletion or opens the second factor,
 * whose success comes back through handleVerified to the same finish. Both ways therefore store
 * the session with the same remember choice. Two refs tie a recovery code to the email it was
 * typed for; they change without a render, so they are read only when needed.
 */
import { useRef, useState } from 'react'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { text, useTranslation } from '@/lib/language/translate'
import { isCustomDomainHost } from '@/lib/links/isCustomDomainHost'
import { logger } from '@/lib/logging/logger'
import type { AccountDeletionStatus } from '@/lib/session/accountDeletion'
import { readSignInNotice } from '@/lib/session/signInNotice'
import { getSavedRememberChoice, isSignInConfinedToTab, saveRememberChoice } from '@/lib/session/tokenStore'
import { checkEmail } from '../form/doorChecks'
import { useDoorForm } from '../form/useDoorForm'
import { isHumanVerificationError } from '../human-verification/HumanVerificationError'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import type { MfaChallenge } from '../second-factor/challenge/MfaChallenge'
import { preloadSecondFactor } from '../second-factor/challenge/SecondFactorStep'
import { useChallenge } from '../second-factor/challenge/useChallenge'
import { DoorUnreachableError } from '../session/doorRequest'
import { keepSignIn, type SignIn } from '../session/keepSignIn'
import { leaveDoor } from '../session/leaveDoor'
import type { SignInContext } from '../session/signInContext'
import { requestSignIn, type SignInOutcome } from './requestSignIn'

const BRAND_CHECK_MS = 4_000
const STORAGE_BLOCKED = text(
  'You are signed in, but this browser is blocking the storage needed to stay logged in. Enable cookies, turn off Private Browsing, or open this page in Safari or Chrome, then sign in again.',
)
const NO_RECOVERY = { email: '', code: '' } as const

/** Everything that happens between the sign-in form and the application behind it. */
export function useSignIn(context: SignInContext) {
  const t = useTranslation()
  const { refreshWhiteLabel } = useBranding()
  const verification = useHumanVerification('login')
  const [firstNotice] = useState(readSignInNotice)
  const form = useDoorForm(firstNotice)
  const [remember, setRemember] = useState(getSavedRememberChoice)
  const [deletion, setDeletion] = useState<AccountDeletionStatus | null>(null)
  const [isDomainAlarming, setIsDomainAlarming] = useState(false)
  const [isRecovering, setIsRecovering] = useState(false)
  const { challenge, open, close } = useChallenge(() => form.focus('password'))
  /** Whose second factor is asked for, and the recovery code that this person typed in this visit. */
  const challengeEmail = useRef('')
  const recovery = useRef<{ email: string; code: string }>(NO_RECOVERY)

  // Closing and opening both reset isRecovering, so that the next challenge doesn't start in the
  // recovery panel left over from the last one.
  const closeChallenge = () => {
    setIsRecovering(false)
    close()
  }
  const openChallenge = (next: MfaChallenge) => {
    setIsRecovering(false)
    open(next)
  }

  /** Stores the session and leaves; false when the browser keeps nothing. */
  const finish = async (signIn: SignIn): Promise<boolean> => {
    // Cleared before the first await, so the code is gone whether or not the browser can store the
    // session.
    recovery.current = NO_RECOVERY
    const kept = await keepSignIn(signIn, remember)
    // The two weak results part here. "lost" keeps the person on the page with an explanation,
    // because the session wouldn't survive the navigation; "unconfirmed" is only logged, and the
    // sign-in goes on with the session of this tab.
    if (kept === 'lost') {
      logger.warn('[Login] Auth succeeded but no navigation-surviving storage is available')
      form.report({ message: STORAGE_BLOCKED })
      return false
    }
    if (kept === 'unconfirmed') {
      logger.warn(
        '[Login] Durable remember-cookie verification failed; continuing with the current-tab session',
      )
    }
    // In a confined tab the form shows no checkbox, so saving here would overwrite the stored
    // choice with a value that nobody picked.
    if (!isSignInConfinedToTab()) saveRememberChoice(remember)
    await leaveDoor(context.returnTo)
    return true
  }

  // The result of finish can be ignored here: on false the form is still on screen and already
  // carries the message.
  const goOn = async (outcome: SignInOutcome, email: string) => {
    if (outcome.kind === 'signed-in') {
      await finish(outcome.signIn)
      return
    }
    // Reached for a challenge or a deletion only. The form may be shown again after a challenge is
    // dismissed, and it then asks for the password anew.
    form.empty('password')
    if (outcome.kind === 'deletion') return setDeletion(outcome.status)
    challengeEmail.current = email
    if (recovery.current.email !== email) recovery.current = NO_RECOVERY
    openChallenge(outcome.challenge)
  }

  /** On a customer's own domain, no answer may mean that the domain is no longer served. */
  const isDomainGone = async (error: unknown): Promise<boolean> => {
    // An answered refusal proves that the domain is served, so only an unreachable platform on a
    // custom domain leads to the brand lookup.
    if (!(error instanceof DoorUnreachableError) || !isCustomDomainHost() || !refreshWhiteLabel) return false
    // A failed lookup becomes undefined, which is kept apart from null: only an explicit null
    // counts as a domain that is gone. Any other result also takes back an earlier alarm.
    const brand = await refreshWhiteLabel({ timeoutMs: BRAND_CHECK_MS }).catch(() => undefined)
    setIsDomainAlarming(brand === null)
    return brand === null
  }

  const submit = () => {
    const email = form.read('email').trim().toLowerCase()
    const password = form.read('password')
    // The email is checked first, and the password only when the email passes, so one fault is
    // reported at a time.
    const fault =
      checkEmail(email) ?? (password ? null : { field: 'password', message: text('Enter your password.') })
    if (fault) return form.report(fault)
    preloadSecondFactor()
    void form.run(async () => {
      try {
        await goOn(await requestSignIn({ email, password, remember }, verification.fetch, t), email)
      } catch (error) {
        // Thrown on untouched: a failed human check says nothing about the password or the domain,
        // so it skips the log, the domain lookup and the change of focus.
        if (isHumanVerificationError(error)) throw error
        logger.error('[Login] Login failed', error)
        // Returning instead of throwing ends the run without an error, since isDomainAlarming
        // already tells what happened.
        if (await isDomainGone(error)) return
        // The focus moves to the password only if the platform answered; with no connection,
        // retyping it wouldn't help.
        if (!(error instanceof DoorUnreachableError)) form.focus('password')
        throw error
      }
    })
  }

  // Called from the second-factor step, outside form.run, so it has to catch and report its own
  // errors. Both failures close the challenge, because the message stands in the form behind it.
  const handleVerified = async (signIn: SignIn) => {
    try {
      if (!(await finish(signIn))) closeChallenge()
    } catch (error) {
      logger.error('[Login] Verified sign-in could not be completed', error)
      form.report({ message: error instanceof Error ? error.message : '' })
      closeChallenge()
    }
  }

  return {
    form,
    verification,
    remember,
    setRemember,
    deletion,
    isDomainAlarming,
    submit,
    challenge,
    isRecovering,
    step: {
      onSignedIn: handleVerified,
      onExpired: () => {
        closeChallenge()
        form.report({ message: text('Your verification expired. Please sign in again.') })
      },
      onDismiss: () => {
        closeChallenge()
        form.clear()
      },
      onRecovery: () => setIsRecovering(true),
    },
    recovery: {
      /** Read when the panel opens: the code belongs to one person. */
      readCode: () => (recovery.current.email === challengeEmail.current ? recovery.current.code : ''),
      // Emptying the field forgets the email along with the code.
      onCodeChange: (code: string) => {
        recovery.current = code ? { email: challengeEmail.current, code } : NO_RECOVERY
      },
      onEnroll: openChallenge,
      onBack: () => setIsRecovering(false),
    },
  }
}
