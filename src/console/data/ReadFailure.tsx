import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

/** Says that records could not be read, and offers to read them again. */
export function ReadFailure({ message, onRetry }: { message: string; onRetry: () => unknown }) {
  const t = useTranslation()
  const retry = (
    <Button variant="outline" size="sm" onClick={() => void onRetry()}>
      {t('Try again')}
    </Button>
  )
  return <Alert action={retry}>{message}</Alert>
}
