import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { useTranslation } from '@/lib/language/translate'

/**
 * Says that a list could not be loaded. With a title it replaces the list; without one it stands
 * above the entries that were loaded before.
 */
export function ListTrouble({
  title,
  message,
  onRetry,
}: {
  title?: string
  message: string
  onRetry?: () => void
}) {
  const t = useTranslation()
  const retry = onRetry && (
    <Button variant="outline" size="sm" onClick={onRetry}>
      {t('Try Again')}
    </Button>
  )
  return title ? (
    <NoticePanel title={title} message={message}>
      {retry}
    </NoticePanel>
  ) : (
    <Alert severity="warning" action={retry}>
      {message}
    </Alert>
  )
}
