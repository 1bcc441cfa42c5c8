/*
 * Settles a PayPal payment once when the buyer comes back, and shows how it ended. The ids in the
 * address decide whether a request is made; the outcome prop decides whether it captures or
 * cancels. Either answer is turned into a view, which is the page's only state. Failed requests
 * become views as well, so the effect needs no error handling of its own.
 */
import { CircleCheck, CircleX, Clock, RotateCcw } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { describeFailure } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { isFinalRefusal } from '@/lib/api/ApiError'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { isOrderPaid, type PublicOrder } from '../records/selling/commerce'
import { commerceApi, type PayPalReturn } from './commerceApi'
import './checkoutReturn.css'

/**
 * The keys double as values of a view's "at", so a new panel also becomes a new possible view.
 */
const PANELS = {
  success: {
    icon: CircleCheck,
    look: 'border-success/30 bg-success/12 text-success',
    title: text('Payment received'),
    body: text('Thank you! You can close this tab and return to the event.'),
  },
  pending: {
    icon: Clock,
    look: 'border-warning/30 bg-warning/12 text-warning',
    title: text('Payment pending'),
    body: text('PayPal has not cleared your payment yet. Your order is confirmed as soon as it has.'),
  },
  refunded: {
    icon: RotateCcw,
    look: 'border-warning/30 bg-warning/12 text-warning',
    title: text('Refunded'),
    body: text('The host has refunded this order.'),
  },
  cancel: {
    icon: CircleX,
    look: 'bg-muted text-muted-foreground',
    title: text('Checkout cancelled'),
    body: text('You have not been charged. You can close this tab and return to the event.'),
  },
}

/**
 * An error view without an error means that an answer came, but its order shows no payment.
 */
type View =
  | { at: 'capturing' }
  | { at: 'error'; error?: unknown }
  | { at: keyof typeof PANELS; orderNumber?: string }

/** The result to show for an order whose money was taken; null for any other. */
function viewOfPaid(order?: PublicOrder): View | null {
  if (!order) return null
  const { orderNumber, paymentStatus, paypalCaptureId } = order
  // Paid is asked first, then refunded. Pending counts only with a capture id: without one the
  // result is null, and each caller puts its own view in its place.
  if (isOrderPaid(order)) return { at: 'success', orderNumber }
  if (paymentStatus === 'refunded') return { at: 'refunded', orderNumber }
  return paymentStatus === 'pending' && paypalCaptureId ? { at: 'pending', orderNumber } : null
}

/**
 * Both handlers return a view, so a failed request resolves instead of rejecting. The error is
 * kept, because the page words a final refusal differently from a missing answer.
 */
const capture = (order: PayPalReturn): Promise<View> =>
  commerceApi.capturePayPalOrder(order).then(
    ({ data }) => viewOfPaid(data) ?? { at: 'error' },
    (error: unknown) => ({ at: 'error', error }),
  )

/** The buyer may have paid in another tab. Then the page must not say that nothing was charged. */
const cancel = (order: PayPalReturn): Promise<View> =>
  commerceApi.cancelPayPalOrder(order).then(
    ({ data }) => viewOfPaid(data) ?? { at: 'cancel' },
    () => ({ at: 'cancel' }),
  )

function Outcome({ view }: { view: View }) {
  const t = useTranslation()
  if (view.at === 'capturing') {
    return (
      <>
        <LoaderScene variant="compact" tone="dark" />
        <h1 className="text-xl font-semibold">{t('Confirming your PayPal payment…')}</h1>
        <p className="text-muted-foreground">
          {t('Please keep this tab open for a moment while we finalize your order.')}
        </p>
      </>
    )
  }
  if (view.at === 'error') {
    // Without an answer, the money may have been taken. The buyer must not pay twice.
    if (view.error && !isFinalRefusal(view.error)) {
      const message = t('No answer came, and you may have paid. Reload this page to find out.')
      return <NoticePanel headingTag="h1" title={t('Payment not confirmed yet')} message={message} />
    }
    // Reached after a final refusal, or when the answer shows no payment; in the second case there
    // is no error to describe.
    const message = describeFailure(t, view.error, t('We could not confirm your PayPal payment.'))
    return <NoticePanel headingTag="h1" title={t('Payment not completed')} message={message} />
  }
  // The returns above have ruled out the other two views, so "at" is a key of PANELS here.
  const { icon: Icon, look, title, body } = PANELS[view.at]
  return (
    <>
      <span
        className={cn('checkout-return-mark mb-3 grid size-20 place-items-center rounded-3xl border', look)}
      >
        <Icon aria-hidden className="size-10" />
      </span>
      <h1 className="text-2xl font-semibold tracking-tight">{t(title)}</h1>
      <p className="max-w-sm text-balance text-muted-foreground">{t(body)}</p>
      {view.orderNumber && (
        <p className="font-mono text-sm">{t('Order #{orderNumber}', { orderNumber: view.orderNumber })}</p>
      )}
    </>
  )
}

/** Where payment pages send the buyer back to. A payment approved at PayPal is taken here, a cancelled one dropped. */
export default function PartnerCheckoutReturn({ outcome = 'success' }: { outcome?: 'success' | 'cancel' }) {
  const [query] = useSearchParams()
  const [orderId, paypalOrderId] = [query.get('order_id'), query.get('token')]
  // Only a capture has a waiting view. A cancelled checkout shows its panel at once, and changes
  // if the order turns out to be paid. Without both ids the panel of the outcome prop stays.
  const [view, setView] = useState<View>({
    at: orderId && paypalOrderId && outcome === 'success' ? 'capturing' : outcome,
  })
  // React's Strict Mode runs effects twice in development, and changed dependencies run them
  // again. The ref outlives these runs, so a mounted page sends one request at most.
  const hasActed = useRef(false)
  useEffect(() => {
    if (!orderId || !paypalOrderId || hasActed.current) return
    // Set before the request starts: set after the answer, it would let a second run through in
    // the meantime.
    hasActed.current = true
    // A cancel request that fails still ends in the cancelled panel, unlike a failed capture.
    const settle = outcome === 'cancel' ? cancel : capture
    void settle({ orderId, paypalOrderId }).then(setView)
  }, [orderId, paypalOrderId, outcome])
  return (
    <main className="dark flex min-h-dvh flex-col items-center justify-center gap-3 bg-background p-6 text-center text-foreground">
      <Outcome view={view} />
    </main>
  )
}
