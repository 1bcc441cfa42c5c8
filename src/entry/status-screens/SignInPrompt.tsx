import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { buildSignInLink } from '@/lib/links/returnPath'
import { cn } from '@/lib/look/classNames'

function signInAndComeBack(path: string) {
  // With the mark of a guest in the address they would come back as one.
  const address = new URL(path, window.location.origin)
  address.searchParams.delete('guest')
  const returnTo = address.pathname + address.search + address.hash
  window.location.assign(buildSignInLink(createPageUrl('Login'), { returnTo }))
}

interface SignInPromptProps {
  className?: string
  /** Where they come back to, if not to this page. */
  returnTo?: string
}

/** Offers a guest to come back signed in. */
export function SignInPrompt({ className, returnTo }: SignInPromptProps) {
  const t = useTranslation()
  return (
    <p className={cn('text-sm text-muted-foreground', className)}>
      {t('Have an account?')}{' '}
      <button
        type="button"
        className="focus-ring rounded-sm font-medium text-primary hover:underline pointer-coarse:min-h-11"
        onClick={() => signInAndComeBack(returnTo ?? window.location.href)}
      >
        {t('Sign in')}
      </button>
    </p>
  )
}
