/*
 * Shows the reward rules as read from the server, and lets writers start a price sync. The tab
 * fills gaps in the answer with the standard rules, then three functions turn the result into rows
 * of label, value and hint, which SettingRows draws. The sync button doesn't hand its result to
 * the cards: it marks the cached config as outdated, and the reload brings the new price.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { LOWEST_REWARD_PRICE, type RewardRules, STANDARD_REWARD_RULES } from '@protocol/partners/rewards'
import { useAction } from '@/components/actions/useAction'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { Button } from '@/components/ui/Button'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { formatDayTime } from '@/lib/time/formats'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { toast } from '@/lib/toasts/toast'
import { rewardsApi, type ServerRewardsConfig } from '../rewardsApi'
import { syncRewardPrice } from './rewardsAdminApi'

/**
 * Names for the milestone types known here. Others are named from their raw type in bonusSettings.
 */
const MILESTONE_TYPE_LABELS = new Map([
  ['total_tokens', text('total digital rewards')],
  ['invites', text('invites')],
  ['events_hosted', text('events hosted')],
])

/**
 * The label doubles as the React key in SettingRows, so it must be unique within one list.
 */
type Setting = [label: string, value: string, hint?: string]

function priceSettings(t: Translate, config: ServerRewardsConfig & RewardRules): Setting[] {
  // The lowest price steps in when the server sends no price. A missing sync time has its own row
  // below, which says that the floor is active.
  const { tokenPrice = LOWEST_REWARD_PRICE, tokenPriceUpdatedAt: syncedAt, minWithdrawalUSD } = config
  // The number of rewards is rounded up, because rounding down would name too few. A minimum of
  // $10 at a price of 0.45 gives 22.2, shown as 23, as 22 rewards would be worth just $9.90.
  return [
    [
      t('Current digital reward price'),
      `$${tokenPrice.toFixed(4)} USD`,
      t('The price of Rally (RLY) at the last sync, floored at $0.40'),
    ],
    syncedAt
      ? [t('Last synced'), formatTimeAgo(syncedAt, getUiLocale()), formatDayTime(syncedAt)]
      : [
          t('Last synced'),
          t('Never (floor default active)'),
          t('The $0.40 floor applies until the first successful sync'),
        ],
    [
      t('Minimum withdrawal'),
      `$${minWithdrawalUSD} USD`,
      t('About {value} digital rewards at the current price', {
        value: Math.ceil(minWithdrawalUSD / tokenPrice),
      }),
    ],
  ]
}

function earningSettings(
  t: Translate,
  { rates, dailyHostCap, weeklyCaps, signupBonus }: RewardRules,
): Setting[] {
  // The singular is used for exactly 1, so 0 and fractions take the plural text.
  const amount = (count: number) =>
    count === 1 ? t('1 digital reward') : t('{count} digital rewards', { count })
  // Hosting is the one action with a daily cap beside the weekly one, hence its hint with two
  // values.
  return [
    [
      t('Host an event'),
      amount(rates.host),
      t('Max {value}/day, {value2}/week', { value: dailyHostCap, value2: weeklyCaps.host }),
    ],
    [t('Invite a person'), amount(rates.invite), t('Max {value} invites/week', { value: weeklyCaps.invite })],
    [t('Attend an event'), amount(rates.attend), t('Max {value} events/week', { value: weeklyCaps.attend })],
    [t('Signup bonus'), amount(signupBonus), t('Granted once at registration')],
  ]
}

function bonusSettings(
  t: Translate,
  { weeklyStreakBonus, weeklyStreakThreshold, milestones }: RewardRules,
): Setting[] {
  // Like the helper in earningSettings, but with a plus sign, because these amounts come on top of
  // what an action earns.
  const amount = (count: number) =>
    count === 1 ? t('+1 digital reward') : t('+{count} digital rewards', { count })
  return [
    [
      t('Weekly host streak'),
      amount(weeklyStreakBonus),
      t('Host {value} events in one week', { value: weeklyStreakThreshold }),
    ],
    ...milestones.map(({ type, threshold, bonus }): Setting => {
      // An unlisted type still gets a readable name: 'days_active' would be shown as "days
      // active".
      const value = t(MILESTONE_TYPE_LABELS.get(type) ?? type.replaceAll('_', ' '))
      return [t('Milestone: {value} {threshold}', { value, threshold }), amount(bonus)]
    }),
  ]
}

const SettingRows = ({ of }: { of: readonly Setting[] }) => (
  <dl className="divide-y text-sm">
    {of.map(([label, value, hint]) => (
      <div
        key={label}
        className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1 py-2.5 first:pt-0 last:pb-0"
      >
        <dt className="min-w-36 flex-1">
          {label}
          {hint && <span className="block text-xs text-muted-foreground">{hint}</span>}
        </dt>
        <dd className="font-semibold whitespace-nowrap tabular-nums">{value}</dd>
      </div>
    ))}
  </dl>
)

function SyncButton() {
  const t = useTranslation()
  const cache = useQueryClient()
  const sync = useAction(
    async () => {
      // If the sync throws, nothing below runs: the cache stays as it is and useAction reports the
      // failure.
      const { updated, price, rawPrice, reason } = await syncRewardPrice()
      // The first key is the one this tab's query uses, and the two must stay the same or the
      // cards would keep the old price. Both are marked as outdated even when the price did not
      // change. The reloads are not awaited, so the message doesn't wait for them.
      for (const key of ['admin-rewards-config', 'rewards-config-shared'])
        void cache.invalidateQueries({ queryKey: [key] })
      // The toast is raised here rather than through the options of useAction, because its text
      // depends on the answer. An unchanged price is a normal result and not a failure.
      toast.success(
        updated
          ? t('Digital reward price synced: ${price} (raw RLY ${rawPrice})', { price, rawPrice })
          : t('Price unchanged: ${price} ({reason})', {
              price,
              reason: reason ? t(reason) : t('no update needed'),
            }),
      )
    },
    { failed: t('Price sync failed') },
  )
  return (
    <Button variant="outline" size="sm" disabled={sync.isBusy} onClick={() => void sync.run()}>
      <RefreshCw aria-hidden className={sync.isBusy ? 'motion-safe:animate-spin' : undefined} />
      {sync.isBusy ? t('Syncing...') : t('Sync now')}
    </Button>
  )
}

/** The price and the rules by which the server grants digital rewards. */
export function RewardsSettingsTab({ readOnly }: { readOnly: boolean }) {
  const t = useTranslation()
  // Within 30 seconds of a load, opening the tab again reads from the cache without a new request.
  const query = useQuery({
    queryKey: ['admin-rewards-config'],
    queryFn: rewardsApi.getConfig,
    staleTime: 30_000,
  })
  // Tests for data and not for an error, so that a failed reload leaves the cards already shown in
  // place.
  if (!query.data)
    return (
      <QueryStatusNotice
        query={query}
        loading={t('Loading...')}
        error={t('Couldn’t load the rewards settings.')}
      />
    )
  // Later spreads win: the server's values replace the standard ones. The empty milestones sit
  // between the two, so a server that sends none gets no milestone rows, instead of the standard
  // ones shown as if they were in force.
  const config = { ...STANDARD_REWARD_RULES, milestones: [], ...query.data }
  // On wide screens the cards fill three rows column by column, so their order matters. Price (one
  // row) and earning rules (two) make up the first column, bonuses (two) and badge tiers (one) the
  // second.
  return (
    <div className="grid gap-3 lg:grid-flow-col lg:grid-cols-2 lg:grid-rows-[auto_auto_auto]">
      <ReferralsSectionCard title={t('Digital Reward Value')} action={!readOnly && <SyncButton />}>
        <SettingRows of={priceSettings(t, config)} />
      </ReferralsSectionCard>
      <ReferralsSectionCard title={t('Earning Rules')} className="lg:row-span-2">
        <SettingRows of={earningSettings(t, config)} />
      </ReferralsSectionCard>
      <ReferralsSectionCard title={t('Bonuses')} className="lg:row-span-2">
        <SettingRows of={bonusSettings(t, config)} />
      </ReferralsSectionCard>
      <ReferralsSectionCard title={t('Badge Tiers')} className="gap-2">
        <p className="text-sm text-muted-foreground">
          {t(
            'Host, invite, and attend badges unlock at 1 / 10 / 50 / 100 / 250 lifetime actions (Mic Check, Not Talking to Myself, Showed Up, and up). Badges award automatically with every qualifying grant and trigger an in-app notification.',
          )}
        </p>
      </ReferralsSectionCard>
    </div>
  )
}
