import { Alert } from '@/components/ui/Alert'
import { useTranslation } from '@/lib/language/translate'

/** What went wrong with the last step of a recovery. */
export function RecoveryAlert({ alert }: { alert: string }) {
  const t = useTranslation()
  if (!alert) return null
  return (
    <Alert tabIndex={-1} data-recovery-focus="alert" className="outline-none">
      {t(alert)}
    </Alert>
  )
}
