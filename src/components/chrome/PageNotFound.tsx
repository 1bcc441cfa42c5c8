import { useQuery } from '@tanstack/react-query'
import { useLocation } from 'react-router'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { authApi } from '@/lib/api/authApi'
import { useTranslation } from '@/lib/language/translate'

/** The page behind every address that nothing else answers. */
export function PageNotFound() {
  const t = useTranslation()
  const pageName = useLocation().pathname.slice(1)
  const { data: user } = useQuery({
    queryKey: ['user'],
    queryFn: () => authApi.me().catch(() => null),
  })
  return (
    <main className="grid min-h-dvh place-items-center bg-background px-6 py-12 text-foreground">
      <div className="flex w-full max-w-md animate-rise flex-col items-center text-center motion-reduce:animate-none">
        <LoaderMark size="min(50vw, 200px)" />
        <p className="mt-6 text-sm font-semibold tracking-widest text-muted-foreground tabular-nums">404</p>
        <h1 className="mt-2 text-3xl font-semibold">{t('Page Not Found')}</h1>
        <p className="mt-3 line-clamp-4 text-base text-balance wrap-anywhere text-muted-foreground">
          {t('The page "{pageName}" could not be found in this application.', { pageName })}
        </p>
        {user?.role === 'admin' && (
          <aside className="mt-6 w-full rounded-xl border border-border bg-card p-4 text-left text-sm">
            <h2 className="font-semibold">{t('Admin Note')}</h2>
            <p className="mt-1 text-muted-foreground">
              {t(
                "This could mean that the AI hasn't implemented this page yet. Ask it to implement it in the chat.",
              )}
            </p>
          </aside>
        )}
        <Button size="lg" className="mt-8" onClick={() => window.location.assign('/')}>
          {t('Go Home')}
        </Button>
      </div>
    </main>
  )
}
