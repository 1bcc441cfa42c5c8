/*
 * Loads the platform's statistics, asks for them again on a timer, and lays one reply out as a
 * notice, three headline cards and a detailed breakdown. The page component owns the single query
 * and hands its data down, so the parts show figures from the same moment. Groups of figures may
 * be missing from the reply: the parts fill them with empty objects, and the page gives up only
 * when both users and studio are absent. Whether the affiliate rows appear is decided by the tab's
 * props and not by the data.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, TriangleAlert, Users } from 'lucide-react'
import type { PlatformAdminStats } from '@protocol/staff'
import { Alert } from '@/components/ui/Alert'
import { useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../client'
import type { StaffTabProps } from '../frame/tabs'
import { AdminMetricRow, AdminMetrics, AdminSection, PlatformMetricCard } from '../kit/cards'
import { formatAdminNumber } from '../kit/formats'
import { AdminPageHeader } from '../kit/headers'
import { AdminErrorState, AdminLoadingState } from '../kit/states'

/**
 * Sixty seconds between refreshes.
 */
const REFRESH_MS = 60_000

/**
 * Receives the statistics spread out as props, so a missing dataQuality becomes an empty object
 * here and its counts become zero. These defaults cover undefined but not null.
 */
function TestDataNotice({ dataQuality = {} }: PlatformAdminStats) {
  // Called before the early return below, because React needs the hooks of a component to run in
  // the same order on each render.
  const t = useTranslation()
  const {
    syntheticUsersExcluded = 0,
    syntheticMeetingsExcluded = 0,
    syntheticRecordingsExcluded = 0,
  } = dataQuality
  // One count above zero is enough to show the notice: 3 users, 0 rooms and 2 recordings add up to
  // 5. With 0, 0 and 0 nothing is drawn.
  if (syntheticUsersExcluded + syntheticMeetingsExcluded + syntheticRecordingsExcluded <= 0) return null
  return (
    <Alert severity="info" role="note">
      {t('“Users” and “Studio” leave out test data. Users: {value}, rooms: {value2}, recordings: {value3}.', {
        value: formatAdminNumber(syntheticUsersExcluded),
        value2: formatAdminNumber(syntheticMeetingsExcluded),
        value3: formatAdminNumber(syntheticRecordingsExcluded),
      })}
    </Alert>
  )
}

/**
 * Either group may be missing, since the page also renders when it has just one of them. The
 * attention card adds three counts, and each needs its own zero: 2 disabled, no paused figure and
 * 3 failed recordings give 5, where adding undefined would give NaN. Figures shown singly go to
 * formatAdminNumber as they are, even when undefined.
 */
function MainFigures({ users = {}, studio = {} }: PlatformAdminStats) {
  const t = useTranslation()
  // The rooms sublabel uses the singular phrase for exactly 1. A missing count takes the plural
  // one.
  return (
    <div className="grid grid-cols-1 gap-4 @2xl:grid-cols-3">
      <PlatformMetricCard
        icon={Users}
        label={t('Real Users')}
        value={formatAdminNumber(users.total)}
        sublabel={t('{count} active this week', { count: formatAdminNumber(users.activeWeek) })}
      />
      <PlatformMetricCard
        icon={Activity}
        tone="cyan"
        label={t('Live Rooms')}
        value={formatAdminNumber(studio.liveRooms)}
        sublabel={
          studio.rooms === 1
            ? t('1 room with its own link')
            : t('{count} rooms with their own link', { count: formatAdminNumber(studio.rooms) })
        }
      />
      <PlatformMetricCard
        icon={TriangleAlert}
        tone="amber"
        label={t('Attention')}
        value={formatAdminNumber(
          (users.disabled ?? 0) + (users.paused ?? 0) + (studio.failedRecordings ?? 0),
        )}
        sublabel={t('disabled, paused, failed recordings')}
      />
    </div>
  )
}

/**
 * Takes the statistics as one prop, unlike its two neighbours, because the affiliate switch is
 * passed beside them. That switch removes the two affiliate rows and leaves the reward rows in
 * place, so the third section is not empty without them.
 */
function Breakdown({ stats, showsAffiliates }: { stats: PlatformAdminStats; showsAffiliates: boolean }) {
  const t = useTranslation()
  // Without these defaults, one missing group would throw while its rows are read and take the
  // whole page down. With them, the rows stay and get undefined as their value. A group that
  // arrives as null is not covered.
  const { users = {}, studio = {}, integrations = {}, affiliates = {}, tokens = {} } = stats
  return (
    <div className="grid grid-cols-1 gap-4 @2xl:grid-cols-3">
      <AdminSection title={t('Users')}>
        <AdminMetrics>
          <AdminMetricRow label={t('Active today')} value={users.activeToday} />
          <AdminMetricRow label={t('Disabled{#many}')} value={users.disabled} />
          <AdminMetricRow label={t('Paused')} value={users.paused} />
          <AdminMetricRow label={t('Admins')} value={users.admins} />
        </AdminMetrics>
      </AdminSection>
      <AdminSection title={t('Studio')}>
        <AdminMetrics>
          <AdminMetricRow label={t('Scheduled sessions')} value={studio.scheduledSessions} />
          <AdminMetricRow label={t('Recordings')} value={studio.recordings} />
          <AdminMetricRow label={t('Failed recordings')} value={studio.failedRecordings} />
          <AdminMetricRow label={t('Lead submissions')} value={studio.leads} />
          <AdminMetricRow label={t('Connected integrations')} value={integrations.connected} />
        </AdminMetrics>
      </AdminSection>
      <AdminSection title={t('Revenue & Rewards')}>
        <AdminMetrics>
          {showsAffiliates && (
            <>
              <AdminMetricRow
                label={t('Affiliates')}
                value={affiliates.active}
                suffix={` / ${formatAdminNumber(affiliates.total)}`}
              />
              <AdminMetricRow label={t('Conversions')} value={affiliates.conversions} />
            </>
          )}
          <AdminMetricRow label={t('Digital rewards today')} value={tokens.today} />
          <AdminMetricRow label={t('Digital reward transactions today')} value={tokens.todayTransactions} />
          <AdminMetricRow label={t('Digital rewards this month')} value={tokens.month} />
        </AdminMetrics>
      </AdminSection>
    </div>
  )
}

/** The whole platform at a glance. */
export default function PlatformDashboard({ canSeeAffiliateAdmin }: StaffTabProps) {
  const t = useTranslation()
  // The API function is handed over without its object, so it must not rely on this. The key is
  // shared by whatever else asks for these statistics, and a second reader with the same key would
  // use the same cached reply.
  const query = useQuery({
    queryKey: ['platform-admin', 'stats'],
    queryFn: platformAdminApi.stats,
    refetchInterval: REFRESH_MS,
  })
  // Pending means that there is no data yet. A timed refresh keeps the earlier figures on screen
  // and does not bring the loading state back.
  if (query.isPending) return <AdminLoadingState label={t('Loading dashboard')} />
  // A reply with neither users nor studio is treated like a failed request, because the cards
  // would have nothing to show. One of the two is enough to go on. React Query also reports an
  // error when a refresh fails after an earlier success, so the figures then give way to the retry
  // screen. Past this line the data is known to exist.
  if (query.isError || !(query.data.users || query.data.studio))
    return <AdminErrorState label={t('Dashboard data failed to load')} onRetry={query.refetch} />
  return (
    <>
      <AdminPageHeader
        title={t('Platform Dashboard')}
        subtitle={`${t('Halvo operating overview')} · ${t('Days begin at midnight UTC')}`}
      />
      <TestDataNotice {...query.data} />
      <MainFigures {...query.data} />
      <Breakdown stats={query.data} showsAffiliates={canSeeAffiliateAdmin} />
    </>
  )
}
