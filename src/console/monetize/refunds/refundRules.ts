import { describeFailure } from '@/components/actions/useAction'
import type { CommerceOrder, PaymentProvider } from '@/elements/records/selling/commerce'
import { ANSWER_LOST, orderInError } from '@/elements/selling/commerceApi'
import { refusalIn } from '@/lib/api/ApiError'
import type { Translate } from '@/lib/language/translate'
import { formatAmountForInput, formatMinorAmount, parseAmount, toMinorUnits } from '@/lib/money'

/** What was paid for an order, what has gone back and what is left, in minor units. */
export function orderMoneySummary(order: CommerceOrder) {
  const currency = (order.currency || 'USD').toUpperCase()
  const totalMinor = toMinorUnits(order.total, currency)
  const refundedMinor = toMinorUnits(order.refundedAmount ?? 0, currency)
  return { currency, totalMinor, refundedMinor, leftMinor: Math.max(0, totalMinor - refundedMinor) }
}

/** Who carries a refund of this order out. */
function refundProvider(order: CommerceOrder): PaymentProvider {
  if (order.stripePaymentIntentId || order.paymentMethod === 'stripe') return 'stripe'
  return order.paypalCaptureId ? 'paypal' : 'manual'
}

export const isRefundPending = ({ refundStatus }: CommerceOrder): boolean => refundStatus === 'pending'

/** Some of the payment was refunded in PayPal itself, which alone knows how much. */
export const isPayPalPartial = (order: CommerceOrder): boolean =>
  Boolean(order.paypalCaptureId) && order.paymentStatus === 'partially_refunded'

/** How much of an order has gone back, in one sentence. */
export function describeRefunded(t: Translate, order: CommerceOrder): string {
  const { currency, totalMinor, refundedMinor, leftMinor } = orderMoneySummary(order)
  const [total, refunded, left] = [totalMinor, refundedMinor, leftMinor].map((minor) =>
    formatMinorAmount(minor, currency),
  )
  return leftMinor > 0
    ? t('Refunded {refunded} of {total}. {left} left.', { refunded, total, left })
    : t('Fully refunded: {total}.', { total })
}

/** Why a refund, or the check of one, did not come about. A lost answer is never worded as a failure. */
export function refundErrorMessage(t: Translate, error: unknown, currency = 'USD', locale?: string): string {
  if (error instanceof Error && error.message === ANSWER_LOST)
    return `${t(ANSWER_LOST)} ${t('The refund may have gone through: check the order before you refund again.')}`
  const order = orderInError(error)
  if (order && refusalIn(error)?.code === 'REFUND_TOO_LARGE') {
    const amount = formatMinorAmount(orderMoneySummary(order).leftMinor, currency, locale)
    return t('That is more than the {amount} left on this order.', { amount })
  }
  return describeFailure(t, error)
}

/** What a typed amount would do to an order. */
export function planRefund(order: CommerceOrder, typed: string) {
  const money = orderMoneySummary(order)
  const { currency, leftMinor, refundedMinor } = money
  const provider = refundProvider(order)
  const isPartlyAtPayPal =
    provider === 'paypal' && leftMinor > 0 && (isPayPalPartial(order) || refundedMinor > 0)
  const isRefundable = leftMinor > 0 && !isRefundPending(order) && !isPartlyAtPayPal
  // PayPal orders are refunded in full only.
  const asked = provider === 'paypal' ? leftMinor : parseAmount(typed, currency)
  const isValid = isRefundable && asked !== null && asked > 0 && asked <= leftMinor
  const amountMinor = isValid ? asked : 0
  return {
    ...money,
    provider,
    isPartlyAtPayPal,
    isRefundable,
    asked,
    isValid,
    amountMinor,
    restMinor: leftMinor - amountMinor,
  }
}

export type RefundPlan = ReturnType<typeof planRefund>

/** What is wrong with the typed amount; empty for nothing. */
export function describeAmountFault(
  t: Translate,
  { asked, currency, leftMinor, isRefundable }: RefundPlan,
): string {
  if (asked === null || !isRefundable) return ''
  if (Number.isNaN(asked))
    return t('Enter an amount like {example}.', { example: formatAmountForInput(1250, currency) })
  if (asked <= 0) return t('Enter an amount to refund.')
  const amount = formatMinorAmount(leftMinor, currency)
  return asked > leftMinor ? t('That is more than the {amount} left on this order.', { amount }) : ''
}

/** What a valid amount means for buyer and order; empty for any other. */
export function describeEffect(
  t: Translate,
  { isValid, provider, amountMinor, restMinor, currency }: RefundPlan,
): string {
  if (!isValid) return ''
  const values = {
    amount: formatMinorAmount(amountMinor, currency),
    left: formatMinorAmount(restMinor, currency),
  }
  if (provider === 'manual') {
    return restMinor === 0
      ? t('Records {amount} as returned to the buyer. The whole order is then refunded.', values)
      : t(
          'Records {amount} as returned to the buyer. {left} stays paid, and you can record more later.',
          values,
        )
  }
  return restMinor === 0
    ? t('The buyer gets back {amount}. This refunds the whole order.', values)
    : t('The buyer gets back {amount}. {left} stays paid, and you can refund it later.', values)
}
