/*
 * Reads the share links, clicks and credits of one event with three separate queries and shows
 * them as totals, a tree and a leaderboard. The figures are drawn only once all three have data,
 * because each total combines several of them and would be too low with one missing. Refreshing
 * repeats all three reads together, and the time shown is that of the oldest. The export needs the
 * links alone, so it works before the other two have arrived.
 */
import { useQuery } from '@tanstack/react-query'
import {
  DollarSign,
  Download,
  Link2,
  type LucideIcon,
  MousePointerClick,
  RefreshCw,
  ShoppingBag,
  Sprout,
  UserCheck,
} from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { apiClient } from '@/lib/api/apiClient'
import { saveCsv } from '@/lib/csv/writeCsv'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatDateInTimeZone } from '@/lib/time/formats'
import { REPORT_QUERY_RULES, type ShareLink, useShareLinks } from '../share-links/shareLinks'
import {
  addUp,
  type Attribution,
  attributionDataCsv,
  figuresOfLinks,
  type LinkClick,
  shortRevenueText,
} from './attributionFigures'
import { AttributionTree, Leaderboard } from './reportViews'

const { EventAttribution, EventLinkClick } = apiClient.entities

/**
 * Renders a dt and dd pair, so it belongs inside a dl.
 */
const AttributionStatTile = ({
  icon: Icon,
  label,
  value,
}: {
  icon: LucideIcon
  label: string
  /**
   * Measured as text to choose the font size: 12345678 has 8 characters and stays large, 123456789
   * has 9 and shrinks to fit the tile.
   */
  value: number | string
}) => (
  <div className="rounded-xl border bg-card p-3">
    <dt className="flex items-center gap-1.5 text-xs text-muted-foreground">
      <Icon aria-hidden className="size-3.5 shrink-0 text-highlight" />
      {label}
    </dt>
    <dd
      className={cn('mt-1 font-semibold tabular-nums', String(value).length > 8 ? 'text-base' : 'text-2xl')}
    >
      {value}
    </dd>
  </div>
)

/**
 * The complete records of one event. Figures doesn't check for missing lists; its caller renders
 * it only when all three are there.
 */
interface Records {
  links: readonly ShareLink[]
  clicks: readonly LinkClick[]
  credits: readonly Attribution[]
}

/**
 * Returns the contents of both tabs beside the tiles, so it has to be rendered inside the Tabs of
 * the report.
 */
function Figures({ links, clicks, credits }: Records) {
  const t = useTranslation()
  const totals = addUp(clicks, credits)
  // Worked out once and given to both tabs, so the tree and the leaderboard can't disagree.
  const figures = figuresOfLinks(links, clicks, credits)
  // Registrations that no share link brought. They are part of the total and are subtracted for
  // the attributed tile: of 12 registrations with 5 organic ones, the tiles show 7 and 5.
  const organic = credits.filter(({ track }) => track === 'organic').length
  // One such credit is enough to make the whole sum uncertain, so the revenue then reads "Up to"
  // and the note about refunds appears.
  const isUpperBound = credits.some(({ is_upper_bound }) => is_upper_bound)
  const amount = shortRevenueText(totals.revenue)
  return (
    <>
      <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-6">
        <AttributionStatTile icon={Link2} label={t('Share Links')} value={links.length} />
        <AttributionStatTile icon={MousePointerClick} label={t('Total Clicks')} value={totals.clicks} />
        <AttributionStatTile
          icon={UserCheck}
          label={t('Attributed Reg.')}
          value={totals.registrations - organic}
        />
        <AttributionStatTile icon={Sprout} label={t('Organic Reg.')} value={organic} />
        <AttributionStatTile icon={ShoppingBag} label={t('Conversions')} value={totals.conversions} />
        <AttributionStatTile
          icon={DollarSign}
          label={t('Attr. Revenue')}
          value={isUpperBound ? t('Up to {amount}', { amount }) : amount}
        />
      </dl>
      {isUpperBound && <p className="text-xs text-warning">{t('Check PayPal for refunds made there.')}</p>}
      <TabsContent value="tree" className="mt-0">
        <AttributionTree links={figures} />
      </TabsContent>
      <TabsContent value="leaderboard" className="mt-0">
        <Leaderboard links={figures} />
      </TabsContent>
    </>
  )
}

/** What a campaign's share links have brought. No figure shows before all of its records were read. */
export function AttributionReport({ eventId }: { eventId: string }) {
  const t = useTranslation()
  const links = useShareLinks(eventId)
  // The event id is in the key as well as in the filter. Without it, the report of one campaign
  // could show the cached clicks of another.
  const clicks = useQuery({
    ...REPORT_QUERY_RULES,
    queryKey: ['eventClicks', eventId],
    queryFn: () => EventLinkClick.filter<LinkClick>({ event_id: eventId }),
  })
  // Kept apart from the clicks, so that each read has its own state and one failure doesn't
  // discard what the others brought.
  const credits = useQuery({
    ...REPORT_QUERY_RULES,
    queryKey: ['eventAttributions', eventId],
    queryFn: () => EventAttribution.filter<Attribution>({ event_id: eventId }),
  })
  const reads = [links, clicks, credits]
  // Repeats the reads that succeeded too, so the figures are brought up to date together. The
  // refresh button and the retry of the failure notice both use it.
  const refresh = () => reads.forEach((read) => void read.refetch())
  // The oldest read counts, so the time never makes the report look fresher than its stalest part.
  // A query without data yet reports 0, which makes the minimum 0 and hides the text until all
  // three have succeeded once.
  const readAt = Math.min(...reads.map(({ dataUpdatedAt }) => dataUpdatedAt))
  // Can be true while old data is still there, since a failed refetch keeps the earlier result.
  // The notice then stands above the last figures.
  const hasFailed = reads.some(({ isError }) => isError)
  // Below the toolbar there are three cases: the figures once all data is there, a skeleton while
  // something is missing and nothing has failed, and otherwise just the failure notice. An empty
  // list counts as data, so an event without clicks still gets its report.
  return (
    <Tabs defaultValue="tree" className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <TabsList className="mr-auto">
          <TabsTrigger value="tree">{t('Attribution Tree')}</TabsTrigger>
          <TabsTrigger value="leaderboard">{t('Leaderboard')}</TabsTrigger>
        </TabsList>
        {readAt > 0 && (
          <span className="text-xs text-muted-foreground tabular-nums">
            {t('Last refresh: {value}', {
              value: formatDateInTimeZone(readAt, undefined, { timeStyle: 'medium' }),
            })}
          </span>
        )}
        <Button variant="outline" size="sm" onClick={refresh}>
          <RefreshCw aria-hidden />
          {t('Refresh')}
        </Button>
        <Button
          variant="outline"
          size="sm"
          disabled={!links.data}
          onClick={() => void saveCsv(attributionDataCsv(links.data ?? []), 'attribution-data.csv')}
        >
          <Download aria-hidden />
          {t('Export')}
        </Button>
      </div>
      {hasFailed && (
        <ReadFailure
          message={t('Could not load the report. Please refresh to try again.')}
          onRetry={refresh}
        />
      )}
      {links.data && clicks.data && credits.data ? (
        <Figures links={links.data} clicks={clicks.data} credits={credits.data} />
      ) : (
        !hasFailed && <Skeleton className="h-48 rounded-xl" />
      )}
    </Tabs>
  )
}
