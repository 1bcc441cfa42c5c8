import type { FastifyRequest } from 'fastify'
import { formatInEnglish } from '@/lib/minorUnits'
import { utcDayOf } from '@protocol/utcDays'
import type { PayoutRun } from '@protocol/partners/payouts'
import { USERS } from '../../accounts/users/users'
import { Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { matureCommissions } from './customerPayments'
import { DAY_MS } from './payoutCalendar'
import { completePayout, failPayout, IS_OPEN, missRun, PAYOUTS, type StoredPayout } from './payouts'
import { syncPrice } from '../rewards/rewardPrice'
import { alertAbout, mailLateOperators } from './systemAlerts'

/** The switch "payouts.paused" makes the programme a preview: nothing is requested, nothing is sent. */
export const arePayoutsEnabled = ({ faults }: Platform): boolean => !faults.switched('payouts.paused')

export function needPayoutsEnabled(platform: Platform) {
  if (!arePayoutsEnabled(platform)) throw new Refusal(409, 'Scheduled payout requests are paused.')
}

/** Stands in for the payment services, which answer the day after. The switch "payouts.outcome" names another `outcome`. */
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

/** Whatever staff approved before they closed an account waits until they have decided about that. */
export const isHeld = ({ records }: Platform, { status, ownerId }: StoredPayout): boolean =>
  status === 'pending' && !!records.of(USERS).get(ownerId ?? '')?.staffBlock

function movePayoutOn(platform: Platform, payout: StoredPayout) {
  const { id, run, status, approvedAt } = payout
  const today = utcDayOf(platform.clock.now())
  if (!run || run.payDate > today || status === 'reconciliation_required') return
  const isDayOver = run.payDate < today
  if (!approvedAt || isHeld(platform, payout)) {
    if (isDayOver) missRun(platform, payout)
    return
  }
  if (status === 'pending')
    platform.records.of(PAYOUTS).update(id, { status: 'processing', submittedAt: platform.clock.isoNow() })
  if (isDayOver) hearFromService(platform, payout, run)
}

/** Books what time has brought since the ledger was last read. Every route that shows money calls it first. */
export function catchUp(platform: Platform) {
  platform.records.together(() => {
    matureCommissions(platform)
    const open = platform.records.of(PAYOUTS).list({ status: IS_OPEN })
    if (open.length === 0 || !arePayoutsEnabled(platform)) return
    for (const payout of open) movePayoutOn(platform, payout)
  })
}

/** Payees and staff hear of each payout day when it is over, also while nobody looks, and of failed deletions. */
export function catchUpDaily(platform: Platform) {
  const { clock, events } = platform
  let callOff = () => {}
  const arrange = () => {
    callOff()
    callOff = clock.after(DAY_MS - (clock.now() % DAY_MS), () => {
      arrange()
      syncPrice(platform)
      catchUp(platform)
      platform.records.together(() => mailLateOperators(platform))
    })
  }
  arrange()
  events.on('platform.reset', arrange)
}

/** The signed-in person, with the ledger up to date. What they earn is theirs, not their workspace's. */
export function needEarner(platform: Platform, request: FastifyRequest) {
  const { user } = platform.callers.need(request)
  catchUp(platform)
  return user
}
