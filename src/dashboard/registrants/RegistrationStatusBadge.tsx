/*
 * Draws a registration status as an outlined badge, tinted by its entry in
 * REGISTRATION_STATUS_LOOKS.
 */
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { REGISTRATION_STATUS_LOOKS, statusLabel, BADGE_TINTS } from './model/statusLooks'

/** Where a registration stands. */
export function RegistrationStatusBadge({ status }: { status: string }) {
  const t = useTranslation()
  // A status without an entry gets the slate tint.
  return (
    <Badge variant="outline" className={REGISTRATION_STATUS_LOOKS.get(status)?.classes ?? BADGE_TINTS.slate}>
      {status === 'removing' ? t('Removing…') : statusLabel(status)}
    </Badge>
  )
}
