/** What earns digital rewards, and badges. */
export type RewardActivity = 'host' | 'invite' | 'attend'

/** One week of digital rewards, Monday to Sunday in UTC. */
export interface StudioRewardsWeek {
  /** Its first day. */
  _id: string
  hosted: number
  invited: number
  attended: number
  hostRewards: number
  inviteRewards: number
  attendRewards: number
  signupRewards?: number
  streakRewards?: number
  milestoneRewards?: number
  rewards: number
}

/** Stands for a week in which nothing was earned yet. */
export const EMPTY_STUDIO_WEEK: Omit<StudioRewardsWeek, '_id'> = {
  hosted: 0,
  invited: 0,
  attended: 0,
  hostRewards: 0,
  inviteRewards: 0,
  attendRewards: 0,
  rewards: 0,
}

export interface WeeklyRewardsPage {
  /** Newest first. */
  weeks: StudioRewardsWeek[]
  weekStart: string
  available: number
  rate: number
  minimumUSD: number
  /** Asks for the earlier weeks; absent on the last page. */
  nextBefore?: string
}

export interface RewardMilestone {
  id: string
  type: string
  threshold: number
  bonus: number
}

/** The rules by which the server grants digital rewards. */
export interface RewardRules {
  minWithdrawalUSD: number
  rates: Record<RewardActivity, number>
  dailyHostCap: number
  weeklyCaps: Record<RewardActivity, number>
  signupBonus: number
  weeklyStreakBonus: number
  weeklyStreakThreshold: number
  milestones: readonly RewardMilestone[]
}

/** A digital reward is never worth less, in dollars. */
export const LOWEST_REWARD_PRICE = 0.4

/** The rules of the program; a page shows them for whatever the server leaves unsaid. */
export const STANDARD_REWARD_RULES: Omit<RewardRules, 'milestones'> = {
  minWithdrawalUSD: 100,
  rates: { host: 1, invite: 0.25, attend: 0.1 },
  dailyHostCap: 3,
  weeklyCaps: { host: 21, invite: 50, attend: 35 },
  signupBonus: 10,
  weeklyStreakBonus: 0.5,
  weeklyStreakThreshold: 5,
}

/** How many actions of a kind earn its badges, from level 1 to 5. */
export const BADGE_THRESHOLDS: readonly number[] = [1, 10, 50, 100, 250]

/** The badges of each kind, by level. They are names, and the same in every language. */
export const BADGE_NAMES: Record<RewardActivity, readonly string[]> = {
  host: ['Mic Check', 'Not a Lurker', 'In Charge', 'Calls the Shots', 'Closes Live'],
  invite: ['Not Talking to Myself', 'Brought Friends', 'Brought Humans', 'Crowd Builder', 'Fills Rooms'],
  attend: ['Showed Up', 'Still Showing Up', 'Actually Listening', 'Taking Notes', 'In It to Win It'],
}
