import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { wasNeverStarted } from '@/public/model/event-state/eventQuestions'
import type { SessionRecord } from '../sessionRecord'

/** Where a session stands, as a small badge. */
export function SessionStatusBadge({ session }: { session: SessionRecord }) {
  const t = useTranslation()
  const { label, state, is_live, is_cancelled, is_draft } = computeEventPageState(session)
  if (is_live || session.series_live_start) return <Badge variant="success">{t('Live')}</Badge>
  if (is_cancelled) return <Badge variant="destructive">{t(label)}</Badge>
  // The list of events says the same. Such a session can still be started.
  if (wasNeverStarted(session)) return <Badge variant="outline">{t('Date passed')}</Badge>
  return (
    <Badge variant={is_draft || state === 'registration_closed' ? 'warning' : 'outline'}>{t(label)}</Badge>
  )
}
