/*
 * Joins the choice of a payout program with the two panels that depend on it. The choice is held
 * by the parent and comes in as chosen, but the program in effect is derived here and drives both
 * the request panel and the schedule. The remaining props pass through to the request panel
 * unchanged. Paused payouts only add a notice: both panels still render.
 */
import { type PayoutProgram, rewardsValueCents } from '@protocol/partners/payouts'
import { earnsCommission } from '@protocol/partners/referrals'
import { formatCentsAsUsd, formatRewardAmount } from '@/components/money/moneyTexts'
import { Alert } from '@/components/ui/Alert'
import { useTranslation } from '@/lib/language/translate'
import { ChoiceCards } from '../controls'
import { PayoutRequestPanel, type PayoutRequestPanelProps } from './PayoutRequestPanel'
import { PayoutSchedulePanel } from './PayoutSchedulePanel'

/**
 * Has no translator of its own, so the three texts must arrive translated.
 */
const describeProgram = (name: string, ready: string, terms: string) => (
  <span className="flex flex-col gap-0.5 px-1 py-1.5 text-left">
    <span className="text-base font-semibold">{name}</span>
    <span className="tabular-nums">{ready}</span>
    <span className="text-xs font-normal text-muted-foreground">{terms}</span>
  </span>
)

/**
 * The program is left out because the tab works it out itself; the other props of the request
 * panel are taken over as they are.
 */
export interface ReferralPayoutsTabProps extends Omit<PayoutRequestPanelProps, 'program'> {
  chosen: PayoutProgram
  setChosen: (program: PayoutProgram) => void
}

/** Where earnings become a payout request. Orvane members have the Studio Rewards payout only. */
export function ReferralPayoutsTab({ chosen, setChosen, ...panel }: ReferralPayoutsTabProps) {
  const t = useTranslation()
  const { affiliate, payoutsEnabled, commissions, rewards } = panel.summary
  // Members see no choice cards, so a chosen value of 'referral' must not reach the panels.
  const program = panel.isOrvaneMember ? 'studio' : chosen
  const rewardsValue = formatCentsAsUsd(rewardsValueCents(rewards.available, rewards.rate))
  // The ids are PayoutProgram values, since ChoiceCards hands the picked one to setChosen; `as
  // const` keeps them literal types.
  const programs = [
    {
      id: 'referral',
      content: describeProgram(
        t('Referral payout'),
        t('Commission: {amount} available', { amount: formatCentsAsUsd(commissions.available) }),
        t('USD via PayPal or Rally Digital Rewards. Paid on the 15th and 30th.'),
      ),
    },
    {
      id: 'studio',
      content: describeProgram(
        t('Studio Rewards payout'),
        `${t('{amount} Digital Rewards available', { amount: formatRewardAmount(rewards.available) })} (~${rewardsValue})`,
        t('Rally Digital Rewards only. Paid once a month, on the 30th.'),
      ),
    },
  ] as const
  // The key remounts the request panel when the program changes, so state it holds for one payout
  // does not carry over to the other. A minimum applies to Studio Rewards in every case, but to
  // commission only while the account still earns it.
  return (
    <div className="flex flex-col gap-3">
      {!payoutsEnabled && (
        <Alert severity="warning" role="status">
          {t(
            'Scheduled payout requests are paused. You can review the schedule and see your payout history.',
          )}
        </Alert>
      )}
      {!panel.isOrvaneMember && (
        <ChoiceCards
          label={t('Payout type')}
          choices={programs}
          chosen={chosen}
          onChoose={setChosen}
          className="gap-3"
        />
      )}
      <div className="grid items-start gap-3 lg:grid-cols-[2fr_minmax(20rem,1fr)]">
        <PayoutRequestPanel key={program} {...panel} program={program} />
        <PayoutSchedulePanel
          program={program}
          hasMinimum={program === 'studio' || earnsCommission(affiliate)}
        />
      </div>
    </div>
  )
}
