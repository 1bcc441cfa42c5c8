import { type AnyRecord, firstField, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import type { RewardMilestone } from '@protocol/partners/rewards'
import { toSnakeCase } from '@protocol/recordKeys'

/** A field in either spelling, else under one of its older names. */
const field = (record: AnyRecord, name: string, ...others: string[]) =>
  firstField(record, name, toSnakeCase(name), ...others)

/** One user's digital rewards; whatever the record lacks counts as nothing. */
export function normalizeRewardsBalance(raw?: unknown) {
  const record = recordOf(raw)
  const number = (name: string) => numberOf(field(record, name))
  return {
    availableBalance: number('availableBalance'),
    pendingBalance: number('pendingBalance'),
    totalEarned: number('totalEarned'),
    totalWithdrawn: number('totalWithdrawn'),
    weeklyHostCount: number('weeklyHostCount'),
    weeklyTokensEarned: number('weeklyTokensEarned'),
    weeklyStreakClaimed: field(record, 'weeklyStreakClaimed') === true,
    earnedMilestones: listOf(field(record, 'earnedMilestones')).map(textOf),
    lifetimeCounts: {
      host: number('lifetimeHostCount'),
      invite: number('lifetimeInviteCount'),
      attend: number('lifetimeAttendCount'),
    },
  }
}

export type RewardsBalance = ReturnType<typeof normalizeRewardsBalance>

export const EMPTY_REWARDS_BALANCE: RewardsBalance = normalizeRewardsBalance()

export interface EarnedBadge {
  /** The kind and the level: "host_3". */
  badgeId: string
  earnedAt: string
}

/** What the Studio shows of somebody's digital rewards. */
export interface RewardsSummary {
  balance: RewardsBalance
  tokenPrice?: number
  minWithdrawalUSD?: number
  closestMilestone?: RewardMilestone & { remaining: number }
  weeklyStreakThreshold?: number
  weeklyStreakBonus?: number
  badges: EarnedBadge[]
}

export const readSummary = (answer: AnyRecord): RewardsSummary => ({
  ...answer,
  balance: normalizeRewardsBalance(answer.balance),
  badges: listOf(answer.badges)
    .map(recordOf)
    .map((badge) => ({
      badgeId: textOf(field(badge, 'badgeId')),
      earnedAt: textOf(field(badge, 'earnedAt')),
    })),
})

/** One grant, withdrawal or adjustment; what leaves the balance is negative. */
export function readTransaction(raw: unknown) {
  const record = recordOf(raw)
  return {
    id: textOf(firstField(record, '_id', 'id')),
    userId: textOf(field(record, 'userId')),
    actionType: textOf(field(record, 'actionType')),
    description: textOf(record.description),
    tokensAmount: numberOf(field(record, 'tokensAmount', 'amount')),
    status: textOf(record.status),
    eventId: textOf(field(record, 'eventId')),
    createdAt: textOf(field(record, 'createdAt', 'created_date')),
  }
}

export type TokenTransaction = ReturnType<typeof readTransaction>

/** One withdrawal request. Only the staff's list names who made it. */
export function readWithdrawal(raw: unknown) {
  const record = recordOf(raw)
  const user = recordOf(record.userId)
  return {
    id: textOf(record._id),
    userLabel: textOf(user.name) || textOf(user.email),
    /** The reader's own, which other staff decide. */
    isOwn: record.isOwn === true,
    /** The reader has given these rewards, and leaves the approval to a colleague. */
    isOwnGift: record.isOwnGift === true,
    /** Approved for a payout run, which pays it. */
    isInRun: record.isInRun === true,
    /** A colleague has paused or disabled the account since. */
    isHeld: record.isHeld === true,
    tokensRequested: numberOf(field(record, 'tokensRequested')),
    usdValueAtRequest: numberOf(field(record, 'usdValueAtRequest')),
    walletAddress: textOf(field(record, 'walletAddress')),
    status: textOf(record.status),
    requestedAt: textOf(field(record, 'requestedAt', 'createdAt')),
    processedAt: textOf(record.processedAt),
  }
}

export type RewardWithdrawal = ReturnType<typeof readWithdrawal>

export const isOpenWithdrawal = ({ status }: RewardWithdrawal): boolean =>
  status === 'pending' || status === 'processing'
