/*
 * Takes a person from the filled-in form to the application. What passes the checks in submit goes
 * to the server inside form.run, and goOn turns the outcome into a fault on the form, a finished
 * sign-in, a second-factor challenge, or a note that the account waits at the sign-in page. The
 * path that came with a challenge stays in state until the second factor is done, because finish
 * needs it then. A direct sign-in and a verified one both end in finish.
 */
import { useState } from 'react'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { readReferralAttribution, recordReferralIntent } from '@/lib/referrals/referralAttribution'
import { useDoorForm } from '../form/useDoorForm'
import { useHumanVerification } from '../human-verification/useHumanVerification'
import { preloadSecondFactor } from '../second-factor/challenge/SecondFactorStep'
import { useChallenge } from '../second-factor/challenge/useChallenge'
import { enterWithSignIn } from '../session/enterWithSignIn'
import type { SignIn } from '../session/keepSignIn'
import type { SignInContext } from '../session/signInContext'
import { checkSignUp, type SignUpMode } from './checkSignUp'
import { requestSignUp, type SignUpOutcome } from './requestSignUp'

const STORAGE_BLOCKED = text(
  'Your account was created, but this browser is blocking the storage needed to stay logged in. Enable cookies, turn off Private Browsing, or open this page in Safari or Chrome, then sign in.',
)

async function recordReferral(email: string, refCode: string): Promise<void> {
  if (!refCode) return
  try {
    await recordReferralIntent(email, refCode)
  } catch (error) {
    // The sign-up awaits this function, so a failure is logged and goes no further: a lost
    // referral must not cost the person the account.
    logger.warn('[SignUp] Failed to capture referral intent:', error)
  }
}

export interface SignUpOptions {
  readonly context: SignInContext
  readonly mode: SignUpMode
  readonly inviteToken: string
  /** The referral code of the address, which counts before a remembered one. */
  readonly refCode: string
}

/** Everything that happens between the sign-up form and the application behind it. */
export function useSignUp({ context, mode, inviteToken, refCode }: SignUpOptions) {
  const t = useTranslation()
  const verification = useHumanVerification('signup')
  const form = useDoorForm()
  const [consent, setConsent] = useState({ acceptedTerms: false, ageConfirmed: false })
  /** The account is there, but its owner comes in through the sign-in page. */
  const [elsewhere, setElsewhere] = useState<{ reason: 'exists' | 'ready'; email: string } | null>(null)
  // Set just before the challenge opens and read in onSignedIn. Its type is unknown because this
  // hook doesn't look into it, but hands it on to enterWithSignIn.
  const [redirectTo, setRedirectTo] = useState<unknown>(null)
  const { challenge, open, close } = useChallenge(() => form.focus('password'))

  // The path the person came for stands before the one the server answered with.
  const finish = (signIn: SignIn, answeredPath: unknown): Promise<boolean> =>
    enterWithSignIn(signIn, {
      form,
      storageBlocked: STORAGE_BLOCKED,
      page: 'SignUp',
      paths: [context.returnTo, answeredPath],
    })

  const goOn = async (outcome: SignUpOutcome, typedEmail: string) => {
    // This case and the next return before the passwords are emptied, so goOn leaves a refused
    // form as it was typed.
    if (outcome.kind === 'refused') return form.report(outcome.fault)
    if (outcome.kind === 'signed-in') {
      await finish(outcome.signIn, outcome.redirectTo)
      return
    }
    // The remaining outcomes lead away from this form, so the passwords don't stay behind in its
    // fields. The e-mail does, and endStep reads it later.
    form.empty('password', 'confirmPassword')
    if (outcome.kind === 'challenge') {
      setRedirectTo(outcome.redirectTo)
      open(outcome.challenge)
    } else if (outcome.kind === 'account-exists') setElsewhere({ reason: 'exists', email: outcome.email })
    else setElsewhere({ reason: 'ready', email: typedEmail.trim() })
  }

  const submit = () => {
    const values = {
      name: form.read('name'),
      email: form.read('email'),
      password: form.read('password'),
      confirmPassword: form.read('confirmPassword'),
      ...consent,
    }
    // Checked before form.run, so a faulty form records no referral and sends no request.
    const fault = checkSignUp(values, mode)
    if (fault) return form.report(fault)
    preloadSecondFactor()
    void form.run(async () => {
      // An empty code falls through to the next source. With '' in the address and a remembered
      // 'X7' the code is 'X7'; with neither it is '', and recordReferral returns at once.
      const code = refCode || readReferralAttribution()?.refCode || ''
      await recordReferral(values.email, code)
      const request = { values, mode, inviteToken, refCode: code }
      await goOn(await requestSignUp(request, verification.fetch, t), values.email)
    })
  }

  // The account exists at this point, whether the challenge ran out or was dismissed, so the
  // person is pointed to the sign-in page with the address from the form.
  const endStep = () => {
    close()
    setElsewhere({ reason: 'ready', email: form.read('email').trim() })
  }

  return {
    form,
    verification,
    consent,
    setConsent,
    elsewhere,
    submit,
    challenge,
    step: {
      onSignedIn: async (signIn: SignIn) => {
        try {
          // The step closes after a false answer as well as after an error. Without that, the
          // person would be left in a challenge that is already answered.
          if (!(await finish(signIn, redirectTo))) close()
        } catch (error) {
          logger.error('[SignUp] Verified sign-in could not be completed', error)
          form.report({ message: error instanceof Error ? error.message : '' })
          close()
        }
      },
      // The account exists by now: the form would only say so.
      onExpired: endStep,
      onDismiss: endStep,
    },
  }
}
