import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { NoticeScreen } from './NoticeScreen'

/** Stands in for a session that was opened within another page, for example by its link on a stage. */
export function FramedSession() {
  const t = useTranslation()
  return (
    <NoticeScreen title={t('This session opens in a tab of its own')}>
      <Button size="lg" asChild>
        <a href={window.location.href} target="_blank" rel="noopener noreferrer">
          {t('Open in new tab')}
        </a>
      </Button>
    </NoticeScreen>
  )
}
