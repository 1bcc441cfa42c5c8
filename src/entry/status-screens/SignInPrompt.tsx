import { useTranslation } from '@/lib/language/translate'
import { openSignIn } from '@/lib/links/openSignIn'
import { cn } from '@/lib/look/classNames'

function signInAndComeBack() {
  // With the mark of a guest in the address they would come back as one.
  const address = new URL(window.location.href)
  address.searchParams.delete('guest')
  window.history.replaceState(window.history.state, '', address)
  openSignIn()
}

/** Offers a guest to come back signed in. */
export function SignInPrompt({ className }: { className?: string }) {
  const t = useTranslation()
  return (
    <p className={cn('text-sm text-muted-foreground', className)}>
      {t('Have an account?')}{' '}
      <button
        type="button"
        className="focus-ring rounded-sm font-medium text-primary hover:underline pointer-coarse:min-h-11"
        onClick={signInAndComeBack}
      >
        {t('Sign in')}
      </button>
    </p>
  )
}
