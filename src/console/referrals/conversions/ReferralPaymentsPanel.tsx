/*
 * Shows the payments of referred customers as a table, one page at a time. The panel holds the
 * page offset and fetches that page with React Query; until there is data, a loading or error
 * notice stands in for the table. The fetched rows go to the table component, which turns the
 * payment fields into cells and notes. The pager writes a new offset back into the panel, which
 * changes the query key and so starts the next fetch.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ReferralPayment } from '@protocol/partners/referrals'
import { formatUtcPastDate, formatUtcShortDate } from '@protocol/utcDays'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { OffsetPager } from '@/components/money/OffsetPager'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { NoRows, StateChip } from '../controls'
import { listReferralPayments } from '../referralsApi'

function ReferralPaymentsTable({ rows }: { rows: ReferralPayment[] }) {
  const t = useTranslation()
  // Payments with isByOrvane set show words instead of a sum: 'None' (translated) once refunded,
  // otherwise 'Tramwick Pay'. Other payments show earnedCents whatever their state is.
  const earnedOn = ({ isByOrvane, earnedCents, state }: ReferralPayment) => {
    if (!isByOrvane) return formatCentsAsUsd(earnedCents)
    return state === 'Refunded' ? t('None') : 'Tramwick Pay'
  }
  const columns: Column<ReferralPayment>[] = [
    { heading: text('Subscription Date'), cell: ({ date }) => formatUtcPastDate(date) },
    { heading: text('Customer'), namesRow: true, cell: ({ customer }) => customer || t('Referred customer') },
    {
      heading: text('Plan'),
      cell: ({ plan }) => plan,
      // monthNumber 1 gives "First payment" and 2 gives "Renewal". Without a number the result is
      // false, so the row claims neither.
      note: ({ monthNumber }) =>
        typeof monthNumber === 'number' && (monthNumber === 1 ? t('First payment') : t('Renewal')),
    },
    {
      heading: text('Type'),
      cell: ({ isByOrvane, commissionPercent }) => (
        <Badge variant="outline">{isByOrvane ? 'Orvane' : `${commissionPercent}%`}</Badge>
      ),
    },
    {
      heading: text('They paid'),
      isFigure: true,
      // The type check, rather than a truthiness check, lets a payment of 0 cents show as an
      // amount; the dash is for a missing figure.
      cell: ({ paidCents }) => (typeof paidCents === 'number' ? formatCentsAsUsd(paidCents) : '—'),
    },
    {
      heading: text('You earn'),
      isFigure: true,
      cell: (row) => <b className="font-semibold">{earnedOn(row)}</b>,
    },
    {
      heading: text('Status'),
      isFigure: true,
      cell: ({ state }) => <StateChip state={state} />,
      // A clawback reason takes precedence over the maturing date. Without a reason, the date
      // needs both the state 'Maturing' and a maturesAt, so a row in another state gets no note
      // here.
      note: ({ state, maturesAt, clawbackReason }) =>
        clawbackReason ? (
          <span className="ml-auto block max-w-60 whitespace-normal">{clawbackReason}</span>
        ) : (
          state === 'Maturing' && maturesAt && t('Matures {date}', { date: formatUtcShortDate(maturesAt) })
        ),
    },
  ]
  return (
    <>
      {rows.length > 0 && (
        <p className="text-xs text-muted-foreground md:hidden">{t('Swipe to see all payment details.')}</p>
      )}
      <ScrollingTable label={t('Payments')} columns={columns} rows={rows} keyOf={({ _id }) => _id} />
    </>
  )
}

export interface ReferralPaymentsPanelProps {
  memberId: string
  status: string
  /** Only this customer's payments. */
  customer?: string
}

/** One paged list of the payments that referred customers made. */
export function ReferralPaymentsPanel({ memberId, status, customer }: ReferralPaymentsPanelProps) {
  const t = useTranslation()
  const [offset, setOffset] = useState(0)
  // The key holds everything the request depends on, so a changed filter or offset fetches anew.
  // memberId is not sent; it keeps the cached pages of different members apart. The previous page
  // stays visible while the next one loads.
  const query = useQuery({
    queryKey: ['studio-referral-payments', memberId, status, customer, offset],
    queryFn: async () => (await listReferralPayments({ status, offset, customer })).data,
    placeholderData: keepPreviousData,
    staleTime: 0,
  })
  // Kept rows from the previous page count as data too, so paging does not fall back to the
  // loading notice.
  const page = query.data
  if (!page)
    return (
      <QueryStatusNotice
        query={query}
        loading={t('Loading payments…')}
        error={t('Couldn’t load payments.')}
      />
    )
  return (
    <>
      <ReferralPaymentsTable rows={page.rows} />
      {page.rows.length === 0 && <NoRows>{t('No payments match this view yet.')}</NoRows>}
      <OffsetPager {...page} onPage={setOffset} />
    </>
  )
}
