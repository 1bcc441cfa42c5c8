/*
 * Lets staff review withdrawals and approve or reject them. One query feeds the open requests, the
 * short history and the review dialog. The tab remembers just the id under review and looks the
 * request up in the current list, so each reload also updates the dialog. The dialog shows the
 * facts to every reader, but the decision form only to writers for whom findHindrance finds no
 * obstacle. Either decision triggers a reload, whether it succeeded or not.
 */
import { User } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { Facts, ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Textarea } from '@/components/ui/Textarea'
import { askText } from '@/lib/dialogs/textQuestion'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { formatRecentDay } from '@/lib/time/formats'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { NoRows } from '../../referrals/controls'
import { formatTokenAmount, formatUsd } from '../rewardAmounts'
import { isOpenWithdrawal, type RewardWithdrawal } from '../rewardsRecords'
import { approveWithdrawal, rejectWithdrawal, useWithdrawals } from './rewardsAdminApi'
import { RewardStatusBadge } from './RewardStatusBadge'

/**
 * Rows of history to show, counted after the open requests have been left out.
 */
const HISTORY_ROWS = 10

interface ReviewProps {
  /**
   * Taken from the latest list at each render, so its status can change while the dialog is open.
   */
  request: RewardWithdrawal
  /** Also after a failure: the request may have been decided all the same. */
  readAgain: () => Promise<unknown>
  /**
   * Clears the reviewed id in the tab, which takes the dialog away.
   */
  onClose: () => void
}

/**
 * Mounted only while nothing stands in the way of a decision. A request whose status is
 * 'processing' never gets here, so the isInRun warning below concerns requests that belong to a
 * run under another status.
 */
function Decision({ request: { id, isOwnGift, isInRun }, readAgain, onClose }: ReviewProps) {
  const t = useTranslation()
  const [notes, setNotes] = useState('')
  // The finally reads the list again after success and failure alike and passes the outcome on
  // unchanged. The reload isn't awaited. If it shows that the request has been decided,
  // ReviewDialog puts an explanation in place of this form.
  const approve = useAction(() => approveWithdrawal(id, notes).finally(() => void readAgain()), {
    done: t('Withdrawal approved and processed'),
    failed: t('Could not approve withdrawal'),
    onDone: onClose,
  })
  // Works like approve but sends the reason from the prompt. The processor notes go out with an
  // approval only.
  const reject = useAction((reason: string) => rejectWithdrawal(id, reason).finally(() => void readAgain()), {
    done: t('Withdrawal request rejected and digital rewards refunded'),
    failed: t('Could not reject withdrawal'),
    onDone: onClose,
  })
  // Asks for the reason first, so that nothing is sent until there is one.
  async function askAndReject() {
    const reason = await askText({
      title: text('Enter rejection reason:'),
      confirmLabel: text('Reject & Refund'),
      maxLength: 500,
    })
    // An empty answer ends here, and the request stays as it was.
    if (reason) await reject.run(reason)
  }
  // Either action locks both buttons, so this form can't send an approval and a rejection of the
  // same request side by side.
  const isBusy = approve.isBusy || reject.isBusy
  // For isOwnGift the approve button stays disabled, while rejecting remains possible: the second
  // pair of eyes is needed for paying out, not for refusing.
  return (
    <>
      <Field label={t('Processor Notes')}>
        {(field) => (
          <Textarea
            {...field}
            maxLength={500}
            placeholder={t('Add notes about this withdrawal...')}
            value={notes}
            onChange={({ target }) => setNotes(target.value)}
          />
        )}
      </Field>
      {isInRun && (
        <p className="text-sm text-warning">
          {t('A payout run pays this: do not send it. If it had been sent before, record that here.')}
        </p>
      )}
      <p className="text-sm text-muted-foreground">
        {isOwnGift
          ? t('You have decided on what this member earned. A colleague has to approve the payout.')
          : t(
              'Approving books this withdrawal as paid. Do it once the rewards have been sent to the wallet.',
            )}
      </p>
      <DialogFooter>
        <Button
          variant="outline"
          className="text-destructive"
          disabled={isBusy}
          onClick={() => void askAndReject()}
        >
          {t('Reject & Refund')}
        </Button>
        <Button disabled={isBusy || isOwnGift} onClick={() => void approve.run()}>
          {t('Approve & Process')}
        </Button>
      </DialogFooter>
    </>
  )
}

/** Why the reader can't decide on a withdrawal. What a payout run is paying must not be sent by hand. */
function findHindrance(request: RewardWithdrawal) {
  // The first reason that applies wins, so the order counts. A closed request is reported as
  // processed, whoever made it.
  if (!isOpenWithdrawal(request)) return text('This request has already been processed.')
  // Comes before the check for the reader's own request: somebody whose own withdrawal is in a run
  // reads about the run, not that a colleague has to decide.
  if (request.status === 'processing')
    return text(
      'A payout run pays this withdrawal, so don’t send it by hand. How it stands is shown in Payout runs.',
    )
  // Null means that nothing stands in the way, and ReviewDialog then shows the form.
  return request.isOwn ? text('This is your own request. Somebody else on the staff has to decide it.') : null
}

/**
 * Everything except readOnly is gathered in review and passed on to Decision as it is.
 */
function ReviewDialog({ readOnly, ...review }: ReviewProps & { readOnly: boolean }) {
  const t = useTranslation()
  const { userLabel, tokensRequested, usdValueAtRequest, walletAddress } = review.request
  const wallet = <code className="font-mono text-xs">{walletAddress}</code>
  // Worked out anew at each render, so a request that a colleague decides on loses its form as
  // soon as the list has been reloaded. Read-only viewers get neither the form nor the hindrance.
  const hindrance = findHindrance(review.request)
  return (
    <Dialog open onOpenChange={review.onClose}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle className="pr-8">{t('Review Withdrawal Request')}</DialogTitle>
        <Facts
          className="rounded-xl border bg-foreground/3 p-4"
          of={[
            [t('User'), userLabel || t('Unknown')],
            [t('Digital Rewards Requested'), formatTokenAmount(tokensRequested)],
            [t('USD Value'), formatUsd(usdValueAtRequest)],
            [t('Wallet Address'), wallet],
          ]}
        />
        {review.request.isHeld && (
          <p className="text-sm text-warning">{t('The account is paused or disabled')}</p>
        )}
        {!readOnly && hindrance && <p className="text-sm text-muted-foreground">{t(hindrance)}</p>}
        {!readOnly && !hindrance && <Decision {...review} />}
      </DialogContent>
    </Dialog>
  )
}

/**
 * Used by writers and viewers alike. For viewers the button merely reads "View", and the dialog it
 * opens holds back the form.
 */
function OpenRequests({
  rows,
  readOnly,
  onReview,
}: {
  rows: RewardWithdrawal[]
  readOnly: boolean
  /**
   * Receives the whole row, of which the tab keeps the id.
   */
  onReview: (row: RewardWithdrawal) => void
}) {
  const t = useTranslation()
  // Serves as the card's title and as the table's label.
  const title = t('Open Requests ({count})', { count: rows.length })
  // Built inside the component, unlike the columns of the transaction log, because the last cell
  // needs readOnly, onReview and t.
  const columns: Column<RewardWithdrawal>[] = [
    {
      heading: text('User'),
      namesRow: true,
      // The || shows "Unknown" for an empty label as well as for a missing one.
      cell: ({ userLabel, status }) => (
        <span className="flex items-center gap-2">
          <User aria-hidden className="size-4 text-muted-foreground" />
          {userLabel || t('Unknown')}
          <RewardStatusBadge status={status} />
        </span>
      ),
    },
    {
      heading: text('Digital Rewards'),
      isFigure: true,
      cell: (row) => formatTokenAmount(row.tokensRequested),
    },
    { heading: text('USD Value'), isFigure: true, cell: (row) => formatUsd(row.usdValueAtRequest) },
    {
      heading: text('Requested'),
      isFigure: true,
      cell: (row) => formatTimeAgo(row.requestedAt, getUiLocale()),
    },
    {
      heading: text('Actions'),
      isFigure: true,
      cell: (row) => (
        <Button variant="outline" size="sm" onClick={() => onReview(row)}>
          {readOnly ? t('View') : t('Review{#action}')}
        </Button>
      ),
    },
  ]
  // Without requests the card has no title, so "Open Requests (0)" is never shown.
  if (rows.length === 0) {
    return (
      <ReferralsSectionCard>
        <NoRows>{t('No open withdrawal requests.')}</NoRows>
      </ReferralsSectionCard>
    )
  }
  return (
    <ReferralsSectionCard title={title}>
      <ScrollingTable label={title} columns={columns} rows={rows} keyOf={({ id }) => id} />
    </ReferralsSectionCard>
  )
}

function RecentHistory({ rows }: { rows: RewardWithdrawal[] }) {
  const t = useTranslation()
  // The list is rendered even without rows, and empty:hidden then takes it out of the layout, so
  // it leaves no gap under the notice.
  return (
    <ReferralsSectionCard title={t('Recent History')}>
      {rows.length === 0 && <NoRows>{t('No processed withdrawals yet.')}</NoRows>}
      <ul className="divide-y text-sm empty:hidden">
        {rows.map(({ id, userLabel, status, tokensRequested, processedAt }) => (
          <li key={id} className="flex flex-wrap items-center gap-x-3 gap-y-1 py-2.5 tabular-nums">
            <span className="font-medium wrap-anywhere">{userLabel || t('Unknown')}</span>
            <RewardStatusBadge status={status} />
            <span className="ml-auto">
              {t('{value} digital rewards', { value: formatTokenAmount(tokensRequested) })}
            </span>
            <span className="min-w-14 text-right text-muted-foreground">{formatRecentDay(processedAt)}</span>
          </li>
        ))}
      </ul>
    </ReferralsSectionCard>
  )
}

/** Withdrawals that wait for a decision, and the latest that have had one. */
export function WithdrawalRequestsTab({ readOnly }: { readOnly: boolean }) {
  const t = useTranslation()
  const query = useWithdrawals()
  // An id rather than the row itself, which would go stale with the next reload. The empty string
  // stands for no dialog.
  const [reviewedId, setReviewedId] = useState('')
  if (!query.data)
    return (
      <QueryStatusNotice
        query={query}
        loading={t('Loading...')}
        error={t('Couldn’t load withdrawal requests.')}
      />
    )
  // Keeps the order of the query, and the history takes the first ten from it. It is therefore as
  // recent as that order makes it.
  const processed = query.data.filter(({ status }) => status === 'completed' || status === 'rejected')
  // Read from the newest list, because a colleague may decide on it while the dialog is open.
  const reviewed = query.data.find(({ id }) => id === reviewedId)
  // If the id is no longer in the list, nothing is found and the dialog goes away. A request that
  // has been decided is still found, so its dialog stays open and says that it has been processed.
  return (
    <div className="flex flex-col gap-3">
      <OpenRequests
        rows={query.data.filter(isOpenWithdrawal)}
        readOnly={readOnly}
        onReview={({ id }) => setReviewedId(id)}
      />
      <RecentHistory rows={processed.slice(0, HISTORY_ROWS)} />
      {reviewed && (
        <ReviewDialog
          request={reviewed}
          readOnly={readOnly}
          readAgain={query.refetch}
          onClose={() => setReviewedId('')}
        />
      )}
    </div>
  )
}
