/*
 * Renders what unfolds under an order's row: items and price, customer, payment, notices, refund
 * history and the buttons for the next step. The order and the actions come in from the parent.
 * Which buttons and notices appear is decided by orderRules, given the order and a reading of the
 * server's clock. Two such readings are kept: one for the notices, taken on opening, and one for
 * the buttons, which a timer renews when a retry becomes possible.
 */
import { CheckCheck, CircleCheck, RotateCcw } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { PAYMENT_KINDS } from '@/elements/selling/paymentKinds'
import { PriceSummary } from '@/elements/selling/PriceSummary'
import { priceText } from '@/elements/selling/productLabels'
import { ProductPicture } from '@/elements/selling/ProductPicture'
import { useTranslation } from '@/lib/language/translate'
import { formatMinorAmount, formatMoney } from '@/lib/money'
import { formatDayTime } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { RefundHistory } from '../refunds/RefundHistory'
import { orderMoneySummary } from '../refunds/refundRules'
import { lookOfStatus, orderButtonsOf, orderNoticesOf } from './orderRules'
import type { OrderActions } from './useOrderActions'

/** A moment in an order's life; empty for none. */
export const formatOrderDate = (time?: string): string => formatDayTime(time, { english: 'en-US' })

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col gap-1.5 text-sm wrap-anywhere">
      <h4 className="text-xs font-medium text-muted-foreground">{title}</h4>
      {children}
    </section>
  )
}

/**
 * Shows the payment's own status, which can differ from the order's. Each reference below the
 * badges appears only if the order has it. A payment method without an entry in PAYMENT_KINDS is
 * shown by its key, and of the checkout session only the first 20 characters are printed.
 */
function Payment({ order }: { order: CommerceOrder }) {
  const t = useTranslation()
  const { paymentMethod, paymentStatus, paidAt, stripeCheckoutSessionId: session } = order
  const { paypalOrderId, paypalAccount } = order
  // This may be "partially_refunded", which is missing from the table of order statuses, so
  // lookOfStatus handles it separately.
  const { label, tone } = lookOfStatus(paymentStatus)
  return (
    <Group title={t('Payment')}>
      <p className="flex gap-1.5">
        {paymentMethod && (
          <Badge variant="outline">{t(PAYMENT_KINDS.get(paymentMethod)?.name ?? paymentMethod)}</Badge>
        )}
        <Badge variant={tone}>{t(label)}</Badge>
      </p>
      <div className="text-xs text-muted-foreground">
        {paidAt && <p>{t('Paid: {value}', { value: formatOrderDate(paidAt) })}</p>}
        {session && <p>{t('Session: {value}...', { value: session.slice(0, 20) })}</p>}
        {paypalAccount && <p>{t('PayPal account: {value}', { value: paypalAccount })}</p>}
        {paypalOrderId && <p>{t('PayPal Order: {paypalOrderId}', { paypalOrderId })}</p>}
      </div>
    </Group>
  )
}

interface OrderProps {
  order: CommerceOrder
  actions: OrderActions
}

/**
 * The actions for one order. Marking an order acts at once through mark, refund hands the order
 * over without waiting for an answer, and ask takes either "check" or "retry".
 */
function Buttons({ order, actions: { busyId, ask, mark, refund } }: OrderProps) {
  const t = useTranslation()
  // Passing the function itself makes React read the clock once, on mount. Renders in between
  // reuse that value, and only the timer below replaces it.
  const [nowMs, setNowMs] = useState(serverNow)
  const { canMarkPaid, canComplete, refundLabel, canCheck, retryFromMs } = orderButtonsOf(order, nowMs)
  // Wakes the component when the pause before a retry ends, since nothing else would render it at
  // that moment. With a retry allowed from 12:01:00 and a clock at 12:00:20, the timer waits 40
  // seconds, then stores the new time, and the button is enabled. Should it fire a little early,
  // the changed nowMs runs the effect again for the remainder. The cleanup drops the timer when
  // the order changes its retry time or is closed.
  useEffect(() => {
    if (retryFromMs === null || retryFromMs <= nowMs) return undefined
    const timer = setTimeout(() => setNowMs(serverNow()), retryFromMs - serverNow())
    return () => clearTimeout(timer)
  }, [retryFromMs, nowMs])

  // Requests about refunds are blocked while any order is busy, not just this one. The label
  // "Checking…" below, however, appears only on the order whose id is busy.
  const asking = { variant: 'outline', disabled: busyId !== null } as const
  const unlessBusy = (label: string) => (busyId === order._id ? t('Checking…') : t(label))
  // A missing or zero request leaves this falsy, and the retry button then uses the sentence
  // without an amount.
  const amount =
    order.refundRequestMinor && formatMinorAmount(order.refundRequestMinor, orderMoneySummary(order).currency)
  // With no button to show, the row has no children and is hidden, so it takes up no gap in the
  // column around it. The data-refund-open attribute is how focusOrder finds the refund button
  // again; keep the two in step.
  return (
    <div className="flex flex-wrap justify-end gap-2 empty:hidden">
      {canMarkPaid && (
        <Button onClick={() => void mark(order, 'paid')}>
          <CircleCheck aria-hidden /> {t('Mark as Paid')}
        </Button>
      )}
      {canComplete && (
        <Button variant="outline" onClick={() => void mark(order, 'completed')}>
          <CheckCheck aria-hidden /> {t('Mark Complete')}
        </Button>
      )}
      {refundLabel && (
        <Button {...asking} data-refund-open={order._id} onClick={() => refund(order)}>
          <RotateCcw aria-hidden /> {unlessBusy(refundLabel)}
        </Button>
      )}
      {canCheck && (
        <Button {...asking} onClick={() => void ask(order, 'check')}>
          {unlessBusy('Check refund')}
        </Button>
      )}
      {retryFromMs !== null && (
        <Button
          {...asking}
          disabled={asking.disabled || nowMs < retryFromMs}
          onClick={() => void ask(order, 'retry')}
        >
          {amount ? t('Retry refund request of {amount}', { amount }) : t('Retry refund request')}
        </Button>
      )}
    </div>
  )
}

/** An opened order: what was bought by whom, how it was paid and refunded, and what can be done next. */
export function OrderDetails({ order, actions }: OrderProps) {
  const t = useTranslation()
  // Fixed for as long as the order stays open, so the age of a refund request is judged as of the
  // opening. Closing and opening the order mounts this again and takes a new reading.
  const [openedMs] = useState(serverNow)
  // One currency serves all items and the summary. Each item shows its line total, so a price of
  // 12.5 with quantity 3 is formatted as 37.5.
  const { currency } = orderMoneySummary(order)
  return (
    <div className="flex flex-col gap-5 border-t bg-muted/30 p-4 sm:p-5">
      <div className="grid gap-x-12 gap-y-5 md:grid-cols-[3fr_2fr]">
        <Group title={t('Items')}>
          {order.items?.map(({ name, image, quantity, price, interval }, index) => (
            <p key={index} className="flex items-center gap-3">
              {image && <ProductPicture image={image} className="size-9" />}
              <span className="flex-1">
                {name} <span className="text-muted-foreground">{`x${quantity}`}</span>
              </span>
              <span className="shrink-0 tabular-nums">
                {priceText(t, formatMoney(price * quantity, currency), interval)}
              </span>
            </p>
          ))}
          <PriceSummary
            prices={order}
            currency={currency}
            shippingName={order.shippingName}
            className="mt-1.5 border-t pt-3"
          />
        </Group>
        <div className="flex min-w-0 flex-col gap-5">
          <Group title={t('Customer')}>
            <div>
              <p className="font-medium">{order.customerName}</p>
              <p className="text-muted-foreground">{order.customerEmail}</p>
            </div>
            {order.answers?.map(({ label, value }) => (
              <p key={label} className="whitespace-pre-line">
                <span className="text-muted-foreground">{`${label}: `}</span>
                {value}
              </p>
            ))}
          </Group>
          <Payment order={order} />
        </div>
      </div>
      {orderNoticesOf(order, openedMs).map(({ severity, sentence }) => (
        <Alert key={sentence} severity={severity}>
          {t(sentence)}
        </Alert>
      ))}
      <RefundHistory order={order} />
      <Buttons order={order} actions={actions} />
    </div>
  )
}
