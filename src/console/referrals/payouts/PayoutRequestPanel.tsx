/*
 * Shows what can be paid out for one program, lets the person request it, and lists earlier
 * payouts below. The offer is worked out from the summary on each render; pressing the button
 * freezes it as a proposal, and the confirm dialog sends the terms of that proposal. After a
 * successful request the history, the summary and the person's rewards are read again before the
 * dialog closes. A pending request in the history takes the place of the button.
 */
import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { CircleDashed } from 'lucide-react'
import { useState } from 'react'
import { type PayoutOffer, payoutOffer } from '@protocol/partners/payoutOffer'
import type { PayoutProgram, PayoutRequestTerms, PayoutRun } from '@protocol/partners/payouts'
import type { ReferralProgramSummary } from '@protocol/partners/referrals'
import { formatUtcLongDate, formatUtcShortDate } from '@protocol/utcDays'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { formatCentsAsUsd, formatRewardAmount } from '@/components/money/moneyTexts'
import { Facts, ReferralsSectionCard, ReferralsStatCard } from '@/components/money/ReferralsCards'
import { Button } from '@/components/ui/Button'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { refreshOwnRewards } from '../../rewards/rewardsApi'
import { Note } from '../controls'
import { listReferralPayouts, requestReferralPayout } from '../referralsApi'
import { describeGaps, destinationFacts, setupLabel } from './describeOffer'
import { PayoutHistoryPanel, PayoutRequestSummary } from './payoutHistory'
import { PayoutMethodDialog } from './PayoutMethodDialog'
import { PayoutRequestConfirmDialog } from './PayoutRequestConfirmDialog'

/** An offer as it stood when its button was pressed: what is confirmed is what was shown. */
interface Proposal {
  amount: string
  offer: PayoutOffer
  run: PayoutRun
}

/**
 * A null maturingCents stands for Studio Rewards, whose second tile is the approximate dollar
 * value. A maturing sum of 0 is not null and still gets its own tile.
 */
function Figures({ amount, offer, maturingCents }: Omit<Proposal, 'run'> & { maturingCents: number | null }) {
  const t = useTranslation()
  const second =
    maturingCents === null
      ? {
          label: t('Value'),
          value: `~${formatCentsAsUsd(offer.valueCents)}`,
          note: t('At today’s Rally rate, never below $0.40.'),
        }
      : { label: t('Maturing'), value: formatCentsAsUsd(maturingCents) }
  const inset = 'border-0 bg-foreground/4 sm:p-4'
  return (
    <div className="grid gap-2 sm:grid-cols-2">
      <ReferralsStatCard
        label={maturingCents === null ? t('Studio Rewards ready') : t('Available now')}
        value={amount}
        tone="green"
        className={inset}
      />
      <ReferralsStatCard {...second} tone="violet" className={inset} />
    </div>
  )
}

/** The button that requests the offer, with its date, its fee and what is still missing. */
function RequestOffer({
  amount,
  offer,
  run,
  isStudio,
  isPaused,
  onRequest,
}: Proposal & { isStudio: boolean; isPaused: boolean; onRequest?: () => void }) {
  // Without onRequest the button is disabled, yet its amount and the list of what is missing stay
  // visible.
  const t = useTranslation()
  // An empty list also passes the test on missing below, so a complete offer shows its dates. With
  // 5000 cents and a fee of 100, the note says 4900 arrives; if the fee equals or exceeds the
  // value, that note is left out.
  const { feeCents, valueCents, missing } = offer
  // A missing destination can still be added before the payout. A missing amount may not come.
  const canBePaid = !isPaused && missing.every((gap) => gap === 'setup')
  return (
    <div className="flex flex-col gap-2">
      <Button size="lg" wrap disabled={!onRequest} onClick={onRequest}>
        {t('Request {amount} payout', { amount })}
      </Button>
      {canBePaid && (
        <div className="text-center">
          <Note>
            {t('Request by {date} and it’s paid on {payout}.', {
              date: formatUtcShortDate(run.windowEnd),
              payout: formatUtcLongDate(run.payDate),
            })}
          </Note>
          {feeCents !== null && valueCents > feeCents && (
            <Note>
              {t('You receive {net} after the {fee} PayPal fee.', {
                net: formatCentsAsUsd(valueCents - feeCents),
                fee: formatCentsAsUsd(feeCents),
              })}
            </Note>
          )}
        </div>
      )}
      {missing.length > 0 && (
        <ul className="mt-2 flex flex-col gap-1.5 text-sm">
          {describeGaps(t, offer, isStudio).map((gap) => (
            <li key={gap} className="flex items-center gap-2">
              <CircleDashed aria-hidden className="size-4 shrink-0 text-warning" />
              {gap}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

export interface PayoutRequestPanelProps {
  summary: ReferralProgramSummary
  isOrvaneMember: boolean
  program: PayoutProgram
  refresh: () => Promise<unknown>
}

/** The history of one kind of payout, and the way from a proposal to a request. */
function usePayoutRequests({ summary, program, refresh }: PayoutRequestPanelProps) {
  // Needed by refreshOwnRewards, which works on the shared query cache.
  const cache = useQueryClient()
  const [offset, setOffset] = useState(0)
  /** "current" after the server has refused an outdated offer: the newest one shows. */
  const [proposal, setProposal] = useState<Proposal | 'current' | null>(null)
  // Turns true after a success and is not reset while the panel is mounted. The thank-you text
  // therefore also checks that the history holds a pending request.
  const [isRequested, setRequested] = useState(false)
  // User, program and offset are all in the key, so the two programs keep separate histories.
  // Being stale at once, the list is read again when the window regains focus, which picks up a
  // status that changed meanwhile.
  const history = useQuery({
    queryKey: ['studio-referral-payout-history', summary.affiliate.userId, program, offset],
    queryFn: async () => (await listReferralPayouts({ kind: program, offset })).data,
    placeholderData: keepPreviousData,
    staleTime: 0,
    refetchOnWindowFocus: true,
  })
  // A request changes the history, the available amounts and the reward balance, so the three are
  // read together.
  const readAgain = () => Promise.all([history.refetch(), refresh(), refreshOwnRewards(cache)])
  const send = useSendOnce('payout', requestReferralPayout, readAgain)
  const request = useAction(
    async (terms: PayoutRequestTerms) => {
      // A 409 switches the dialog from the frozen offer to the live one, for the person to confirm
      // again. Other failures keep the proposal as it was. The error is thrown on in both cases:
      // useAction needs it to show a message, and the steps after this one must not run.
      await send(terms).catch((failure: unknown) => {
        if (statusOf(failure) === 409) setProposal('current')
        throw failure
      })
      // Waiting here keeps the dialog open and busy until the new data is in. By the time it
      // closes, the panel can already show the pending request instead of an active button.
      await readAgain()
      setProposal(null)
      setRequested(true)
    },
    { showsErrorInPlace: true },
  )
  return { history, setOffset, proposal, setProposal, isRequested, request }
}

/** The request card of one kind of payout, with its history below. */
export function PayoutRequestPanel(props: PayoutRequestPanelProps) {
  const { summary, isOrvaneMember, program, refresh } = props
  const { affiliate, payoutsEnabled, rewards, commissions } = summary
  const t = useTranslation()
  const [isSettingUp, setSettingUp] = useState(false)
  const { history, setOffset, proposal, setProposal, isRequested, request } = usePayoutRequests(props)
  const isStudio = program === 'studio'
  const offer = payoutOffer(program, summary)
  // Rewards are named by their number, commission in dollars. This text also serves as the title
  // of the confirm dialog.
  const amount = isStudio
    ? t('{amount} Digital Rewards', { amount: formatRewardAmount(rewards.available) })
    : formatCentsAsUsd(offer.valueCents)
  const current = { amount, offer, run: summary.runs[program] }
  // Clears the error first, so a message from an earlier attempt does not appear in the newly
  // opened dialog. The object stored is the one from this render, and later summaries do not alter
  // it.
  const propose = () => {
    request.clearError()
    setProposal(current)
  }
  // The history has to be loaded first, because it tells whether a request is already pending.
  // While another page loads, the kept rows still count as a success, so paging does not disable
  // the button.
  const canRequest = payoutsEnabled && offer.request && history.isSuccess
  /** Reads the account anew: saving an older one would put back its PayPal address or wallet. */
  const setUp = () => {
    // Opens at once without waiting for the refresh; untouched fields in the dialog take over the
    // newer account when it arrives.
    setSettingUp(true)
    void refresh()
  }
  const title = isStudio ? t('Request a Studio Rewards payout') : t('Request a referral payout')
  // 'current' resolves to the offer of this render, so the dialog then follows the summary as it
  // changes.
  const asked = proposal === 'current' ? current : proposal
  // Undefined when nothing is proposed or the offer cannot be requested, and the confirm dialog
  // shows only if it is set. After a 409 the dialog thus disappears if the newest offer has no
  // request left.
  const terms = asked?.offer.request
  // onConfirm sends the terms that belong to the offer on display, so the confirmed and the
  // requested payout cannot differ. The set-up button stays available even when payouts are
  // paused; the dialog then opens as a preview.
  return (
    <div className="flex min-w-0 flex-col gap-3">
      <ReferralsSectionCard title={isOrvaneMember ? t('Request a payout') : title}>
        <Figures {...current} maturingCents={isStudio ? null : commissions.maturing} />
        <Facts of={destinationFacts(t, affiliate, isStudio)} />
        {isOrvaneMember && (
          <Note>
            {t(
              'Your referral rewards are paid through Tramwick Pay, so the payouts you request here are for your Studio Rewards.',
            )}
          </Note>
        )}
        {history.data?.pending ? (
          <PayoutRequestSummary request={history.data.pending} isStudio={isStudio} />
        ) : (
          <RequestOffer
            {...current}
            isStudio={isStudio}
            isPaused={!payoutsEnabled}
            onRequest={canRequest ? propose : undefined}
          />
        )}
        <Button variant="outline" wrap onClick={setUp}>
          {setupLabel(t, offer, isOrvaneMember)}
        </Button>
        {isRequested && history.data?.pending && (
          <output className="text-sm text-success">
            {t('Your request is in. It will wait for team review and its payout date.')}
          </output>
        )}
      </ReferralsSectionCard>
      <PayoutHistoryPanel query={history} isStudio={isStudio} onPage={setOffset} />
      {isSettingUp && (
        <PayoutMethodDialog
          {...{ affiliate, isOrvaneMember }}
          enabled={payoutsEnabled}
          onSaved={refresh}
          onClose={() => setSettingUp(false)}
        />
      )}
      {terms && (
        <PayoutRequestConfirmDialog
          {...asked}
          isBusy={request.isBusy}
          error={request.error}
          onConfirm={() => void request.run(terms)}
          onClose={() => setProposal(null)}
        />
      )}
    </div>
  )
}
