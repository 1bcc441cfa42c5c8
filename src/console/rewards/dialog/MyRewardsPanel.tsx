/*
 * Shows a user's own rewards from a summary that the parent has already loaded: the balance, the
 * withdrawal card, the next goals, this week's activity and the milestones earned. MyRewardsPanel
 * turns the summary into terms once and uses them both for the dollar value and for the withdrawal
 * card, so the two agree. ThisWeek loads its transactions by a query of its own; its total comes
 * from the summary and is therefore visible even while the rows load or fail.
 */
import { useQuery } from '@tanstack/react-query'
import { Coins, Trophy } from 'lucide-react'
import { STANDARD_REWARD_RULES } from '@protocol/partners/rewards'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { Badge } from '@/components/ui/Badge'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { REWARD_MILESTONE_LABELS } from '@/lib/rewards/milestoneLabels'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { serverNow } from '@/lib/time/serverNow'
import { accentOf, ActivityIcon } from '../activityLooks'
import { dollarValueOf, formatTokenAmount, formatUsd, formatWholeNumber } from '../rewardAmounts'
import { rewardsApi } from '../rewardsApi'
import { useRewardTerms } from '../rewardsConfig'
import type { RewardsSummary, TokenTransaction } from '../rewardsRecords'
import { Hint, Line, ProgressBar, RewardsCard } from './pieces'
import { WithdrawalCard } from './WithdrawalCard'
import './coin.css'

/**
 * Used for a transaction that has no description. A type that is not in this map is shown by its
 * raw name, so a new one does not break the list.
 */
const ACTION_LABELS = new Map([
  ['host', text('Hosted event')],
  ['invite', text('Invitee joined')],
  ['attend', text('Attended event')],
  ['bonus', text('Bonus earned')],
  ['signup', text('Welcome bonus')],
  ['withdrawal', text('Withdrawal')],
])

function Opportunities({ summary }: { summary: RewardsSummary }) {
  const t = useTranslation()
  const { weeklyHostCount: done, weeklyStreakClaimed } = summary.balance
  // The rules sent with the summary win, and the standard ones fill in when they are absent. `??`
  // keeps a 0 that was sent, where `||` would replace it.
  const goal = summary.weeklyStreakThreshold ?? STANDARD_REWARD_RULES.weeklyStreakThreshold
  const bonus = summary.weeklyStreakBonus ?? STANDARD_REWARD_RULES.weeklyStreakBonus
  // Hosting beyond the goal must not give a negative number: with a goal of 3 and 5 events done
  // this is 0, not -2.
  const count = Math.max(0, goal - done)
  const toDo =
    count === 1
      ? t('Host 1 more event this week ({done}/{goal}).', { done, goal })
      : t('Host {count} more events this week ({done}/{goal}).', { count, done, goal })
  // With no milestone ahead, the lower half of the card is left out.
  const next = summary.closestMilestone
  // The bar is capped for the same reason as the count: 5 of 3 would be 167 percent. Once the
  // streak is claimed the bar goes and the hint changes. A milestone without a label is named by
  // its threshold and type.
  return (
    <RewardsCard title={t('Active Opportunities')}>
      <div className="flex flex-col gap-1.5">
        <Line label={t('Weekly host streak')}>
          <span className={accentOf('host')}>
            {t('+{count} digital rewards', { count: formatTokenAmount(bonus, 1) })}
          </span>
        </Line>
        <Hint>{weeklyStreakClaimed ? t('Claimed this week. Nice work!') : toDo}</Hint>
        {!weeklyStreakClaimed && (
          <ProgressBar
            aria-label={t('Weekly host streak')}
            value={Math.min(100, (done / goal) * 100)}
            className={accentOf('host')}
          />
        )}
      </div>
      {next && (
        <div className="flex flex-col gap-1.5 border-t pt-3">
          <p>{t('Next milestone')}</p>
          <Hint>
            {t('{remaining} more to unlock a {bonus} digital reward bonus ({milestone}).', {
              remaining: formatWholeNumber(next.remaining),
              bonus: formatTokenAmount(next.bonus),
              milestone: t(REWARD_MILESTONE_LABELS.get(next.id) ?? `${next.threshold} ${next.type}`),
            })}
          </Hint>
        </div>
      )}
    </RewardsCard>
  )
}

/**
 * A description from the transaction takes precedence and is shown untranslated. The plus sign is
 * added here for zero and above; negative amounts are set in the destructive color instead.
 */
function ActivityRow({ actionType, description, createdAt, tokensAmount }: TokenTransaction) {
  const t = useTranslation()
  return (
    <li className="flex items-center gap-3">
      <ActivityIcon type={actionType} />
      <div className="min-w-0 flex-1">
        <p className="wrap-anywhere">{description || t(ACTION_LABELS.get(actionType) ?? actionType)}</p>
        <Hint>{formatTimeAgo(createdAt, getUiLocale())}</Hint>
      </div>
      <div className="shrink-0 text-right">
        <p className={`font-semibold tabular-nums ${tokensAmount < 0 ? 'text-destructive' : ''}`}>
          {tokensAmount >= 0 && '+'}
          {formatTokenAmount(tokensAmount)}
        </p>
        <Hint>{t('digital rewards')}</Hint>
      </div>
    </li>
  )
}

/** Monday at midnight UTC, from which the server's weekly total counts. */
function startOfRewardWeek() {
  // Server time, so that a wrong clock on the device does not move the start of the week.
  const now = new Date(serverNow())
  // getUTCDay counts from Sunday as 0, so `(day + 6) % 7` gives the days since Monday: Wednesday 3
  // becomes 2, Sunday 0 becomes 6. Date.UTC accepts days below 1 and rolls back: on Wednesday the
  // 1st the day is -1, which is the Monday two days earlier, in the previous month.
  return Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), now.getUTCDate() - ((now.getUTCDay() + 6) % 7))
}

/**
 * `total` is the summary's weekly figure and is not added up from the rows below it.
 */
function ThisWeek({ total }: { total: number }) {
  const t = useTranslation()
  const query = useQuery({
    queryKey: ['rewards-transactions'],
    // The 20 is not part of the query key, so another query under the same key would share this
    // cache entry whatever number it passes.
    queryFn: () => rewardsApi.getTransactions(20),
    staleTime: 30_000,
  })
  const sinceMs = startOfRewardWeek()
  // Stays undefined until there is data, which keeps "not loaded" apart from "nothing this week":
  // the first shows the status notice, the second the hint. Transactions that are not confirmed
  // are left out.
  const recent = query.data?.filter(
    ({ status, createdAt }) => status === 'confirmed' && Date.parse(createdAt) >= sinceMs,
  )
  const sum = (
    <span title={t('Server-computed weekly total')}>
      {t('{value} digital rewards', { value: formatTokenAmount(total) })}
    </span>
  )
  // The list element is rendered in every state, and `empty:hidden` keeps it from taking up a gap
  // when it has no rows.
  return (
    <RewardsCard title={t('This Week')} aside={sum}>
      {!recent && (
        <QueryStatusNotice query={query} loading={t('Loading...')} error={t('Couldn’t load transactions.')} />
      )}
      {recent?.length === 0 && <Hint>{t('No confirmed reward activity yet this week.')}</Hint>}
      <ul className="flex flex-col gap-3 empty:hidden">
        {recent?.map((transaction) => (
          <ActivityRow key={transaction.id} {...transaction} />
        ))}
      </ul>
    </RewardsCard>
  )
}

/** The balance, its withdrawal, what can be earned next and what was earned lately. */
export function MyRewardsPanel({ summary }: { summary: RewardsSummary }) {
  const t = useTranslation()
  const terms = useRewardTerms(summary)
  const { availableBalance, pendingBalance, weeklyTokensEarned, earnedMilestones } = summary.balance
  // The pending amount is shown beside the balance, not added to it. A milestone key without a
  // label appears as the key itself.
  return (
    <>
      <RewardsCard className="items-center gap-1 border-primary/30 bg-linear-to-b from-primary/20 to-primary/4 py-6">
        <h3 className="text-xs font-medium text-muted-foreground">{t('Your Digital Rewards Balance')}</h3>
        <p className="flex items-center gap-2.5 text-[2rem]/10 font-semibold tracking-tight tabular-nums">
          <Coins aria-hidden className={`bobbing-coin size-7 ${accentOf('bonus')}`} />
          {formatTokenAmount(availableBalance)}
        </p>
        <p className="text-muted-foreground tabular-nums">
          ≈ {formatUsd(dollarValueOf(availableBalance, terms))} USD
        </p>
        {pendingBalance > 0 && (
          <Badge variant="warning">
            {t('+ {value} pending', { value: formatTokenAmount(pendingBalance) })}
          </Badge>
        )}
      </RewardsCard>
      <WithdrawalCard available={availableBalance} terms={terms} />
      <Opportunities summary={summary} />
      <ThisWeek total={weeklyTokensEarned} />
      {earnedMilestones.length > 0 && (
        <RewardsCard title={t('Milestones Earned')}>
          <div className="flex flex-wrap gap-1.5">
            {earnedMilestones.map((key) => (
              <Badge key={key} variant="warning">
                <Trophy aria-hidden />
                {t(REWARD_MILESTONE_LABELS.get(key) ?? key)}
              </Badge>
            ))}
          </div>
        </RewardsCard>
      )}
    </>
  )
}
