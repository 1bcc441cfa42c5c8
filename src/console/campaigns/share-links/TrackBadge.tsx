/*
 * Maps a link holder's track to one of three badges; a missing or unknown value falls through to
 * the "not checked" one.
 */
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'

/** A link holder's standing with the partner network. */
export function TrackBadge({ track }: { track?: string }) {
  const t = useTranslation()
  if (track === 'orvane') return <Badge variant="success">Orvane</Badge>
  if (track === 'independent') return <Badge variant="secondary">{t('Independent')}</Badge>
  return <Badge variant="outline">{t('Orvane not checked')}</Badge>
}
