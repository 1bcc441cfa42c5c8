/*
 * Shows a card for each payout program, with the dates of its current run and a table of its
 * requests. `PayoutRuns` fetches nothing: it reads dates and rows out of `operations` by the
 * program's key and passes them down. The table builds its columns on each render, because the
 * wording of amounts and methods depends on the program and the review column on a permission.
 * What staff can do with a row is left to `PayoutReviewActions`.
 */
import type { PayoutReviewRow, ReferralOperations } from '@protocol/partners/affiliateAdmin'
import type { PayoutProgram } from '@protocol/partners/payouts'
import { formatUtcDateRange, formatUtcLongDate, formatUtcShortDate } from '@protocol/utcDays'
import { formatCentsAsUsd, formatRewardAmount } from '@/components/money/moneyTexts'
import { Facts, ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { TwoLines } from '../../kit/lists'
import { AdminEmptyState, AdminErrorState } from '../../kit/states'
import { PayoutReviewActions } from './PayoutReviewActions'

/**
 * `program` is the key into both `runs` and `requests`, and `as const` keeps it a literal type so
 * that this lookup type-checks. The order here is the order of the cards. The texts are translated
 * at render time, since the hook can't run at module level.
 */
const PROGRAMS = [
  { program: 'referral', title: text('Referral payout'), tableLabel: text('Referral payout requests') },
  { program: 'studio', title: text('Studio Rewards payout'), tableLabel: text('Studio Rewards requests') },
] as const

/**
 * `submittedAt` outranks everything else and shows a single badge. Before that, the badge follows
 * `approvedAt` and warnings may stand below it: the hold shows with or without approval, the
 * missed date only while the request is unapproved and has no review hold. An approved request of
 * a paused account thus reads "Approved" plus the hold.
 */
function RequestStatus({
  row: { submittedAt, approvedAt, isHeld, reviewHold, missedPayDate },
}: {
  row: PayoutReviewRow
}) {
  const t = useTranslation()
  if (submittedAt) return <Badge variant="secondary">{t('Provider confirmation pending')}</Badge>
  return (
    <div>
      {approvedAt ? (
        <Badge variant="success">{t('Approved')}</Badge>
      ) : (
        <Badge variant="warning">{t('Pending review')}</Badge>
      )}
      {isHeld && <p className="mt-1 text-xs text-warning">{t('Held: the account is paused or disabled')}</p>}
      {!approvedAt && missedPayDate && !reviewHold && (
        <p className="mt-1 text-xs text-warning">
          {t('Was promised for {date}', { date: formatUtcShortDate(missedPayDate) })}
        </p>
      )}
    </div>
  )
}

interface PayoutRequestsTableProps {
  label: string
  rows: readonly PayoutReviewRow[]
  program: PayoutProgram
  /**
   * When false, the review column is left out altogether rather than disabled.
   */
  canReview: boolean
  /** When the run above the table is paid. */
  payDate: string
}

/**
 * `payDate` is renamed because the rows have a `payDate` of their own, and the "Requested" column
 * compares the two.
 */
function PayoutRequestsTable({
  label,
  rows,
  program,
  canReview,
  payDate: nextPayDate,
}: PayoutRequestsTableProps) {
  const t = useTranslation()
  if (rows.length === 0) return <AdminEmptyState compact label={t('No requests are waiting for review.')} />
  const isStudio = program === 'studio'
  // Studio amounts are counted in rewards and have one line. For referrals, 5000 cents with 2000
  // still owed gives 50 dollars and below it 20 dollars "after the refund". The check is against
  // `undefined`, so an owed amount of 0 is shown as well.
  const amountOf = ({ units, amountCents, owedCents }: PayoutReviewRow) => {
    if (isStudio) return t('{amount} rewards', { amount: formatRewardAmount(units) })
    // The Rally queue shows the amount that is still owed, so staff see it here, too.
    const owed =
      owedCents !== undefined && t('{amount} after the refund', { amount: formatCentsAsUsd(owedCents) })
    return <TwoLines first={formatCentsAsUsd(amountCents)} second={owed} />
  }
  // Studio requests read as Rally whatever their method says. For referrals, anything that is
  // neither `rally` nor `paypal` is labelled ACH.
  const methodOf = ({ method }: PayoutReviewRow) => {
    if (isStudio || method === 'rally') return t('Rally Digital Rewards')
    return method === 'paypal' ? 'PayPal' : 'ACH'
  }
  const review: DataTableColumn<PayoutReviewRow> = {
    key: 'review',
    label: t('Review'),
    kind: 'actions',
    render: (row) => <PayoutReviewActions row={row} program={program} />,
  }
  const columns: DataTableColumn<PayoutReviewRow>[] = [
    {
      key: 'member',
      label: t('Member'),
      kind: 'primary',
      // An empty name falls back to the translated word "Member", so the primary cell is never
      // blank.
      render: ({ member }) => <b className="font-semibold">{member || t('Member')}</b>,
    },
    { key: 'amount', label: t('Amount'), className: 'tabular-nums', render: amountOf },
    { key: 'method', label: t('Method'), render: methodOf },
    {
      key: 'requested',
      label: t('Requested'),
      // The second line needs three things: the request has a pay date, that date differs from the
      // run's, and nothing has been submitted yet. The dates are compared as they come, so both
      // must use the same format.
      render: ({ requestedAt, payDate, submittedAt }) => (
        <TwoLines
          first={formatUtcShortDate(requestedAt)}
          // Requests that come in during a review belong to the next run.
          second={
            payDate &&
            payDate !== nextPayDate &&
            !submittedAt &&
            t('To be paid {date}', { date: formatUtcShortDate(payDate) })
          }
        />
      ),
    },
    { key: 'status', label: t('Status'), render: (row) => <RequestStatus row={row} /> },
    ...(canReview ? [review] : []),
  ]
  return <DataTable label={label} columns={columns} rows={rows} rowKey={({ _id }) => _id} />
}

/** The current run of each program, with the requests that wait in it. */
export function PayoutRuns({
  operations: { runs, requests, canReview, payoutsEnabled },
}: {
  operations: ReferralOperations
}) {
  const t = useTranslation()
  return (
    <>
      {!payoutsEnabled && (
        <AdminErrorState
          label={t('Scheduled payout sending is paused. Existing requests are listed below.')}
        />
      )}
      <div className="grid items-start gap-4 @3xl:grid-cols-2">
        {PROGRAMS.map(({ program, title, tableLabel }) => {
          // While sending is paused, the tables keep their rows but lose the review column, even
          // for staff who may review.
          const { windowStart, windowEnd, reviewStart, reviewEnd, payDate } = runs[program]
          return (
            <ReferralsSectionCard key={program} title={t(title)}>
              <Facts
                of={[
                  [t('Requests'), formatUtcDateRange(windowStart, windowEnd)],
                  [t('Review'), formatUtcDateRange(reviewStart, reviewEnd)],
                  [t('Paid (UTC)'), formatUtcLongDate(payDate)],
                ]}
              />
              <PayoutRequestsTable
                label={t(tableLabel)}
                rows={requests[program]}
                program={program}
                canReview={canReview && payoutsEnabled}
                payDate={payDate}
              />
            </ReferralsSectionCard>
          )
        })}
      </div>
    </>
  )
}
