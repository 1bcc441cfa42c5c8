/*
 * Draws three bar charts about a webinar: the way from page visit to booking, what became of the
 * registrations, and the links they came through. The first two read the stats they are given,
 * while the third fetches its own summary by webinar id. All of them turn counts into BarRow
 * elements, but the widths mean different things: funnel bars are measured against the largest
 * stage, the others against a total. A showRate of null means that joins are not known, and it
 * changes what the first two say.
 */
import { useQuery } from '@tanstack/react-query'
import { Info } from 'lucide-react'
import { numberOf } from '@protocol/fields'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { text, useTranslation } from '@/lib/language/translate'
import { BarRow, grouped, ReportCard } from './figures'
import { type Funnel, shareInPercent, type WebinarStats } from './webinarStats'

/**
 * The order here is the order on screen. Each name must be a key of Funnel, because it is used to
 * look up the count.
 */
const STAGES = [
  ['pageVisitors', text('Page visitors')],
  ['registered', text('Registered{#people}')],
  ['attendedLive', text('Attended live')],
  ['replayViewers', text('Watched replay')],
  ['bookedMeeting', text('Booked meeting')],
] as const

/** From seeing the page to booking a meeting. A stage with anybody in it always shows a bar. */
export function ConversionFunnel({
  stats: { conversionFunnel: funnel = {}, showRate },
}: {
  stats: WebinarStats
}) {
  const t = useTranslation()
  // Negative counts become 0 and fractions are rounded, so -3 reads 0 and 12.6 reads 13. Bars,
  // texts and notes all take their numbers from here and so agree with each other.
  const read = (name: keyof Funnel) => Math.max(0, Math.round(numberOf(funnel[name])))
  // A zero would say that nobody has booked, where bookings are not counted.
  const stages = STAGES.filter(([name]) => name !== 'bookedMeeting' || funnel[name] !== undefined)
  // The largest stage fills the track: beside 200 visitors, 80 registered get 40 percent. The
  // minimum of 1 prevents a division by zero when all stages are empty.
  const scale = Math.max(1, ...stages.map(([name]) => read(name)))
  const [registered, unlisted] = [read('registered'), read('joinedNotRegistered')]
  // With 30 live out of 80 registered, 37.5 is rounded and the note says 38%. Without
  // registrations there is no whole to take a share of, so the note is left out.
  const share =
    registered > 0 && showRate !== null
      ? `· ${t('{pct}% of registered', { pct: shareInPercent(read('attendedLive'), registered) })}`
      : undefined
  // An empty string stands for a note that does not apply and is filtered out before drawing.
  const notes = [
    unlisted > 0 ? t('{count} more joined live but matched no registration.', { count: unlisted }) : '',
    registered > read('pageVisitors')
      ? t(
          'More registered than visited: people can sign up from a shared link, an import or your own invite without opening the page.',
        )
      : '',
  ]
  // An empty stage keeps a width of 0, as the `&&` stops there. One person beside 1000 would get
  // 0.1 percent and is raised to 2, so the bar can be seen.
  return (
    <ReportCard title={t('Conversion Funnel')}>
      {stages.map(([name, label], index) => (
        <BarRow
          key={name}
          index={index}
          label={t(label)}
          value={grouped(read(name))}
          note={name === 'attendedLive' ? share : undefined}
          percent={read(name) && Math.max(2, (read(name) / scale) * 100)}
        />
      ))}
      {notes.filter(Boolean).map((note) => (
        <p key={note} className="flex gap-2 text-xs text-muted-foreground">
          <Info aria-hidden className="size-4 shrink-0" />
          {note}
        </p>
      ))}
    </ReportCard>
  )
}

/**
 * Each entry holds a key of attendanceBreakdown, the label and the class that colors the bar.
 */
const GROUPS = [
  ['attended', text('Attended{#people}'), 'bg-success'],
  ['registered', text('Registered (no join)'), 'bg-highlight'],
  ['pending_approval', text('Needs approval'), 'bg-warning'],
  ['no_show', text('No-show'), 'bg-muted-foreground'],
  ['waitlisted', text('Waitlisted'), 'bg-sky-500'],
] as const

/** What became of everybody who registered. */
export function AttendanceBreakdown({
  stats: { attendanceBreakdown = {}, totalCount = 0, showRate },
}: {
  stats: WebinarStats
}) {
  const t = useTranslation()
  return (
    <ReportCard title={t('Attendance Breakdown')}>
      {GROUPS.map(([name, label, color], index) => {
        const count = attendanceBreakdown[name] ?? 0
        // For 45 of 60 this is 75. shareInPercent replaces a whole of 0 by 1, so a webinar without
        // registrations shows 0% and not NaN.
        const percent = shareInPercent(count, totalCount)
        // Only this group disappears when empty. The rows after it keep their index, so the
        // no-show bar still waits 240 ms.
        if (name === 'pending_approval' && count === 0) return null
        // Where joins are not known, "no join" would claim too much, so the label says that
        // instead.
        const isUnknown = name === 'registered' && showRate === null
        return (
          <BarRow
            key={name}
            label={isUnknown ? t('Registered (join not known)') : t(label)}
            value={grouped(count)}
            note={`(${percent}%)`}
            percent={percent}
            color={color}
            index={index}
          />
        )
      })}
    </ReportCard>
  )
}

/**
 * Two tracks share a label, which is why the rows are keyed by track. A track that is not listed
 * here appears under its raw name.
 */
const ATTRIBUTION_TRACK_LABELS = new Map<string, string>([
  ['cohost', text('Co-host')],
  ['tier1', text('Team link')],
  ['tier2', text('Team link')],
  ['affiliate', text('Affiliate')],
])

interface AttributionSummary {
  total?: number
  by_track?: { track: string; count: number }[]
}

/** By which links people came to register. */
export function RegistrationsBySource({ webinarId }: { webinarId: string }) {
  const t = useTranslation()
  // The id in the key gives each webinar its own cache entry, which counts as fresh for a minute.
  // An empty id keeps the query from running.
  const { data, isLoading } = useQuery({
    queryKey: ['webinar-attribution', webinarId],
    queryFn: () => webinarsApi.getAttributionSummary<AttributionSummary>(webinarId),
    enabled: webinarId !== '',
    staleTime: 60_000,
  })
  const { total = 0, by_track: tracks = [] } = data ?? {}
  if (isLoading) return <LoaderScene variant="inline" label={t('Loading sources...')} />
  // The parameter names stand outside the translated texts, so no translation can alter them.
  if (total === 0) {
    return (
      <p className="text-sm text-muted-foreground">
        {t('No attributed registrations yet. Share links with')} <code>?ref=</code> {t('or')}{' '}
        <code>?utm_source=</code> {t('to track where signups come from.')}
      </p>
    )
  }
  // Shares are rounded one by one and need not add up to 100: three tracks with one registration
  // each show 33% three times. No index is passed, so these bars grow together.
  return tracks.map(({ track, count }) => {
    const [label, percent] = [ATTRIBUTION_TRACK_LABELS.get(track), shareInPercent(count, total)]
    return (
      <BarRow
        key={track}
        label={label ? t(label) : track}
        value={grouped(count)}
        note={`· ${percent}%`}
        percent={percent}
      />
    )
  })
}
