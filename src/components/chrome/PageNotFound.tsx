import { useQuery } from '@tanstack/react-query'
import { useLocation } from 'react-router'
import { Button } from '@/components/ui/Button'
import { authApi } from '@/lib/api/authApi'
import { useTranslation } from '@/lib/language/translate'
import { NoticeScreen } from './NoticeScreen'

/** The page behind every address that nothing else answers. */
export function PageNotFound() {
  const t = useTranslation()
  const pageName = useLocation().pathname.slice(1)
  const { data: user } = useQuery({
    queryKey: ['user'],
    queryFn: () => authApi.me().catch(() => null),
  })
  return (
    <NoticeScreen
      code="404"
      title={t('Page Not Found')}
      message={t('The page "{pageName}" could not be found in this application.', { pageName })}
    >
      {user?.role === 'admin' && (
        <aside className="mb-4 rounded-xl border border-border bg-card p-4 text-left text-sm">
          <h2 className="font-semibold">{t('Admin Note')}</h2>
          <p className="mt-1 text-muted-foreground">
            {t(
              "This could mean that the AI hasn't implemented this page yet. Ask it to implement it in the chat.",
            )}
          </p>
        </aside>
      )}
      <Button size="lg" onClick={() => window.location.assign('/')}>
        {t('Go Home')}
      </Button>
    </NoticeScreen>
  )
}
