/*
 * Shows estimated costs of storage and digital rewards as four cards, with a table of daily reward
 * activity below. Two queries run side by side: the first feeds `estimateCosts`, whose reward
 * price then also values the rows of the second. The page therefore waits for the first query,
 * while a failure of the second stays within its own section.
 */
import { useQuery, type UseQueryResult } from '@tanstack/react-query'
import { CalendarDays, Clock, Coins, HardDrive } from 'lucide-react'
import type { DailyRewardCostRow } from '@protocol/staffOperations'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { text, useTranslation } from '@/lib/language/translate'
import { formatFileSize, formatRecordingDuration } from '@/recordings/record/recordingFormats'
import { platformAdminApi } from '../client'
import { AdminSection, PlatformMetricCard, PlatformMetrics } from '../kit/cards'
import { formatAdminNumber } from '../kit/formats'
import { AdminPageHeader } from '../kit/headers'
import { AdminEmptyState, AdminErrorState, AdminLoadingState } from '../kit/states'
import { estimateCosts, issuedOf } from './costFigures'

/**
 * Rounds to whole cents before formatting: 1.239 becomes 124 cents. For a unit price that would
 * lose too much, since 0.0125 would shrink to 1 cent; `price` keeps it as $0.0125.
 */
const dollars = (amount: number) => formatCentsAsUsd(Math.round(amount * 100))
/** A price keeps the fractions of a cent that it has. */
const price = (amount: number) =>
  amount.toLocaleString('en-US', { style: 'currency', currency: 'USD', maximumFractionDigits: 4 })

/**
 * Built from the reward price because the last column multiplies by it. That column starts from
 * `issuedOf(row)`, not from the net `amount` beside it, so the cost need not equal net times
 * price.
 */
const columnsOf = (rewardPrice: number): Column<DailyRewardCostRow>[] => [
  { heading: text('Day'), cell: ({ _id }) => <span className="tabular-nums">{_id.day}</span> },
  { heading: text('Action'), cell: ({ _id }) => _id.actionType },
  { heading: text('Transactions'), isFigure: true, cell: ({ count }) => formatAdminNumber(count) },
  { heading: text('Net Digital Rewards'), isFigure: true, cell: ({ amount }) => formatAdminNumber(amount) },
  { heading: text('Issued Cost'), isFigure: true, cell: (row) => dollars(issuedOf(row) * rewardPrice) },
]

function DailyActivity({
  query,
  rewardPrice,
}: {
  /**
   * The whole query result is passed, not just its rows, so that loading and failure can be shown
   * inside the section.
   */
  query: UseQueryResult<DailyRewardCostRow[]>
  rewardPrice: number
}) {
  const t = useTranslation()
  if (query.isPending) return <AdminLoadingState label={t('Loading daily activity')} />
  // This check and the one for pending come before `query.data` is read; after both, TypeScript
  // knows that the rows are there. A failed refetch also ends here, so the message then replaces
  // rows loaded earlier.
  if (query.isError)
    return <AdminErrorState label={t('Daily activity could not load')} onRetry={query.refetch} />
  if (query.data.length === 0)
    return <AdminEmptyState compact label={t('No digital reward activity in the last 30 days')} />
  // One day can have a row for each action type, so the key joins day and action; the day alone
  // would repeat.
  return (
    <div className="max-h-105 overflow-y-auto">
      <ScrollingTable
        label={t('30-Day Digital Rewards Activity')}
        columns={columnsOf(rewardPrice)}
        rows={query.data}
        keyOf={({ _id }) => `${_id.day} ${_id.actionType}`}
      />
    </div>
  )
}

/** What storage and digital rewards cost, estimated from their use. */
export default function CostsPanel() {
  const t = useTranslation()
  // Both queries are declared ahead of the early returns, as the rules of hooks demand. It also
  // means that the daily rows start loading at once instead of waiting for the costs.
  const costs = useQuery({ queryKey: ['platform-admin', 'costs'], queryFn: platformAdminApi.costs })
  const daily = useQuery({
    queryKey: ['platform-admin', 'daily-costs'],
    queryFn: platformAdminApi.dailyCosts,
  })
  if (costs.isPending) return <AdminLoadingState label={t('Loading costs')} />
  if (costs.isError) return <AdminErrorState label={t('Failed to load costs')} onRetry={costs.refetch} />

  // The subtitle, the cards and the daily table take their rates from this one result, so the
  // price that is displayed is the price that was used.
  const { rewardPrice, storageRate, storageBytes, storageCost, today, month } = estimateCosts(costs.data)
  const { recordingCount, recordingSeconds } = costs.data
  // Today and this month have the same shape, so one function makes the value and sublabel that
  // are spread into either card. Cost is in dollars; `issued` and `net` are numbers of rewards.
  const figuresOf = ({ cost, issued, net }: typeof today) => ({
    value: dollars(cost),
    sublabel: t('{issued} issued · {net} net', {
      issued: formatAdminNumber(issued),
      net: formatAdminNumber(net),
    }),
  })
  // Exactly one recording has its own wording; 0 takes the plural. A recording time of 0 is
  // written as "0s" without calling the formatter.
  return (
    <>
      <AdminPageHeader
        title={t('Costs')}
        subtitle={`${t(
          'Estimated dollar cost of digital reward, recording, and storage usage (digital rewards valued at {value} each, storage at {value2}/GB-mo)',
          { value: price(rewardPrice), value2: price(storageRate) },
        )} · ${t('Days begin at midnight UTC')}`}
      />
      <PlatformMetrics>
        <PlatformMetricCard
          icon={HardDrive}
          label={t('Storage')}
          value={t('{amount}/mo', { amount: dollars(storageCost) })}
          sublabel={`${formatFileSize(storageBytes)} · ${recordingCount === 1 ? t('1 recording') : t('{count} recordings', { count: formatAdminNumber(recordingCount) })}`}
        />
        <PlatformMetricCard
          icon={Clock}
          tone="cyan"
          label={t('Recording Time')}
          value={recordingSeconds === 0 ? '0s' : formatRecordingDuration(recordingSeconds)}
          sublabel={t('Total captured media (billed via storage)')}
        />
        <PlatformMetricCard
          icon={Coins}
          tone="green"
          label={t('Digital Rewards Today')}
          {...figuresOf(today)}
        />
        <PlatformMetricCard
          icon={CalendarDays}
          tone="amber"
          label={t('Digital Rewards This Month')}
          {...figuresOf(month)}
        />
      </PlatformMetrics>
      <AdminSection title={t('30-Day Digital Rewards Activity')}>
        <DailyActivity query={daily} rewardPrice={rewardPrice} />
      </AdminSection>
    </>
  )
}
