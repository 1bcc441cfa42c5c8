import type { FastifyRequest } from 'fastify'
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import type { PayoutRun } from '@protocol/partners/payouts'
import { utcDayOf } from '@protocol/utcDays'
import { formatInEnglish } from '@/lib/minorUnits'
import { USERS } from '../../accounts/users/users'
import { Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { syncPrice } from '../rewards/rewardPrice'
import { matureCommissions } from './customerPayments'
import { completePayout, failPayout, IS_OPEN, missRun, PAYOUTS, type StoredPayout } from './payouts'
import { alertAbout, mailLateOperators } from './systemAlerts'

/**
 * With the switch "payouts.paused", people can look at the program, but nothing can be requested
 * or sent.
 */
export const arePayoutsEnabled = ({ faults }: Platform): boolean => !faults.switched('payouts.paused')

export function needPayoutsEnabled(platform: Platform) {
  if (!arePayoutsEnabled(platform)) throw new Refusal(409, 'Scheduled payout requests are paused.')
}

/**
 * Simulates the payment services, which answer a day later. The switch "payouts.outcome" sets
 * another `outcome`.
 */
function hearFromService(
  platform: Platform,
  { id, ownerId, valueCents, requestedAt }: StoredPayout,
  { payDate }: PayoutRun,
) {
  const status = platform.faults.switched('payouts.outcome')?.outcome
  const data = { payoutId: id, valueCents }
  const payout = `The payout of ${formatInEnglish(valueCents, 'USD')} requested on ${requestedAt.slice(0, 10)}`
  if (status === 'reconciliation_required') {
    platform.records.of(PAYOUTS).update(id, { status })
    alertAbout(
      platform,
      ownerId,
      'payout_unconfirmed',
      `${payout} was not confirmed. Settle it in Payout runs.`,
      data,
    )
  } else if (status === 'failed') {
    failPayout(platform, id)
    alertAbout(
      platform,
      ownerId,
      'payout_failed',
      `${payout} could not be sent and is back in the balance.`,
      data,
    )
  } else completePayout(platform, id, { completedAt: new Date(payDate).toISOString() })
}

/**
 * Whether a payout has to wait because staff have closed the account, even if it was approved
 * before.
 */
export const isPayoutHeld = ({ records }: Platform, { status, ownerId }: StoredPayout): boolean =>
  status === 'pending' && !!records.of(USERS).get(ownerId ?? '')?.staffBlock

function movePayoutOn(platform: Platform, payout: StoredPayout) {
  const { id, run, status, approvedAt } = payout
  const today = utcDayOf(platform.clock.now())
  if (!run || run.payDate > today || status === 'reconciliation_required') return
  const isDayOver = run.payDate < today
  if (!approvedAt || isPayoutHeld(platform, payout)) {
    if (isDayOver) missRun(platform, payout)
    return
  }
  if (status === 'pending')
    platform.records.of(PAYOUTS).update(id, { status: 'processing', submittedAt: platform.clock.isoNow() })
  if (isDayOver) hearFromService(platform, payout, run)
}

/**
 * Updates the ledger with everything that has become due. Every route that shows money calls this
 * first.
 */
export function catchUp(platform: Platform) {
  platform.records.transaction(() => {
    matureCommissions(platform)
    const open = platform.records.of(PAYOUTS).list({ status: IS_OPEN })
    if (open.length === 0 || !arePayoutsEnabled(platform)) return
    for (const payout of open) movePayoutOn(platform, payout)
  })
}

/**
 * Runs at midnight, and shortly after a start: the platform may have been off at midnight. So payees
 * and staff hear of missed payout days and failed deletions even if nobody opens a page.
 */
export function catchUpDaily(platform: Platform) {
  const { clock, events } = platform
  let callOff = () => {}
  const arrange = (afterMs = DAY_MS - (clock.now() % DAY_MS)) => {
    callOff()
    callOff = clock.after(afterMs, () => {
      arrange()
      syncPrice(platform)
      catchUp(platform)
      platform.records.transaction(() => mailLateOperators(platform))
    })
  }
  arrange(MINUTE_MS)
  events.on('platform.reset', () => arrange())
}

/**
 * The signed-in person, with an updated ledger. Earnings belong to the person, not to their
 * workspace.
 */
export function needEarner(platform: Platform, request: FastifyRequest) {
  const { user } = platform.callers.need(request)
  catchUp(platform)
  return user
}
