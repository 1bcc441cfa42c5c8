import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'

/** Stands for a settings screen until user, account and rights are known. */
export function SettingsLoading() {
  const t = useTranslation()
  return (
    <p role="status" className="flex items-center justify-center gap-2 py-16 text-sm text-muted-foreground">
      <Spinner />
      {t('Loading settings...')}
    </p>
  )
}
