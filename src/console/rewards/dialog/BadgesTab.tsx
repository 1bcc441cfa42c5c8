/*
 * Draws a user's reward badges in two forms: a full list of tiers for each kind, and a short card
 * with the tier held and the one after it. Both go through REWARD_BADGE_KINDS, take the lifetime
 * count of that kind from the balance and let getBadgeProgress work out the tiers and the share
 * between them. What is unlocked follows from the count alone; the earned records add nothing but
 * the date behind the "New" mark. Nothing is fetched here, so both forms need a loaded balance
 * from their parent.
 */
import { Award, Lock, Sparkles } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { serverNow } from '@/lib/time/serverNow'
import { accentOf, ActivityIcon } from '../activityLooks'
import type { EarnedBadge, RewardsBalance } from '../rewardsRecords'
import {
  BADGE_NEW_WINDOW_MS,
  type BadgeKind,
  type BadgeTier,
  getBadgeProgress,
  REWARD_BADGE_KINDS,
  REWARD_BADGE_TIERS,
} from './badges'
import { Hint, Line, ProgressBar, RewardsCard, TabHeading } from './pieces'

/** A card in the color of its kind: icons and bars inside take that color, words say their own. */
function KindCard({
  category: { kind, label },
  aside,
  children,
}: {
  category: BadgeKind
  /**
   * Comes already translated, whereas `category.label` is translated by the card itself.
   */
  aside: string
  children: ReactNode
}) {
  const t = useTranslation()
  const title = (
    <>
      <ActivityIcon type={kind} />
      {t(label)}
    </>
  )
  return (
    <RewardsCard
      title={title}
      aside={aside}
      className={cn('border-current/25 bg-current/5 motion-safe:animate-rise', accentOf(kind))}
    >
      {children}
    </RewardsCard>
  )
}

function RewardBadgeItem({
  badge,
  unlocked,
  earnedAt = '',
}: {
  badge: BadgeTier
  unlocked: boolean
  /**
   * When the badge was earned, as text for Date.parse. Text that is no date parses to NaN, and a
   * comparison with NaN is false, so such a badge still shows as unlocked but without the "New"
   * mark.
   */
  earnedAt?: string
}) {
  const t = useTranslation()
  // The function itself is passed, so React calls it once, when the row mounts. Later renders
  // reuse that time, and a "New" mark does not vanish while the list is open.
  const [nowMs] = useState(serverNow)
  const Icon = unlocked ? Award : Lock
  return (
    <li
      className={cn(
        'flex items-center gap-3 rounded-lg px-2.5 py-1.5 transition-transform motion-safe:hover:scale-102',
        unlocked ? 'bg-current/10' : 'text-muted-foreground opacity-60',
      )}
    >
      <Icon aria-hidden className="size-4.5 shrink-0" />
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2 font-medium text-foreground">
          {badge.name}
          {unlocked && nowMs - Date.parse(earnedAt) < BADGE_NEW_WINDOW_MS && (
            <Badge variant="warning">
              <Sparkles aria-hidden />
              {t('New')}
            </Badge>
          )}
        </p>
        <p className="text-xs text-muted-foreground italic">{t(badge.vibe)}</p>
      </div>
      <span className="text-xs font-medium tabular-nums">{badge.threshold}</span>
    </li>
  )
}

function BadgeCategoryCard({
  category,
  count,
  earnedBadges,
}: {
  category: BadgeKind
  count: number
  earnedBadges: readonly EarnedBadge[]
}) {
  const t = useTranslation()
  // The list shows every tier of the kind, locked ones too, so that the whole way up is visible.
  const tiers = REWARD_BADGE_TIERS[category.kind]
  const { current, next, progress, remaining } = getBadgeProgress(category.kind, count)
  // The total beside the title counts unlocked tiers, not hosted or attended events. With
  // thresholds of 1, 5 and 10, say, a count of 5 gives 2, since reaching a threshold exactly is
  // enough. The rows below use the same comparison and must keep doing so, or the total would
  // disagree with them.
  return (
    <KindCard
      category={category}
      aside={t('{count} total', { count: tiers.filter(({ threshold }) => threshold <= count).length })}
    >
      <Line label={current?.name ?? t('No badge yet')} className="-mb-1 text-xs text-foreground">
        {next ? t('{count} more to unlock', { count: remaining }) : t('Max level!')}
      </Line>
      <ProgressBar aria-label={t(category.label)} value={progress} />
      <ul className="flex flex-col gap-1">
        {tiers.map((tier) => (
          <RewardBadgeItem
            key={tier.id}
            badge={tier}
            unlocked={tier.threshold <= count}
            earnedAt={earnedBadges.find(({ badgeId }) => badgeId === tier.id)?.earnedAt}
          />
        ))}
      </ul>
    </KindCard>
  )
}

/** All badges: those that are unlocked, and the way to the next. */
export function BadgesTab({
  balance,
  badges = [],
}: {
  balance: RewardsBalance
  /**
   * Without these records the tiers still unlock by count; just their dates are unknown.
   */
  badges?: readonly EarnedBadge[]
}) {
  const t = useTranslation()
  return (
    <>
      <TabHeading title={t('Badges')} line={t('Host, invite, and attend your way up the tiers')} />
      {REWARD_BADGE_KINDS.map((category) => (
        <BadgeCategoryCard
          key={category.kind}
          category={category}
          count={balance.lifetimeCounts[category.kind]}
          earnedBadges={badges}
        />
      ))}
    </>
  )
}

/**
 * The tier's name is shown as it stands, while its `vibe` goes through translation. `Icon` tells a
 * held tier (Award) from a locked one (Lock).
 */
function TierLine({ tier, Icon }: { tier: BadgeTier; Icon: typeof Award }) {
  const t = useTranslation()
  return (
    <p className="flex flex-wrap items-center gap-x-2">
      <Icon aria-hidden className="size-4" />
      <span className="font-medium text-foreground">{tier.name}</span>
      <span className="text-xs text-muted-foreground italic">{t(tier.vibe)}</span>
    </p>
  )
}

function NextBadgeCard({ category, count }: { category: BadgeKind; count: number }) {
  const t = useTranslation()
  // `current` is missing before the first tier is reached and `next` is missing at the top, so the
  // card handles each on its own.
  const { current, next, progress, remaining } = getBadgeProgress(category.kind, count)
  // Unlike the full list, this card puts the lifetime count itself beside the title. `progress` is
  // in percent: 62.5 reaches the bar unchanged but is written as 63%.
  return (
    <KindCard category={category} aside={t(category.counted, { count })}>
      {current && <TierLine tier={current} Icon={Award} />}
      {next ? (
        <div className="flex flex-col gap-1.5">
          <Line label={t('Next badge:')} className="text-xs text-muted-foreground">
            {remaining === 1 ? t('1 more needed') : t('{count} more needed', { count: remaining })}
          </Line>
          <TierLine tier={next} Icon={Lock} />
          <ProgressBar aria-label={next.name} value={progress} />
          <Hint>{t('{percent}% to {name}', { percent: Math.round(progress), name: next.name })}</Hint>
        </div>
      ) : (
        <div>
          <p className="font-semibold">🏆 {t('Max Level Achieved!')}</p>
          <Hint>{t(category.atTop)}</Hint>
        </div>
      )}
    </KindCard>
  )
}

/** The badges in short: for each kind the one held and the next. */
export function BadgeProgressSummary({ balance }: { balance: RewardsBalance }) {
  const t = useTranslation()
  return (
    <>
      <h3 className="mt-2 flex items-center gap-2 text-sm font-semibold">
        <Award aria-hidden className="size-4" />
        {t('Badge Progress')}
      </h3>
      {REWARD_BADGE_KINDS.map((category) => (
        <NextBadgeCard
          key={category.kind}
          category={category}
          count={balance.lifetimeCounts[category.kind]}
        />
      ))}
    </>
  )
}
