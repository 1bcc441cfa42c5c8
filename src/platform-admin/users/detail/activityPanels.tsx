/*
 * Renders the usage and history sections of an account's detail view from data that the parent
 * passes in; nothing here fetches or keeps state. The two histories give their entries to
 * EntryList together with functions that draw one row. Feature usage is drawn as a grid of cards
 * instead, whose names and units come from a lookup table.
 */
import { BarChart3 } from 'lucide-react'
import type { FeatureUsage, PlatformAdminUser, PlatformAdminUserDetail } from '@protocol/staff'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { AdminMetricRow, AdminMetrics, AdminSection, AdminStatCard } from '../../kit/cards'
import { formatAdminDateTime, formatAdminNumber } from '../../kit/formats'
import { AdminEmptyState } from '../../kit/states'
import { EntryFact, EntryList } from './EntryList'

/**
 * Required removes the optional marks from the top-level fields only, so a caller has to fill in
 * missing lists before rendering, while nested fields may still be absent.
 */
type Detail = Required<PlatformAdminUserDetail>

/**
 * These texts are built at module level, where the translation hook can't run, so FeatureCard
 * passes them through t() when it renders.
 */
const FEATURE_USAGE_LABELS = new Map<string, { label: string; unit: string }>([
  ['live_minutes', { label: text('Live sessions'), unit: text('minutes') }],
  ['recording_minutes', { label: text('Recordings'), unit: text('minutes') }],
  ['clips', { label: text('Clips'), unit: text('clips') }],
  ['leads', { label: text('Leads'), unit: text('leads') }],
])

/** How much an account holds. */
export function UsageSection({ counts }: Pick<PlatformAdminUser, 'counts'>) {
  const t = useTranslation()
  // An account without a token balance shows 0 in both rewards rows, the same as one whose balance
  // is really empty.
  return (
    <AdminSection title={t('Usage')}>
      <AdminMetrics>
        <AdminMetricRow label={t('Rooms')} value={counts.rooms} />
        <AdminMetricRow label={t('Live rooms')} value={counts.liveRooms} />
        <AdminMetricRow label={t('Scheduled sessions')} value={counts.scheduledSessions} />
        <AdminMetricRow label={t('Recordings')} value={counts.recordings} />
        <AdminMetricRow label={t('Leads')} value={counts.leads} />
        <AdminMetricRow label={t('Integrations')} value={counts.integrations} />
        <AdminMetricRow
          label={t('Available digital rewards')}
          value={counts.tokenBalance?.availableBalance ?? 0}
        />
        <AdminMetricRow label={t('Lifetime earned')} value={counts.tokenBalance?.totalEarned ?? 0} />
      </AdminMetrics>
    </AdminSection>
  )
}

/** The latest sign-ins, ended ones too. */
export function LoginHistory({ logins }: { logins: Detail['loginHistory'] }) {
  const t = useTranslation()
  // A missing or empty method is shown as password, the same fallback that the list of active
  // sessions uses.
  return (
    <AdminSection title={t('Login History')}>
      <EntryList
        entries={logins}
        emptyLabel={t('No login history')}
        show={({ method, loginAt, ipAddress, userAgent }) => (
          <>
            <div className="flex items-baseline justify-between gap-3">
              <p className="font-medium">{method || 'password'}</p>
              <EntryFact>{formatAdminDateTime(loginAt)}</EntryFact>
            </div>
            <EntryFact>
              {ipAddress || t('unknown')} - {userAgent || t('unknown device')}
            </EntryFact>
          </>
        )}
      />
    </AdminSection>
  )
}

/** The latest changes of an account's digital rewards. */
export function RewardsActivity({ transactions }: { transactions: Detail['recentTokenActivity'] }) {
  const t = useTranslation()
  // Number() serves only the sign test: zero and gains are green, losses red. An amount that is
  // not numeric becomes NaN, fails the comparison and turns red too. Rejection changes just the
  // label, so the row keeps its amount and color.
  return (
    <AdminSection title={t('Recent Digital Rewards Activity')}>
      <EntryList
        entries={transactions}
        emptyLabel={t('No digital rewards activity')}
        show={({ actionType, status, createdAt }) => (
          <>
            <p className="font-medium">
              {/* The rewards of a rejected transaction are back in the balance. */}
              {status === 'rejected' ? `${actionType} · ${t('Rejected')}` : actionType}
            </p>
            <EntryFact>{formatAdminDateTime(createdAt)}</EntryFact>
          </>
        )}
        showEnd={({ tokensAmount }) => (
          <span
            className={cn(
              'font-semibold tabular-nums',
              Number(tokensAmount) >= 0 ? 'text-success' : 'text-destructive',
            )}
          >
            {formatAdminNumber(tokensAmount)}
          </span>
        )}
      />
    </AdminSection>
  )
}

function FeatureCard({ usage: { feature, daily_count, monthly_count, events } }: { usage: FeatureUsage }) {
  const t = useTranslation()
  // A feature that the table doesn't know still gets a card: "polls" would appear under that raw
  // key with the unit "uses".
  const { label, unit } = FEATURE_USAGE_LABELS.get(feature) ?? { label: feature, unit: text('uses') }
  // The unit is translated before it is put into the note, because the note takes it as a finished
  // value. For clips with 3 today and 5 events, the English note reads "3 today - 5 events -
  // clips". A single event has a sentence of its own, so that translations can use a proper
  // singular.
  const values = { today: formatAdminNumber(daily_count), count: formatAdminNumber(events), unit: t(unit) }
  return (
    <AdminStatCard
      label={
        <>
          <BarChart3 aria-hidden className="size-4 shrink-0 text-highlight" />
          {t(label)}
        </>
      }
      value={formatAdminNumber(monthly_count)}
      note={
        events === 1
          ? t('{today} today - 1 event - {unit}', values)
          : t('{today} today - {count} events - {unit}', values)
      }
    />
  )
}

/** Which features an account has used lately. */
export function FeatureUsagePanel({ featureUsage }: Pick<Detail, 'featureUsage'>) {
  const t = useTranslation()
  // The feature name is the React key of its card, so the list must hold each feature at most
  // once.
  return (
    <AdminSection title={t('Feature Usage (30 Days)')}>
      {featureUsage.length === 0 ? (
        <AdminEmptyState compact label={t('No feature usage')} />
      ) : (
        <div className="grid grid-cols-2 gap-3">
          {featureUsage.map((usage) => (
            <FeatureCard key={usage.feature} usage={usage} />
          ))}
        </div>
      )}
    </AdminSection>
  )
}
