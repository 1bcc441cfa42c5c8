/*
 * Renders a webinar's report from the `stats` passed in, with registration counts and the
 * registrant list fetched through hooks by webinar id. `WebinarAnalyticsPanel` first settles the
 * loading, failed and empty states, then hands the same `stats` to the cards, totals and shares
 * below it. If an error arrives while `stats` are still there, the old numbers stay with a note
 * above them. Throughout, a figure that was not measured must remain distinguishable from zero,
 * which is why some values get a default of 0 and others stay undefined.
 */
import {
  Activity,
  Clock,
  DollarSign,
  Globe,
  Link2,
  MessageSquare,
  Monitor,
  Percent,
  Play,
  Smartphone,
  Tablet,
  TrendingUp,
  UserCheck,
  Users,
  UserX,
} from 'lucide-react'
import { describeFailure } from '@/components/actions/useAction'
import { RetentionCurve } from '@/components/charts/RetentionCurve'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { useRegistrants } from '@/dashboard/registrants/model/registrantList'
import {
  type RegistrationCounts,
  useRegistrationCountFloors,
} from '@/dashboard/registrants/model/registrationCounts'
import { RegistrantsPanel } from '@/dashboard/registrants/RegistrantsPanel'
import { useTranslation } from '@/lib/language/translate'
import { formatMinutes } from '@/lib/time/formats'
import { AttendanceBreakdown, ConversionFunnel, RegistrationsBySource } from './breakdowns'
import {
  AnalyticsStatCard,
  averageOrderText,
  BarRow,
  Figures,
  grouped,
  ReportCard,
  revenueText,
  StatsSection,
} from './figures'
import { CountText, RegistrationNumbersCard } from './WebinarSnapshot'
import { knownFigure, type Share, type WebinarStats } from './webinarStats'

/**
 * `stats` and `error` may both be set: that is a failed refresh with earlier numbers still at
 * hand.
 */
interface WebinarAnalyticsPanelProps {
  webinarId: string
  stats: WebinarStats | null | undefined
  isLoading: boolean
  error: Error | null
  /**
   * Used only when the report failed to load and there are no earlier `stats`.
   */
  registration?: RegistrationCounts | null
  /**
   * Changes only the heading of the revenue card.
   */
  isMeeting?: boolean
}

/** The full report of one webinar. */
export function WebinarAnalyticsPanel({
  webinarId,
  stats,
  isLoading,
  error,
  registration,
  isMeeting,
}: WebinarAnalyticsPanelProps) {
  const t = useTranslation()
  // These hooks must stay above the early returns below, because React needs the same hooks in the
  // same order on each render. The result feeds the badge of the registrants section.
  const listed = useRegistrationCountFloors(webinarId, useRegistrants(webinarId).registration)
  if (isLoading) return <LoaderScene variant="panel" label={t('Loading webinar analytics...')} />
  // Comes before the general failure notice: if the report failed but the registration counts are
  // known, those are shown instead of an error alone.
  if (!stats && error && registration)
    return <RegistrationNumbersCard webinarId={webinarId} registration={registration} />
  // With neither `stats` nor an error, this returns the empty `error` itself, so nothing is
  // rendered.
  if (!stats) return error && <NoticePanel title={describeFailure(t, error, t('Failed to load analytics'))} />
  // The defaults cover a missing curve. It is drawn only if it isn't flagged `unavailable` and has
  // two values or more, since a single one makes no line.
  const { unavailable, values = [], peakDropLabel } = stats.retentionCurve ?? {}
  return (
    <div className="grid grid-cols-1 gap-4">
      {error && (
        <p className="text-sm text-warning">{t('Showing the last full numbers. Checking again shortly.')}</p>
      )}
      <StatCards webinarId={webinarId} stats={stats} />
      <div className="grid gap-4 lg:grid-cols-2">
        <ConversionFunnel stats={stats} />
        <AttendanceBreakdown stats={stats} />
      </div>
      <Totals stats={stats} isMeeting={isMeeting} />
      {!unavailable && values.length >= 2 && (
        <StatsSection title={t('Audience Retention Curve')} icon={TrendingUp} defaultOpen>
          <RetentionCurve
            data={values}
            peakDropLabel={peakDropLabel}
            ariaLabel={t('Webinar audience retention curve')}
          />
        </StatsSection>
      )}
      <Shares stats={stats} />
      <StatsSection title={t('Registrations by Source')} icon={Link2}>
        <RegistrationsBySource webinarId={webinarId} />
      </StatsSection>
      <StatsSection
        title={t('Registrants & Attendees')}
        icon={Users}
        defaultOpen
        badge={listed ? <CountText count={listed.registered} /> : undefined}
      >
        <RegistrantsPanel webinarId={webinarId} />
      </StatsSection>
    </div>
  )
}

/**
 * Builds two rows of cards from plain objects. Each object is spread into `AnalyticsStatCard`, so
 * its keys must match that component's props.
 */
function StatCards({ webinarId, stats }: { webinarId: string; stats: WebinarStats }) {
  const t = useTranslation()
  // The first card prefers the count from here and falls back to `totalCount`, then 0. As `??` is
  // used, a count of 0 is kept and does not trigger the fallback.
  const floors = useRegistrationCountFloors(webinarId, stats.registration)
  const { available, total = 0, byCurrency = [], count = 0 } = stats.revenue ?? {}
  // Takes the first currency, with USD when the list is empty. `another` is set only if there is a
  // second one, and that decides below whether the amount can count up.
  const [[currency] = ['USD'], another] = byCurrency
  const sales = count === 1 ? t('1 sale') : t('{count} sales', { count })
  // For a single currency, 19.2 becomes 1920 for the card, and `format` divides by 100 again to
  // show 19.20. With several, `format` ignores the number it gets and returns the full text at
  // each step. Revenue that isn't `available` shows 0 with "Not tracked yet", so that it isn't
  // read as no sales.
  const revenue = available
    ? {
        // The card counts up in whole numbers, so it gets cents. Several currencies don't count up.
        value: Math.round(total * 100),
        format: (cents: number) =>
          revenueText(
            t,
            another ? stats.revenue : { ...stats.revenue, byCurrency: [[currency, cents / 100]] },
          ),
        subtext: sales,
      }
    : { value: 0, subtext: t('Not tracked yet') }
  // The show rate leaves out people who signed up for the replay, the number of registrations doesn't.
  const { attended = 0, registered = 0, no_show: noShows = 0 } = stats.attendanceBreakdown ?? {}
  // With 3 attended, 0 registered and 1 no-show, the sum is 4: a funnel count of 5 brings up the
  // note under the show rate, and 4 does not. A missing funnel counts as 0 and gives no note.
  const hasLateSignUps = (stats.conversionFunnel?.registered ?? 0) > attended + registered + noShows
  const first = [
    {
      icon: Users,
      label: t('Registered{#people}'),
      value: floors?.registered.value ?? stats.totalCount ?? 0,
    },
    { icon: UserCheck, label: t('Attended{#people}'), value: stats.totalAttendees ?? 0 },
    {
      icon: Percent,
      label: t('Show Rate'),
      value: knownFigure(stats.showRate),
      suffix: '%',
      subtext: hasLateSignUps ? t('Of those who registered in time') : undefined,
    },
    { icon: Clock, label: t('Avg Watch'), value: knownFigure(stats.avgWatchMin), suffix: 'm' },
    { icon: Activity, label: t('Engagement'), value: knownFigure(stats.engagementRate), suffix: '%' },
    { icon: DollarSign, label: t('Product Revenue'), ...revenue },
  ]
  // No-shows and replay views fall back to 0, whereas chat messages are passed on undefined when
  // they are missing, so the card can tell that apart from none.
  const second = [
    { icon: TrendingUp, label: t('Peak Concurrent'), value: knownFigure(stats.peakConcurrent) },
    { icon: UserX, label: t('No-Shows'), value: stats.attendanceBreakdown?.no_show ?? 0 },
    { icon: MessageSquare, label: t('Chat Messages'), value: stats.totalChatMessages },
    { icon: Play, label: t('Replay Views'), value: stats.replayViews ?? 0 },
  ]
  // The second row continues the index after the first, so its cards are numbered from 6 on, not
  // from 0 again. The label serves as key and must therefore be unique within a row.
  return (
    <>
      <div className="grid grid-cols-2 gap-4 sm:grid-cols-3 xl:grid-cols-6">
        {first.map((card, index) => (
          <AnalyticsStatCard key={card.label} {...card} index={index} />
        ))}
      </div>
      <div className="grid grid-cols-2 gap-4 sm:grid-cols-4">
        {second.map((card, index) => (
          <AnalyticsStatCard key={card.label} {...card} index={first.length + index} />
        ))}
      </div>
    </>
  )
}

/**
 * Only an undefined time becomes a dash; 0 seconds are still formatted as a time. 5400 seconds are
 * passed on as 90 minutes.
 */
const watchTimeText = (seconds: number | undefined): string =>
  seconds === undefined ? '—' : formatMinutes(seconds / 60)

/**
 * The revenue card is left out when revenue isn't `available`, in contrast to the card above,
 * which stays in its row. Likewise, the bookings line appears only if `booked` is defined, so 0
 * bookings are still listed.
 */
function Totals({ stats, isMeeting }: { stats: WebinarStats; isMeeting?: boolean }) {
  const t = useTranslation()
  const { revenue } = stats
  // Tests for undefined instead of falsiness, so a true 0 is printed as a number.
  const orDash = (value: number | undefined) => (value === undefined ? '—' : grouped(value))
  return (
    <>
      {revenue?.available && (
        <ReportCard title={isMeeting ? t('Revenue from Products') : t('Revenue from Webinar Products')}>
          <Figures
            entries={[
              [t('Total Revenue'), revenueText(t, revenue)],
              [t('Sales'), grouped(revenue.count)],
              [t('Avg Order'), averageOrderText(revenue)],
            ]}
          />
        </ReportCard>
      )}
      <div className="grid gap-4 lg:grid-cols-2">
        <ReportCard title={t('Engagement')}>
          <Figures
            entries={[
              [t('Chat Messages'), orDash(stats.totalChatMessages)],
              [t('Reactions'), grouped(stats.totalReactions)],
              [t('Total Watch Time'), watchTimeText(knownFigure(stats.totalWatchSeconds))],
              [t('Peak Concurrent'), orDash(knownFigure(stats.peakConcurrent))],
            ]}
          />
        </ReportCard>
        <ReportCard title={t('Q&A & Leads')}>
          <Figures
            entries={[
              [t('Questions Answered'), grouped(stats.questionsAnswered)],
              [t('Questions Pending'), grouped(stats.questionsPending)],
              [t('Leads from Forms'), grouped(stats.leadCount)],
              ...(stats.booked === undefined ? [] : [[t('Bookings'), grouped(stats.booked)] as const]),
            ]}
          />
        </ReportCard>
      </div>
    </>
  )
}

/**
 * A kind that is neither mobile nor tablet, a missing one included, gets the monitor icon.
 */
function DeviceIcon({ kind }: { kind?: string }) {
  if (kind === 'mobile') return <Smartphone aria-hidden className="size-4" />
  return kind === 'tablet' ? (
    <Tablet aria-hidden className="size-4" />
  ) : (
    <Monitor aria-hidden className="size-4" />
  )
}

function Shares({ stats: { deviceBreakdown = [], topRegions = [] } }: { stats: WebinarStats }) {
  const t = useTranslation()
  // Both lists must be empty for the block to disappear. If only one is, its section still
  // appears, without rows.
  if (deviceBreakdown.length + topRegions.length === 0) return null
  // Shared by devices and regions; only the mark in front differs. The name uses `||`, so an empty
  // `n` falls through to `label` and then to "Unknown". A missing `pct` gives an empty bar marked
  // 0%.
  const row = ({ n, label, pct = 0 }: Share, mark: React.ReactNode) => (
    <BarRow
      key={n ?? label}
      label={
        <>
          {mark}
          {n || label || t('Unknown')}
        </>
      }
      value={`${pct}%`}
      percent={pct}
    />
  )
  return (
    <div className="grid items-start gap-4 lg:grid-cols-2">
      <StatsSection title={t('Devices')} icon={Monitor}>
        {deviceBreakdown.map((share) => row(share, <DeviceIcon kind={share.n} />))}
      </StatsSection>
      <StatsSection title={t('Top Regions')} icon={Globe}>
        {topRegions.map((share) => row(share, <code>{share.c || '??'}</code>))}
      </StatsSection>
    </div>
  )
}
