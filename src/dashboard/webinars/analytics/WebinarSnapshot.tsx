/*
 * Shows the headline figures of one webinar in a card, and a smaller card with the registration
 * numbers alone. Both hand the webinar id and its registration counts to
 * useRegistrationCountFloors and get back counts with a value and a floor flag, which marks a
 * lower bound. If none come back, the full card uses the plain totals of the stats, while the
 * small card renders nothing. Seats pass through limitedSeats, and their part is drawn only if
 * that gives a result. The numbers arrive as props, and the buttons just call the handlers of the
 * parent.
 */
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import {
  type Count,
  describeNeedApproval,
  formatRegistrationCount,
  limitedSeats,
  LOWER_BOUND_HINT,
  type RegistrationCounts,
  type Seats,
  useRegistrationCountFloors,
} from '@/dashboard/registrants/model/registrationCounts'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { Bar, Figures, grouped, ReportCard, revenueText } from './figures'
import { shareInPercent, type WebinarStats } from './webinarStats'

/**
 * Each sentence is a complete translation key, so word order can differ by language: 50 of 50
 * reads "Full: 50 of 50 seats taken", 12 of 50 reads "12 of 50 seats taken".
 */
const describeSeats = (t: Translate, { full, taken, limit }: Seats) =>
  t(full ? 'Full: {taken} of {limit} seats taken' : '{taken} of {limit} seats taken', { taken, limit })

/** A count; a lower bound says so in its tooltip. */
export function CountText({ count }: { count: Count }) {
  const t = useTranslation()
  // An undefined title makes React leave the attribute out, so an exact count has no tooltip.
  return <span title={count.floor ? t(LOWER_BOUND_HINT) : undefined}>{formatRegistrationCount(count)}</span>
}

interface WebinarSnapshotProps {
  webinarId: string
  stats: WebinarStats
  /**
   * Adds a line below the figures; the figures themselves stay on show.
   */
  refreshFailed?: boolean
  statusLabel?: string
  isMeeting?: boolean
  /**
   * Swaps the four values for skeletons. Labels, seats and buttons are still drawn from `stats`.
   */
  isLoading?: boolean
  showActions?: boolean
  onViewStats: () => void
  /**
   * Without it there is no registrants button, however many have registered.
   */
  onViewRegistrants?: () => void
}

/** A webinar in four figures and its seats. */
export function WebinarSnapshot({
  webinarId,
  stats,
  statusLabel,
  isMeeting,
  isLoading,
  showActions = true,
  ...props
}: WebinarSnapshotProps) {
  const t = useTranslation()
  const floors = useRegistrationCountFloors(webinarId, stats.registration)
  // Without floors, the plain total stands in as an exact count. If that is missing too, the count
  // is 0, which also hides the registrants button.
  const registered = floors?.registered ?? { value: stats.totalCount ?? 0, floor: false }
  const waiting = floors?.needApproval ?? { value: stats.pendingApprovals ?? 0, floor: false }
  const waitlisted = stats.registration?.waitlisted ?? 0
  const seats = limitedSeats(stats.seats)
  // The cap keeps an overbooked webinar at a full bar: 55 of 50 would be 110 percent and becomes
  // 100, while the text beside it still says 55 of 50.
  const percent = seats ? Math.min(100, shareInPercent(seats.taken, seats.limit)) : 0
  const { leadCount = 0 } = stats
  // Revenue not marked as available counts as none; revenueText then uses its empty default and
  // gives a zero amount.
  const revenue = stats.revenue?.available ? stats.revenue : undefined
  // A show rate of null is a dash, but a missing one reads 0%. With 5 leads and no sale the last
  // figure is Leads; the first sale turns it into Revenue. Labels also serve as React keys, so
  // they must differ from each other.
  const figures = [
    [t('Registered{#people}'), <CountText key="count" count={registered} />],
    [t('Attended{#people}'), grouped(stats.totalAttendees)],
    [t('Show Rate'), stats.showRate === null ? '—' : `${stats.showRate ?? 0}%`],
    // Who has leads but no sales yet wants to see the leads.
    leadCount > 0 && !revenue?.count
      ? ([t('Leads'), grouped(leadCount)] as const)
      : ([t('Revenue'), revenueText(t, revenue)] as const),
  ] as const
  const heading = isMeeting ? t('Meeting Snapshot') : t('Webinar Snapshot')
  // Filtering drops an absent status, so the title never ends in a stray dot.
  return (
    <ReportCard title={[heading, statusLabel && t(statusLabel)].filter(Boolean).join(' · ')}>
      <Figures
        entries={figures.map(([label, value]) => [
          label,
          isLoading ? <Skeleton key={label} className="h-8 w-16" /> : value,
        ])}
      />
      {seats && (
        <div>
          <p className="flex justify-between gap-4 text-sm text-muted-foreground tabular-nums">
            <span>
              <span className={seats.full ? 'text-warning' : undefined}>{describeSeats(t, seats)}</span>
              {waiting.value > 0 && ` · ${describeNeedApproval(t, waiting)}`}
              {waitlisted > 0 && ` · ${t('{count} waitlisted', { count: waitlisted })}`}
            </span>
            {percent}%
          </p>
          <Bar percent={percent} color={seats.full ? 'bg-warning' : 'bg-brand-gradient'} />
        </div>
      )}
      {props.refreshFailed && (
        <p className="text-xs text-warning">{t('Showing the last full numbers. Checking again shortly.')}</p>
      )}
      {showActions && (
        <div className="flex flex-wrap gap-2">
          <Button variant="outline" onClick={props.onViewStats}>
            {t('View Full Stats')}
          </Button>
          {registered.value > 0 && props.onViewRegistrants && (
            <Button
              variant="outline"
              onClick={props.onViewRegistrants}
            >{`${t('Registrants')} (${formatRegistrationCount(registered)})`}</Button>
          )}
        </div>
      )}
    </ReportCard>
  )
}

/** The registration numbers alone, while the full report cannot be loaded. */
export function RegistrationNumbersCard({
  webinarId,
  registration,
}: {
  webinarId: string
  registration: RegistrationCounts
}) {
  const t = useTranslation()
  const floors = useRegistrationCountFloors(webinarId, registration)
  const seats = limitedSeats(registration.seats)
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (!floors) return null
  const { value: count, floor } = floors.registered
  // A lower bound is told twice here, in the wording "At least 500 registered" and in the tooltip.
  return (
    <ReportCard title={t('Registrations')}>
      <div className="flex flex-wrap gap-2">
        <Badge variant="secondary" title={floor ? t(LOWER_BOUND_HINT) : undefined}>
          {t(floor ? 'At least {count} registered' : '{count} registered', { count })}
        </Badge>
        {seats && <Badge variant={seats.full ? 'warning' : 'secondary'}>{describeSeats(t, seats)}</Badge>}
        {floors.needApproval.value > 0 && (
          <Badge variant="warning">{describeNeedApproval(t, floors.needApproval)}</Badge>
        )}
      </div>
      <p className="text-sm text-muted-foreground">
        {t("The full report couldn't load just now. Checking again shortly.")}
      </p>
    </ReportCard>
  )
}
