/*
 * Draws the cards of the analytics page from stats that readGlobalStats has already put in shape.
 * The cards fetch nothing and hold no state; each picks its fields and formats them. They share a
 * frame with title and note, and a dashed box for a card that has nothing to show. Much of the
 * logic keeps unknown, unrecorded and zero apart: an unknown figure is left out or shown as a dash
 * or N/A, while a zero is shown as a figure.
 */
import type { ReactNode } from 'react'
import { AnimatedCounter } from '@/components/charts/AnimatedCounter'
import { MultiSeriesChart } from '@/components/charts/MultiSeriesChart'
import { RetentionCurve } from '@/components/charts/RetentionCurve'
import { Sparkline } from '@/components/charts/Sparkline'
import { Card, CardTitle } from '@/components/ui/Card'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { Bar, BarRow, Figures, grouped } from '@/dashboard/webinars/analytics/figures'
import { text, useTranslation } from '@/lib/language/translate'
import { type GlobalStats, TWELVE_ZEROS } from './globalStats'

interface StatsProps {
  stats: GlobalStats
}

/**
 * The field names a value of the stats, and series is an index into stats.series, so this table
 * relies on the order of the series. Figures may share an index: replay views, recordings and
 * bookings all draw the line of series 1.
 */
const KEY_FIGURES = [
  { field: 'totalAttendees', label: text('Total attendees'), series: 0, suffix: '' },
  { field: 'replayViews', label: text('Replay views'), series: 1, suffix: '' },
  { field: 'totalRecordings', label: text('Recordings'), series: 1, suffix: '' },
  { field: 'avgWatchMin', label: text('Avg watch time'), series: 0, suffix: 'm' },
  { field: 'engagementRate', label: text('Engagement rate'), series: 2, suffix: '%' },
  { field: 'booked', label: text('Booked from event'), series: 1, suffix: '' },
] as const

/**
 * The bar turns to the success colour strictly above this, so exactly 75 still gets the warning
 * colour.
 */
const HIGH_ENGAGEMENT = 75

/**
 * The frame of the cards below. It is a flex column, which lets a child marked flex-1 fill the
 * height when a neighbour in the grid is taller.
 */
function StatsCard({ title, note, children }: { title: string; note?: string; children: ReactNode }) {
  return (
    <Card className="flex min-w-0 flex-col gap-4 p-4 sm:p-5">
      <div className="flex flex-wrap items-baseline justify-between gap-x-3">
        <CardTitle>{title}</CardTitle>
        {note && <p className="text-xs text-muted-foreground">{note}</p>}
      </div>
      {children}
    </Card>
  )
}

/**
 * Fills the rest of its card and centres the message, so an empty card keeps its place in the
 * grid.
 */
const Nothing = ({ children }: { children: string }) => (
  <p className="grid flex-1 place-items-center rounded-lg border border-dashed p-4 text-center text-sm text-muted-foreground">
    {children}
  </p>
)

/**
 * The sparkline shows the last twelve values of the figure's series, but a figure of 0 gets a flat
 * line even if that series has values. The same flat line stands in when the series is missing
 * altogether.
 */
export function KeyFigures({ stats }: StatsProps) {
  const t = useTranslation()
  return (
    <div className="grid grid-cols-2 gap-3 @2xl:grid-cols-3 @5xl:auto-cols-fr @5xl:grid-flow-col @5xl:grid-cols-none">
      {KEY_FIGURES.flatMap((figure) => {
        // Unknown figures are undefined and give an empty array, so flatMap drops their card,
        // while a 0 keeps its card. Doing this in one step also tells TypeScript that value is a
        // number from here on.
        const value = stats[figure.field]
        return value === undefined ? [] : [{ ...figure, value }]
      }).map(({ field, label, series, suffix, value }) => (
        <Card
          key={field}
          className="flex min-w-0 flex-col gap-2 p-4 last:odd:col-span-2 @2xl:last:odd:col-span-1"
        >
          <p className="text-xs text-muted-foreground">{t(label)}</p>
          <p className="mt-auto text-2xl font-semibold tracking-tight">
            <AnimatedCounter value={value} />
            {suffix}
          </p>
          <Sparkline
            data={(value > 0 && stats.series[series]?.values.slice(-12)) || TWELVE_ZEROS}
            color={stats.series[series]?.color}
            w={120}
            h={26}
            fill={false}
          />
        </Card>
      ))}
    </div>
  )
}

export function MonthsCard({ stats }: StatsProps) {
  const t = useTranslation()
  // Names are translated only here, after readGlobalStats has chosen the axis by the untranslated
  // name. The copy leaves the stats, which other cards share, unchanged.
  const series = stats.series.map((one) => ({ ...one, name: t(one.name) }))
  // The right axis is fixed at 100, as it carries engagement, which is shown in percent. The
  // legend names that axis, since the colours alone wouldn't tell which scale a line follows.
  return (
    <StatsCard title={t('Attendance & engagement')} note={t('Monthly totals - last 12 months')}>
      <ul className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-muted-foreground">
        {series.map(({ name, color, axis }) => (
          <li key={name} className="flex items-center gap-1.5">
            <span className="size-2 rounded-full" style={{ background: color }} />
            {axis === 'right' ? `${name} ${t('(right axis)')}` : name}
          </li>
        ))}
      </ul>
      <MultiSeriesChart
        series={series}
        height={240}
        rightAxisMax={100}
        ariaLabel={t('Attendance and engagement over the last 12 months')}
      />
    </StatsCard>
  )
}

export function FunnelCard({ stats: { funnel } }: StatsProps) {
  const t = useTranslation()
  // Bars are measured against the largest step and not the first, so no bar passes 100 even if a
  // later step has the higher count. Counts of 200, 50 and 20 give 100, 25 and 10 percent. The 1
  // keeps an all-zero funnel from dividing by zero.
  const largest = Math.max(1, ...funnel.map(({ count }) => count))
  return (
    <StatsCard title={t('Conversion funnel')} note={t('Events with registration')}>
      <div className="flex flex-1 flex-col justify-between gap-4">
        {funnel.map(({ label, count }, index) => (
          <BarRow
            key={label}
            label={t(label)}
            value={grouped(count)}
            percent={(100 * count) / largest}
            index={index}
          />
        ))}
      </div>
    </StatsCard>
  )
}

function TopSessionRow({ rank, session }: { rank: number; session: GlobalStats['topSessions'][number] }) {
  const t = useTranslation()
  const { title, mode, attendees, views, engagement } = session
  // Supplies both the dot's colour and the label below the title, so the two agree for a given
  // mode.
  const theme = themeOfSessionType(mode)
  // An engagement of null shows a dash and no bar, while 0 shows "0%" with an empty bar. Only the
  // text is rounded: 75.4 reads as 75% and yet gets the success colour, because the comparison
  // uses the exact value. A negative value is raised to 0 for the bar.
  return (
    <tr className="border-t text-right *:py-2.5">
      <td className="pr-3 text-left text-muted-foreground">{rank}</td>
      <th scope="row" className="w-full text-left font-medium">
        <span className="line-clamp-2 wrap-anywhere">{title}</span>
        <span className="flex items-center gap-1.5 text-xs font-normal text-muted-foreground">
          <span className="size-1.5 rounded-full" style={{ background: theme.solid }} />
          {t(theme.label)}
        </span>
      </th>
      <td title={t('Live attendees')}>{grouped(attendees)}</td>
      <td title={t('Replay views')}>{grouped(views)}</td>
      <td className="pl-4 sm:min-w-32">
        {engagement === null ? '—' : `${Math.round(engagement)}%`}
        {engagement !== null && (
          <Bar
            percent={Math.max(0, engagement)}
            color={engagement > HIGH_ENGAGEMENT ? 'bg-success' : 'bg-warning'}
          />
        )}
      </td>
    </tr>
  )
}

/**
 * Rows keep the order of the answer, and the rank is just the position in it, counted from 1;
 * nothing is sorted here. The index is also the React key, since a session comes without an id.
 */
export function TopSessionsCard({ stats: { topSessions }, label }: StatsProps & { label: string }) {
  const t = useTranslation()
  return (
    <StatsCard title={t('Top sessions - {label}', { label })} note={t('By views')}>
      {topSessions.length === 0 ? (
        <Nothing>{t('No session analytics for the selected period.')}</Nothing>
      ) : (
        <table className="text-sm tabular-nums">
          <thead>
            <tr className="text-right text-xs whitespace-nowrap text-muted-foreground *:pb-2 *:font-normal *:not-first:pl-4">
              <th colSpan={2} className="text-left">
                {t('Session')}
              </th>
              <th>{t('Live')}</th>
              <th>{t('Replay')}</th>
              <th>{t('Engagement')}</th>
            </tr>
          </thead>
          <tbody>
            {topSessions.map((session, index) => (
              <TopSessionRow key={index} rank={index + 1} session={session} />
            ))}
          </tbody>
        </table>
      )}
    </StatsCard>
  )
}

export function AudienceCard({ stats: { regions, devices, unavailable } }: StatsProps) {
  const t = useTranslation()
  // An empty list has two causes that the reader should be able to tell apart: regions that are
  // never recorded, and a period without data. The first is known from the answer's list of
  // unavailable metrics.
  const noRegions = unavailable.includes('regions')
    ? t('Regions are not recorded.')
    : t('No region data for the selected period.')
  const noDevices = unavailable.includes('devices')
    ? t('Devices are not recorded.')
    : t('No device data for the selected period.')
  // Percentages are used as they came, both as text and as the bar's length, and aren't
  // recalculated to add up to 100. A region without a code shows "--" before its name.
  return (
    <StatsCard title={t('Top regions')}>
      {regions.length === 0 && <Nothing>{noRegions}</Nothing>}
      {regions.map(({ code, name, percent }) => (
        <BarRow key={name} label={`${code || '--'} · ${name}`} value={`${percent}%`} percent={percent} />
      ))}
      <CardTitle>{t('Devices')}</CardTitle>
      {devices.length === 0 && <Nothing>{noDevices}</Nothing>}
      {devices.map(({ name, percent }) => (
        <BarRow
          key={name}
          label={<span className="first-letter:uppercase">{name}</span>}
          value={`${percent}%`}
          percent={percent}
        />
      ))}
    </StatsCard>
  )
}

export function RetentionCard({ stats: { retention, unavailable, avgWatchMin, replayRate } }: StatsProps) {
  const t = useTranslation()
  // Chosen in advance but shown only if there is no curve. A retention of null covers a curve that
  // was too short as well as one marked unavailable, so the list of metrics decides between the
  // two messages.
  const noCurve = unavailable.includes('retention')
    ? t('Measured retention will appear after live attendance or replay watch duration is available.')
    : t('No retention data for the selected period.')
  // The figures stay below even without a curve, each with its own fallback. An avgWatchMin of 0
  // shows "0m" and only undefined becomes N/A, whereas the peak uses ||, so an empty label reads
  // as N/A too. The five marks are spread evenly below the curve and hidden from screen readers.
  return (
    <StatsCard title={t('Audience retention curve')}>
      {retention ? (
        <div>
          <RetentionCurve data={retention.curve} />
          <div aria-hidden className="mt-1 flex justify-between text-xs text-muted-foreground">
            {['0%', '25%', '50%', '75%', '100%'].map((mark) => (
              <span key={mark}>{mark}</span>
            ))}
          </div>
        </div>
      ) : (
        <Nothing>{noCurve}</Nothing>
      )}
      <Figures
        entries={[
          [t('Avg watch'), avgWatchMin === undefined ? t('N/A') : `${avgWatchMin}m`],
          [t('Drop-off peak'), retention?.peakDrop || t('N/A')],
          [t('Replay rate'), `${replayRate}x`],
        ]}
      />
    </StatsCard>
  )
}
