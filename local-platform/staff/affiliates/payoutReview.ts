import { choiceOf, cutText } from '@protocol/fields'
import {
  LONGEST_REASON,
  type PayoutReviewRow,
  type RallyPayout,
  REVIEW_ACTIONS,
  type ReviewAction,
  SETTLE_ACTIONS,
} from '@protocol/partners/affiliateAdmin'
import type { PayoutProgram, PayoutStatus } from '@protocol/partners/payouts'
import { text } from '@/lib/language/text'
import { formatInEnglish } from '@/lib/minorUnits'
import type { Fields } from '../../ground/http/fields'
import { badRequest, notFound, Refusal } from '../../ground/refusal'
import { isPayoutHeld, needPayoutsEnabled } from '../../partners/ledger/catchUp'
import { toUnits } from '../../partners/ledger/ledger'
import { runFor } from '../../partners/ledger/payoutCalendar'
import {
  completePayout,
  failPayout,
  IS_OPEN,
  missedPayDateOf,
  PAYOUTS,
  rejectPayout,
  type StoredPayout,
} from '../../partners/ledger/payouts'
import { AFFILIATES } from '../../partners/referrals/affiliates'
import { priceOf } from '../../partners/rewards/rewardPrice'
import type { Platform } from '../../platform'
import { needNotOwnGift } from '../guard/needNotOwnGift'
import { needOthers } from '../guard/staffRights'
import type { StaffCall, StaffRoutes } from '../guard/staffRoutes'
import { accountNameOf, auditNoteOn, needReason } from './auditWords'

const LONGEST_TRANSACTION_ID = 200
const QUEUE_STATUSES = ['pending', 'processing', 'completed', 'reconciliation_required'] as const

const taxFormOf = ({ records }: Platform, { ownerId, method }: StoredPayout) =>
  method === 'paypal' ? records.of(AFFILIATES).find({ ownerId })?.tax : undefined

/** The open requests of a program, oldest first, for a member of staff. */
export const listReviewRows = (
  platform: Platform,
  program: PayoutProgram,
  readerId: string,
): PayoutReviewRow[] =>
  platform.records
    .of(PAYOUTS)
    .list({ program, status: IS_OPEN })
    .map((payout) => {
      const { id, amount, method, requestedAt, run, approvedAt, submittedAt, inReport, reviewHold } = payout
      const member = accountNameOf(platform, payout.ownerId)
      const tax = taxFormOf(platform, payout)
      return {
        _id: id,
        isOwn: payout.ownerId === readerId,
        member: member?.name || member?.email,
        ...(program === 'studio' ? { units: toUnits(amount) } : { amountCents: amount }),
        method,
        requestedAt,
        runDate: run?.runDate,
        payDate: run?.payDate,
        approvedAt,
        isHeld: isPayoutHeld(platform, payout),
        submittedAt,
        inReport,
        isUnconfirmed: payout.status === 'reconciliation_required',
        taxFormUploadedAt: tax?.uploadedAt,
        taxFormCheckedAt: tax?.checkedAt,
        reviewHold,
        owedCents: reviewHold && payout.reserved,
        missedPayDate: missedPayDateOf(payout),
      }
    })

/**
 * The status in the list of payouts that are sent by hand. Only "pending" ones can be sent: not
 * those that a run will pay, or that a refund has changed.
 */
function queueStatusOf({ status, reviewHold, approvedAt }: StoredPayout): PayoutStatus {
  if (status !== 'pending') return status
  if (reviewHold) return 'reconciliation_required'
  return approvedAt ? 'processing' : 'pending'
}

/**
 * The amount in Rally at today's price. For payouts that were sent by hand, the amount that was
 * sent.
 */
function rallyAmountOf(platform: Platform, { reserved, processedAt, actualRallySent }: StoredPayout) {
  if (processedAt) return actualRallySent
  return Number((reserved / 100 / priceOf(platform).price).toFixed(4))
}

function showRallyPayout(platform: Platform, payout: StoredPayout, readerId: string): RallyPayout {
  const account = accountNameOf(platform, payout.ownerId)
  return {
    _id: payout.id,
    isOwn: payout.ownerId === readerId,
    affiliateName: account?.name,
    affiliateEmail: account?.email,
    // After a refund only this much is still owed.
    usdAmountCents: payout.reserved,
    suggestedRallyAmount: rallyAmountOf(platform, payout),
    walletAddress: payout.destination,
    status: queueStatusOf(payout),
    isHeld: isPayoutHeld(platform, payout),
    isInRun: Boolean(payout.approvedAt && !payout.submittedAt && !payout.inReport && !payout.processedAt),
    isChangedByRefund: Boolean(payout.reviewHold && !payout.processedAt),
    createdAt: payout.requestedAt,
  }
}

function needOpen({ records }: Platform, { staff, param }: StaffCall, program: string): StoredPayout {
  const payout = records.of(PAYOUTS).need(param('id'))
  if (payout.program !== program) throw notFound()
  needOthers(staff, payout.ownerId)
  if (payout.processedAt) throw new Refusal(409, text('This request has already been processed.'))
  return payout
}

function needUnconfirmed(platform: Platform, call: StaffCall, program: string): StoredPayout {
  const payout = needOpen(platform, call, program)
  if (payout.status !== 'reconciliation_required')
    throw new Refusal(409, text('Only an unconfirmed payout can be settled by hand.'))
  return payout
}

function needConfirmedUnsent(body: Fields) {
  if (!body.flag('confirmedUnsent')) throw badRequest(text('Confirm that this payout was never sent.'))
}

/** A request that staff can still decide. Once it is with the payment service, a second decision could pay it twice. */
function needUndecided(platform: Platform, call: StaffCall, program: string): StoredPayout {
  const payout = needOpen(platform, call, program)
  if (payout.submittedAt || payout.inReport)
    throw new Refusal(409, text('This payout is already on its way.'))
  return payout
}

/** Each decision returns a description for the audit log, or null if nothing had to be changed. */
const REVIEWS: Record<
  ReviewAction,
  (platform: Platform, payout: StoredPayout, body: Fields) => string | null
> = {
  carry({ records, clock }, { id, program, method, run }, body) {
    if (run) return null
    if (method !== 'rally') throw new Refusal(409, text('Only Rally payouts can be added to a run.'))
    needConfirmedUnsent(body)
    // The request belonged to no run before, so it has missed no pay date.
    const next = { run: runFor(program, clock.now()), missedPayDate: '' }
    records.of(PAYOUTS).update(id, { ...next, approvedAt: undefined })
    return 'Added to the upcoming run'
  },
  approve(platform, payout, body) {
    if (payout.approvedAt) return null
    if (!payout.run) throw new Refusal(409, text('Add this request to a run first.'))
    if (payout.reviewHold)
      throw new Refusal(409, text('A refund changed this payout. It can only be rejected.'))
    if (payout.method === 'paypal' && !taxFormOf(platform, payout)?.checkedAt)
      throw new Refusal(409, text('Check the tax form before approving this payout.'))
    // The request was also in a list for sending by hand, so staff must confirm that nobody has
    // sent it.
    if (payout.method === 'rally') needConfirmedUnsent(body)
    platform.records.of(PAYOUTS).update(payout.id, { approvedAt: platform.clock.isoNow() })
    return 'Approved'
  },
  undo({ records }, { id, approvedAt }) {
    if (!approvedAt) return null
    records.of(PAYOUTS).update(id, { approvedAt: undefined })
    return 'Approval withdrawn'
  },
  reject(platform, { id }, body) {
    const reason = needReason(body)
    rejectPayout(platform, id, reason)
    return `Rejected (${reason})`
  },
  confirm(platform, { id }) {
    completePayout(platform, id)
    return 'Unconfirmed payout marked as paid'
  },
  release(platform, { id }, body) {
    needConfirmedUnsent(body)
    failPayout(platform, id)
    return 'Unconfirmed payout returned to the balance'
  },
}

function readReceipt(body: Fields) {
  const actualRallySent = body.number('actualRallySent') ?? 0
  const transactionId = cutText(body.text('transactionId').trim(), LONGEST_TRANSACTION_ID)
  if (actualRallySent <= 0 || !transactionId)
    throw badRequest('Enter the Rally amount and transaction ID before completing this payout.')
  return {
    actualRallySent,
    transactionId,
    processorNotes: cutText(body.text('notes').trim(), LONGEST_REASON),
  }
}

/** How staff decide payout requests: in a run, or by sending Rally by hand. Both work on the one stored request. */
export function payoutReviewRoutes(routes: StaffRoutes, platform: Platform) {
  const auditOf = ({ ownerId, valueCents }: StoredPayout, done: string) =>
    auditNoteOn(platform, 'payout', ownerId, `${formatInEnglish(valueCents, 'USD')}: ${done}`)

  routes.change(
    'POST',
    '/payout-requests/:program/:id/:action',
    { action: 'platform.payout.review' },
    (call) => {
      const { param, body } = call
      const action = choiceOf(param('action'), [...REVIEW_ACTIONS, ...SETTLE_ACTIONS], null)
      if (!action) throw notFound()
      needPayoutsEnabled(platform)
      const need = choiceOf(action, SETTLE_ACTIONS, null) ? needUnconfirmed : needUndecided
      const payout = need(platform, call, param('program'))
      if (action === 'approve') needNotOwnGift(platform, call.staff, payout)
      const done = REVIEWS[action](platform, payout, body)
      return { audit: done ? auditOf(payout, done) : null }
    },
  )

  routes.read(
    '/rally-payouts',
    ({ query, staff }) => {
      const status = choiceOf(query.text('status'), QUEUE_STATUSES, null)
      const queue = platform.records.of(PAYOUTS).list({ program: 'referral', method: 'rally' })
      const shown = queue.map((payout) => showRallyPayout(platform, payout, staff.user.id))
      return { data: shown.filter((payout) => !status || payout.status === status) }
    },
    'super',
  )

  routes.change(
    'POST',
    '/rally-payouts/:id/complete',
    { action: 'platform.payout.complete', right: 'super' },
    (call) => {
      // A receipt is accepted even after an approval or refund. The money was sent, and without the
      // receipt somebody might send it again.
      const payout = needUndecided(platform, call, 'referral')
      if (payout.method !== 'rally') throw notFound()
      const receipt = readReceipt(call.body)
      completePayout(platform, payout.id, receipt)
      const { actualRallySent, transactionId, processorNotes: note } = receipt
      const sent = `Sent ${actualRallySent} RLY, transaction ${transactionId}`
      return { audit: auditOf(payout, note ? `${sent}: ${note}` : sent) }
    },
  )
}
