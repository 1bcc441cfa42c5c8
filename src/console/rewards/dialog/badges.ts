import { BADGE_NAMES, BADGE_THRESHOLDS, type RewardActivity } from '@protocol/partners/rewards'
import { text } from '@/lib/language/translate'

/** A badge that is younger than this is marked as new. */
export const BADGE_NEW_WINDOW_MS = 7 * 24 * 60 * 60_000

/** The three ladders, in the order of their cards. */
export const REWARD_BADGE_KINDS = [
  {
    kind: 'host',
    label: text('Host Badges'),
    counted: text('Hosted: {count}'),
    atTop: text("You've unlocked all host badges"),
  },
  {
    kind: 'invite',
    label: text('Invite Badges'),
    counted: text('Invited: {count}'),
    atTop: text("You've unlocked all invite badges"),
  },
  {
    kind: 'attend',
    label: text('Attend Badges'),
    counted: text('Attended: {count}'),
    atTop: text("You've unlocked all attend badges"),
  },
] as const

export type BadgeKind = (typeof REWARD_BADGE_KINDS)[number]

export interface BadgeTier {
  id: string
  threshold: number
  name: string
  /** A tagline, to be translated. */
  vibe: string
}

const tiersOf = (kind: RewardActivity, vibes: readonly string[]): BadgeTier[] =>
  BADGE_THRESHOLDS.map((threshold, index) => ({
    id: `${kind}_${index + 1}`,
    threshold,
    name: BADGE_NAMES[kind][index] ?? '',
    vibe: vibes[index] ?? '',
  }))

/** The tiers of each kind, lowest first. */
export const REWARD_BADGE_TIERS: Record<RewardActivity, BadgeTier[]> = {
  host: tiersOf('host', [
    text('Testing, testing...'),
    text('You actually do stuff'),
    text('Running things now'),
    text('Boss energy'),
    text('Serious flex'),
  ]),
  invite: tiersOf('invite', [
    text('At least one person came'),
    text('Social proof'),
    text('Verified real people'),
    text('Creating momentum'),
    text('You ARE the draw'),
  ]),
  attend: tiersOf('attend', [
    text('Bare minimum achieved'),
    text('Consistency matters'),
    text('Not background noise'),
    text('Engaged. Locked in.'),
    text('Ride or die'),
  ]),
}

/** The tier that a count of actions has reached, the next one, and the way between them in percent. */
export function getBadgeProgress(kind: RewardActivity, count: number) {
  const current = REWARD_BADGE_TIERS[kind].findLast(({ threshold }) => threshold <= count)
  const next = REWARD_BADGE_TIERS[kind].find(({ threshold }) => threshold > count)
  if (!next) return { current, next, progress: 100, remaining: 0 }
  const base = current?.threshold ?? 0
  return {
    current,
    next,
    progress: ((count - base) / (next.threshold - base)) * 100,
    remaining: next.threshold - count,
  }
}
