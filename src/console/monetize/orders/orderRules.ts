/*
 * Decides what an order looks like, what is said about its refunds and what may be done with it.
 * The functions only read the order and the time they are given, so the caller must pass a current
 * clock reading and render again when time changes the answer. Nearly everything turns on
 * isRefundPending, which is asked first because a pending request outranks what the other fields
 * say. Sentences are marked with text and translated by the caller, except in describeOutcome,
 * which translates them itself.
 */
import {
  type CommerceOrder,
  type OrderStatus,
  REFUND_RETRY_LIMIT_MS,
} from '@/elements/records/selling/commerce'
import { text, type Translate } from '@/lib/language/translate'
import { describeRefunded, isPayPalPartial, isRefundPending, orderMoneySummary } from '../refunds/refundRules'

/**
 * The unconfirmed notice tells people to wait a minute; change both together.
 */
const RETRY_PAUSE_MS = 60_000

const REFUND_FAILED = text(
  'The provider could not complete this refund. The order has not been marked refunded.',
)
const PAYPAL_PARTIAL = text(
  'Part of this payment was refunded in PayPal. Your PayPal account shows how much, and you can refund the rest there.',
)

/**
 * These keys also serve the status filter of the orders page, and the tones choose the marks on
 * the rows.
 */
export const ORDER_STATUS_LOOKS = {
  pending: { label: text('Pending'), tone: 'warning' },
  processing: { label: text('Processing'), tone: 'warning' },
  paid: { label: text('Paid'), tone: 'success' },
  completed: { label: text('Completed'), tone: 'success' },
  refunded: { label: text('Refunded'), tone: 'secondary' },
  cancelled: { label: text('Cancelled'), tone: 'destructive' },
  failed: { label: text('Failed'), tone: 'destructive' },
} as const

/** Words and color of a state; one that only the server knows is shown by its key. */
export function lookOfStatus(status: string) {
  // A state of the payment, not of the order, and therefore kept out of the table above.
  if (status === 'partially_refunded') return { label: text('Partially refunded'), tone: 'success' } as const
  // Checks own keys only, so that a status named like an inherited property, such as
  // "constructor", is not taken for an entry.
  return Object.hasOwn(ORDER_STATUS_LOOKS, status)
    ? ORDER_STATUS_LOOKS[status as OrderStatus]
    : ({ label: status, tone: 'warning' } as const)
}

/** What became of an order's money after it was paid; null while nothing has. */
function refundBadgeOf(order: CommerceOrder) {
  // The order of the checks matters: a new request on a partly refunded order shows as pending,
  // and a failed one as failed, before the earlier partial refund is mentioned. A payment refunded
  // in full gives null here, leaving the badge to the order's status.
  if (isRefundPending(order)) return { label: text('Refund pending'), tone: 'warning' } as const
  if (order.refundStatus === 'failed') return { label: text('Refund failed'), tone: 'destructive' } as const
  return order.paymentStatus === 'partially_refunded' ? lookOfStatus('partially_refunded') : null
}

/** The badges beside an order's number. A refund replaces every status but "completed". */
export function orderBadgesOf(order: CommerceOrder) {
  const refund = refundBadgeOf(order)
  const look = lookOfStatus(order.status)
  if (!refund) return [look]
  return order.status === 'completed' ? [look, refund] : [refund]
}

/** Whether a pending request is past the time in which it could be sent again. */
function isOverdue(order: CommerceOrder, provider: 'stripe' | 'paypal', nowMs: number): boolean {
  // Without a start time the age is NaN, and NaN is greater than nothing, so such a request never
  // counts as overdue.
  const ageMs = nowMs - Date.parse(order.refundAttemptStartedAt ?? '')
  return isRefundPending(order) && order.paymentMethod === provider && ageMs > REFUND_RETRY_LIMIT_MS[provider]
}

export const isOlderPayPalRequest = (order: CommerceOrder, nowMs: number): boolean =>
  isOverdue(order, 'paypal', nowMs)

/**
 * Once a refund id exists, the Stripe refund is followed up by checking, and its age no longer
 * matters. The PayPal rule above makes no such exception.
 */
const isTooOldToRetry = (order: CommerceOrder, nowMs: number) =>
  !order.refundId && isOverdue(order, 'stripe', nowMs)

/**
 * Goes from the most specific case to the most general. A payment already refunded in full comes
 * first, since its request may be old as well, and the advice for an old request would then
 * mislead.
 */
function pendingText(order: CommerceOrder, nowMs: number): string {
  if (order.paymentStatus === 'refunded')
    return text('PayPal confirmed the full balance was refunded. Check again to confirm the refund details.')
  if (isOlderPayPalRequest(order, nowMs))
    return text(
      'PayPal still has not confirmed this older request. Manage the refund in PayPal, then check its status here.',
    )
  if (isTooOldToRetry(order, nowMs))
    return text('This refund request is too old to retry safely. Check the refund or review it in Stripe.')
  return order.refundId
    ? text('Refund pending — the provider has not completed it yet. We’ll keep checking.')
    : text('Refund request unconfirmed. Wait a minute, then check or retry it.')
}

/** What an opened order says about its refunds. */
export function orderNoticesOf(order: CommerceOrder, nowMs: number) {
  if (isRefundPending(order)) return [{ severity: 'warning', sentence: pendingText(order, nowMs) } as const]
  // Both notices can appear together, when a PayPal payment was partly refunded and a later refund
  // failed.
  return [
    ...(isPayPalPartial(order) ? [{ severity: 'info', sentence: PAYPAL_PARTIAL } as const] : []),
    ...(order.refundStatus === 'failed' ? [{ severity: 'error', sentence: REFUND_FAILED } as const] : []),
  ]
}

/** How a refund, a check or a retry has ended, by the order that the server answered. */
export function describeOutcome(
  t: Translate,
  order: CommerceOrder,
  nowMs: number,
): ['info' | 'error' | 'success', string] {
  // Only one sentence can be told, so the first match wins: a partial PayPal refund hides a failed
  // one here, unlike in the notices. The last line covers orders on which no refund has left a
  // trace.
  if (isRefundPending(order)) return ['info', t(pendingText(order, nowMs))]
  if (isPayPalPartial(order)) return ['info', t(PAYPAL_PARTIAL)]
  if (order.refundStatus === 'failed') return ['error', t(REFUND_FAILED)]
  if (order.refundStatus === 'manual') return ['success', t('Your manual refund has been recorded.')]
  if (order.refundStatus === 'succeeded' || order.paymentStatus === 'refunded')
    return ['success', describeRefunded(t, order)]
  return ['info', t('No refund has been confirmed for this order.')]
}

function refundLabelOf(order: CommerceOrder): string | null {
  const { leftMinor, refundedMinor } = orderMoneySummary(order)
  // Asked before the amount left, so an order with nothing left but an open request can still be
  // checked.
  if (isRefundPending(order)) return text('Check refund')
  if (leftMinor === 0 || !['paid', 'processing', 'completed'].includes(order.status)) return null
  // How much was refunded is known only to PayPal in this case, so the button offers a check and
  // no further refund. Otherwise the amounts decide: with 500 refunded and 1500 left it reads
  // "Refund more", with nothing refunded "Refund".
  if (isPayPalPartial(order)) return text('Check refund')
  return refundedMinor > 0 ? text('Refund more') : text('Refund')
}

/** From when an unconfirmed request may be sent again; null when it may not. */
function retryFromMsOf(order: CommerceOrder, nowMs: number): number | null {
  // An attempt id without a refund id means that a request was begun but no refund is known to
  // have come of it. Any refund listed as pending rules out a retry, as sending again could then
  // refund twice.
  const isUnconfirmed = isRefundPending(order) && order.refundAttemptId && !order.refundId
  const isAtProvider = order.refunds?.some(({ status }) => status === 'pending')
  const isTooLate = isOlderPayPalRequest(order, nowMs) || isTooOldToRetry(order, nowMs)
  if (!isUnconfirmed || isAtProvider || isTooLate || orderMoneySummary(order).leftMinor === 0) return null
  // A request started at 12:00:00 may be repeated from 12:01:00. An unreadable start counts as 0,
  // which puts the moment long in the past and allows the retry at once. The result may lie in the
  // future, so the button has to compare it with the clock.
  return (Date.parse(order.refundAttemptStartedAt ?? '') || 0) + RETRY_PAUSE_MS
}

/** Which buttons an opened order has. */
export function orderButtonsOf(order: CommerceOrder, nowMs: number) {
  const { status, paymentStatus, paymentMethod, stripeCheckoutSessionId, paypalOrderId } = order
  // Payments settled between seller and buyer, with no checkout session or PayPal order attached
  // that could confirm them.
  const isPaidDirectly =
    (paymentMethod === 'manual' || paymentMethod === 'paypal') && !stripeCheckoutSessionId && !paypalOrderId
  // A pending refund already gets "Check refund" through refundLabel, so canCheck leaves it out to
  // avoid two such buttons. It also blocks completion until the refund is settled. The flag
  // canBePaidDirectly on the order is enough by itself; without it, order and payment must both
  // still be pending.
  return {
    canMarkPaid:
      order.canBePaidDirectly || (status === 'pending' && paymentStatus === 'pending' && isPaidDirectly),
    canComplete: status === 'paid' && !isRefundPending(order),
    refundLabel: refundLabelOf(order),
    canCheck: Boolean(order.stripeRefundAccountId) && !isRefundPending(order),
    retryFromMs: retryFromMsOf(order, nowMs),
  }
}
