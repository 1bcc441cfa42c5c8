/*
 * Draws the login page and decides which screen it shows: a notice about a deleted account, the
 * sign-in form, the second factor or its recovery. The query string is read into a context, which
 * feeds `useSignIn`, the form and the sign-up link. `useSignIn` holds the state of the attempt;
 * the components here pick the screen from its `deletion`, `challenge` and `isRecovering` and pass
 * its handlers down. A completed deletion is settled before all that, from a mark that mounting
 * then clears.
 */
import { useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { LegalNotice } from '@/components/branding/LegalNotice'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import {
  clearAccountDeletionCompletedMark,
  isAccountDeletionCompletedMarked,
} from '@/lib/session/accountDeletion'
import { clearSignInNotice } from '@/lib/session/signInNotice'
import { getAuthToken } from '@/lib/session/tokenStore'
import { appParams } from '@/lib/settings/appParams'
import { DoorLink } from '../frame/DoorLink'
import { DoorPage } from '../frame/DoorPage'
import { SecondFactorRecovery, SecondFactorStep } from '../second-factor/challenge/SecondFactorStep'
import { AUTH_SESSION_OPTIONS } from '../session/authSessionOptions'
import { inAppSignUpLink, readSignInContext, type SignInContext } from '../session/signInContext'
import { GuestJoinBox } from './GuestJoinBox'
import { SignInForm } from './SignInForm'
import { useSignIn } from './useSignIn'

/**
 * Split off by the dynamic import, as an ordinary sign-in doesn't show it. The named export is
 * handed over as `default`, the shape of a page module.
 */
const AccountDeletionScreen = lazyPage(async () => ({
  default: (await import('@/components/session/AccountDeletionScreen')).AccountDeletionScreen,
}))

function ReadyStatus() {
  const t = useTranslation()
  return (
    <span className="flex items-center gap-1.5 text-xs text-muted-foreground">
      <span className="size-1.5 rounded-full bg-success motion-safe:animate-breathe" />
      {t('Ready')}
    </span>
  )
}

function SignUpLine({ context }: { context: SignInContext }) {
  const t = useTranslation()
  // A `signupUrl` such as `/Join` gives a link that stays in this tab and carries the context
  // along. A full web address gives an empty string, and so the new-tab link, unless a role invite
  // comes with both an e-mail and a return path.
  const inAppLink = inAppSignUpLink(context, appParams.signupUrl)
  return (
    <p className="text-sm text-muted-foreground">
      {t("Don't have an account?")}{' '}
      {inAppLink ? (
        <DoorLink to={inAppLink}>{t('Create one')}</DoorLink>
      ) : (
        <DoorLink
          to={appParams.signupUrl}
          target="_blank"
          rel="noopener noreferrer"
          aria-label={t('Create an account on the Halvo pricing page (opens in a new tab)')}
        >
          {t('Create one')}
        </DoorLink>
      )}
    </p>
  )
}

/**
 * Shows nothing until there is a challenge, then either the step or its recovery. Both are keyed
 * by the challenge's id, so a new challenge mounts them afresh and no local state of the old one
 * carries over. An expired challenge ends in the same `onExpired` from either.
 */
function SecondFactor({ signIn }: { signIn: ReturnType<typeof useSignIn> }) {
  const { challenge, isRecovering, step, recovery } = signIn
  if (!challenge) return null
  if (!isRecovering) {
    return (
      <SecondFactorStep
        key={challenge.id}
        challenge={challenge}
        authSessionOptions={AUTH_SESSION_OPTIONS}
        {...step}
      />
    )
  }
  return (
    <SecondFactorRecovery
      key={challenge.id}
      challenge={challenge.challenge}
      initialCode={recovery.readCode()}
      authSessionOptions={AUTH_SESSION_OPTIONS}
      onCodeChange={recovery.onCodeChange}
      onEnroll={recovery.onEnroll}
      onExpired={step.onExpired}
      onBack={recovery.onBack}
    />
  )
}

function SignInScreen() {
  const t = useTranslation()
  const { name, isWhiteLabeled } = useBranding()
  const { search } = useLocation()
  // Kept from the first render, so a later change of the query string can't alter the e-mail,
  // return path or invite in the middle of an attempt.
  const [context] = useState(() => readSignInContext(search))
  const signIn = useSignIn(context)
  const { form, deletion, challenge } = signIn

  // Comes before the rest: with a deletion at hand, neither the form nor a second factor is
  // rendered.
  if (deletion) {
    return <AccountDeletionScreen initialStatus={deletion} statusToken={deletion.deletionStatusToken} />
  }
  return (
    <DoorPage
      title={name}
      line={!challenge && t('Sign in to your account')}
      status={!challenge && <ReadyStatus />}
      isLogoOptional={!!challenge}
    >
      <SecondFactor signIn={signIn} />
      {/* The form stays mounted during the second factor, and keeps the e-mail that was typed. */}
      <div hidden={!!challenge} className="w-full">
        <SignInForm
          form={form}
          verification={signIn.verification}
          context={context}
          remember={signIn.remember}
          isDomainAlarming={signIn.isDomainAlarming}
          onRememberChange={signIn.setRemember}
          onSubmit={signIn.submit}
        />
      </div>
      <footer className="mt-6 flex w-full flex-col items-center gap-4">
        <LegalNotice className="text-balance" />
        {/* An agency creates its members' accounts: one made here would not belong to it. */}
        {!appParams.studioSignupDisabled && (!isWhiteLabeled || context.roleInvite) && (
          <SignUpLine context={context} />
        )}
        {!appParams.studioTesters && !challenge && <GuestJoinBox />}
      </footer>
    </DoorPage>
  )
}

/** The door through which hosts and team members come in. */
export default function LoginPage() {
  // Read during the first render and kept in state, because the effect below clears the mark: a
  // fresh reading on a later render would swap the notice for the sign-in form. A token that is
  // still present wins over the mark and leads to the sign-in screen.
  const [isAccountGone] = useState(() => !getAuthToken() && isAccountDeletionCompletedMarked())

  useEffect(() => {
    // Each of these two notices shows only once.
    clearSignInNotice()
    clearAccountDeletionCompletedMark()
  }, [])

  return isAccountGone ? <AccountDeletionScreen initialStatus={{ completed: true }} /> : <SignInScreen />
}
