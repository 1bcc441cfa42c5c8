/*
 * Shows audience figures for a chosen date range, mode and host. The three filters are one state
 * object and, with the room count, form the query key, so each combination has an answer of its
 * own in the cache. An answer passes through readGlobalStats once, and the cards get the finished
 * stats. The choices for mode and host come out of the same answer, so the latest stats are also
 * kept aside for the filter bar.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Skeleton } from '@/components/ui/Skeleton'
import { functionsApi } from '@/lib/api/functionsApi'
import { useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { CONSOLE_QUERY_RULES } from '../../data/consoleClient'
import { ViewSwitch } from '../../settings/ViewSwitch'
import { type Filters, type GlobalStats, RANGES, readGlobalStats } from './globalStats'
import {
  AudienceCard,
  FunnelCard,
  KeyFigures,
  MonthsCard,
  RetentionCard,
  TopSessionsCard,
} from './statsCards'

async function fetchGlobalStats(filters: Filters) {
  try {
    // Sent with the request but not part of the query key, so a change of time zone alone doesn't
    // ask again.
    const timezone = getBrowserTimeZone()
    return readGlobalStats(await functionsApi.invoke('analytics.getGlobalStats', { ...filters, timezone }))
  } catch (error) {
    logger.error('Failed to fetch analytics:', error)
    // Thrown on so that useQuery records the failure; if it were swallowed here, the alert
    // couldn't show this error.
    throw error
  }
}

interface FiltersProps {
  filters: Filters
  /**
   * The latest stats that arrived. Before the first answer it is undefined, and the two selects
   * offer just their 'all' choice.
   */
  options?: GlobalStats
  onChange: (filters: Filters) => void
}

function AnalyticsFilters({ filters, options, onChange }: FiltersProps) {
  const t = useTranslation()
  // Mode labels pass through t, while host labels are shown as they came.
  const modes = options?.modes.map(([id, label]) => [id, t(label)] as const) ?? []
  return (
    <div className="flex flex-wrap gap-2 *:first:mr-auto">
      <ViewSwitch
        label={t('Date range')}
        value={filters.range}
        choices={Object.entries(RANGES).map(
          ([range, label]) => [range as Filters['range'], t(label)] as const,
        )}
        onChange={(range) => onChange({ ...filters, range })}
      />
      <ChoiceSelect
        aria-label={t('Analytics mode filter')}
        className="w-40 max-sm:w-auto max-sm:grow"
        value={filters.mode}
        choices={[['all', t('All modes')], ...modes]}
        onChange={(mode) => onChange({ ...filters, mode })}
      />
      <ChoiceSelect
        aria-label={t('Analytics host filter')}
        className="w-52 max-sm:w-auto max-sm:grow"
        value={filters.host}
        choices={[['all', t('All hosts')], ...(options?.hosts ?? [])]}
        onChange={(host) => onChange({ ...filters, host })}
      />
    </div>
  )
}

/**
 * Two columns in the ratio 2:1 once the container set up in EngagementAnalytics is wide enough,
 * and one column below that. The skeleton shares it, so the loading page is laid out like the
 * loaded one.
 */
const WIDE_AND_NARROW = 'grid gap-4 @4xl:grid-cols-[2fr_1fr]'

function AnalyticsSkeleton() {
  const t = useTranslation()
  return (
    <div role="status" aria-label={t('Loading analytics')} className="flex flex-col gap-4">
      <Skeleton className="h-32" />
      <Skeleton className="h-88" />
      <div className={WIDE_AND_NARROW}>
        <Skeleton className="h-64" />
        <Skeleton className="h-64" />
      </div>
    </div>
  )
}

/** The audience of the whole workspace. A change in the number of rooms asks again. */
export function EngagementAnalytics({ roomCount }: { roomCount: number }) {
  const t = useTranslation()
  // The value 'all' goes to the server like any other mode or host id.
  const [filters, setFilters] = useState<Filters>({ range: '30d', mode: 'all', host: 'all' })
  // Each filter field has to stand in the key: one that is sent but left out would bring up the
  // cached figures of another filter. The room count is in the key only and isn't sent.
  const {
    data: stats,
    error,
    isPending,
  } = useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: ['analytics-global', filters.range, filters.mode, filters.host, roomCount],
    queryFn: () => fetchGlobalStats(filters),
  })
  // The selects keep their choices while the next answer is awaited.
  const [options, setOptions] = useState(stats)
  // Setting state during rendering makes React render again at once, before the old choices reach
  // the screen. The comparison ends this, as options equals stats in the next pass. While a new
  // key has no answer, stats is undefined and the earlier options stay.
  if (stats && stats !== options) setOptions(stats)
  // An error doesn't rule out stats: after a failed refetch the earlier answer is still held, and
  // the alert then stands above its cards.
  return (
    <div className="@container flex flex-col gap-4">
      <AnalyticsFilters filters={filters} options={options} onChange={setFilters} />
      {isPending && <AnalyticsSkeleton />}
      {error !== null && (
        <Alert title={t('Analytics could not be loaded')}>
          {describeFailure(
            t,
            error,
            t('An unexpected error occurred. Try a different date range or refresh the page.'),
          )}
        </Alert>
      )}
      {stats && (
        <>
          <p className="-mt-2 text-xs text-muted-foreground">
            {t(
              'Sessions that began in this period, with all that has come of them since. Visits and registrations for those to come count, too. Watch time is known of registrants only.',
            )}
          </p>
          <KeyFigures stats={stats} />
          <div className={WIDE_AND_NARROW}>
            <MonthsCard stats={stats} />
            <FunnelCard stats={stats} />
            <TopSessionsCard stats={stats} label={t(RANGES[filters.range])} />
            <AudienceCard stats={stats} />
          </div>
          <RetentionCard stats={stats} />
        </>
      )}
    </div>
  )
}
