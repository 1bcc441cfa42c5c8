/*
 * Serves the staff side of digital rewards: deciding on withdrawals, syncing the price, adjusting
 * a user's rewards, and the lists that the administration reads. Changes go through staffRoutes,
 * where each handler returns its answer as data together with an audit entry. A withdrawal must
 * pass needWithdrawal before either decision, and the ledger functions then settle it. The entity
 * lists are registered on the API itself, so they check the caller on their own.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { cutText } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { USERS } from '../../accounts/users/users'
import type { Fields } from '../../ground/http/fields'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import type { Platform } from '../../platform'
import { isOwnGift, needNotOwnGift } from '../../staff/guard/needNotOwnGift'
import { hasStaffRight, needOthers, needStaff } from '../../staff/guard/staffRights'
import { type StaffCall, staffRoutes } from '../../staff/guard/staffRoutes'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { catchUp, isPayoutHeld, needEarner } from '../ledger/catchUp'
import { BALANCES, toHundredths, toUnits } from '../ledger/ledger'
import { completePayout, IS_OPEN, PAYOUTS, rejectPayout, type StoredPayout } from '../ledger/payouts'
import { grant, REWARDS_PATH } from './grants'
import { syncPrice } from './rewardPrice'
import { limitOf, rewardsBalanceOf } from './rewardRoutes'
import { listTransactions, showWithdrawal } from './transactions'

const LONGEST_NOTE = 500
const LARGEST_ADJUSTMENT = 1_000_000
const HISTORY_LENGTH = 200
const LONGEST_LOG = 5_000

/**
 * Cuts a longer text to the limit instead of refusing it.
 */
const noteOf = (body: Fields, name: string) => cutText(body.text(name), LONGEST_NOTE)

/** Every open request, however old, and the latest that have ended. */
function listWithdrawals(platform: Platform, readerId: string) {
  // Runs before the payouts are read, so that the list shows the state it leaves behind.
  catchUp(platform)
  const payouts = platform.records.of(PAYOUTS)
  const ended = payouts.list(
    { program: 'studio', status: oneOf(['completed', 'rejected', 'failed']) },
    { orderBy: 'processedAt', descending: true, limit: HISTORY_LENGTH },
  )
  // Open requests come first and have no limit; only the ended ones stop at HISTORY_LENGTH,
  // counted from the latest processedAt.
  return [...payouts.list({ program: 'studio', status: IS_OPEN }), ...ended].map((payout) => {
    const user = platform.records.of(USERS).get(payout.ownerId ?? '')
    const userId = user && { name: user.name, email: user.email }
    // Either time is enough: a payout counts as in a run once it is approved, even before it is
    // submitted.
    const isInRun = Boolean(payout.approvedAt ?? payout.submittedAt)
    const forStaff = {
      isOwn: payout.ownerId === readerId,
      isOwnGift: !payout.processedAt && isOwnGift(platform, readerId, payout),
      isInRun,
      isHeld: isPayoutHeld(platform, payout),
    }
    return { ...showWithdrawal(payout), userId, ...forStaff }
  })
}

function adjust(platform: Platform, { staff, body }: StaffCall) {
  const user = platform.records.of(USERS).need(body.text('userId'))
  // Comes before anything is booked: staff can't adjust their own rewards.
  needOthers(staff, user.id)
  // The amount goes through hundredths and back, so the limit, the ledger and the notice all work
  // with the same figure. A missing amount becomes 0 and is refused below.
  const units = toUnits(toHundredths(body.number('amount') ?? 0))
  // The sign gives the direction, so the limit applies to the absolute value: -1,000,000 and
  // 1,000,000 both pass, and anything beyond is refused.
  if (units === 0 || Math.abs(units) > LARGEST_ADJUSTMENT) throw badRequest('Please enter a valid amount')
  // Trimming comes after the cut, so a reason of nothing but spaces ends up empty and is refused.
  // The user reads this note in the notification, too.
  const note = noteOf(body, 'reason').trim()
  if (!note) throw badRequest('Please provide a reason')
  grant(platform, user.id, 'adjustment', units, { note, staffId: staff.user.id })
  notify(platform, user.id, {
    type: 'rewards_adjusted',
    title: units < 0 ? text('Digital Rewards were taken back') : text('You were given Digital Rewards'),
    message: `${Math.abs(units)} · ${note}`,
    actionUrl: REWARDS_PATH,
  })
  // This is the audit entry, which the route passes on as it is.
  return { entityType: 'user', entityLabel: user.email, summary: `Adjusted rewards by ${units}: ${note}` }
}

/**
 * Lists that the administration requests as entities. Staff get everybody's rows, others only their
 * own.
 */
function entityLists(api: FastifyInstance, platform: Platform) {
  const { records } = platform
  // Null stands for everybody, and an id limits the rows to that user. Callers must keep the two
  // apart, since a null that reaches a query lifts the owner filter.
  const scopeOf = (request: FastifyRequest) => {
    const user = needEarner(platform, request)
    return hasStaffRight(user, 'read') ? null : user.id
  }

  api.get('/entities/token-transaction', (request) =>
    listTransactions(platform, scopeOf(request), limitOf(request, LONGEST_LOG)),
  )

  api.get('/entities/user-token-balance', (request) => {
    const userId = scopeOf(request)
    // Spreading null adds no field, so for staff the condition is the program alone.
    const balances = records.of(BALANCES).list({ program: 'studio', ...(userId && { ownerId: userId }) })
    // The stored balances only decide whose rows appear; the figures come from rewardsBalanceOf.
    return balances.map(({ id, ownerId }) => ({
      id,
      userId: ownerId,
      ...rewardsBalanceOf(platform, ownerId ?? ''),
    }))
  })

  api.get('/admin/users', (request) => {
    // Unlike the two lists above, this one has no narrower answer for other users, so it requires
    // the staff right outright.
    needStaff(platform, request, 'read')
    const users = records.of(USERS).list()
    return {
      data: users.map(({ id, name, email, adminRole }) => ({ id, name, email, role: adminRole || 'user' })),
    }
  })
}

/** How staff run digital rewards: the price, withdrawals and adjustments. */
export function rewardsAdminRoutes(api: FastifyInstance, platform: Platform) {
  const staff = staffRoutes(api, platform, { base: '/admin/rewards', isFlat: true })
  // Returns the id only of a payout that may still be decided. Both decisions call it first,
  // because nothing may be settled before these checks have passed.
  const needWithdrawal = ({ staff: decider, param }: StaffCall) => {
    catchUp(platform)
    const { id, ownerId, program, submittedAt, processedAt } = platform.records.of(PAYOUTS).need(param('id'))
    // A payout of another program gets the same answer as an unknown page, so these routes handle
    // digital rewards only.
    if (program !== 'studio') throw notFound()
    needOthers(decider, ownerId)
    // Only the payment service knows the result now. If it leaves a payout unconfirmed, staff
    // settle it in Payout runs.
    if (submittedAt && !processedAt) throw new Refusal(409, 'This payout is already on its way.')
    return id
  }
  const decided = (verb: string, payout: StoredPayout) => {
    // An empty processor note falls through to the rejection reason, which `??` would not allow.
    const note = payout.processorNotes || payout.rejectionReason
    const done = `${verb} a withdrawal of ${toUnits(payout.amount)} digital rewards`
    return {
      data: { request: showWithdrawal(payout) },
      audit: {
        entityType: 'payout',
        entityLabel: platform.records.of(USERS).get(payout.ownerId ?? '')?.email ?? payout.id,
        summary: note ? `${done}: ${note}` : done,
      },
    }
  }

  staff.read('/withdrawals', (call) => ({ requests: listWithdrawals(platform, call.staff.user.id) }))

  staff.change(
    'POST',
    '/withdrawals/:id/approve',
    { action: 'platform.rewards.withdrawal.approve' },
    (call) => {
      const id = needWithdrawal(call)
      // Approval has this further condition: staff may not pay out what they gave themselves. It
      // reads the payout again by the id that needWithdrawal has just cleared.
      needNotOwnGift(platform, call.staff, platform.records.of(PAYOUTS).need(id))
      const processorNotes = noteOf(call.body, 'processorNotes')
      return decided('Approved', completePayout(platform, id, { processorNotes }))
    },
  )

  // Arguments are evaluated from left to right, so needWithdrawal refuses before rejectPayout is
  // entered.
  staff.change('POST', '/withdrawals/:id/reject', { action: 'platform.rewards.withdrawal.reject' }, (call) =>
    decided('Rejected', rejectPayout(platform, needWithdrawal(call), noteOf(call.body, 'rejectionReason'))),
  )

  staff.change('POST', '/sync-price', { action: 'platform.rewards.price.sync' }, () => {
    const data = syncPrice(platform)
    const audit = {
      entityType: 'rewards',
      entityLabel: 'Digital reward price',
      summary: `Synced to $${data.price.toFixed(2)}`,
    }
    // A sync that changed nothing still answers with the price, but leaves no audit entry.
    return { data, audit: data.updated ? audit : null }
  })

  staff.change('POST', '/adjust', { action: 'platform.rewards.adjust' }, (call) => ({
    data: {},
    audit: adjust(platform, call),
  }))

  entityLists(api, platform)
}
