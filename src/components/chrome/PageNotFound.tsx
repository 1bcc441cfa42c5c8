/*
 * Shows a 404 notice that names the requested path, with a button that goes home through a full
 * page load.
 */
import { useLocation } from 'react-router'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { NoticeScreen } from './NoticeScreen'

/** The page behind every address that nothing else answers. */
export function PageNotFound() {
  const t = useTranslation()
  // Drops the leading slash, so /old/page reads as "old/page".
  const pageName = useLocation().pathname.slice(1)
  return (
    <NoticeScreen
      code="404"
      title={t('Page Not Found')}
      message={t('The page "{pageName}" could not be found in this application.', { pageName })}
    >
      <Button size="lg" onClick={() => window.location.assign('/')}>
        {t('Go Home')}
      </Button>
    </NoticeScreen>
  )
}
