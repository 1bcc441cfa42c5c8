/*
 * Lists the Rally payouts of the chosen status, exports them as CSV and records the ones that
 * staff have sent by hand. The status drives the query, the file name and the empty text. Drafts
 * of receipts are kept here by payout id and passed to the forms, and one shared completion sends
 * them: while it runs, no form can submit, and its error stands above the list.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, Wallet } from 'lucide-react'
import { useState } from 'react'
import type { RallyReceipt } from '@protocol/partners/affiliateAdmin'
import { useTranslation } from '@/lib/language/translate'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { AdminActionButton, AdminChoices } from '../../kit/controls'
import { AdminList } from '../../kit/lists'
import { AFFILIATE_KEYS, affiliatesApi } from '../affiliatesApi'
import { MessageLine, PanelHeading } from '../panelParts'
import { useAffiliateChange } from '../useAffiliateChange'
import { RallyPayoutCard, ReceiptForm } from './RallyPayoutCard'
import { PAYOUT_QUEUE_STATUSES, type ReceiptDraft, takesReceipt, toRallyCsv } from './rallyPayouts'

const POLL_MS = 30_000

/** The withdrawals that staff send to Rally wallets by hand. */
export function RallyPayoutQueue() {
  const t = useTranslation()
  const [status, setStatus] = useState('pending')
  // Kept above the cards, so half-typed receipts survive a refresh or a change of filter that
  // takes their card away.
  const [drafts, setDrafts] = useState<Record<string, ReceiptDraft | undefined>>({})
  const completion = useAffiliateChange(affiliatesApi.markRallyPayoutCompleted)
  // Each status has its own query, and only the pending list is polled, every 30 seconds. The
  // others refresh when the window regains focus.
  const query = useQuery({
    queryKey: [...AFFILIATE_KEYS.lists, 'rally', status],
    queryFn: () => affiliatesApi.listRallyPayouts(status),
    // Staff send money by this list, so it must never show an earlier answer, nor for long what a
    // colleague has sent meanwhile.
    gcTime: 0,
    refetchInterval: status === 'pending' && POLL_MS,
    refetchOnWindowFocus: true,
  })
  const payouts = query.data?.data ?? []
  // Counted from the loaded list, so it is right under "pending" and "all" but 0 under
  // "completed"; a 0 is passed on as `undefined`, so no misleading count appears.
  const pendingCount = payouts.filter((payout) => payout.status === 'pending').length

  // Builds on the latest state, so edits in quick succession don't overwrite one another. Leaving
  // out the draft clears the entry, and the form starts again from `{}`.
  const keepDraft = (id: string, draft?: ReceiptDraft) => setDrafts((all) => ({ ...all, [id]: draft }))
  async function complete(id: string, receipt: RallyReceipt) {
    // The draft goes only after a success. After a failure the typed receipt stays and can be sent
    // again.
    if (await completion.run(id, receipt)) keepDraft(id, undefined)
  }
  // Exports exactly what is loaded under the current filter, for example as
  // `halvo-rally-payouts-pending.csv`. The button is disabled when the list is empty or its last
  // load failed, so no outdated file leaves the page.
  const exportCsv = () =>
    downloadBlob(
      new Blob([toRallyCsv(payouts)], { type: 'text/csv;charset=utf-8' }),
      `halvo-rally-payouts-${status}.csv`,
    )

  // A payout of one's own gets a note in place of the form, whatever its status; the others get
  // the form only if `takesReceipt` allows it.
  return (
    <>
      <PanelHeading
        title={t('Rally Payout Queue')}
        text={t(
          'Rally payouts that affiliates have requested wait here until they are sent by hand or approved for a payout run.',
        )}
      >
        <AdminActionButton
          icon={Download}
          label={t('Export CSV')}
          disabled={query.isError || payouts.length === 0}
          onClick={exportCsv}
        />
      </PanelHeading>
      <AdminChoices
        label={t('Filter by status')}
        value={status}
        onChange={setStatus}
        options={[...PAYOUT_QUEUE_STATUSES].map(([key, label]) => [key, t(label)])}
        counts={{ pending: pendingCount || undefined }}
      />
      <MessageLine message={completion.error} />
      <AdminList
        hidesOldRows
        query={query}
        isEmpty={payouts.length === 0}
        emptyIcon={Wallet}
        words={{
          loading: t('Loading your data…'),
          failed: t('This page could not load. Please try again.'),
          empty:
            status === 'all'
              ? t('No Rally payouts yet')
              : t('No Rally payouts {value}', {
                  value: t(PAYOUT_QUEUE_STATUSES.get(status) ?? '').toLowerCase(),
                }),
          emptyMessage: t('Payouts appear when affiliates request Rally withdrawals.'),
        }}
      >
        <ul className="flex flex-col gap-3">
          {payouts.map((payout) => (
            <RallyPayoutCard key={payout._id} payout={payout}>
              {payout.isOwn && (
                <p className="w-full text-muted-foreground">
                  {t('This is your own request. Somebody else on the staff has to decide it.')}
                </p>
              )}
              {!payout.isOwn && takesReceipt(payout) && (
                <ReceiptForm
                  draft={drafts[payout._id] ?? {}}
                  onEdit={(draft) => keepDraft(payout._id, draft)}
                  onComplete={completion.isBusy ? undefined : (receipt) => void complete(payout._id, receipt)}
                />
              )}
            </RallyPayoutCard>
          ))}
        </ul>
      </AdminList>
    </>
  )
}
