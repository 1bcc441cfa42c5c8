/*
 * Shows what a member's use of Studio has earned, as cards for the current week and the balance
 * above a table of weeks. An infinite query loads the weeks in pages, each handing over the cursor
 * for the next, older one. The newest page also supplies the start of the current week, the
 * balance, the rate and the minimum, so nothing but a status notice appears until it has arrived.
 * The bonus breakdown is shared by the current week's card and the table rows, so both explain a
 * week's total in the same way.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { ArrowRight } from 'lucide-react'
import { rewardsValueCents } from '@protocol/partners/payouts'
import { EMPTY_STUDIO_WEEK, type StudioRewardsWeek, type WeeklyRewardsPage } from '@protocol/partners/rewards'
import { formatCentsAsUsd, formatRewardAmount } from '@/components/money/moneyTexts'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { text, useTranslation } from '@/lib/language/translate'
import { ActivityIcon } from '../../rewards/activityLooks'
import { rewardsApi } from '../../rewards/rewardsApi'
import { Note, SwipeNote } from '../controls'
import { formatRewardsWeekRange } from '../program'

/** What a week brought beyond hosting, inviting and attending, as labels with units. */
export function bonusesOf(week: StudioRewardsWeek): [label: string, units: number][] {
  // These fields may be absent from a week. Without the defaults the sum below would be NaN, and
  // the filter would then drop the remainder along with them.
  const { signupRewards: signup = 0, streakRewards: streak = 0, milestoneRewards: milestones = 0 } = week
  // What the known sources don't cover becomes "Other rewards". With a total of 10, 3 for hosting,
  // 2 for inviting, 1 for attending and a signup bonus of 1, 7 are explained and 3 are left over.
  const explained = week.hostRewards + week.inviteRewards + week.attendRewards + signup + streak + milestones
  const bonuses: [string, number][] = [
    [text('Signup bonus'), signup],
    [text('Five-host week bonus'), streak],
    [text('Milestones'), milestones],
    [text('Other rewards'), week.rewards - explained],
  ]
  // The small threshold drops zeros as well as the residue of floating-point sums: 0.3 - (0.1 +
  // 0.2) isn't exactly 0. A negative remainder is dropped too, so the list can't show a deduction.
  return bonuses.filter(([, units]) => units > 0.001)
}

/**
 * The list is rendered even when a week has no bonuses; the empty:hidden class then keeps it from
 * taking up space.
 */
function WeeklyBonusBreakdown({ week }: { week: StudioRewardsWeek }) {
  const t = useTranslation()
  return (
    <ul className="text-xs text-muted-foreground empty:hidden">
      {bonusesOf(week).map(([label, units]) => {
        // Singular or plural is chosen below by the formatted amount, not the raw units, so the
        // noun agrees with the number the reader sees.
        const values = { label: t(label), amount: formatRewardAmount(units) }
        return (
          <li key={label}>
            {values.amount === '1.00'
              ? t('{label}: {amount} reward', values)
              : t('{label}: {amount} rewards', values)}
          </li>
        )
      })}
    </ul>
  )
}

function ThisWeek({ week }: { week: StudioRewardsWeek }) {
  const t = useTranslation()
  // The first item of each tile is both its React key and the type that picks its icon, so it must
  // be a type the icon lookup knows to get a look of its own.
  const tiles = [
    ['host', t('Events you hosted'), week.hosted, week.hostRewards],
    ['invite', t('People you invited'), week.invited, week.inviteRewards],
    ['attend', t('Events you attended'), week.attended, week.attendRewards],
  ] as const
  return (
    <ReferralsSectionCard className="lg:col-span-2">
      <div className="flex items-baseline justify-between gap-3">
        <h3 className="text-base font-semibold tracking-tight">{t('This week')}</h3>
        <Note>{formatRewardsWeekRange(week._id)}</Note>
      </div>
      <div className="grid gap-2 sm:grid-cols-3">
        {tiles.map(([activity, label, count, units]) => {
          const amount = formatRewardAmount(units)
          return (
            <div key={activity} className="flex gap-3 rounded-lg bg-foreground/4 p-3">
              <ActivityIcon type={activity} />
              <div className="text-xs text-muted-foreground">
                <p>{label}</p>
                <p className="text-2xl font-semibold text-foreground tabular-nums">{count}</p>
                <p>{units === 1 ? t('{amount} reward', { amount }) : t('{amount} rewards', { amount })}</p>
              </div>
            </div>
          )
        })}
      </div>
      <WeeklyBonusBreakdown week={week} />
    </ReferralsSectionCard>
  )
}

/**
 * Takes the first page of the weekly query as its props. The comparison is made in cents: with a
 * minimum of 100 dollars and a balance worth 7,500 cents, 10,000 - 7,500 leaves 2,500 lacking. At
 * exactly the minimum nothing is lacking, so the card already says the balance is ready.
 */
function ReadyToPayOut({ available, rate, minimumUSD }: WeeklyRewardsPage) {
  const t = useTranslation()
  const valueCents = rewardsValueCents(available, rate)
  const lackingCents = minimumUSD * 100 - valueCents
  const title = lackingCents > 0 ? t('Added up so far') : t('Ready to pay out')
  return (
    <ReferralsSectionCard title={title} className="gap-2 border-success/30 bg-success/6">
      <p className="text-sm">
        <b className="text-2xl font-semibold text-success tabular-nums">{formatRewardAmount(available)}</b>{' '}
        {t('Digital Rewards')} (~{formatCentsAsUsd(valueCents)})
      </p>
      <Note>
        {lackingCents > 0
          ? t(
              'You need about {amount} more to request a payout. Your Studio Rewards keep adding up until then.',
              { amount: formatCentsAsUsd(lackingCents) },
            )
          : t('You’ve reached the {minimum} minimum for a Studio Rewards payout.', {
              minimum: formatCentsAsUsd(minimumUSD * 100),
            })}
      </Note>
    </ReferralsSectionCard>
  )
}

/**
 * A week's id is also its start date: it labels the row, serves as its key and is compared with
 * weekStart to find the current week. Ids must therefore be unique across the loaded pages.
 */
function WeeksTable({ weeks, weekStart }: { weeks: StudioRewardsWeek[]; weekStart: string }) {
  const t = useTranslation()
  const columns: Column<StudioRewardsWeek>[] = [
    { heading: text('Week'), namesRow: true, cell: ({ _id }) => formatRewardsWeekRange(_id) },
    { heading: text('Hosted'), isFigure: true, cell: ({ hosted }) => hosted },
    { heading: text('Invited{#figure}'), isFigure: true, cell: ({ invited }) => invited },
    { heading: text('Attended{#figure}'), isFigure: true, cell: ({ attended }) => attended },
    {
      heading: text('Rewards'),
      isFigure: true,
      cell: (week) => (
        <>
          <b className="font-semibold">{formatRewardAmount(week.rewards)}</b>
          <WeeklyBonusBreakdown week={week} />
        </>
      ),
    },
    {
      heading: text('Status'),
      isFigure: true,
      // Both values must have the same string form, as they are compared with strict equality.
      // Otherwise the current week would be marked as added.
      cell: ({ _id }) =>
        _id === weekStart ? (
          <Badge variant="success">{t('This week')}</Badge>
        ) : (
          <Badge variant="outline">{t('Added')}</Badge>
        ),
    },
  ]
  return (
    <>
      <SwipeNote />
      <ScrollingTable label={t('Earned by week')} columns={columns} rows={weeks} keyOf={({ _id }) => _id} />
    </>
  )
}

/**
 * These texts are defined outside a component, where the translation hook can't be called, so they
 * are translated when rendered. The limits in them are wording alone; no calculation here reads
 * them.
 */
const EARNING_RULES = [
  ['host', text('Host events'), text('1 reward per event you host, up to 3 a day and 21 a week.')],
  [
    'invite',
    text('Invite people'),
    text('1 reward for every 4 people you invite who actually join the meeting, up to 50 invites a week.'),
  ],
  ['attend', text('Attend events'), text('1 reward for every 10 events you attend, up to 35 a week.')],
] as const

/**
 * While earnOnJoin is false, the invite rule gets an extra note that it isn't in force yet. The
 * other rules look the same either way.
 */
function HowToEarn({ earnOnJoin }: { earnOnJoin: boolean }) {
  const t = useTranslation()
  return (
    <ReferralsSectionCard title={t('How you earn Digital Rewards by using Studio')}>
      <div className="grid gap-4 md:grid-cols-3">
        {EARNING_RULES.map(([activity, heading, rule]) => (
          <div key={activity} className="flex gap-3">
            <ActivityIcon type={activity} />
            <div>
              <h4 className="text-sm font-semibold">{t(heading)}</h4>
              <Note>{t(rule)}</Note>
              {activity === 'invite' && !earnOnJoin && (
                <Note>
                  {t('This is the upcoming invite rule. Your balance still uses the current invite rules.')}
                </Note>
              )}
            </div>
          </div>
        ))}
      </div>
      <div>
        <Note>{t('A session counts once you were in it with somebody else for five minutes.')}</Note>
        <Note>
          {t(
            'People you invite count if they registered or you invited them by email. Events you attend count if you join with your account and not by a guest link.',
          )}
        </Note>
      </div>
    </ReferralsSectionCard>
  )
}

export interface StudioRewardsWeeklyTabProps {
  memberId: string
  earnOnJoin: boolean
  openPayouts: () => void
}

/** What using Studio has earned, week by week. */
export function StudioRewardsWeeklyTab({ memberId, earnOnJoin, openPayouts }: StudioRewardsWeeklyTabProps) {
  const t = useTranslation()
  // The member's id is part of the key, so one member's cached weeks aren't shown to another.
  // Within 30 seconds of loading, the data counts as fresh and mounting the tab again doesn't
  // refetch it.
  const query = useInfiniteQuery({
    queryKey: ['studio-rewards-weekly', memberId],
    queryFn: ({ pageParam }) => rewardsApi.getWeeklyRewards(pageParam),
    initialPageParam: null as string | null,
    // The cursor from the last page becomes the next pageParam. A null or undefined one ends the
    // list, which makes hasNextPage false and hides the button for earlier weeks.
    getNextPageParam: ({ nextBefore }) => nextBefore,
    staleTime: 30_000,
  })
  const pages = query.data?.pages ?? []
  const [first] = pages
  // Checking for a first page rather than for an error keeps loaded weeks on screen when a later
  // page fails. That failure is reported below the table instead.
  if (!first)
    return (
      <QueryStatusNotice
        query={query}
        loading={t('Loading your Studio Rewards…')}
        error={t('Couldn’t load your Studio Rewards.')}
      />
    )
  const listed = pages.flatMap(({ weeks }) => weeks)
  // If the loaded weeks don't include the current one, an empty week with its start date stands
  // in, so the card always has a week to show.
  const current = listed.find(({ _id }) => _id === first.weekStart) ?? {
    ...EMPTY_STUDIO_WEEK,
    _id: first.weekStart,
  }
  return (
    <div className="flex flex-col gap-3">
      <div className="grid gap-3 lg:grid-cols-3">
        <ThisWeek week={current} />
        <ReadyToPayOut {...first} />
      </div>
      <ReferralsSectionCard title={t('Earned by week')}>
        <WeeksTable
          weeks={listed.includes(current) ? listed : [current, ...listed]}
          weekStart={first.weekStart}
        />
        {query.hasNextPage && (
          <Button
            variant="outline"
            size="sm"
            className="self-center"
            disabled={query.isFetchingNextPage}
            onClick={() => void query.fetchNextPage()}
          >
            {query.isFetchingNextPage ? t('Loading…') : t('Show earlier weeks')}
          </Button>
        )}
        {query.isFetchNextPageError && (
          <ErrorText role="alert" className="text-center">
            {t('Couldn’t load earlier weeks. Try again.')}
          </ErrorText>
        )}
        <Note>
          {t(
            'Studio Rewards don’t mature. They add up from week to week, and once they reach $100 you can request a payout.',
          )}
        </Note>
      </ReferralsSectionCard>
      <HowToEarn earnOnJoin={earnOnJoin} />
      <Button className="self-end" onClick={openPayouts}>
        {t('Go to Payouts')}
        <ArrowRight aria-hidden />
      </Button>
    </div>
  )
}
