import type {
  PayoutMethod,
  PayoutProgram,
  PayoutRequest,
  PayoutRun,
  PayoutStatus,
} from '@protocol/partners/payouts'
import { formatUtcLongDate } from '@protocol/utcDays'
import { text } from '@/lib/language/text'
import { formatInEnglish } from '@/lib/minorUnits'
import { USERS } from '../../accounts/users/users'
import { Refusal } from '../../ground/refusal'
import { oneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { CUSTOMER_PAYMENTS, type CustomerPayment } from './customerPayments'
import { book, type Books, LEDGER_ENTRIES, toUnits } from './ledger'
import { runFor } from './payoutCalendar'
import { alertAbout, endPayoutAlerts } from './systemAlerts'

/** A request to be paid. Every screen of users and staff shows this one record. */
export interface Payout {
  program: PayoutProgram
  /** As requested, in the ledger's hundredths. */
  amount: number
  /** The amount that the ledger has reserved for it. After a refund it is less than `amount`. */
  reserved: number
  /** Its worth when it was requested. */
  valueCents: number
  feeCents: number | null
  method: PayoutMethod
  /** A PayPal address or a wallet. */
  destination: string
  status: PayoutStatus
  requestedAt: string
  run?: PayoutRun
  /** The last day on which it was to be paid and was not; empty for one that was added to its run by hand. */
  missedPayDate?: string
  approvedAt?: string
  /** When it was handed to the payment service. */
  submittedAt?: string
  inReport?: boolean
  reviewHold?: 'commission_refunded'
  /** When it ended, in whichever way. */
  processedAt?: string
  /** The day of the payment, which may be heard of later. */
  completedAt?: string
  processorNotes?: string
  rejectionReason?: string
  transactionId?: string
  actualRallySent?: number
}

export type StoredPayout = Stored<Payout>

export const PAYOUTS = recordKind<Payout>('payout', [
  ['ownerId', 'program'],
  ['program', 'status'],
  'status',
  'destination',
])

/** Matches the requests whose amount is still reserved. */
export const IS_OPEN = oneOf(['pending', 'processing', 'reconciliation_required'])

export const openPayoutOf = ({ records }: Books, userId: string, program: PayoutProgram) =>
  records.of(PAYOUTS).find({ ownerId: userId, program, status: IS_OPEN })

/** Two people who are paid at one address may be one person. */
function noteSharedDestination(books: Books, { ownerId, destination }: StoredPayout) {
  const others = books.records.of(PAYOUTS).list({ destination })
  if (others.some((other) => other.ownerId !== ownerId))
    alertAbout(
      books,
      ownerId,
      'potential_duplicate_affiliate',
      `Another affiliate is also paid at ${destination}.`,
    )
}

const NEWS = {
  pending: ['withdrawal_pending', text('Your payout request is in')],
  completed: ['withdrawal_completed', text('Your payout was sent')],
  rejected: ['withdrawal_rejected', text('Your payout request was declined')],
  failed: ['withdrawal_rejected', text('Your payout could not be sent')],
  moved: ['withdrawal_pending', text('Your payout has a later date')],
  held: ['withdrawal_pending', text('A refund has changed your payout request')],
} as const

/**
 * The requested or paid amount in words. The price of rewards may have changed since, and PayPal
 * takes a fee.
 */
function sumOf({ program, amount, valueCents, feeCents, status }: Payout): string {
  if (program === 'studio') return `${toUnits(amount)} RLY`
  return formatInEnglish(status === 'completed' ? valueCents - (feeCents ?? 0) : valueCents, 'USD')
}

/** Notifies the payee in the app. */
function tellPayee(books: Books, payout: StoredPayout, news: string = payout.status) {
  const { ownerId, rejectionReason, run } = payout
  if (!ownerId || !(news in NEWS)) return
  const [type, title] = NEWS[news as keyof typeof NEWS]
  const payDay = news === 'moved' && run && formatUtcLongDate(run.payDate)
  const message = [sumOf(payout), rejectionReason, payDay].filter(Boolean).join(' · ')
  notify(books, ownerId, { type, title, message, actionUrl: '/Dashboard?tab=referrals-rewards' })
}

/** The last day on which a request was to be paid and was not. Earlier versions have only kept the next one. */
export function missedPayDateOf({ program, requestedAt, run, missedPayDate }: Payout): string | undefined {
  if (missedPayDate !== undefined) return missedPayDate || undefined
  const { payDate } = runFor(program, Date.parse(requestedAt))
  return run && run.payDate > payDate ? payDate : undefined
}

/**
 * Moves a request to the next run, because it wasn't approved in time or its account is closed.
 * Notifies the payee and staff.
 */
export function missRun(books: Books, { id, program, run: missed }: StoredPayout) {
  const run = runFor(program, books.clock.now())
  const payout = books.records.of(PAYOUTS).update(id, { run, missedPayDate: missed?.payDate })
  const { ownerId, valueCents, requestedAt, reviewHold, approvedAt } = payout
  const what = `The payout of ${formatInEnglish(valueCents, 'USD')} requested on ${requestedAt.slice(0, 10)}`
  const details = { payoutId: id, valueCents }
  if (reviewHold) {
    const reason = 'was changed by a refund and still has to be rejected.'
    alertAbout(books, ownerId, 'payout_late', `${what} ${reason}`, details)
    return
  }
  const days = `moved from ${missed?.payDate} to ${run.payDate}.`
  const why = approvedAt ? 'goes to an account that is paused or disabled' : 'was not approved in time'
  alertAbout(books, ownerId, 'payout_late', `${what} ${why} and ${days}`, details)
  tellPayee(books, payout, 'moved')
}

/**
 * A refund has removed a commission from the request. It can now only be rejected, unless it was
 * already sent by hand. The payee can then request the rest.
 */
export function holdPayout(books: Books, { id, reserved, reviewHold }: StoredPayout, refunded: number) {
  const held = books.records.of(PAYOUTS).update(id, {
    reserved: reserved - refunded,
    reviewHold: 'commission_refunded',
    approvedAt: undefined,
  })
  if (!reviewHold) tellPayee(books, held, 'held')
}

/** Reserves an amount for the next run. A person has one open request for each program. */
export function requestPayout(
  books: Books,
  userId: string,
  terms: Pick<Payout, 'program' | 'amount' | 'valueCents' | 'feeCents' | 'method' | 'destination'>,
): StoredPayout {
  const { records, clock } = books
  const { program, amount } = terms
  return records.transaction(() => {
    needNoOpenPayout(books, userId, program)
    const payout = records.of(PAYOUTS).create({
      ...terms,
      ownerId: userId,
      reserved: amount,
      status: 'pending',
      requestedAt: clock.isoNow(),
      run: runFor(program, clock.now()),
    })
    noteSharedDestination(books, payout)
    const subjectId = payout.id
    book(books, userId, {
      program,
      amount,
      from: 'available',
      to: 'reserved',
      reason: 'withdrawal',
      subjectId,
    })
    const payments = records.of(CUSTOMER_PAYMENTS)
    const covered = program === 'referral' ? payments.list({ ownerId: userId, state: 'Available' }) : []
    for (const { id } of covered) payments.update(id, { state: 'Requested', payoutId: payout.id })
    tellPayee(books, payout)
    return payout
  })
}

export function needNoOpenPayout(books: Books, userId: string, program: PayoutProgram) {
  if (openPayoutOf(books, userId, program)) throw new Refusal(409, 'You already have an open payout request.')
}

function needOpen({ records }: Books, id: string): StoredPayout {
  const payout = records.of(PAYOUTS).need(id)
  if (payout.processedAt) throw new Refusal(409, 'This request has already been processed.')
  return payout
}

/**
 * Alerts staff when a payment is refunded after its commission was sent. The referrer keeps the
 * commission, and staff decide what to do.
 */
export function alertOfSentCommission(books: Books, payment: CustomerPayment & { ownerId: string | null }) {
  const { ownerId, customerId, monthNumber, earnedCents } = payment
  const commission = formatInEnglish(earnedCents, 'USD')
  const customer = books.records.of(USERS).get(customerId)?.name ?? 'a deleted account'
  const what = `The payment of ${customer} for month ${monthNumber} was refunded after its commission of ${commission} had been sent.`
  alertAbout(books, ownerId, 'clawback_after_payout', what)
}

/**
 * The payout was sent by hand, and a refund was booked before its receipt. So the full amount
 * counts as paid.
 */
function undoHold(books: Books, { id, ownerId, program, reserved: left }: StoredPayout): StoredPayout {
  const { records } = books
  let reserved = left
  const payments = records.of(CUSTOMER_PAYMENTS)
  for (const { id: subjectId } of payments.list({ payoutId: id, state: 'Refunded' })) {
    const cancelled = { ownerId, program, subjectId, reason: 'cancelled' } as const
    const earnedCents = records.of(LEDGER_ENTRIES).find(cancelled)?.amount
    if (!earnedCents) continue
    const move = { from: 'platform', to: 'reserved', reason: 'commission' } as const
    book(books, ownerId ?? '', { ...move, program, amount: earnedCents, subjectId })
    reserved += earnedCents
    alertOfSentCommission(books, payments.update(subjectId, { state: 'Requested', earnedCents }))
  }
  return records.of(PAYOUTS).update(id, { reserved, reviewHold: undefined })
}

/** A commission whose payment was refunded while it was on its way, and which came back, is owed no more. */
function takeBackRefunded(books: Books, { id, ownerId, earnedCents: amount }: Stored<CustomerPayment>) {
  const move = { program: 'referral', from: 'available', to: 'platform', reason: 'cancelled' } as const
  book(books, ownerId ?? '', { ...move, amount, subjectId: id })
  books.records.of(CUSTOMER_PAYMENTS).update(id, { state: 'Refunded', earnedCents: 0 })
}

/** Closes an open request. Its reserved amount counts as paid or is returned to the owner. */
function close(books: Books, id: string, outcome: Partial<Payout>): StoredPayout {
  const { records, clock } = books
  const isPaid = outcome.status === 'completed'
  return records.transaction(() => {
    const open = needOpen(books, id)
    const { ownerId, program, reserved } = isPaid && open.reviewHold ? undoHold(books, open) : open
    const move = isPaid
      ? ({ to: 'paid', reason: 'paid' } as const)
      : ({ to: 'available', reason: 'returned' } as const)
    if (reserved > 0)
      book(books, ownerId ?? '', { ...move, program, amount: reserved, from: 'reserved', subjectId: id })
    const payments = records.of(CUSTOMER_PAYMENTS)
    for (const payment of payments.list({ payoutId: id, state: 'Requested' })) {
      payments.update(payment.id, isPaid ? { state: 'Paid' } : { state: 'Available', payoutId: undefined })
      if (!isPaid && payment.refundedAt) takeBackRefunded(books, payment)
    }
    const now = clock.isoNow()
    const closed = records.of(PAYOUTS).update(id, {
      ...outcome,
      processedAt: now,
      ...(isPaid && { completedAt: outcome.completedAt ?? now }),
    })
    if (missedPayDateOf(open) || open.reviewHold || open.status === 'reconciliation_required')
      endPayoutAlerts(books, id, isPaid ? 'The payout was paid.' : 'The payout went back to the balance.')
    tellPayee(books, closed)
    return closed
  })
}

/** Books a request as paid; a second time is refused with 409. */
export const completePayout = (
  books: Books,
  id: string,
  proof: Pick<Payout, 'processorNotes' | 'transactionId' | 'actualRallySent' | 'completedAt'> = {},
) => close(books, id, { ...proof, status: 'completed' })

/** Gives the amount back. What is on its way to the payee cannot be rejected: it would be paid twice. */
export function rejectPayout(books: Books, id: string, rejectionReason: string): StoredPayout {
  if (needOpen(books, id).status === 'processing')
    throw new Refusal(409, 'This payout is already on its way.')
  return close(books, id, { status: 'rejected', rejectionReason })
}

/** The payment service could not pay: the amount is available again. */
export const failPayout = (books: Books, id: string) => close(books, id, { status: 'failed' })

/** A request as its owner sees it. */
export function showPayout(payout: StoredPayout): PayoutRequest {
  const { id, program, amount, feeCents, method, destination, status, requestedAt, run } = payout
  const { approvedAt, processedAt, completedAt, reviewHold, rejectionReason } = payout
  const common = {
    _id: id,
    status,
    requestedAt,
    run,
    approvedAt,
    processedAt,
    completedAt,
    reviewHold,
    missedPayDate: missedPayDateOf(payout),
    destination,
    rejectionReason,
  }
  return program === 'referral'
    ? { ...common, amountCents: amount, feeCents, payoutMethod: method }
    : { ...common, tokensRequested: toUnits(amount), method }
}
