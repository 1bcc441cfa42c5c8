/*
 * Reports the server's health from a query that repeats on a timer: signal cards at the top, then
 * single checks, then sections of labelled values. The raw reply feeds the cards and checks, while
 * describeHealth turns the same reply into the label and value pairs of the sections. The page
 * holds one piece of state, whether the dialog of failed recordings is open. The card for failed
 * recordings opens it, and the dialog then loads its own data.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, Hourglass, Radio, VideoOff } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { HealthCheck, SystemHealth } from '@protocol/staffOperations'
import { Badge } from '@/components/ui/Badge'
import { ErrorText } from '@/components/ui/ErrorText'
import { useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../../client'
import type { StaffTabProps } from '../../frame/tabs'
import { AdminSection, PlatformMetricCard, PlatformMetrics, type Tone } from '../../kit/cards'
import { AdminDisclosure } from '../../kit/controls'
import { formatAdminDateTime, formatAdminNumber, platformStatusTone } from '../../kit/formats'
import { AdminPageHeader, RefreshButton } from '../../kit/headers'
import { AdminErrorState, AdminLoadingState } from '../../kit/states'
import { FailedRecordingsDialog } from './FailedRecordingsDialog'
import { describeHealth, type HealthField } from './healthFields'

/**
 * Thirty seconds between refreshes, half the dashboard's interval.
 */
const REFRESH_MS = 30_000
/**
 * Names just the two clear cases. Other statuses are absent on purpose of the lookup below, which
 * gives them amber. The key type admits undefined, so a missing status can be looked up without a
 * check.
 */
const STATUS_TONES = new Map<string | undefined, Tone>([
  ['healthy', 'green'],
  ['critical', 'red'],
])

/**
 * Long values are cut to one line, so the tooltip carries the whole value.
 */
const HealthFieldTile = ({ label, value }: { label: string; value: string }) => (
  <div className="min-w-0 rounded-lg bg-foreground/4 px-3 py-2.5">
    <dt className="text-xs tracking-wide text-muted-foreground uppercase">{label}</dt>
    <dd title={value} className="mt-1 truncate font-mono text-sm">
      {value}
    </dd>
  </div>
)

/**
 * Labels double as React keys, so they must be unique within one section. Children go below the
 * grid, which the database section uses for its error notes.
 */
const FieldSection = ({
  title,
  fields,
  children,
}: {
  title: string
  fields: HealthField[]
  children?: ReactNode
}) => (
  <AdminSection title={title}>
    <dl className="grid gap-2 @lg:grid-cols-2 @7xl:grid-cols-4">
      {fields.map(([label, value]) => (
        <HealthFieldTile key={label} label={label} value={value} />
      ))}
    </dl>
    {children}
  </AdminSection>
)

/**
 * The badge colour comes from the raw status, and the translated one is just for display. Passing
 * the translation to platformStatusTone would tie the colour to the language.
 */
function CheckTile({ check: { label, status, detail } }: { check: HealthCheck }) {
  const t = useTranslation()
  return (
    <li className="flex flex-col gap-1 rounded-xl border bg-card p-4 text-sm">
      <p className="flex items-center justify-between gap-3 font-semibold">
        {t(label)}
        <Badge variant={platformStatusTone(status)}>{t(status)}</Badge>
      </p>
      <p className="text-muted-foreground">{t(detail)}</p>
    </li>
  )
}

/**
 * A missing status reads UNKNOWN in amber. The word is translated before it is put in capitals,
 * because t is given the text as the server wrote it. The failed card takes its colour from the
 * total and not from the last day: 4 failures in total with 0 in the last 24 hours still show red.
 */
function Signals({
  health: { status, signals = {} },
  onOpenFailed,
}: {
  health: SystemHealth
  onOpenFailed: () => void
}) {
  const t = useTranslation()
  return (
    <PlatformMetrics>
      <PlatformMetricCard
        icon={Activity}
        tone={STATUS_TONES.get(status) ?? 'amber'}
        label={t('Status')}
        value={t(status || 'unknown').toUpperCase()}
      />
      <PlatformMetricCard
        icon={Radio}
        tone="cyan"
        label={t('Live Rooms')}
        value={formatAdminNumber(signals.liveRooms)}
      />
      <PlatformMetricCard
        icon={VideoOff}
        tone={signals.failedRecordings ? 'red' : 'green'}
        label={t('Failed Recordings')}
        value={formatAdminNumber(signals.failedRecordings)}
        sublabel={t('{count} in last 24h · click to view', {
          count: formatAdminNumber(signals.failedRecordings24h),
        })}
        onClick={onOpenFailed}
      />
      <PlatformMetricCard
        icon={Hourglass}
        label={t('Processing')}
        value={formatAdminNumber(signals.processingRecordings)}
      />
    </PlatformMetrics>
  )
}

/** What the server says of itself. Only super admins see the database's own error text. */
export default function HealthPanel({ role }: Pick<StaffTabProps, 'role'>) {
  const t = useTranslation()
  const [isDialogOpen, setIsDialogOpen] = useState(false)
  // The refresh button and the timer act on this same query, so the check time, cards and sections
  // change together.
  const query = useQuery({
    queryKey: ['platform-admin', 'health'],
    queryFn: platformAdminApi.health,
    refetchInterval: REFRESH_MS,
  })
  if (query.isPending) return <AdminLoadingState label={t('Loading health')} />
  // As a failed refresh also counts as an error in React Query, this screen can replace a report
  // that was already showing. The retry asks for the whole report again.
  if (query.isError)
    return <AdminErrorState label={t('Failed to load system health')} onRetry={query.refetch} />

  // The uptime in the heading prefers the readable form. Without it the seconds are shown, so 90
  // becomes "90s", and with neither figure it reads "0s".
  const { checkedAt, uptimeHuman, uptimeSeconds = 0, checks = [], database } = query.data
  const fields = describeHealth(t, query.data)
  // Both database and its serverStatus may be missing, which counts as no error. A non-empty text
  // brings up the general warning for every role, next to the database fields and not in place of
  // them.
  const databaseError = database?.serverStatus?.error
  // Decides about the raw error text alone. It takes effect together with a database error, so a
  // super admin sees no empty disclosure when the statistics were read without trouble.
  const showTechnicalDetails = role === 'super_admin'
  return (
    <>
      <AdminPageHeader
        title={t('Health')}
        subtitle={t('Last checked {value} · uptime {value2}', {
          value: formatAdminDateTime(checkedAt),
          value2: uptimeHuman || `${uptimeSeconds}s`,
        })}
        actions={<RefreshButton size="sm" query={query} />}
      />
      <Signals health={query.data} onOpenFailed={() => setIsDialogOpen(true)} />
      <ul className="grid gap-4 @2xl:grid-cols-2">
        {checks.map((check) => (
          <CheckTile key={check.id} check={check} />
        ))}
      </ul>
      <FieldSection title={t('Deploy')} fields={fields.deploy} />
      <FieldSection title={t('Process & Host')} fields={fields.host} />
      <FieldSection title={t('Database')} fields={fields.database}>
        {databaseError && (
          <ErrorText severity="warning">
            {t('Detailed database statistics could not be read. Connection health is shown above.')}
          </ErrorText>
        )}
        {databaseError && showTechnicalDetails && (
          <AdminDisclosure title={t('Technical details')}>
            <pre className="text-xs whitespace-pre-wrap wrap-anywhere">{databaseError}</pre>
          </AdminDisclosure>
        )}
      </FieldSection>
      <FieldSection title={t('Realtime')} fields={fields.realtime} />
      <FailedRecordingsDialog open={isDialogOpen} onClose={() => setIsDialogOpen(false)} />
    </>
  )
}
