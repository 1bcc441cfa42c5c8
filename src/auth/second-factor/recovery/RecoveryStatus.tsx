/*
 * Draws the status box of an open request from the model's state. The last known status stays
 * readable during a check, and the small line below switches between the running check and the
 * time of the last one. The box is a status region, so screen readers can announce changes without
 * the focus moving.
 */
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { describeRecoveryStatus } from './describeRecoveryStatus'
import { formatRecoveryDate } from './formatRecoveryDate'
import type { PhoneRecoveryState } from './PhoneRecovery'

/** Where the open request stands, and since when that is known. */
export function RecoveryStatus({ state }: { state: PhoneRecoveryState }) {
  const t = useTranslation()
  const locale = useUiLocale()
  const { status, checkedAt, busyWith, alert } = state
  // Null until a check has been answered, which leaves the paragraph empty and hidden by its
  // empty:hidden class.
  const lastChecked = checkedAt && t('Last checked {date}.', { date: formatRecoveryDate(checkedAt, locale) })
  return (
    <div
      role="status"
      className={cn(
        'flex flex-col gap-1.5 rounded-xl border p-4',
        status?.state === 'approved' ? 'border-success/40 bg-success/10' : 'bg-muted',
      )}
    >
      <h3 className="text-xs font-semibold text-muted-foreground">{t('Recovery status')}</h3>
      <p className="font-medium text-pretty">
        {status ? describeRecoveryStatus(status, t, locale) : t('Check status to see the latest update.')}
      </p>
      <p className="text-xs text-muted-foreground empty:hidden">
        {busyWith === 'status' ? t('Checking recovery status…') : lastChecked}
      </p>
      {!alert && (
        <p className="text-xs text-muted-foreground">
          {t('Status updates automatically while this panel is open. You can also check at any time.')}
        </p>
      )}
    </div>
  )
}
