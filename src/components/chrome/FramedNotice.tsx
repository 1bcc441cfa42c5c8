import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { NoticeScreen } from './NoticeScreen'

/** Stands in for a page that must not open within another one, for example by its link on a stage. */
export function FramedNotice() {
  const t = useTranslation()
  return (
    <NoticeScreen title={t('This page opens in a tab of its own')}>
      <Button size="lg" asChild>
        <a href={window.location.href} target="_blank" rel="noopener noreferrer">
          {t('Open in new tab')}
        </a>
      </Button>
    </NoticeScreen>
  )
}
