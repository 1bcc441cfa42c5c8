/*
 * Shows a sign-up as one of three views: the form, the second-factor step, or a note that sends
 * the person to the sign-in page. useSignUp holds the state that decides, and a challenge goes
 * before the note. The form is hidden rather than removed behind the other views, so its typed
 * values are still there if it returns. The email is followed here as well, for the sign-in link
 * below the form.
 */
import { CircleCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useLocation } from 'react-router'
import { Button } from '@/components/ui/Button'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { useTranslation } from '@/lib/language/translate'
import { SIGN_UP_TEXTS } from '../doorTexts'
import { DoorCard } from '../frame/DoorCard'
import { DoorLink } from '../frame/DoorLink'
import { DoorPage } from '../frame/DoorPage'
import type { TeamInviteDetails } from '../invite/fetchInvite'
import { SecondFactorStep } from '../second-factor/challenge/SecondFactorStep'
import { AUTH_SESSION_OPTIONS } from '../session/authSessionOptions'
import { doorLink, readSignInContext, type SignInContext } from '../session/signInContext'
import type { SignUpMode } from './checkSignUp'
import { SignUpForm } from './SignUpForm'
import { useSignUp } from './useSignUp'

/**
 * The reason picks both texts: SignUpScreen takes the page title from the entry, and
 * SignInElsewhere the body.
 */
const ELSEWHERE_TEXTS = { exists: SIGN_UP_TEXTS.accountExists, ready: SIGN_UP_TEXTS.accountReady } as const

interface SignInElsewhereProps {
  reason: keyof typeof ELSEWHERE_TEXTS
  email: string
  context: SignInContext
}

/**
 * The email given here replaces the one in the context when the link is built, so the sign-in page
 * opens with the address that has the account.
 */
function SignInElsewhere({ reason, email, context }: SignInElsewhereProps) {
  const t = useTranslation()
  const button = useRef<HTMLAnchorElement>(null)
  // The form that held the focus has just been hidden, so the focus moves to the one step that is
  // left.
  useEffect(() => button.current?.focus(), [])
  return (
    <DoorCard>
      <div role="status" className="flex flex-col items-center gap-2 text-center">
        <CircleCheck aria-hidden className="mb-2 size-10 text-success" />
        <p className="text-balance wrap-anywhere">{t(ELSEWHERE_TEXTS[reason].body, { email })}</p>
        <Button asChild size="lg" className="mt-5 w-full">
          <a ref={button} href={doorLink('Login', { ...context, email })}>
            {t('Go to Sign In')}
          </a>
        </Button>
      </div>
    </DoorCard>
  )
}

function modeOf(inviteToken: string, invite: TeamInviteDetails | null): SignUpMode {
  if (!inviteToken) return 'account'
  // Only an explicit false means that the account exists. While the invite is still null, the
  // comparison is undefined === false, so the mode is "invite" until the lookup is done.
  return invite?.canCreateAccount === false ? 'signin' : 'invite'
}

export interface SignUpScreenProps {
  inviteToken?: string
  /** Null while it is looked up. */
  invite?: TeamInviteDetails | null
}

/** The open door: the form, the second factor, or the way to the sign-in page. */
export function SignUpScreen({ inviteToken = '', invite = null }: SignUpScreenProps) {
  const t = useTranslation()
  const { name } = useBranding()
  const { search } = useLocation()
  // Read once, so a later change of the query doesn't alter where this sign-up leads.
  const [context] = useState(() => readSignInContext(search))
  /** The email in the form. The sign-in page gets it, too, so that nobody types it again. */
  const [typedEmail, setTypedEmail] = useState(context.email)
  const mode = modeOf(inviteToken, invite)
  // A missing or blank parameter ends up as an empty string, which requestSignUp leaves out of the
  // request; " abc " is sent as "abc".
  const refCode = new URLSearchParams(search).get('ref')?.trim() ?? ''
  const signUp = useSignUp({ context, mode, inviteToken, refCode })
  const { challenge, elsewhere } = signUp
  // Hides the form, the line under the title and the sign-in link together, so that they don't
  // compete with another view.
  const isFormShown = !challenge && !elsewhere

  // While an invite is looked up, an empty card holds the place. SignUpForm must not mount before
  // that, as it sets its focus once, by mode. Keying the second-factor step by challenge.id gives
  // each new challenge a fresh step with no state from the one before.
  return (
    <DoorPage
      title={elsewhere ? t(ELSEWHERE_TEXTS[elsewhere.reason].title) : t('Create your account')}
      line={isFormShown && t('Go live with {name} in a few minutes.', { name })}
      isLogoOptional={!!challenge}
    >
      {challenge && (
        <SecondFactorStep
          key={challenge.id}
          challenge={challenge}
          authSessionOptions={AUTH_SESSION_OPTIONS}
          {...signUp.step}
        />
      )}
      {!challenge && elsewhere && <SignInElsewhere {...elsewhere} context={context} />}
      <div hidden={!isFormShown} className="w-full">
        {inviteToken && !invite ? (
          <DoorCard aria-busy className="min-h-96" />
        ) : (
          <SignUpForm
            signUp={signUp}
            mode={mode}
            email={invite?.email ?? context.email}
            onEmailChange={setTypedEmail}
          />
        )}
      </div>
      {isFormShown && (
        <p className="mt-6 text-sm text-muted-foreground">
          {t('Already have an account?')}{' '}
          <DoorLink to={doorLink('Login', { ...context, email: typedEmail })}>{t('Sign in')}</DoorLink>
        </p>
      )}
    </DoorPage>
  )
}
