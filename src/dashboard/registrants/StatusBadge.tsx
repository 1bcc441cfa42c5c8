/*
 * Draws a registration status as an outlined badge, tinted by its entry in STATUS_LOOKS.
 */
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { STATUS_LOOKS, statusLabel, TINTS } from './model/statusLooks'

/** Where a registration stands. */
export function StatusBadge({ status }: { status: string }) {
  const t = useTranslation()
  // A status without an entry falls back to slate.
  return (
    <Badge variant="outline" className={STATUS_LOOKS.get(status)?.classes ?? TINTS.slate}>
      {status === 'removing' ? t('Removing…') : statusLabel(status)}
    </Badge>
  )
}
