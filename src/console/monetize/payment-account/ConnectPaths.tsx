/*
 * Lets a host choose between creating a Stripe Express account and connecting an existing one,
 * then explains the chosen way before anything starts. The choice is held locally as `path`: null
 * shows the two options, a value shows its details with a way back. Nothing leaves the component
 * until the last button hands that path to `onConnect`. The parent decides through the props
 * whether connecting is possible.
 */
import { Link2, Plus } from 'lucide-react'
import { useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'

/**
 * The keys are also what `onConnect` receives, so renaming one changes what the parent has to
 * handle. The texts are stored untranslated because `t` comes from a hook and exists only while
 * rendering.
 */
const PATHS = {
  express: {
    icon: Plus,
    label: text('New Stripe Express account'),
    tag: text('Creates new account'),
    summary: text(
      'Use only if you do not already have Stripe. This creates a new connected Express account under Halvo with your workspace email and business details prefilled.',
    ),
    title: text('Create a new Stripe Express account'),
    details: text(
      'Stripe will open Express onboarding with your owner email, business name, support email, and website prefilled. This path creates a new connected Express account. Existing Stripe owners should use the OAuth option instead.',
    ),
    action: text('Create Express Account'),
  },
  standard: {
    icon: Link2,
    label: text('Already have Stripe'),
    tag: text('Existing account'),
    summary: text(
      'Connect your existing Stripe account with Stripe OAuth. Stripe may ask for any missing account details, but this does not create a new Express account.',
    ),
    title: text('Connecting your existing Stripe account'),
    details: text(
      'You will be redirected to Stripe to authorize Halvo. Just log in and click "Allow". Stripe may ask for any missing account details, but established accounts usually authorize quickly.',
    ),
    action: text('Authorize on Stripe'),
  },
}

/**
 * A new entry in `PATHS` widens this type by itself, but it is offered only once it is also added
 * to the list of choices in `ConnectPaths`.
 */
type Path = keyof typeof PATHS

interface ConnectPathsProps {
  /**
   * Matters to the `standard` path alone; an Express account can be created without it.
   */
  isOAuthReady: boolean
  /**
   * Holds back the final button only. Choosing and going back remain possible meanwhile.
   */
  isBusy: boolean
  /** Missing when the account cannot be connected by this user, or on this server. */
  onConnect?: (path: Path) => void
}

/**
 * Without `onChoose` the option stays readable but is disabled, so a user who may not connect can
 * still see what the ways are.
 */
function PathChoice({ path, onChoose }: { path: Path; onChoose?: () => void }) {
  const t = useTranslation()
  const { icon: Icon, label, tag, summary } = PATHS[path]
  return (
    <button
      type="button"
      disabled={!onChoose}
      onClick={onChoose}
      className="focus-ring flex gap-3 rounded-xl border bg-field p-4 text-left transition-colors enabled:hover:bg-accent/60 disabled:opacity-50"
    >
      <Icon aria-hidden className="mt-0.5 size-5 shrink-0 text-highlight" />
      <span className="flex flex-col gap-1">
        <span className="flex flex-wrap items-center gap-2 text-sm font-semibold">
          {t(label)}
          <Badge variant="outline">{t(tag)}</Badge>
        </span>
        <span className="text-sm text-muted-foreground">{t(summary)}</span>
      </span>
    </button>
  )
}

/** The two ways to connect an account: first the choice, then what the chosen one will do. */
export function ConnectPaths({ isOAuthReady, isBusy, onConnect }: ConnectPathsProps) {
  const t = useTranslation()
  // Lives as long as the component is mounted. A parent that wants to keep the choice must hide
  // this component instead of removing it.
  const [path, setPath] = useState<Path | null>(null)
  // When `onConnect` is missing, `onConnect && ...` passes undefined on, and that is what disables
  // both choices.
  if (!path) {
    return (
      <section className="flex flex-col gap-2">
        <h3 className="text-sm font-semibold">{t('How would you like to connect?')}</h3>
        {(['express', 'standard'] as const).map((one) => (
          <PathChoice key={one} path={one} onChoose={onConnect && (() => setPath(one))} />
        ))}
      </section>
    )
  }
  const { title, details, action } = PATHS[path]
  // With `standard` chosen and `isOAuthReady` false, the warning appears and the button is
  // disabled; with `express` the same props change nothing. The details can still be read either
  // way.
  const lacksOAuth = path === 'standard' && !isOAuthReady
  return (
    <section className="flex flex-col gap-3 rounded-xl border p-4">
      <h3 className="text-sm font-semibold">{t(title)}</h3>
      <p className="text-sm text-muted-foreground">{t(details)}</p>
      {lacksOAuth && (
        <Alert severity="warning">
          {t(
            'Existing-account OAuth requires Stripe OAuth enabled, the redirect URL registered, and STRIPE_CLIENT_ID set to the matching ca_ client ID. Once those are in place, this button connects current Stripe accounts without creating a new Express account.',
          )}
        </Alert>
      )}
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" onClick={() => setPath(null)}>
          {t('Back')}
        </Button>
        {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- The pressed choice has gone, and the focus with it. */}
        <Button autoFocus disabled={!onConnect || isBusy || lacksOAuth} onClick={() => onConnect?.(path)}>
          {t(action)}
        </Button>
      </div>
    </section>
  )
}
