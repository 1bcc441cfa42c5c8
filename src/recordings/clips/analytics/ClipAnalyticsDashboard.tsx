/*
 * Fetches the analytics of the clips and draws them as figure cards, charts, a table and a trends
 * card. The dashboard shows a skeleton until the first answer, then an error, an empty state or
 * the full page. The parts below it rely on that order: they are drawn only when there are views
 * in total. FIGURES decides which figures appear, for the cards and the table columns alike.
 */
import { useQuery } from '@tanstack/react-query'
import { subDays } from 'date-fns'
import { ChartColumn } from 'lucide-react'
import type { ReactNode } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { MultiSeriesChart } from '@/components/charts/MultiSeriesChart'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Skeleton } from '@/components/ui/Skeleton'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { formatPlaybackTime, formatShortDay } from '@/lib/time/formats'
import { ClipPlatformIcon } from '../clipMarks'
import { CLIPS_KEY } from '../clipRecord'
import { clipTitleOf } from '../library/clipActions'
import {
  type ClipAnalytics,
  type ClipFigures,
  fetchClipAnalytics,
  retentionOf,
  viewsOnDevice,
} from './clipAnalytics'
import { TrendsCard } from './TrendsCard'

/**
 * The total and the figures of a single clip come from the same sum, so one list of show functions
 * fits both.
 */
type Figures = ClipAnalytics['total']

const count = (value: number) => value.toLocaleString(getIntlLocale())
/**
 * Null means that nothing was measured, which is not the same as 0%. A value of 62.4 shows as 62%.
 */
const percent = (value: number | null) => (value === null ? '–' : `${Math.round(value)}%`)

/**
 * The order here is the order of cards and columns, and labels serve as React keys, so they must
 * differ. They go through t only when drawn, since a hook cannot run at module level. The widest
 * card grid has six columns, one for each entry.
 */
const FIGURES: readonly (readonly [label: string, show: (figures: Figures) => string])[] = [
  [text('Views'), ({ views }) => count(views)],
  [text('Viewers'), ({ viewers }) => count(viewers)],
  [text('Completion'), ({ completion }) => percent(completion)],
  [text('Watch time'), ({ watchSeconds }) => formatPlaybackTime(watchSeconds)],
  [text('Rewatches'), ({ replays }) => count(replays)],
  [text('Shares'), ({ shares }) => count(shares)],
]

/**
 * The first of each pair is the key looked up in a row's device breakdown, so it must match the
 * data exactly. Views under other keys get no bar, and the shares can then add up to less than
 * 100%.
 */
const DEVICES = [
  ['desktop', text('Desktop')],
  ['mobile', text('Mobile')],
  ['tablet', text('Tablet')],
] as const

const Panel = ({ title, children }: { title: string; children: ReactNode }) => (
  <Card className="flex min-w-0 flex-col gap-4 p-4">
    <h3 className="font-semibold">{title}</h3>
    {children}
  </Card>
)

function Charts({ analytics: { dailyViews, rows, total } }: { analytics: ClipAnalytics }) {
  const t = useTranslation()
  // Eleven values, from 0% to 100% of a clip, or none without drop-off data. The index is the
  // tenth reached, so index 3 is labelled 30%. The daily chart counts back from today instead: of
  // seven entries the first is labelled six days ago and the last today.
  const retention = retentionOf(rows)
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-[2fr_2fr_1fr]">
      <Panel title={t('Views by day')}>
        <MultiSeriesChart
          height={180}
          ariaLabel={t('Views by day')}
          series={[{ name: t('Views'), color: 'var(--color-highlight)', values: dailyViews }]}
          xLabels={dailyViews.map((_, index) =>
            formatShortDay(subDays(new Date(), dailyViews.length - 1 - index)),
          )}
        />
      </Panel>
      <Panel title={t('Where viewers drop off')}>
        <MultiSeriesChart
          height={180}
          ariaLabel={t('Where viewers drop off')}
          series={[
            { name: t('Still watching, in percent'), color: 'var(--color-success)', values: retention },
          ]}
          xLabels={retention.map((_, tenth) => percent(tenth * 10))}
        />
      </Panel>
      <Panel title={t('Devices')}>
        {DEVICES.map(([device, label]) => {
          // The total cannot be zero here, because the dashboard returns earlier without views.
          // With 30 of 120 views the share is 25; only the text is rounded, while the bar keeps
          // the fraction.
          const share = (viewsOnDevice(rows, device) / total.views) * 100
          return (
            <div key={device} className="text-sm">
              <p className="mb-1.5 flex justify-between">
                {t(label)}
                <span className="text-muted-foreground tabular-nums">{percent(share)}</span>
              </p>
              <div className="h-1.5 overflow-hidden rounded-full bg-foreground/10">
                <div className="h-full rounded-full bg-highlight" style={{ width: `${share}%` }} />
              </div>
            </div>
          )
        })}
      </Panel>
    </div>
  )
}

/**
 * Sorts a copy by views, highest first. Sorting in place would change the array in the query
 * cache, whose order TrendsCard also uses in its query key. Clips with equal views keep the order
 * they came in.
 */
function ClipTable({ byClip }: { byClip: readonly ClipFigures[] }) {
  const t = useTranslation()
  return (
    <Card className="overflow-x-auto">
      <table className="w-full text-right text-sm whitespace-nowrap tabular-nums">
        <thead>
          <tr className="text-xs text-muted-foreground *:px-4 *:py-3 *:font-medium">
            <th className="text-left">{t('Clip')}</th>
            {FIGURES.map(([label]) => (
              <th key={label}>{t(label)}</th>
            ))}
            <th>{t('Last viewed')}</th>
          </tr>
        </thead>
        <tbody>
          {byClip
            .toSorted((one, other) => other.views - one.views)
            .map((figures) => (
              <tr key={figures.clip.id} className="border-t *:px-4 *:py-3">
                <th scope="row" className="text-left font-medium">
                  <span className="flex max-w-xs items-center gap-2">
                    <ClipPlatformIcon platform={figures.clip.platform} />
                    <span className="truncate">{clipTitleOf(figures.clip)}</span>
                  </span>
                </th>
                {FIGURES.map(([label, show]) => (
                  <td key={label}>{show(figures)}</td>
                ))}
                <td className="text-muted-foreground">
                  {figures.lastActivityMs ? formatShortDay(figures.lastActivityMs) : '–'}
                </td>
              </tr>
            ))}
        </tbody>
      </table>
    </Card>
  )
}

/** How the shared clips are watched. */
export default function ClipAnalyticsDashboard() {
  const t = useTranslation()
  // The key begins with CLIPS_KEY, so invalidating the clips by that prefix refreshes these
  // figures too. With a stale time of zero, each new mount asks again while figures still in the
  // cache are shown.
  const query = useQuery({
    queryKey: [...CLIPS_KEY, 'analytics'],
    // The signal lets the query cancel both requests when its result is no longer wanted.
    queryFn: ({ signal }) => fetchClipAnalytics(signal),
    staleTime: 0,
  })
  const { data: analytics } = query
  // Pending only holds while there is no data at all, so a refresh in the background does not
  // bring the skeleton back.
  if (query.isPending) return <Skeleton className="h-96 rounded-xl" />
  // Covers two cases: an answer with zero views, and no answer because the request failed. If only
  // a later refresh fails, the earlier data is still there and the page stays up.
  if (!analytics?.total.views) {
    return (
      <Card className="py-6">
        {analytics ? (
          <EmptyState
            icon={ChartColumn}
            title={t('No views yet')}
            message={t('Share a clip, and see here how it is watched.')}
          />
        ) : (
          <NoticePanel
            severity="error"
            title={t('Could not load your clips')}
            message={describeFailure(t, query.error)}
          >
            <Button variant="outline" onClick={() => void query.refetch()}>
              {t('Try again')}
            </Button>
          </NoticePanel>
        )}
      </Card>
    )
  }
  return (
    <div className="flex flex-col gap-4">
      <dl className="grid grid-cols-2 gap-4 sm:grid-cols-3 lg:grid-cols-6">
        {FIGURES.map(([label, show]) => (
          <Card key={label} className="p-4">
            <dt className="text-sm text-muted-foreground">{t(label)}</dt>
            <dd className="mt-1 text-2xl font-semibold tabular-nums">{show(analytics.total)}</dd>
          </Card>
        ))}
      </dl>
      <Charts analytics={analytics} />
      <ClipTable byClip={analytics.byClip} />
      <TrendsCard analytics={analytics} />
    </div>
  )
}
