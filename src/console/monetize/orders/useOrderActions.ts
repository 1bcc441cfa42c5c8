/*
 * Carries out what a host asks of a listed order: checking or retrying a refund, starting one, and
 * marking the order paid or completed. `refund` chooses between asking the provider first and
 * opening the dialog at once. Orders that come back are merged into the list before the outcome is
 * told in a toast, and errors may carry a current order too. The order held in `refunded` decides
 * whether there are dialog props at all.
 */
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { commerceApi, orderInError } from '@/elements/selling/commerceApi'
import { refusalIn } from '@/lib/api/ApiError'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import type { RefundDialogProps } from '../refunds/RefundDialog'
import { isPayPalPartial, isRefundPending, refundErrorMessage } from '../refunds/refundRules'
import { focusOrder } from './focusOrder'
import { describeOutcome, isOlderPayPalRequest } from './orderRules'
import type { Orders } from './useOrders'

const about = ({ orderNumber, _id }: CommerceOrder) => ({
  description: translate('Order #{orderNumber}', { orderNumber: orderNumber || _id }),
})

/**
 * `describeOutcome` returns the name of the toast method along with the sentence, so its kinds
 * must remain methods of `toast`.
 */
function tellOutcome(order: CommerceOrder) {
  const [kind, sentence] = describeOutcome(translate, order, serverNow())
  toast[kind](sentence, about(order))
}

const tellFailure = (order: CommerceOrder, error: unknown) =>
  toast.error(refundErrorMessage(translate, error, order.currency), about(order))

async function askProvider(orders: Orders, order: CommerceOrder, isRetry: boolean) {
  try {
    const { _id, refundAttemptId = '' } = order
    const { data } = await (isRetry
      ? commerceApi.retryRefund(_id, refundAttemptId)
      : commerceApi.checkRefund(_id))
    // Merged before anything is told, so the row already shows the new state when the toast
    // appears.
    orders.merge(data)
    // Compares the order as it was before asking with the answer: an old PayPal request was open,
    // and now the order is simply paid with no refund status. The usual outcome would only say
    // that no refund has been confirmed.
    const hasExpired =
      !isRetry &&
      isOlderPayPalRequest(order, serverNow()) &&
      data.paymentStatus === 'paid' &&
      !data.refundStatus
    if (hasExpired)
      toast.info(
        translate('The older PayPal request expired. Check PayPal before starting a new refund here.'),
      )
    else tellOutcome(data)
  } catch (error) {
    // There may be no order in the error. `merge` accepts null: it then replaces no row but still
    // reads the list again.
    orders.merge(orderInError(error))
    tellFailure(order, error)
  }
}

/**
 * A PayPal order may have been refunded there meanwhile. Returns it when it can still be refunded
 * here.
 */
async function checkBeforeRefund(orders: Orders, order: CommerceOrder): Promise<CommerceOrder | null> {
  try {
    const { data } = await commerceApi.checkRefund(order._id)
    orders.merge(data)
    // Only a fully paid order with nothing pending goes on to the dialog, and it is the fresh
    // answer that goes, not the listed row.
    if (data.paymentStatus === 'paid' && !isRefundPending(data)) return data
    tellOutcome(data)
  } catch (error) {
    const current = orderInError(error)
    orders.merge(current)
    const refusal = refusalIn(error)
    const isPlainRefusal = refusal !== null && !refusal.code
    // A refusal without a code, on an order still paid whose last refund failed, does not stand in
    // the way of a new attempt. Other errors are told and end it here.
    if (isPlainRefusal && current?.paymentStatus === 'paid' && current.refundStatus === 'failed')
      return current
    tellFailure(order, error)
  }
  return null
}

const confirmPayment = ({ orderNumber, _id, customerEmail }: CommerceOrder) =>
  confirmDialog({
    title: translate(
      customerEmail
        ? text(
            'Mark order {orderNumber} as paid? Only do this once the money has arrived. The buyer gets a receipt email with any download links.',
          )
        : text(
            'Mark order {orderNumber} as paid? Only do this once the money has arrived. The buyer left no email address, so they get no receipt.',
          ),
      { orderNumber: orderNumber || _id },
    ),
    confirmLabel: text('Mark as Paid'),
    cancelLabel: text('Cancel'),
    tone: 'primary',
    icon: 'product',
  })

/** What a host can do to listed orders. The payment provider is asked about one order at a time. */
export function useOrderActions(orders: Orders) {
  const [refunded, setRefunded] = useState<CommerceOrder | null>(null)

  const asking = useAction(async (order: CommerceOrder, what: 'check' | 'retry' | 'before-refund') => {
    const refundable =
      what === 'before-refund'
        ? await checkBeforeRefund(orders, order)
        : await askProvider(orders, order, what === 'retry')
    // `askProvider` returns nothing, so a check or a retry ends by focusing the order, as does a
    // PayPal order that turned out not to be refundable.
    if (refundable) setRefunded(refundable)
    else focusOrder(order._id)
  })

  const marking = useAction(
    async (order: CommerceOrder, status: 'paid' | 'completed') => {
      // Declining leaves before the `try`, so nothing is sent, refreshed or toasted. Marking as
      // completed asks no question.
      if (status === 'paid' && !(await confirmPayment(order))) return
      try {
        await commerceApi.updateOrder(order._id, { status })
      } catch (cause) {
        // For a payment the original error goes on as it is; for completion it becomes the `cause`
        // of one fixed message.
        throw status === 'paid' ? cause : new Error(text('Failed to update order'), { cause })
      } finally {
        // An answer that was lost may still have changed the order.
        orders.refresh()
      }
      toast.success(
        status === 'paid' ? translate('Order marked as paid') : translate('Order marked as completed'),
      )
    },
    { failed: translate('Failed to update order') },
  )

  function refund(order: CommerceOrder) {
    // Must come before the PayPal test below: a paid PayPal order with a refund pending fits both,
    // and has to be checked rather than refunded anew.
    if (isRefundPending(order) || isPayPalPartial(order)) void asking.run(order, 'check')
    else if (order.paypalCaptureId && order.paymentStatus === 'paid') void asking.run(order, 'before-refund')
    else setRefunded(order)
  }

  const dialog: RefundDialogProps | null = refunded && {
    order: refunded,
    onOpenChange: () => setRefunded(null),
    onDone(order, { fromError }) {
      orders.merge(order)
      // After an error the order still updates its row, but no outcome is toasted for it.
      if (order && !fromError) tellOutcome(order)
    },
  }

  // `busyId` follows the requests to the provider, whose first argument is the order; marking does
  // not set it.
  return { dialog, busyId: asking.busyWith?.[0]._id ?? null, ask: asking.run, mark: marking.run, refund }
}

export type OrderActions = ReturnType<typeof useOrderActions>
