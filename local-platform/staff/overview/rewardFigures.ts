import { numberOf, textOf } from '@protocol/fields'
import { noneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { startOfToday } from './usage'

const TRANSACTIONS = entityKind('token-transaction')
const BALANCES = entityKind('user-token-balance')
const MOST_TRANSACTIONS = 20

/** The digital rewards that were issued today and this month. */
export function countIssuedRewards(platform: Platform) {
  const today = startOfToday(platform)
  const monthStart = `${today.slice(0, 8)}01`
  const ofMonth = platform.records
    .of(TRANSACTIONS)
    .list({ ownerId: noneOf([null]), status: noneOf(['rejected']) })
    .filter(({ createdAt }) => createdAt >= monthStart)
  const ofToday = ofMonth.filter(({ createdAt }) => createdAt >= today)
  const issued = (some: typeof ofMonth) =>
    Math.round(some.reduce((sum, one) => sum + Math.max(0, numberOf(one.tokensAmount)), 0) * 100) / 100
  return { today: issued(ofToday), todayTransactions: ofToday.length, month: issued(ofMonth) }
}

/** The balance of a user and their newest transactions. */
export function readRewardsOf({ records }: Platform, ownerId: string) {
  const balance = records.of(BALANCES).find({ ownerId })
  const newest = records.of(TRANSACTIONS).list({ ownerId }, { descending: true, limit: MOST_TRANSACTIONS })
  return {
    tokenBalance: {
      availableBalance: numberOf(balance?.availableBalance),
      totalEarned: numberOf(balance?.totalEarned),
    },
    recentTokenActivity: newest.map(({ id, actionType, createdAt, tokensAmount }) => ({
      id,
      actionType: textOf(actionType),
      createdAt,
      tokensAmount: numberOf(tokensAmount),
    })),
  }
}
