/*
 * Renders the cart step of the checkout panel: the offered products with their counters, the
 * shipping choice, the discount code and the total. The components keep almost nothing themselves;
 * they read the cart's live state and call its methods, and the changed state renders them again.
 * Amounts in the summary come from the cart's quote, not from sums made here. The way on to the
 * buyer's details stays shut until that quote is current.
 */
import { Minus, Plus, Tag, X } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { formatMoney } from '@/lib/money'
import { shippingOptionOf } from '../../../records/selling/cartPrice'
import type { CheckoutProduct } from '../../../records/selling/checkout'
import { PriceSummary } from '../../../selling/PriceSummary'
import { priceText } from '../../../selling/productLabels'
import { ProductPicture } from '../../../selling/ProductPicture'
import type { Cart } from '../Cart'
import type { Checkout } from '../Checkout'
import { Choice, Failure, Step } from './stepParts'

/**
 * The counter appears only if there is room to count. With fewest 1 and maxQuantity 1 it is left
 * out; with fewest 0 and maxQuantity 1 the buyer can still drop the product. A product at quantity
 * 0 keeps its row, dimmed, so it can be added again.
 */
function CartLine({
  line,
  fewest,
  onCount,
}: {
  line: CheckoutProduct
  fewest: number
  onCount: (quantity: number) => void
}) {
  const t = useTranslation()
  const { name, description, image, quantity, maxQuantity, isRecurring, recurringInterval } = line
  // The price of the line as it stands, not multiplied by the quantity; the total is left to the
  // summary.
  const price = formatMoney(line.price, line.currency)
  return (
    <li className="flex gap-3">
      <ProductPicture image={image} className={cn('size-18 rounded-xl', quantity === 0 && 'opacity-50')} />
      <div className="flex min-w-0 flex-1 flex-col wrap-anywhere">
        <p className="line-clamp-2 text-sm font-semibold">{name}</p>
        <p className="line-clamp-2 text-xs text-muted-foreground">{t(description)}</p>
        <div className="mt-auto flex flex-wrap items-center justify-between gap-2 pt-1.5">
          <span className="font-semibold whitespace-nowrap tabular-nums">
            {priceText(t, price, isRecurring ? recurringInterval : undefined)}
          </span>
          {maxQuantity > fewest && (
            <span className="flex shrink-0 items-center rounded-lg border">
              <Button
                variant="ghost"
                size="icon"
                className="size-8"
                aria-label={t('Fewer of {name}', { name })}
                disabled={quantity <= fewest}
                onClick={() => onCount(quantity - 1)}
              >
                <Minus aria-hidden />
              </Button>
              <output className="min-w-6 text-center text-sm tabular-nums">{quantity}</output>
              <Button
                variant="ghost"
                size="icon"
                className="size-8"
                aria-label={t('More of {name}', { name })}
                disabled={quantity >= maxQuantity}
                onClick={() => onCount(quantity + 1)}
              >
                <Plus aria-hidden />
              </Button>
            </span>
          )}
        </div>
      </div>
    </li>
  )
}

/**
 * Shows either the code in force with a button to remove it, or the form for entering one. Which
 * of the two appears depends on discountCode in the cart's state, not on what was typed.
 */
function Discount({ cart }: { cart: Cart }) {
  const t = useTranslation()
  const { discountCode, discountError, quote } = useLive(cart.state)
  // Kept here until the form is submitted. The component stays mounted while a code is in force,
  // so after its removal the field shows the typed text again.
  const [typed, setTyped] = useState('')
  const apply = useAction(() => cart.applyDiscountCode(typed))
  // The code can be shown before its effect is known: the "off" text stays empty until a quote
  // brings a discountLabel.
  if (discountCode) {
    return (
      <div className="flex items-center gap-2 rounded-lg border border-success/30 bg-success/10 pl-3 text-sm text-success">
        <Tag aria-hidden className="size-4 shrink-0" />
        <span className="truncate font-mono font-medium">{discountCode}</span>
        <span role="status" className="flex-1 whitespace-nowrap">
          {quote?.discountLabel && t('{discount} off', { discount: quote.discountLabel })}
        </span>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Remove discount code')}
          onClick={() => cart.removeDiscount()}
        >
          <X aria-hidden />
        </Button>
      </div>
    )
  }
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page. Pressing Enter in
    // the field takes this path too.
    event.preventDefault()
    void apply.run()
  }
  // Spaces alone don't enable the button. If the error has no translation of its own, the general
  // "Invalid discount code" takes its place.
  return (
    <form onSubmit={submit} className="grid grid-cols-[1fr_auto] gap-2">
      <Input
        aria-label={t('Discount code')}
        placeholder={t('Discount code')}
        aria-invalid={Boolean(discountError)}
        autoComplete="off"
        autoCapitalize="characters"
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <Button type="submit" variant="outline" disabled={!typed.trim() || apply.isBusy}>
        {t('Apply')}
      </Button>
      {discountError && (
        <ErrorText role="alert" className="col-span-2 text-xs">
          {translateErrorMessage(t, discountError) || t('Invalid discount code')}
        </ErrorText>
      )}
    </form>
  )
}

/**
 * An option with price 0 reads "Free" instead of an amount.
 */
function Shipping({ cart }: { cart: Cart }) {
  const t = useTranslation()
  const { offer, shippingOptionId, quote } = useLive(cart.state)
  // Derived on each render from the checkout, the lines in the cart and the buyer's own choice, so
  // it can follow a change of the cart. No result means there is nothing to choose, and the whole
  // section is left out.
  const chosen = shippingOptionOf(offer.checkout, cart.lines, shippingOptionId)
  if (!chosen) return null
  // Until a first quote arrives, the first line in the cart supplies the currency for the option
  // prices.
  const currency = quote?.currency ?? cart.lines[0]?.currency
  return (
    <fieldset className="flex min-w-0 flex-col gap-2">
      <legend className="mb-2 text-sm font-medium">{t('Shipping')}</legend>
      {offer.checkout.pricing.shippingOptions.map(({ id, name, price }) => (
        <Choice
          key={id}
          group="checkout-shipping"
          isChosen={id === chosen.id}
          onChoose={() => cart.chooseShipping(id)}
        >
          <span className="flex-1 wrap-anywhere">{name}</span>
          <span className="tabular-nums">{price > 0 ? formatMoney(price, currency) : t('Free')}</span>
        </Choice>
      ))}
    </fieldset>
  )
}

/** The products in the cart, and their total. */
export function CartStep({ checkout }: { checkout: Checkout }) {
  const t = useTranslation()
  const { cart } = checkout
  // Two things are called pricing: the state of the quote request, renamed to quoting here, and
  // the checkout's price settings, read from the offer below.
  const { offer, quote, pricing: quoting, error } = useLive(cart.state)
  const paymentError = useLive(checkout.state, (state) => state.error)
  const { pricing } = offer.checkout
  // Offered only for a failed quote. A payment error gets no such button, since asking for the
  // price again would not settle it.
  const retry = (
    <Button variant="outline" size="sm" onClick={() => void cart.askForQuote()}>
      {t('Try again')}
    </Button>
  )
  // A low stage needs its height for the products: there, what leads to the total stands below them.
  const summary = (className: string) =>
    quote &&
    !error && (
      <PriceSummary
        prices={quote}
        currency={quote.currency}
        taxLabel={pricing.taxLabel}
        shippingName={quote.shippingName}
        showsSubtotal={pricing.subtotalEnabled}
        className={cn('transition-opacity', quoting === 'asking' && 'opacity-50', className)}
      />
    )
  // A quote error takes precedence over a payment error and also hides the summary, so no outdated
  // total stands beside it. While a new quote is being asked for, the old one stays visible but
  // faded, and the button is disabled because only "current" lets the buyer go on. In a low
  // container this copy of the summary keeps just its last row.
  const footer = (
    <>
      <Failure error={error ?? paymentError} action={error && retry} />
      {summary('[@container(height<24rem)]:*:not-last:hidden')}
      <Button size="lg" disabled={quoting !== 'current'} onClick={() => checkout.goTo('details')}>
        {cart.isFree ? t('Continue') : t('Continue to payment')}
      </Button>
    </>
  )
  // Lists all offered products, including those not in the cart. If only product A is in the cart,
  // A gets fewest 1 and the others get 0; as soon as B joins it, A may go down to 0 too. The
  // second copy of the summary is the counterpart of the one in the footer: it shows only in a low
  // container and drops the last row. It is skipped when subtotal and total are equal, as nothing
  // then leads from one to the other.
  return (
    <Step footer={footer}>
      <ul className="flex flex-col gap-4">
        {cart.offered.map((line) => (
          // The last line can't be removed from the cart.
          <CartLine
            key={line.id}
            line={line}
            fewest={cart.lines.some(({ id }) => id !== line.id) ? 0 : 1}
            onCount={(quantity) => cart.setQuantity(line.id, quantity)}
          />
        ))}
      </ul>
      <Shipping cart={cart} />
      {pricing.discountCodesEnabled && <Discount cart={cart} />}
      {quote?.subtotal !== quote?.total && summary('hidden [@container(height<24rem)]:flex *:last:hidden')}
    </Step>
  )
}
