/*
 * Lists the tracking links of one room with their click counts, below the room's totals for clicks
 * and conversions. Both come from a single query keyed by the room's id, and its loosely typed
 * fields are read at the point of display. While the answer is awaited, the card already stands,
 * with placeholders and a loader.
 */
import { useQuery } from '@tanstack/react-query'
import { Link2 } from 'lucide-react'
import { idText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Badge } from '@/components/ui/Badge'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Figures, grouped } from '@/dashboard/webinars/analytics/figures'
import { useTranslation } from '@/lib/language/translate'
import { SettingsCard } from '../../settings/SettingsCard'
import { COHOST_QUERIES } from './cohostApi'

/** The tracking links of one room, with their clicks. */
export function CohostAttributionLinks({
  meetingId,
  meetingName,
}: {
  meetingId: string
  meetingName: string
}) {
  const t = useTranslation()
  const { data, error, refetch } = useQuery(COHOST_QUERIES.attributionOf(meetingId))
  // After a failed refetch the query can hold an error and the earlier answer at once; the failure
  // then replaces the whole card, old figures included. The hooks stand above this return because
  // React needs the same hooks on each render.
  if (error)
    return (
      <ReadFailure
        message={describeFailure(t, error, t('Failed to load attribution data.'))}
        onRetry={refetch}
      />
    )
  // Empty as long as data is missing, so the message for no links has to test data as well.
  const links = listOf(data?.links).map(recordOf)
  // Three dots mean not known yet, while a field missing from an answer that has arrived shows as
  // 0.
  const figure = (field: string) => (data ? grouped(numberOf(data[field])) : '...')
  // Just the exact status 'active' earns the Active badge, and the partner note needs a literal
  // true.
  return (
    <SettingsCard icon={Link2} title={`${t('Attribution Links')} - ${meetingName}`}>
      <Figures
        entries={[
          [t('Link Clicks'), figure('clicks')],
          [t('Conversions'), figure('conversions')],
        ]}
      />
      {!data && <LoaderScene variant="panel" label={t('Loading attribution data...')} />}
      {data && links.length === 0 && (
        <EmptyState
          title={t('No attribution links for this room yet')}
          message={t(
            'Each co-host whom you invite here gets a link of their own. The links of a campaign’s team show here, too.',
          )}
        />
      )}
      <ul className="divide-y rounded-lg border text-sm empty:hidden">
        {links.map(({ id, token, status, affiliate, clickCount }) => (
          <li key={idText(id)} className="flex items-center justify-between gap-3 p-3">
            <div className="min-w-0">
              <p className="flex flex-wrap items-center gap-2">
                <code className="wrap-anywhere">{textOf(token)}</code>
                <Badge variant={status === 'active' ? 'success' : 'outline'}>
                  {status === 'active' ? t('Active') : t('Inactive')}
                </Badge>
              </p>
              {affiliate === true && <p className="text-xs text-muted-foreground">{t('Partner link')}</p>}
            </div>
            <p className="text-right font-semibold tabular-nums">
              {grouped(numberOf(clickCount))}
              <span className="block text-xs font-normal text-muted-foreground">
                {numberOf(clickCount) === 1 ? t('click') : t('clicks')}
              </span>
            </p>
          </li>
        ))}
      </ul>
    </SettingsCard>
  )
}
