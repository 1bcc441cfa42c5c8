/*
 * Turns a co-host's totals into badges and draws them as a card. The table of badges is the single
 * source: judgeBadges measures the figures against it and splits it into earned and upcoming
 * badges, and the card draws both groups with the same tile. Nothing is stored about a badge, so
 * what counts as earned follows the current figures on each render and would be lost again if a
 * total fell.
 */
import {
  Award,
  Check,
  Crown,
  Flame,
  Link2,
  MousePointerClick,
  Target,
  TrendingUp,
  Trophy,
} from 'lucide-react'
import { Card, CardContent, CardHeader, CardTitle } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { CoHostFigures } from './coHostRooms'

/**
 * Order matters: the upcoming badges are taken from the top, so within a metric the lower
 * threshold has to come first. Each `metric` must be a key of `values` in judgeBadges, which `as
 * const` lets the compiler check, and a threshold must be above zero because it is divided by.
 */
const COHOST_BADGES = [
  {
    id: 'first_link',
    name: text('Getting Started'),
    requirement: text('Get your first smart link'),
    metric: 'links',
    threshold: 1,
    icon: Link2,
    colors: 'from-sky-500 to-blue-600',
  },
  {
    id: 'first_click',
    name: text('Click Champion'),
    requirement: text('First link click'),
    metric: 'clicks',
    threshold: 1,
    icon: MousePointerClick,
    colors: 'from-violet-500 to-purple-700',
  },
  {
    id: 'clicks_100',
    name: text('Traffic Driver'),
    requirement: text('100 total clicks'),
    metric: 'clicks',
    threshold: 100,
    icon: TrendingUp,
    colors: 'from-teal-500 to-cyan-700',
  },
  {
    id: 'clicks_500',
    name: text('Viral Marketer'),
    requirement: text('500 total clicks'),
    metric: 'clicks',
    threshold: 500,
    icon: Flame,
    colors: 'from-orange-500 to-red-600',
  },
  {
    id: 'first_conversion',
    name: text('Converter'),
    requirement: text('First conversion'),
    metric: 'conversions',
    threshold: 1,
    icon: Target,
    colors: 'from-green-500 to-emerald-700',
  },
  {
    id: 'conversions_10',
    name: text('Sales Pro'),
    requirement: text('10 conversions'),
    metric: 'conversions',
    threshold: 10,
    icon: Award,
    colors: 'from-pink-500 to-rose-700',
  },
  {
    id: 'conversions_50',
    name: text('Top Performer'),
    requirement: text('50 conversions'),
    metric: 'conversions',
    threshold: 50,
    icon: Trophy,
    colors: 'from-amber-500 to-orange-600',
  },
  {
    id: 'elite',
    name: text('Elite Co-Host'),
    requirement: text('100 conversions'),
    metric: 'conversions',
    threshold: 100,
    icon: Crown,
    colors: 'from-fuchsia-500 to-indigo-700',
  },
] as const

/**
 * Limits the upcoming badges only; earned ones are all shown.
 */
const NEXT_SHOWN = 3

/** The badges that are earned, and the next ones with how far they are. */
export function judgeBadges({ hasLinks, totalClicks, totalConversions }: CoHostFigures) {
  // Having a link counts as 1 and having none as 0, so the first badge goes through the same sum
  // as the counted ones.
  const values = { links: Number(hasLinks), clicks: totalClicks, conversions: totalConversions }
  const badges = COHOST_BADGES.map((badge) => {
    const value = values[badge.metric]
    // Rounding down keeps a badge from being earned early: 499 of 500 clicks is 99.8, which gives
    // 99, where rounding to the nearest would give 100. The cap turns 750 of 500 into 100, which
    // the test for exactly 100 below relies on. Multiplying before dividing keeps the sum in whole
    // numbers for longer: 0.29 * 100 falls just short of 29 and would be cut to 28.
    return { ...badge, value, percent: Math.min(100, Math.floor((value * 100) / badge.threshold)) }
  })
  // With a link, 120 clicks and 3 conversions, four badges are earned. Next come 500 clicks at
  // 24%, 10 conversions at 30% and 50 conversions at 6%; the one for 100 conversions is cut off by
  // the limit.
  return {
    earned: badges.filter(({ percent }) => percent === 100),
    next: badges.filter(({ percent }) => percent < 100).slice(0, NEXT_SHOWN),
  }
}

/**
 * Hidden from screen readers because the callers print the same progress as text beside it.
 * `percent` is used directly as the width, so it should lie between 0 and 100.
 */
const ProgressBar = ({ percent }: { percent: number }) => (
  <div aria-hidden className="mt-2 h-1.5 w-full overflow-hidden rounded-full bg-secondary">
    <div className="h-full rounded-full bg-primary" style={{ width: `${percent}%` }} />
  </div>
)

/**
 * Serves both groups, whose entries have the same type.
 */
function BadgeTile({ badge }: { badge: ReturnType<typeof judgeBadges>['next'][number] }) {
  const t = useTranslation()
  // Renamed with a capital because JSX takes a lower-case tag for an HTML element.
  const { icon: Icon, name, requirement, colors, value, threshold, percent } = badge
  // The same test as in judgeBadges, so a tile cannot disagree with the group it stands in.
  const isEarned = percent === 100
  return (
    <li className="flex flex-wrap items-center gap-x-3 rounded-xl border p-3">
      <Icon
        aria-hidden
        className={cn(
          'size-10 rounded-xl bg-linear-to-br p-2.5 text-white',
          colors,
          !isEarned && 'opacity-40',
        )}
      />
      <p className="min-w-0 flex-1 font-medium">
        {t(name)}
        <span className="block text-xs font-normal text-muted-foreground">{t(requirement)}</span>
      </p>
      {isEarned ? (
        <Check aria-hidden className="size-4 text-success" />
      ) : (
        <>
          <p className="text-right text-xs text-muted-foreground tabular-nums">
            <span className="block font-medium text-foreground">{percent}%</span>
            {value}/{threshold}
          </p>
          <ProgressBar percent={percent} />
        </>
      )}
    </li>
  )
}

export function CoHostAchievements(figures: CoHostFigures) {
  const t = useTranslation()
  const { earned, next } = judgeBadges(figures)
  // Gives `false` for an empty list. For the earned badges, that lets `||` bring in the empty
  // state; for the upcoming ones, React draws nothing, which is the case once every badge is
  // earned.
  const group = (title: string, badges: typeof next) =>
    badges.length > 0 && (
      <section>
        <h3 className="mb-2 font-medium text-muted-foreground">{title}</h3>
        <ul className="grid gap-3 md:grid-cols-3">
          {badges.map((badge) => (
            <BadgeTile key={badge.id} badge={badge} />
          ))}
        </ul>
      </section>
    )
  // Overall progress counts whole badges: four of the eight make 50%, however far the others have
  // come.
  return (
    <Card>
      <CardHeader>
        <CardTitle headingTag="h2">{t('Your Achievements')}</CardTitle>
      </CardHeader>
      <CardContent className="flex flex-col gap-5 text-sm">
        {group(t('Earned Badges ({count})', { count: earned.length }), earned) || (
          <EmptyState
            className="py-2"
            icon={Trophy}
            title={t('No badges yet')}
            message={t('Start sharing your links to earn achievements!')}
          />
        )}
        {group(t('Up Next'), next)}
        <div>
          <p className="flex justify-between font-medium">
            {t('Overall Progress')}
            <span className="tabular-nums">
              {earned.length}/{COHOST_BADGES.length}
            </span>
          </p>
          <ProgressBar percent={(earned.length / COHOST_BADGES.length) * 100} />
        </div>
      </CardContent>
    </Card>
  )
}
