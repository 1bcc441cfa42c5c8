/*
 * Tells the buyer how a placed order stands and offers the actions that fit. The order's live
 * progress picks icon, heading and message through a lookup, and the checkout's live state adds
 * whether the payment was handed off to another page and whether something failed. The same
 * progress picks the footer's buttons, and a paid order also gets its downloads and may lead on to
 * the host's next page. Both halves read the same two live states, so text and buttons change
 * together as the payment moves on.
 */
import { CircleCheck, CircleX, Clock, ExternalLink, RotateCcw, TriangleAlert } from 'lucide-react'
import { useEffect } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import type { CheckoutConfirmation } from '../../../records/selling/checkout'
import { PriceSummary } from '../../../selling/PriceSummary'
import { priceText } from '../../../selling/productLabels'
import { sanitizeRedirectUrl } from '../../../selling/sanitizeRedirectUrl'
import type { Checkout } from '../Checkout'
import { DownloadLinks, downloadsOfOrder } from '../DownloadLinks'
import type { OrderProgress, PlacedOrder } from '../PlacedOrder'
import { Failure, HandOffNotice, Step } from './stepParts'

const AMBER = 'bg-warning/15 text-warning'
const RED = 'bg-destructive/15 text-destructive'
/**
 * Shared by the failed and the cancelled order, and translated when it is rendered.
 */
const NOT_CHARGED = text('You have not been charged.')

/** Only a paid order gets the host's own heading and message. */
const UNPAID = {
  pending: {
    icon: Clock,
    look: AMBER,
    heading: text('Waiting for your payment'),
    message: text('Your order is pending until payment is confirmed.'),
  },
  direct: {
    icon: Clock,
    look: AMBER,
    heading: text('Waiting for your payment'),
    message: text('You pay the host directly, who will tell you how.'),
  },
  closed: {
    icon: CircleX,
    look: RED,
    heading: text('This shop is closed'),
    message: text('Please don’t pay: the host can’t take orders at the moment.'),
  },
  held: {
    icon: Clock,
    look: AMBER,
    heading: text('Payment pending'),
    message: text('PayPal has not cleared your payment yet. Your order is confirmed as soon as it has.'),
  },
  failed: { icon: CircleX, look: RED, heading: text('Payment failed'), message: NOT_CHARGED },
  cancelled: {
    icon: CircleX,
    look: 'bg-muted text-muted-foreground',
    heading: text('Checkout cancelled'),
    message: NOT_CHARGED,
  },
  refunded: {
    icon: RotateCcw,
    look: AMBER,
    heading: text('Refunded'),
    message: text('The host has refunded this order.'),
  },
  refused: {
    icon: TriangleAlert,
    look: RED,
    heading: text('Order not placed'),
    message: text('The host has not received your order.'),
  },
  unconfirmed: {
    icon: TriangleAlert,
    look: AMBER,
    heading: text('Order not confirmed'),
    message: text('The host may not have received your order. Trying again will not order twice.'),
  },
}

/**
 * Picks the icon, colors and words for a progress. Paid takes the host's own confirmation texts,
 * and the rest comes from the table above. Every result has the same four fields, so the caller
 * can draw them all alike.
 */
function lookOf(progress: OrderProgress, isDirect: boolean, { heading, message }: CheckoutConfirmation) {
  if (progress.at === 'paid')
    return { icon: CircleCheck, look: 'bg-success/15 text-success', heading, message }
  // States other than paid and pending are looked up by name, so a new one needs an entry of that
  // name in the table.
  if (progress.at !== 'pending') return UNPAID[progress.at]
  // A closed shop goes before the kind of payment: the buyer must read not to pay, even where a
  // payment was to be made directly.
  if (progress.isShopClosed) return UNPAID.closed
  return UNPAID[isDirect ? 'direct' : 'pending']
}

/** Opens the host's next page beside the event. Browsers may block that, so it is a link too. */
function Redirect({
  order,
  address,
  delaySeconds,
}: {
  order: PlacedOrder
  address: string
  delaySeconds: number
}) {
  const t = useTranslation()
  // Starts one timer for each order, address and delay: a delay of 5 waits 5000 ms. The order gets
  // the opening as a function and is told of a click on the link through the same method, so both
  // ways onward pass through it.
  useEffect(() => {
    // Resolves a relative address against the current page, so that the opener gets an absolute
    // one.
    const open = () => openLinkInNewWindow(new URL(address, window.location.href).href)
    const timer = setTimeout(() => order.leadOn(open), delaySeconds * 1000)
    // Leaving the confirmation, or a changed address or delay, cancels the pending opening.
    // Otherwise a page could still open after the buyer has moved on.
    return () => clearTimeout(timer)
  }, [order, address, delaySeconds])
  // The click passes an empty function because the browser follows the link by itself; passing the
  // opener here would open the page twice.
  return (
    <Button asChild variant="outline">
      <a href={address} target="_blank" rel="noopener noreferrer" onClick={() => order.leadOn(() => {})}>
        {t('Continue to the next step')}
        <ExternalLink aria-hidden />
      </a>
    </Button>
  )
}

interface ConfirmationStepProps {
  checkout: Checkout
  order: PlacedOrder
  /**
   * Used only for an order that is paid or refunded; without it the buyer can just order again.
   */
  onContinue?: () => void
}

/**
 * Chooses the buttons in three groups. Paid and refunded orders are settled, pending and held ones
 * still wait for the payment, and whatever is left did not go through and can be tried again.
 */
function ConfirmationActions({ checkout, order, onContinue }: ConfirmationStepProps) {
  const t = useTranslation()
  const { progress, isAbandoned, isFollowed, isChecked } = useLive(order.state)
  const { isProcessing, handOff } = useLive(checkout.state)
  // Every way back leads to the cart and is blocked while a payment is being processed; just the
  // label differs.
  const backTo = (label: string) => (
    <Button variant="ghost" disabled={isProcessing} onClick={() => checkout.goTo('cart')}>
      {label}
    </Button>
  )
  if (progress.at === 'paid' || progress.at === 'refunded') {
    return (
      <div className="flex gap-2 *:flex-1">
        {backTo(t('Order again'))}
        {onContinue && <Button onClick={onContinue}>{t('Continue Watching')}</Button>}
      </div>
    )
  }
  if (progress.at === 'pending' || progress.at === 'held') {
    // Offer to pay again only if the payment page may be closed, and the server knows of no payment:
    // a buyer must not pay twice.
    const isPageWatched = handOff?.opened && handOff.tab !== null
    // Either the page is known to be abandoned, or a check has been made and no open tab is held
    // for the page. With a tab of null, as for a page opened by a link, the way back appears once
    // isChecked is true. With a tab that is still held, it waits for isAbandoned. Without a
    // hand-off the second half is false.
    const mayBeClosed = isAbandoned || (isChecked && handOff !== null && !isPageWatched)
    return (
      <>
        {!isFollowed && (
          <Button variant="outline" onClick={() => order.follow()}>
            {t('Check payment')}
          </Button>
        )}
        {progress.at === 'pending' && mayBeClosed && backTo(t('Back to cart'))}
        {progress.at === 'pending' && !progress.isShopClosed && !handOff && backTo(t('Order again'))}
      </>
    )
  }
  // An order that is already recorded goes back to the details, where the buyer can choose again.
  // One that is not recorded is submitted again from here, without a change of step.
  const retry = () => (order.isRecorded ? checkout.goTo('details') : void checkout.submitCheckoutPayment())
  return (
    <div className="flex gap-2 *:flex-1">
      {backTo(t('Back to cart'))}
      <Button disabled={isProcessing} onClick={retry}>
        {isProcessing && <Spinner />}
        {t('Try again')}
      </Button>
    </div>
  )
}

/** Where an order stands, in words. */
export function ConfirmationStep(props: ConfirmationStepProps) {
  const t = useTranslation()
  const { checkout, order } = props
  const { progress, isAbandoned } = useLive(order.state)
  const { handOff, error } = useLive(checkout.state)
  const { confirmation, pricing } = useLive(checkout.cart.state, ({ offer }) => offer).checkout
  // Without a hand-off there is no payment page, so a pending order is shown as one that is paid
  // to the host directly.
  const { icon: Icon, look, heading, message } = lookOf(progress, !handOff, confirmation)
  // False unless the order is paid, so no other state leads the buyer away. The address in the
  // order goes before the one in the offer, which steps in when the order's is null or undefined.
  const redirect =
    progress.at === 'paid' && sanitizeRedirectUrl(progress.order.redirectUrl ?? confirmation.redirectUrl)
  // May be missing or lack a quote, and then the summary is left out. Each line shows its price
  // times its quantity: 2 at 15 read as 30.
  const { bill } = order
  return (
    <Step footer={<ConfirmationActions {...props} />}>
      <div role="status" className="flex flex-col items-center gap-1 pt-2 text-center wrap-anywhere">
        <span className={cn('mb-2 grid size-14 place-items-center rounded-full', look)}>
          <Icon aria-hidden className="size-7" />
        </span>
        <h3 className="text-xl font-semibold tracking-tight text-balance">{t(heading)}</h3>
        <p className="text-sm text-balance text-muted-foreground">{t(message)}</p>
        <p className="mt-1 font-mono text-xs text-muted-foreground">
          {t('Order #{orderNumber}', { orderNumber: order.number })}
        </p>
      </div>
      <Failure error={error} />
      {progress.at === 'pending' && handOff && <HandOffNotice {...{ checkout, handOff, isAbandoned }} />}
      {progress.at === 'paid' && <DownloadLinks links={downloadsOfOrder(progress.order)} />}
      {redirect && <Redirect order={order} address={redirect} delaySeconds={confirmation.redirectDelay} />}
      {confirmation.showOrderSummary && bill?.quote && (
        <div className="flex flex-col gap-1 border-t pt-3 text-sm">
          {bill.lines.map(({ id, name, quantity, price, currency, isRecurring, recurringInterval }) => (
            <p key={id} className="flex justify-between gap-4">
              <span className="wrap-anywhere">{`${name} × ${quantity}`}</span>
              <span className="shrink-0 tabular-nums">
                {priceText(
                  t,
                  formatMoney(price * quantity, currency),
                  isRecurring ? recurringInterval : undefined,
                )}
              </span>
            </p>
          ))}
          <PriceSummary
            prices={bill.quote}
            currency={bill.quote.currency}
            taxLabel={pricing.taxLabel}
            shippingName={bill.quote.shippingName}
            showsSubtotal={false}
          />
        </div>
      )}
    </Step>
  )
}
