/*
 * Serves users' digital rewards over HTTP: the rules and price, balance, weekly history,
 * transactions and withdrawals. The reading routes assemble their answers from the ledger, the
 * weekly tallies, the achievements and the payouts. A new withdrawal is checked and valued by
 * withdraw, turned into a payout by requestPayout and then shown in the form that the withdrawals
 * list uses. Amounts are hundredths in the ledger and are converted to units for the answers.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { isRallyWallet, MINIMUM_PAYOUT_CENTS, rewardsValueCents } from '@protocol/partners/payouts'
import type { WeeklyRewardsPage } from '@protocol/partners/rewards'
import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { USERS } from '../../accounts/users/users'
import { bodyOf, type Fields, queryOf } from '../../ground/http/fields'
import { badRequest } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { needEarner, needPayoutsEnabled } from '../ledger/catchUp'
import { balanceOf, lifetimeOf, toHundredths, toUnits } from '../ledger/ledger'
import { weekOf } from '../ledger/payoutCalendar'
import { PAYOUTS, requestPayout } from '../ledger/payouts'
import { affiliateOf } from '../referrals/affiliates'
import { achievementsOf, listWeeks, openMilestones, REWARD_RULES } from './grants'
import { priceOf } from './rewardPrice'
import { listTransactions, showWithdrawal } from './transactions'

const WEEKS_A_PAGE = 12
/**
 * Both the default and the usual ceiling of limitOf, which turns 0 into 1, 7.9 into 7 and 1000
 * into 200.
 */
const LONGEST_LIST = 200

/** The `limit` of a request, within reason. */
export const limitOf = (request: FastifyRequest, longest = LONGEST_LIST): number =>
  Math.min(longest, Math.max(1, Math.floor(queryOf(request).number('limit') ?? LONGEST_LIST)))

/** A user's digital rewards in units, with the counts behind their badges. */
export function rewardsBalanceOf(platform: Platform, userId: string) {
  const balance = balanceOf(platform, userId, 'studio')
  const { counts, milestones } = achievementsOf(platform, userId)
  return {
    availableBalance: toUnits(balance.available),
    pendingBalance: toUnits(balance.maturing),
    totalEarned: toUnits(lifetimeOf(balance)),
    totalWithdrawn: toUnits(balance.paid),
    lifetimeHostCount: counts.host,
    lifetimeInviteCount: counts.invite,
    lifetimeAttendCount: counts.attend,
    earnedMilestones: milestones,
  }
}

function summaryOf(platform: Platform, userId: string) {
  const { minWithdrawalUSD, weeklyStreakThreshold, weeklyStreakBonus } = REWARD_RULES
  // The newest week on record may be an old one. It only counts if it is the current week;
  // otherwise the weekly figures are zero.
  const week = listWeeks(platform, userId, 1).find(({ _id }) => _id === weekOf(platform.clock.now()))
  // Closest means the smallest missing share, not the smallest number: 20 missing of 50 (0.4)
  // comes ahead of 15 missing of 25 (0.6). Once no milestone is open, this is undefined.
  const [closestMilestone] = openMilestones(platform, userId)
    .filter(({ remaining }) => remaining > 0)
    .toSorted((one, other) => one.remaining / one.threshold - other.remaining / other.threshold)
  return {
    balance: {
      ...rewardsBalanceOf(platform, userId),
      weeklyHostCount: week?.hosted ?? 0,
      weeklyTokensEarned: week?.rewards ?? 0,
      weeklyStreakClaimed: Boolean(week?.streakRewards),
    },
    tokenPrice: priceOf(platform).price,
    minWithdrawalUSD,
    closestMilestone,
    weeklyStreakThreshold,
    weeklyStreakBonus,
    badges: achievementsOf(platform, userId).badges,
  }
}

function weeklyPageOf(platform: Platform, userId: string, before: string): WeeklyRewardsPage {
  // Asks for one week more than a page holds to learn whether another page exists. With 13 found,
  // the start of the twelfth goes out as nextBefore, and the next request continues before it.
  const weeks = listWeeks(platform, userId, WEEKS_A_PAGE + 1, before || undefined)
  return {
    weeks: weeks.slice(0, WEEKS_A_PAGE),
    weekStart: weekOf(platform.clock.now()),
    available: toUnits(balanceOf(platform, userId, 'studio').available),
    rate: priceOf(platform).price,
    minimumUSD: REWARD_RULES.minWithdrawalUSD,
    nextBefore: weeks.length > WEEKS_A_PAGE ? weeks[WEEKS_A_PAGE - 1]?._id : undefined,
  }
}

/**
 * A payout counts only when completed, so repeated requests to a new wallet keep being announced
 * until one completes or the wallet becomes the affiliate's own.
 */
const hasUsedWallet = (platform: Platform, ownerId: string, wallet: string): boolean =>
  affiliateOf(platform, ownerId).wallet === wallet ||
  platform.records.of(PAYOUTS).find({ ownerId, destination: wallet, status: 'completed' }) !== null

function withdraw(platform: Platform, userId: string, body: Fields) {
  needPayoutsEnabled(platform)
  // A missing amount becomes 0 and is refused below. From here on the rounded hundredths are used,
  // so that the value checked belongs to the amount that is requested.
  const amount = toHundredths(body.number('amount') ?? 0)
  if (!Number.isSafeInteger(amount) || amount <= 0) throw badRequest('Please enter a valid amount')
  // Uses the platform's own current price; the request supplies only the amount and the wallet.
  const valueCents = rewardsValueCents(toUnits(amount), priceOf(platform).price)
  if (valueCents < MINIMUM_PAYOUT_CENTS) throw badRequest('A payout needs at least $100.')
  const destination = body.text('walletAddress').trim()
  if (!isRallyWallet(destination)) throw badRequest('Enter a valid Rally wallet address.')
  // Asked before requestPayout, so that the new payout can't affect the answer.
  const isNewWallet = !hasUsedWallet(platform, userId, destination)
  const terms = { program: 'studio', method: 'rally', feeCents: null } as const
  const payout = requestPayout(platform, userId, { ...terms, amount, valueCents, destination })
  // The owner is told, because somebody else may have used an open session to enter this wallet.
  if (isNewWallet)
    sendSecurityNotice(platform, platform.records.of(USERS).need(userId), {
      subject: 'Your rewards go to a new wallet',
      lines: [`A payout of your rewards to ${destination} has been requested.`],
    })
  return payout
}

/** What users read of their own digital rewards, and their withdrawals. */
export function rewardRoutes(api: FastifyInstance, platform: Platform) {
  const userOf = (request: FastifyRequest) => needEarner(platform, request).id

  api.get('/rewards/config', (request) => {
    platform.callers.need(request)
    const { price, updatedAt } = priceOf(platform)
    // The rules come last, so a rule with the name of an earlier field would replace it.
    return { success: true, tokenPrice: price, tokenPriceUpdatedAt: updatedAt, ...REWARD_RULES }
  })

  api.get('/rewards/balance', (request) => summaryOf(platform, userOf(request)))

  api.get('/rewards/weekly', (request) =>
    weeklyPageOf(platform, userOf(request), queryOf(request).text('before')),
  )

  api.get('/rewards/transactions', (request) => ({
    transactions: listTransactions(platform, userOf(request), limitOf(request)),
  }))

  api.get('/rewards/withdrawals', (request) => {
    // Payouts of the referral program lie in the same records and are left out here.
    const own = { ownerId: userOf(request), program: 'studio' } as const
    const payouts = platform.records.of(PAYOUTS).list(own, { descending: true, limit: LONGEST_LIST })
    return { requests: payouts.map(showWithdrawal) }
  })

  api.post('/rewards/withdrawals', (request) => ({
    success: true,
    request: showWithdrawal(withdraw(platform, userOf(request), bodyOf(request))),
  }))
}
