/*
 * Picks at most one notice to stand above the sign-in fields. A confirmed inactive domain comes
 * first, then the password-reset notice if the settings ask for it, and otherwise nothing is
 * drawn. The address of the main sign-in page is worked out once, when the module loads.
 */
import { Alert } from '@/components/ui/Alert'
import { useBranding } from '@/lib/branding/WhiteLabelBrandingProvider'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { parseUrl } from '@/lib/links/parseUrl'
import { appParams } from '@/lib/settings/appParams'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

/** The sign-in page under the product's own address. */
const MAIN_SIGN_IN = parseUrl(createPageUrl('Login'), BUILD_ENV.PUBLIC_APP_ORIGIN)

/**
 * The wording stays the same either way; isAlarming changes the colour and how screen readers
 * treat it. An "alert" interrupts, while a "status" waits for a pause. Without a parsed main
 * address the link is left out.
 */
function InactiveDomainNotice({ isAlarming }: { isAlarming: boolean }) {
  const t = useTranslation()
  return (
    <Alert severity={isAlarming ? 'error' : 'warning'} role={isAlarming ? 'alert' : 'status'}>
      {t(
        "This web address isn't active for Studio sign-in right now. Check the link with your host or sign in at",
      )}{' '}
      {MAIN_SIGN_IN && (
        <a
          href={MAIN_SIGN_IN.href}
          className="focus-ring rounded-sm font-medium underline underline-offset-2"
        >
          {MAIN_SIGN_IN.host}
        </a>
      )}
      .
    </Alert>
  )
}

/** What somebody should know before they type. */
export function SignInNotices({ isDomainAlarming }: { isDomainAlarming: boolean }) {
  const t = useTranslation()
  const { isConfirmedInactiveDomain } = useBranding()
  if (isConfirmedInactiveDomain) return <InactiveDomainNotice isAlarming={isDomainAlarming} />
  if (!appParams.studioPasswordResetNotice) return null
  return (
    <Alert severity="info" role="note" className="border-border bg-muted/60 text-foreground/80">
      {t(
        'For your security, we reset every Studio password. Choose Forgot password to set a new one. Then protect your account with a code by text message or from an authenticator app.',
      )}
    </Alert>
  )
}
