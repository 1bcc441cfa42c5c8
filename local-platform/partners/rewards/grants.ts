/*
 * Grants digital rewards and keeps what hangs on them: weekly sums, activity counts, badges and
 * milestones. An activity enters through rewardActivity, which checks the caps and then, in one
 * transaction, books the reward, adds a streak bonus where due, counts towards badges and grants
 * reached milestones. Rewards pass through grant, which writes the ledger entry and the weekly
 * tally together. Balances come from the ledger, while the tallies feed the weekly caps and lists.
 * Weeks and days follow the clock in Books, so a clock set back writes into past weeks.
 */
import { DAY_MS } from '@protocol/durations'
import {
  BADGE_NAMES,
  BADGE_THRESHOLDS,
  type RewardActivity,
  type RewardMilestone,
  type RewardRules,
  STANDARD_REWARD_RULES,
  type StudioRewardsWeek,
} from '@protocol/partners/rewards'
import { utcDayOf } from '@protocol/utcDays'
import { text } from '@/lib/language/text'
import { REWARD_MILESTONE_LABELS } from '@/lib/rewards/milestoneLabels'
import { within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import { notify } from '../../workspace/notifications/notificationsFamily'
import {
  balanceOf,
  book,
  type Books,
  type GrantReason,
  LEDGER_ENTRIES,
  type LedgerEntry,
  lifetimeOf,
  toHundredths,
  toUnits,
} from '../ledger/ledger'
import { weekOf } from '../ledger/payoutCalendar'

/**
 * The entry 10: 0.5 under total becomes total_10 with threshold 10 and bonus 0.5. Users'
 * achievements store these ids, so renaming one would let its bonus be granted again.
 */
const milestones = (prefix: string, type: string, bonuses: Record<number, number>): RewardMilestone[] =>
  Object.entries(bonuses).map(([at, bonus]) => ({
    id: `${prefix}_${at}`,
    type,
    threshold: Number(at),
    bonus,
  }))

export const REWARD_RULES: RewardRules = {
  ...STANDARD_REWARD_RULES,
  milestones: [
    ...milestones('total', 'total_tokens', { 10: 0.5, 25: 1, 50: 2.5, 100: 5 }),
    ...milestones('invite', 'invites', { 25: 1, 50: 2.5, 100: 5 }),
    ...milestones('host', 'events_hosted', { 25: 2.5, 50: 5 }),
  ],
}

export const REWARDS_PATH = '/Dashboard?tab=referrals-rewards'

type Tally = Partial<Record<GrantReason, number>>

/** The sums of one week's ledger entries by reason: how many, and how much in hundredths. */
const WEEKS = recordKind<{ weekStart: string; counts: Tally; amounts: Tally }>('reward-week', [
  ['ownerId', 'weekStart'],
])

/** Everything that somebody has done so far, and the milestones that they have reached. */
export interface Achievements {
  counts: Record<RewardActivity, number>
  milestones: string[]
  badges: { badgeId: string; earnedAt: string }[]
}

const ACHIEVEMENTS = recordKind<Achievements>('reward-achievements')

/**
 * Somebody without a record gets fresh zeros, which are not stored until the first save.
 */
export const achievementsOf = ({ records }: Books, userId: string): Achievements =>
  records.of(ACHIEVEMENTS).find({ ownerId: userId }) ?? {
    counts: { host: 0, invite: 0, attend: 0 },
    milestones: [],
    badges: [],
  }

/**
 * Replaces whole fields, so callers pass complete counts or lists, built from what was stored.
 */
function saveAchievements(books: Books, userId: string, changes: Partial<Achievements>) {
  const achievements = books.records.of(ACHIEVEMENTS)
  const stored = achievements.find({ ownerId: userId })
  if (stored) achievements.update(stored.id, changes)
  else achievements.create({ ...achievementsOf(books, userId), ...changes, ownerId: userId })
}

const currentWeek = ({ clock }: Books, userId: string) => ({
  ownerId: userId,
  weekStart: weekOf(clock.now()),
})

/** Adds digital rewards, or with a negative amount takes them. */
export function grant(
  books: Books,
  userId: string,
  reason: GrantReason,
  units: number,
  details: Pick<LedgerEntry, 'subjectId' | 'note' | 'staffId'> = {},
) {
  const amount = toHundredths(units)
  // The ledger entry holds a positive amount and a direction, while the weekly tally keeps the
  // sign: -2.5 units are booked as 250 from available to platform and lower the week's sum by 250.
  const way =
    amount > 0
      ? ({ from: 'platform', to: 'available' } as const)
      : ({ from: 'available', to: 'platform' } as const)
  books.records.transaction(() => {
    book(books, userId, { program: 'studio', reason, amount: Math.abs(amount), ...way, ...details })
    const weeks = books.records.of(WEEKS)
    const key = currentWeek(books, userId)
    const { id, counts, amounts } = weeks.find(key) ?? weeks.create({ ...key, counts: {}, amounts: {} })
    weeks.update(id, {
      counts: { ...counts, [reason]: (counts[reason] ?? 0) + 1 },
      amounts: { ...amounts, [reason]: (amounts[reason] ?? 0) + amount },
    })
  })
}

/** The weeks in which somebody earned anything, newest first. */
export function listWeeks(books: Books, userId: string, limit: number, before?: string): StudioRewardsWeek[] {
  const match = { ownerId: userId, weekStart: within({ before }) }
  const weeks = books.records.of(WEEKS).list(match, { orderBy: 'weekStart', descending: true, limit })
  return weeks.map(({ weekStart, counts, amounts }) => {
    // Adjustments have no column of their own but are part of `rewards`, so the columns can add up
    // to another figure than the total.
    const earned = (reason: GrantReason) => toUnits(amounts[reason] ?? 0)
    return {
      _id: weekStart,
      hosted: counts.host ?? 0,
      invited: counts.invite ?? 0,
      attended: counts.attend ?? 0,
      hostRewards: earned('host'),
      inviteRewards: earned('invite'),
      attendRewards: earned('attend'),
      signupRewards: earned('signup'),
      streakRewards: earned('streak'),
      milestoneRewards: earned('milestone'),
      rewards: toUnits(Object.values(amounts).reduce((sum, amount) => sum + amount, 0)),
    }
  })
}

/** The milestones that somebody hasn't reached yet, with what is missing. */
export function openMilestones(books: Books, userId: string) {
  const { counts, milestones: earned } = achievementsOf(books, userId)
  const reached: Record<string, number> = {
    total_tokens: toUnits(lifetimeOf(balanceOf(books, userId, 'studio'))),
    invites: counts.invite,
    events_hosted: counts.host,
  }
  // `remaining` is zero or below once a milestone is reached but not yet granted, which is what
  // grantMilestones looks for. Rounding to hundredths removes float noise: 10 - 9.9 comes out
  // slightly under 0.1 and is brought back to 0.1.
  return REWARD_RULES.milestones
    .filter(({ id }) => !earned.includes(id))
    .map((one) => ({ ...one, remaining: toUnits(toHundredths(one.threshold - (reached[one.type] ?? 0))) }))
}

/** Grants the bonus of each milestone that is reached; one bonus can reach the next. */
export function grantMilestones(books: Books, userId: string) {
  const reached = openMilestones(books, userId).find(({ remaining }) => remaining <= 0)
  if (!reached) return
  // Stored before the recursion, which would otherwise find the same milestone again and never
  // end. With 24.5 units, the 0.5 of total_10 makes 25, and the next pass grants total_25.
  saveAchievements(books, userId, { milestones: [...achievementsOf(books, userId).milestones, reached.id] })
  grant(books, userId, 'milestone', reached.bonus, { note: reached.id })
  notify(books, userId, {
    type: 'milestone_reached',
    title: text('Milestone reached: your bonus has been added'),
    message: REWARD_MILESTONE_LABELS.get(reached.id),
    actionUrl: REWARDS_PATH,
  })
  grantMilestones(books, userId)
}

/** The bonus of a new account. */
export function grantSignupBonus(books: Books, userId: string) {
  // grant opens a transaction inside this one, so records.transaction has to allow nesting.
  books.records.transaction(() => {
    grant(books, userId, 'signup', REWARD_RULES.signupBonus)
    grantMilestones(books, userId)
  })
}

function countTowardsBadges(books: Books, userId: string, activity: RewardActivity) {
  const { counts, badges } = achievementsOf(books, userId)
  const count = counts[activity] + 1
  // Only an exact hit on a threshold wins a badge, so each is won once as the count climbs by one.
  // The second threshold gives level 2, and no hit gives -1 + 1 = 0.
  const level = BADGE_THRESHOLDS.indexOf(count) + 1
  const won = level > 0 ? [{ badgeId: `${activity}_${level}`, earnedAt: books.clock.isoNow() }] : []
  saveAchievements(books, userId, { counts: { ...counts, [activity]: count }, badges: [...badges, ...won] })
  if (level > 0) {
    notify(books, userId, {
      type: 'badge_earned',
      title: text('New badge'),
      message: BADGE_NAMES[activity][level - 1],
      actionUrl: REWARDS_PATH,
    })
  }
}

/**
 * Counts the ledger's entries of the current UTC day, since the tallies know only weeks.
 */
const hostedToday = ({ records, clock }: Books, ownerId: string) =>
  records.of(LEDGER_ENTRIES).count({
    ownerId,
    program: 'studio',
    at: within({ from: utcDayOf(clock.now()), before: utcDayOf(clock.now() + DAY_MS) }),
    reason: 'host',
  })

/**
 * Rewards an activity, with the milestones that it completes. Returns false if it is above a limit
 * and earns nothing.
 */
export function rewardActivity(
  books: Books,
  userId: string,
  activity: RewardActivity,
  subjectId: string,
): boolean {
  const { rates, weeklyCaps, dailyHostCap, weeklyStreakThreshold, weeklyStreakBonus } = REWARD_RULES
  // The count before this activity, which the streak checks below build on.
  const doneThisWeek = books.records.of(WEEKS).find(currentWeek(books, userId))?.counts[activity] ?? 0
  if (doneThisWeek >= weeklyCaps[activity]) return false
  if (activity === 'host' && hostedToday(books, userId) >= dailyHostCap) return false
  books.records.transaction(() => {
    grant(books, userId, activity, rates[activity], { subjectId })
    // Equality pays the bonus once a week. If the threshold were 3, the event with 2 already done
    // would earn it, and the one with 1 done would bring the reminder.
    if (activity === 'host' && doneThisWeek + 1 === weeklyStreakThreshold)
      grant(books, userId, 'streak', weeklyStreakBonus)
    if (activity === 'host' && doneThisWeek + 2 === weeklyStreakThreshold)
      notify(books, userId, {
        type: 'bonus_opportunity',
        title: text('Host one more event this week for a bonus'),
        message: `+${weeklyStreakBonus}`,
        actionUrl: REWARDS_PATH,
      })
    // Has to come before grantMilestones, which reads the new counts for the invite and host
    // milestones.
    countTowardsBadges(books, userId, activity)
    grantMilestones(books, userId)
  })
  return true
}
