/*
 * Lets a user set a weekly pace of hosting, inviting and attending, and shows what it would earn.
 * EarningsCalculator holds the pace as its one piece of state: presets and sliders replace it, and
 * the projection and the tip are worked out from it with the rates of the rewards config. The
 * balance is optional. Without it the tip, the badge summary and the time to withdrawal are left
 * out, but the projection still works.
 */
import { useState } from 'react'
import { STANDARD_REWARD_RULES } from '@protocol/partners/rewards'
import { Button } from '@/components/ui/Button'
import { Slider } from '@/components/ui/Slider'
import { text, useTranslation } from '@/lib/language/translate'
import { ActivityIcon } from '../activityLooks'
import { formatTokenAmount, formatUsd, formatWholeNumber } from '../rewardAmounts'
import { type RewardsConfig, useRewardsConfig } from '../rewardsConfig'
import type { RewardsBalance } from '../rewardsRecords'
import { BadgeProgressSummary } from './BadgesTab'
import { Hint, Line, RewardsCard, TabHeading } from './pieces'
import { type Pace, projectEarnings, rateOf, tipFor } from './projectEarnings'

/**
 * Each `pace` object also serves as the identity of its preset: the button counts as pressed while
 * the state holds this very object. Copying it when it is set would break that.
 */
const PRESETS = [
  { label: text('Casual'), caption: text('Starter'), pace: { host: 1, invite: 2, attend: 1 } },
  { label: text('Active'), caption: text('Growing'), pace: { host: 3, invite: 8, attend: 7 } },
  { label: text('Power User'), caption: text('Max pace'), pace: { host: 7, invite: 20, attend: 14 } },
]

/**
 * `as const` keeps each `kind` a literal, so that it can index the pace and the weekly caps. The
 * numbers in the hints are fixed text, while the sliders take their maximum from
 * STANDARD_REWARD_RULES, so a changed cap has to be changed here as well.
 */
const ACTIVITIES = [
  {
    kind: 'host',
    label: text("Events you'll host"),
    hint: text('Max 3 per day × 7 days = 21 per week'),
    action: text('Host an event'),
  },
  {
    kind: 'invite',
    label: text("People you'll invite"),
    hint: text('Up to 50 invites per week'),
    action: text('Invite a person'),
  },
  {
    kind: 'attend',
    label: text("Events you'll attend"),
    hint: text('Up to 35 events per week'),
    action: text('Attend an event'),
  },
] as const

interface PaceProps {
  /**
   * How often each activity is done in one week.
   */
  pace: Pace
  config: RewardsConfig
}

/**
 * Keeps no state of its own: every move hands the parent a complete new pace.
 */
function PaceSliders({ pace, config, onChange }: PaceProps & { onChange: (pace: Pace) => void }) {
  const t = useTranslation()
  // The slider works with a list of values, here a list of one, and an empty list would count as
  // 0. The spread makes a new object, so moving a slider releases the pressed preset, even if the
  // numbers later match it again. Each line shows count times rate: 3 events at a rate of 10 would
  // read 30.
  return (
    <RewardsCard className="gap-4">
      {ACTIVITIES.map(({ kind, label, hint }) => (
        <div key={kind} className="flex gap-3">
          <ActivityIcon type={kind} />
          <div className="flex min-w-0 flex-1 flex-col gap-1">
            <div className="flex flex-wrap items-baseline justify-between gap-x-3">
              {t(label)}
              <Hint>
                {t('= {value} digital rewards', {
                  value: formatTokenAmount(pace[kind] * rateOf(config, kind)),
                })}
              </Hint>
            </div>
            <div className="flex items-center gap-3">
              <Slider
                aria-label={t(label)}
                max={STANDARD_REWARD_RULES.weeklyCaps[kind]}
                value={[pace[kind]]}
                onValueChange={([count = 0]) => onChange({ ...pace, [kind]: count })}
              />
              <span className="w-6 shrink-0 text-right font-semibold tabular-nums">{pace[kind]}</span>
            </div>
            <Hint>{t(hint)}</Hint>
          </div>
        </div>
      ))}
    </RewardsCard>
  )
}

function Projection({ pace, config, available }: PaceProps & { available?: number }) {
  const t = useTranslation()
  // An unknown balance is projected as 0. The resulting `weeks` is then not shown, because the
  // line below also asks for a known balance.
  const { weekly, monthly, yearly, weeks } = projectEarnings(pace, config, available ?? 0)
  const periods = [
    [t('Weekly:'), weekly],
    [t('Monthly:'), monthly],
    [t('Yearly:'), yearly],
  ] as const
  // The periods are in digital rewards, and dollars are worked out just for display: 120 at a
  // price of 0.05 would be about 6 dollars. The withdrawal line tests for undefined, so that a
  // real balance of 0 still gets its estimate.
  return (
    <RewardsCard title={t('Your Projected Earnings')} className="gap-2 border-primary/30 bg-primary/10">
      {periods.map(([period, units]) => (
        <Line key={period} label={period}>
          {t('{value} digital rewards', { value: formatTokenAmount(units) })}{' '}
          <span className="font-normal text-muted-foreground">
            (~{formatUsd(units * config.token_price_usd)})
          </span>
        </Line>
      ))}
      {available !== undefined && weeks > 0 && (
        <Line label={`⏱️ ${t('Time to withdrawal:')}`} className="border-t pt-2">
          {weeks === 1 ? t('~1 week') : t('~{count} weeks', { count: weeks })}
        </Line>
      )}
    </RewardsCard>
  )
}

/** What a week of hosting, inviting and attending would earn. It also works while the balance is unknown. */
export function EarningsCalculator({ balance }: { balance?: RewardsBalance }) {
  const t = useTranslation()
  const config = useRewardsConfig()
  // This starting pace is none of the presets, so no button is pressed at first.
  const [pace, setPace] = useState<Pace>({ host: 1, invite: 4, attend: 5 })
  return (
    <>
      <TabHeading title={t('Earnings Calculator')} line={t('See what you could earn')} />
      <div className="grid grid-cols-3 gap-2">
        {PRESETS.map((preset) => (
          <Button
            key={preset.label}
            wrap
            variant="outline"
            aria-pressed={pace === preset.pace}
            className="flex-col gap-0 px-1 aria-pressed:border-primary"
            onClick={() => setPace(preset.pace)}
          >
            {t(preset.label)}
            <span className="text-xs font-normal text-muted-foreground">{t(preset.caption)}</span>
          </Button>
        ))}
      </div>
      <PaceSliders {...{ pace, config }} onChange={setPace} />
      <Projection {...{ pace, config }} available={balance?.availableBalance} />
      {balance && (
        <>
          <RewardsCard>{tipFor(t, pace, config, balance.availableBalance)}</RewardsCard>
          <BadgeProgressSummary balance={balance} />
        </>
      )}
      <RewardsCard title={t('How digital rewards work:')} className="gap-2">
        {ACTIVITIES.map(({ kind, action }) => (
          <Line key={kind} label={t(action)}>
            {rateOf(config, kind) === 1
              ? t('1 digital reward')
              : t('{value} digital rewards', { value: formatWholeNumber(rateOf(config, kind)) })}
          </Line>
        ))}
      </RewardsCard>
    </>
  )
}
