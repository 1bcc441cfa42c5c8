/*
 * Renders the settings card for two-factor sign-in: one row for each method, the outcome of the
 * last step, and the panel of a change that is under way. The useMfaChange hook holds the state. A
 * row's button starts a change, the hook then supplies a flow, and the lazily loaded panel appears
 * below the rows until the flow is gone. While a step runs or a change is open the rows get no
 * start function, which disables their buttons. Once things are idle again, focus returns to where
 * the change began.
 */
import { MessageSquareText, ShieldCheck, Smartphone } from 'lucide-react'
import { Suspense, useEffect, useRef } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { text, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { getUserId, type User } from '@/lib/session/user'
import { SettingsCard } from '../SettingsCard'
import type { MfaAction, MfaMethod, MfaMethodsState } from './mfaSettingsApi'
import { useMfaChange } from './useMfaChange'

/**
 * Loaded when a change first opens, so the card itself does not wait for the setup forms. The
 * Suspense skeleton fills the gap.
 */
const MfaChangePanel = lazyPage(() => import('./MfaChangePanel'))

/**
 * The texts stay untranslated here and pass through t in MethodRow, where the language is known.
 * The last4 placeholder in the sms text is filled there too.
 */
const METHODS = {
  totp: {
    Icon: Smartphone,
    name: text('Authenticator app'),
    whenOff: text('Codes from an app on your phone.'),
    whenOn: text('Your app shows a new code every 30 seconds.'),
    add: text('Set up app'),
    replace: text('Switch phone'),
  },
  sms: {
    Icon: MessageSquareText,
    name: text('Text-message codes'),
    whenOff: text('Codes sent to your mobile number.'),
    whenOn: text('Codes go to your phone ending in {last4}.'),
    add: text('Add phone'),
    replace: text('Change number'),
  },
}

interface MethodRowProps {
  method: MfaMethod
  settings: MfaMethodsState
  /** Missing while nothing can be started. */
  start?: (action: MfaAction, button: HTMLButtonElement) => void
}

function MethodRow({ method, settings: { methods, readOnly, smsAvailable }, start }: MethodRowProps) {
  const t = useTranslation()
  const { Icon, name, whenOff, whenOn, add, replace } = METHODS[method]
  const { active } = methods[method]
  // The clicked button is handed along with the action so that the card can give focus back to it
  // later. The actions are composed from the method, so the sms row starts set_sms or remove_sms.
  const button = (action: MfaAction, label: string, variant: 'outline' | 'ghost') => (
    <Button
      variant={variant}
      size="sm"
      disabled={!start}
      onClick={({ currentTarget }) => start?.(action, currentTarget)}
    >
      {label}
    </Button>
  )
  // Removal is offered only while both methods are active, so the last one cannot be removed from
  // here. Read-only settings hide the buttons, and the sms row also loses them when texts are
  // unavailable, even if that method is on.
  return (
    <li className="flex flex-wrap items-center gap-3 p-3">
      <Icon aria-hidden className="size-5 text-muted-foreground" />
      <div className="flex-1 basis-48 text-sm">
        <p className="flex items-center gap-2 font-medium">
          {t(name)}
          <Badge variant={active ? 'success' : 'outline'}>{active ? t('On') : t('Off')}</Badge>
        </p>
        <p className="text-muted-foreground">
          {t(active ? whenOn : whenOff, { last4: methods.sms.phoneLast4 })}
        </p>
      </div>
      {!readOnly && (method === 'totp' || smsAvailable) && (
        <div className="ml-auto flex gap-1">
          {methods.sms.active && methods.totp.active && button(`remove_${method}`, t('Remove'), 'ghost')}
          {button(`set_${method}`, t(active ? replace : add), 'outline')}
        </div>
      )}
    </li>
  )
}

/**
 * Nearest leaves the page alone when the message is already in view. The optional call is needed
 * because React passes null when the message goes away.
 */
const bringIntoView = (message: HTMLElement | null) =>
  message?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })

/** The second factors of the user's sign-in. */
export function TwoFactorSettingsCard({ user }: { user: User }) {
  const t = useTranslation()
  const { query, message, isBusy, start, flow } = useMfaChange(getUserId(user))
  const card = useRef<HTMLDivElement>(null)
  // The button that started the change, kept in a ref because setting it must not cause a render.
  const opener = useRef<HTMLElement | null>(null)
  const isIdle = !flow && !isBusy
  useEffect(() => {
    // The opener is empty on the first run, so loading the page does not take focus. During a
    // change isIdle is false and the opener is kept for later.
    if (!isIdle || !opener.current) return
    // The button may be gone by now: after remove_sms a single method is left and the Remove
    // buttons disappear. The card then takes focus, which is why it has a tabIndex of -1.
    const target = opener.current.isConnected ? opener.current : card.current
    target?.focus({ preventScroll: true })
    opener.current = null
  }, [isIdle])
  const settings = query.data
  // Null means that the settings do not apply to this user, so there is no card. Undefined means
  // not loaded and still renders the skeleton or the read failure. The return has to stay below
  // the hooks, which must run on every render.
  if (settings === null) return null

  const startFrom = (action: MfaAction, button: HTMLElement) => {
    // Remembered before the start, because starting makes the card busy and disables the button.
    opener.current = button
    void start(action)
  }
  return (
    <SettingsCard
      ref={card}
      tabIndex={-1}
      className="outline-none"
      icon={ShieldCheck}
      title={t('Two-factor authentication')}
      description={
        settings?.readOnly
          ? t('Your sign-in methods are managed for you.')
          : t('Ask for a code as well as your password when you sign in.')
      }
    >
      {message?.severity === 'error' && <Alert ref={bringIntoView}>{message.text}</Alert>}
      {message?.severity === 'success' && (
        <p ref={bringIntoView} role="status" className="rounded-lg bg-success/12 p-3 text-sm text-success">
          {message.text}
        </p>
      )}
      {query.isPending && <Skeleton className="h-34" />}
      {query.isLoadingError && (
        <ReadFailure message={t('Could not load your two-factor settings.')} onRetry={query.refetch} />
      )}
      {settings && (
        <ul className="divide-y rounded-lg border">
          {(['totp', 'sms'] as const).map((method) => (
            <MethodRow key={method} {...{ method, settings }} start={isIdle ? startFrom : undefined} />
          ))}
        </ul>
      )}
      {settings && flow && (
        <Suspense fallback={<Skeleton className="h-40" />}>
          <MfaChangePanel
            {...{ flow, isBusy }}
            settings={{ ...settings, email: settings.email || (user.email ?? '') }}
          />
        </Suspense>
      )}
    </SettingsCard>
  )
}
