/*
 * Renders payout requests in two places: the open one as a summary box, earlier ones as a paged
 * table. Both read the same PayoutRequest record through small helpers, which fall back to a
 * second field where the first is absent. A review hold takes away the planned dates in both
 * places, since the payout cannot go out as it stands. Labels chosen by helpers without a
 * translator are translated where they are shown.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { Clock } from 'lucide-react'
import { isRallyWallet, type PayoutRequest } from '@protocol/partners/payouts'
import { formatUtcLongDate, formatUtcPastDate } from '@protocol/utcDays'
import { formatCentsAsUsd, formatRewardAmount } from '@/components/money/moneyTexts'
import { OffsetPager } from '@/components/money/OffsetPager'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { Facts, ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { NoRows, StateChip, SwipeNote } from '../controls'
import { payoutStatusLabel, shortenWalletAddress } from '../program'
import type { PayoutHistoryPage } from '../referralsApi'
import { runFacts } from './PayoutRequestConfirmDialog'

/**
 * The key type includes undefined so that a request without a payoutMethod can be looked up;
 * methodLabel supplies the fallback.
 */
const METHOD_LABELS = new Map<string | undefined, string>([
  ['paypal', 'PayPal'],
  ['rally', text('Rally Digital Rewards')],
  ['ach', text('ACH Bank Transfer')],
])

/**
 * `??` keeps a tokensRequested of 0 instead of falling back to amount.
 */
const unitsOf = ({ tokensRequested, amount }: PayoutRequest) => formatRewardAmount(tokensRequested ?? amount)
const requestedOn = ({ requestedAt, initiatedAt }: PayoutRequest) =>
  formatUtcPastDate(requestedAt ?? initiatedAt)

/** Why an open request is late; empty when it is not. */
function describeDelay(
  t: Translate,
  { status, reviewHold, missedPayDate, approvedAt }: PayoutRequest,
): string {
  // The order decides which reason is given when several apply: an unconfirmed payment comes
  // before a refund, and a refund before a missed date.
  if (status === 'reconciliation_required')
    return t('The payment service has not confirmed this payout yet. Our team is looking into it.')
  if (reviewHold)
    return t(
      'A customer got their money back, so this payout cannot be sent as it is. Our team will return what is left to your balance.',
    )
  if (!missedPayDate) return ''
  // Days are compared as text, which works only for ISO dates. For a missed date of 2027-01-15, an
  // approval at 2027-01-15T09:00Z is cut to 2027-01-15 and counts as in time; one on 2027-01-16
  // does not.
  const date = formatUtcLongDate(missedPayDate)
  // If it was approved in time, only a paused account can have stopped the payment.
  return approvedAt && approvedAt.slice(0, 10) <= missedPayDate
    ? t('It was planned for {date}, but your account was paused then.', { date })
    : t('It was planned for {date}, but our team had not approved it by then.', { date })
}

/** The open request, in place of the button that makes one. */
export function PayoutRequestSummary({ request, isStudio }: { request: PayoutRequest; isStudio: boolean }) {
  const t = useTranslation()
  const { status, run, reviewHold, destination, approvedAt } = request
  const delay = describeDelay(t, request)
  // While the payment is unconfirmed, the chip and the delay text replace the run's dates.
  const isUnconfirmed = status === 'reconciliation_required'
  // The chip appears only for the two unusual states. A destination that is not a wallet, such as
  // an email address, is shown in full, and the row is left out if there is none.
  return (
    <div className="flex flex-col gap-3 rounded-lg border border-warning/30 bg-warning/6 p-4">
      <p className="flex flex-wrap items-center gap-2 font-semibold">
        <Clock aria-hidden className="size-4 text-warning" />
        {isStudio
          ? t('{amount} Digital Rewards requested', { amount: unitsOf(request) })
          : t('{amount} requested', { amount: formatCentsAsUsd(request.amountCents) })}
        {(isUnconfirmed || reviewHold) && <StateChip state={payoutStatusLabel(request)} />}
      </p>
      <Facts
        of={[
          [t('Requested'), requestedOn(request)],
          destination !== undefined && [
            t('Paid to'),
            isRallyWallet(destination) ? shortenWalletAddress(destination) : destination,
          ],
          ...(run && !reviewHold && !isUnconfirmed ? runFacts(t, run, !!approvedAt) : []),
        ]}
      />
      {delay && <p className="text-sm">{delay}</p>}
    </div>
  )
}

function methodLabel({ method, payoutMethod }: PayoutRequest, isStudio: boolean): string {
  // The two kinds read different fields: referral payouts use payoutMethod, Studio Rewards use
  // method. There, whatever is not 'rally' counts as a legacy withdrawal. The result is
  // untranslated, so the caller passes it through t().
  if (!isStudio) return METHOD_LABELS.get(payoutMethod) ?? text('Payout')
  return method === 'rally' ? text('Rally Digital Rewards') : text('Legacy withdrawal')
}

/** The day on which it was or will be paid, if any. */
const payDateOf = ({ status = '', completedAt, processedAt, reviewHold, run }: PayoutRequest) =>
  reviewHold || ['rejected', 'failed'].includes(status) ? null : (completedAt ?? processedAt ?? run?.payDate)

const historyColumns = (t: Translate, isStudio: boolean): Column<PayoutRequest>[] => [
  { heading: text('Requested'), cell: requestedOn },
  {
    heading: text('Amount'),
    cell: (row) =>
      isStudio ? t('{amount} Digital Rewards', { amount: unitsOf(row) }) : formatCentsAsUsd(row.amountCents),
    note: (row) => {
      // A rejected, failed or held request has no pay date, and so gets no note about a fee. The
      // typeof check lets a fee of 0 through. With 10,025 cents and a fee of 201, the note says
      // $98.24.
      const { payoutMethod, amountCents = 0, feeCents } = row
      // The fee is taken from what is paid.
      const hasFee = payoutMethod === 'paypal' && typeof feeCents === 'number' && payDateOf(row)
      return (
        hasFee && t('{amount} after the PayPal fee', { amount: formatCentsAsUsd(amountCents - feeCents) })
      )
    },
  },
  { heading: text('Method'), cell: (row) => t(methodLabel(row, isStudio)) },
  { heading: text('Payout date'), cell: (row) => formatUtcPastDate(payDateOf(row)) },
  {
    heading: text('Status'),
    isFigure: true,
    cell: (row) => <StateChip state={payoutStatusLabel(row)} />,
    // The reason is shown as stored, without translation.
    note: ({ rejectionReason }) =>
      rejectionReason && <span className="ml-auto block max-w-60 whitespace-normal">{rejectionReason}</span>,
  },
]

export interface PayoutHistoryPanelProps {
  query: UseQueryResult<PayoutHistoryPage>
  isStudio: boolean
  /**
   * The panel does not keep the offset: the parent has to load the page for it and pass the new
   * query back.
   */
  onPage: (offset: number) => void
}

/** Earlier requests of one kind, newest first. */
export function PayoutHistoryPanel({ query, isStudio, onPage }: PayoutHistoryPanelProps) {
  const t = useTranslation()
  // Data from an earlier load can stay while a later one fails. Then the notice and the old rows
  // are shown together, so the notice checks isError as well as a missing page. The empty text
  // needs a loaded page with no rows, and therefore does not flash up during loading.
  const page = query.data
  return (
    <ReferralsSectionCard
      title={isStudio ? t('Studio Rewards payout history') : t('Referral payout history')}
    >
      {(!page || query.isError) && (
        <QueryStatusNotice
          query={query}
          loading={t('Loading payout history…')}
          error={t('Couldn’t load payout history.')}
        />
      )}
      {page?.rows.length === 0 && (
        <NoRows>
          {isStudio
            ? t('No Studio Rewards payouts yet. Your first one will show here.')
            : t('No payouts yet. Your first one will show here.')}
        </NoRows>
      )}
      {page && page.rows.length > 0 && <SwipeNote />}
      {page && page.rows.length > 0 && (
        <ScrollingTable
          label={t('Payout history')}
          columns={historyColumns(t, isStudio)}
          rows={page.rows}
          keyOf={({ _id }) => _id}
        />
      )}
      {page && <OffsetPager {...page} onPage={onPage} />}
    </ReferralsSectionCard>
  )
}
