/*
 * Leads through a password reset in four modes. A captured token starts it with the link, an
 * address marked link=1 without a token starts it with a renewal, and everything else starts with
 * the code. The token is copied into state and cleared at its source, then a look-up may send the
 * page on to the renewal or change its wording for a first password. The two forms report back
 * through callbacks that set the mode and the email, and the heading, card and links follow from
 * that state.
 */
import { CircleCheck } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { clearCapturedResetToken, getCapturedResetToken } from '@/lib/settings/appParams'
import { useDoorForm } from '../form/useDoorForm'
import { DoorCard } from '../frame/DoorCard'
import { DoorLink, DoorLinkButton } from '../frame/DoorLink'
import { DoorPage } from '../frame/DoorPage'
import { OtherDoors } from '../frame/OtherDoors'
import { doorLink, readSignInContext, type SignInContext } from '../session/signInContext'
import { ResetLinkRenewalForm } from './ResetLinkRenewalForm'
import { ResetPasswordForm } from './ResetPasswordForm'
import { lookUpResetLink } from './setNewPassword'

/**
 * Leaves 2.5 seconds to read the confirmation before the sign-in page opens by itself.
 */
const LEAVE_AFTER_MS = 2_500

/** "code": with the code of the email. "link": the link proves who this is. "renew": the link is spent. */
type Mode = 'code' | 'link' | 'renew' | 'done'

/**
 * The Record type makes the compiler ask for a heading whenever a mode is added.
 */
const HEADINGS: Record<Mode, { readonly title: string; readonly line: string }> = {
  code: {
    title: text('Set a New Password'),
    line: text('Enter the 6-digit code from your email and choose a new password.'),
  },
  link: {
    title: text('Set a New Password'),
    line: text('Choose a new password for your Studio account.'),
  },
  renew: { title: text('Reset Password'), line: text('Request a fresh password reset link.') },
  done: {
    title: text('Password updated'),
    line: text('Your password has been reset. Redirecting you to sign in.'),
  },
}

/** For people whose agency or our team has opened the account: they never had a password. */
const FIRST_HEADINGS: typeof HEADINGS = {
  ...HEADINGS,
  link: { title: text('Set Your Password'), line: text('Choose a password for your account.') },
  done: { title: text('Your password is set'), line: text('Redirecting you to sign in.') },
}

interface DoneViewProps {
  signInLink: string
  isFirst: boolean
  /** The sign-in says why, and whom to write to. */
  isClosed: boolean
}

function DoneView({ signInLink, isFirst, isClosed }: DoneViewProps) {
  const t = useTranslation()
  const navigate = useNavigate()
  const button = useRef<HTMLAnchorElement>(null)

  // The focused form is gone by now, so the focus goes to the link. The clean-up stops the timer
  // when somebody leaves earlier; otherwise it would still navigate afterwards.
  useEffect(() => {
    button.current?.focus()
    // Replaces the history entry, so that going back doesn't lead to the finished reset.
    const timer = setTimeout(() => void navigate(signInLink, { replace: true }), LEAVE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [navigate, signInLink])

  return (
    <div role="status" className="flex flex-col items-center gap-4 text-center">
      <CircleCheck aria-hidden className="size-10 text-success" />
      {!isClosed && (
        <p>
          {isFirst
            ? t('You can now sign in with your password.')
            : t('Password updated. You can now sign in with your new password.')}
        </p>
      )}
      <Button asChild size="lg" className="mt-2 w-full">
        <Link ref={button} replace to={signInLink}>
          {t('Go to Sign In')}
        </Link>
      </Button>
    </div>
  )
}

interface OtherWaysProps {
  mode: Mode
  context: SignInContext
  isBusy: boolean
  onCodeMode: () => void
}

/**
 * Offers the way that isn't in use: a new link while the code is asked for, and the code in the
 * other modes. Changing to the code is a button because it happens on this page, and it is
 * disabled while the form is sending.
 */
function OtherWays({ mode, context, isBusy, onCodeMode }: OtherWaysProps) {
  const t = useTranslation()
  return (
    <OtherDoors>
      {mode === 'code' ? (
        <DoorLink to={doorLink('ForgotPassword', context)}>{t('Request a new link')}</DoorLink>
      ) : (
        <DoorLinkButton disabled={isBusy} onClick={onCodeMode}>
          {t('Have a code?')}
        </DoorLinkButton>
      )}
      <DoorLink to={doorLink('Login', context)}>{t('Back to Login')}</DoorLink>
    </OtherDoors>
  )
}

function readContext(search: string): SignInContext {
  const context = readSignInContext(search)
  return { ...context, email: context.email.trim().toLowerCase() }
}

/**
 * A token wins over whatever the address says. With link=1 but no token there is nothing to prove
 * who this is, so a fresh link is offered at once instead of a password form that would fail.
 */
function firstMode(resetToken: string, search: string): Mode {
  if (resetToken) return 'link'
  return new URLSearchParams(search).get('link') === '1' ? 'renew' : 'code'
}

/** Sets a new password, with the link or the code of the reset email. */
export default function ResetPasswordPage() {
  const t = useTranslation()
  const { search } = useLocation()
  // The function itself is passed, so React calls it for the initial state and not on later
  // renders, when the source is already empty. The mode below builds on this value, so the order
  // of the two matters.
  const [resetToken, setResetToken] = useState(getCapturedResetToken)
  const [mode, setMode] = useState<Mode>(() => firstMode(resetToken, search))
  const [context, setContext] = useState(() => readContext(search))
  /** The email that was typed, if the address named none. The other doors get it, too. */
  const [typedEmail, setTypedEmail] = useState('')
  const [isFirst, setIsFirst] = useState(false)
  const [isClosed, setIsClosed] = useState(false)
  const form = useDoorForm()
  // The flag may turn true after the look-up, which changes the headings for the link and the end.
  // Those for the code and the renewal are the same in both tables.
  const { title, line } = (isFirst ? FIRST_HEADINGS : HEADINGS)[mode]
  const isFormShown = mode === 'code' || mode === 'link'

  // Only the first page after a load may use the link's token.
  useEffect(clearCapturedResetToken, [])

  useEffect(() => {
    // The look-up needs the email as well as the token. Without an email, a spent link shows only
    // on submitting.
    if (!resetToken || !context.email) return
    void lookUpResetLink(context.email, resetToken).then((found) => {
      // Any other result leaves the page as it is, and the person can go on with the form.
      if (found === 'first-password') setIsFirst(true)
      // The answer may come late, so the current mode is checked: whoever has changed to the code
      // in the meantime, or is done, stays there.
      if (found === 'link-invalid') setMode((current) => (current === 'link' ? 'renew' : current))
    })
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- once, for the link that opened the page
  }, [])

  const keepEmail = (email: string) => setContext({ ...context, email: email.trim().toLowerCase() })
  // React applies these updates together, so the first render of the final view already has the
  // right sign-in link, and its timer isn't started twice.
  const finish = (email: string, isAccountClosed: boolean) => {
    setIsClosed(isAccountClosed)
    setResetToken('')
    keepEmail(email)
    setMode('done')
  }
  // Leaving the form modes also changes the key of the card, so the password fields are unmounted
  // along with the refused link.
  const renew = () => {
    setResetToken('')
    setMode('renew')
  }
  // What was typed outlasts form.clear. The token stays in state, but it is passed to the form
  // only in "link" mode, so from here on the form shows the code field and sends the code as
  // proof.
  const askForCode = () => {
    form.clear()
    setMode('code')
  }

  return (
    <DoorPage title={t(title)} line={t(line)}>
      {/* Link and code share one form: what was typed stays when somebody takes the other way. */}
      <DoorCard key={isFormShown ? 'form' : mode}>
        {mode === 'done' && (
          <DoneView signInLink={doorLink('Login', context)} isFirst={isFirst} isClosed={isClosed} />
        )}
        {mode === 'renew' && <ResetLinkRenewalForm context={context} onSent={keepEmail} />}
        {isFormShown && (
          <ResetPasswordForm
            form={form}
            context={context}
            resetToken={mode === 'link' ? resetToken : ''}
            isFirst={isFirst}
            onEmailChange={setTypedEmail}
            onDone={finish}
            onLinkInvalid={renew}
          />
        )}
      </DoorCard>
      {mode !== 'done' && (
        <OtherWays
          mode={mode}
          context={{ ...context, email: context.email || typedEmail }}
          isBusy={form.isBusy}
          onCodeMode={askForCode}
        />
      )}
    </DoorPage>
  )
}
