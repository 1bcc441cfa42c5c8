import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { buildSignInLink } from '@/lib/links/returnPath'
import { cn } from '@/lib/look/classNames'
import { useAuth } from '@/lib/session/AuthProvider'

function comeBackSignedIn(path: string, isSignedIn: boolean) {
  // With these parameters the person would come back as a guest.
  const address = new URL(path, window.location.origin)
  for (const mark of ['guest', 'guestIntent']) address.searchParams.delete(mark)
  const returnTo = address.pathname + address.search + address.hash
  window.location.assign(isSignedIn ? returnTo : buildSignInLink(createPageUrl('Login'), { returnTo }))
}

interface SignInPromptProps {
  className?: string
  /** The page to come back to; this page if it is missing. */
  returnTo?: string
}

/**
 * Offers a guest to join with an account. A link for guests makes a guest of the host, too, who
 * would then wait for herself.
 */
export function SignInPrompt({ className, returnTo }: SignInPromptProps) {
  const t = useTranslation()
  const { user } = useAuth()
  return (
    <p className={cn('text-sm text-muted-foreground', className)}>
      {user ? t('You are here as a guest.') : t('Have an account?')}{' '}
      <button
        type="button"
        className="focus-ring rounded-sm font-medium text-primary hover:underline pointer-coarse:min-h-11"
        onClick={() => comeBackSignedIn(returnTo ?? window.location.href, user !== null)}
      >
        {user ? t('Join with your account') : t('Sign in')}
      </button>
    </p>
  )
}
