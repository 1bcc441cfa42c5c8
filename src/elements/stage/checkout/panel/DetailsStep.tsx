/*
 * Collects the buyer's answers and payment method and submits the order. The fields come from the
 * cart, while the answers, the chosen method and any error live in the checkout's state, so each
 * input writes there and is drawn again from it. Submitting hands over to the checkout, which
 * reads that same state; nothing is passed along from the form. The footer with its buttons is
 * rendered inside the form, which is what makes the pay button submit it.
 */
import { ArrowLeft, CreditCard } from 'lucide-react'
import type { FormEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatMoney } from '@/lib/money'
import type { CheckoutBranding } from '../../../records/selling/checkout'
import { checkBuyerAnswer, isUsableEmail } from '../../../records/selling/paymentMethods'
import { PAYMENT_KINDS } from '../../../selling/paymentKinds'
import { sanitizeRedirectUrl } from '../../../selling/sanitizeRedirectUrl'
import type { Checkout } from '../Checkout'
import { CheckoutFormFieldInput } from './CheckoutFormFieldInput'
import { Choice, Failure, HandOffNotice, Step } from './stepParts'

/**
 * Lists the checkout's methods as radio rows. A choice also clears the error and the hand-off,
 * because both belong to an attempt with the method chosen before, and a notice left standing
 * would point to the wrong payment page.
 */
function PaymentMethods({ checkout }: { checkout: Checkout }) {
  const t = useTranslation()
  return (
    <fieldset className="flex min-w-0 flex-col gap-2">
      <legend className="mb-2 text-sm font-medium">{t('Payment method')}</legend>
      {checkout.methods.map(({ type }) => {
        // A type without an entry still gets a usable row: the card icon, the type itself as its
        // label, and no hint.
        const { icon: Icon = CreditCard, choice = type, hint = '' } = PAYMENT_KINDS.get(type) ?? {}
        return (
          <Choice
            key={type}
            group="checkout-method"
            isChosen={type === checkout.method?.type}
            onChoose={() => checkout.state.patch({ methodType: type, error: null, handOff: null })}
          >
            <span className="flex-1">
              <span className="block font-medium">{t(choice)}</span>
              <span className="block text-xs text-muted-foreground">{t(hint)}</span>
            </span>
            <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
          </Choice>
        )
      })}
    </fieldset>
  )
}

/**
 * Shows the host's links that have a usable address. An entry whose address is null is skipped,
 * and if all are, the paragraph is empty and its style hides it, so it leaves no gap in the
 * footer.
 */
function SmallPrint({ branding: { termsUrl, privacyUrl, supportEmail } }: { branding: CheckoutBranding }) {
  const t = useTranslation()
  const links = [
    [t('Terms'), sanitizeRedirectUrl(termsUrl)],
    [t('Privacy'), sanitizeRedirectUrl(privacyUrl)],
    [t('Support'), isUsableEmail(supportEmail) ? `mailto:${supportEmail.trim()}` : null],
  ] as const
  return (
    <p className="flex justify-center gap-4 text-xs text-muted-foreground empty:hidden">
      {links.map(
        ([label, address]) =>
          address && (
            <a
              key={label}
              href={address}
              target="_blank"
              rel="noopener noreferrer"
              className="underline hover:text-foreground"
            >
              {label}
            </a>
          ),
      )}
    </p>
  )
}

/** Who buys, and how they pay. */
export function DetailsStep({ checkout }: { checkout: Checkout }) {
  const t = useTranslation()
  const { offer, quote } = useLive(checkout.cart.state)
  const { answers, showsFaults, isProcessing, error, handOff } = useLive(checkout.state)
  // Until there is a quote the button shows an amount of zero.
  const amount = formatMoney(quote?.total ?? 0, quote?.currency)

  function submit(event: FormEvent<HTMLFormElement>) {
    // Keeps the browser from sending the form and loading the page anew, which would lose the
    // checkout.
    event.preventDefault()
    // Kept in a variable because the event's currentTarget is reset once its handlers have run,
    // before the callback below gets to use it.
    const form = event.currentTarget
    void checkout.submitCheckoutPayment()
    // Waits for the next frame so that faults brought up by the submission can be rendered first.
    // Then the first field marked as invalid gets the focus; if there is none, the focus stays
    // where it is.
    requestAnimationFrame(() => form.querySelector<HTMLElement>('[aria-invalid=true]')?.focus())
  }

  // While a payment is processed the notice is hidden and both buttons are disabled, so the buyer
  // cannot leave or submit twice. A free cart or a manual method reads as placing an order, as
  // nothing is paid here.
  const footer = (
    <>
      <Failure error={error} />
      {handOff && !isProcessing && <HandOffNotice {...{ checkout, handOff }} />}
      <div className="flex gap-2">
        <Button
          type="button"
          variant="outline"
          size="lg"
          className="px-3"
          aria-label={t('Back to cart')}
          disabled={isProcessing}
          onClick={() => checkout.goTo('cart')}
        >
          <ArrowLeft aria-hidden />
        </Button>
        <Button
          type="submit"
          size="lg"
          className="flex-1 px-3"
          aria-busy={isProcessing}
          disabled={isProcessing || !offer.sale}
          // The button before stood in the same place, so a double click there must not order here.
          onClick={(event) => event.detail > 1 && event.preventDefault()}
        >
          {isProcessing && <Spinner />}
          {checkout.cart.isFree || checkout.method?.type === 'manual'
            ? t('Place order · {amount}', { amount })
            : t('Pay {amount}', { amount })}
        </Button>
      </div>
      {!offer.sale && (
        <p className="text-center text-xs text-muted-foreground">
          {t('Nothing can be bought in a preview.')}
        </p>
      )}
      <SmallPrint branding={offer.checkout.branding} />
    </>
  )
  // The browser's own validation is off, so that faults appear in the fields instead. They are
  // worked out anew at each render, but stay hidden until showsFaults is set, so a buyer is not
  // corrected while still typing for the first time.
  return (
    <form noValidate onSubmit={submit} className="flex min-h-0 flex-col">
      <Step footer={footer}>
        {checkout.cart.formFields.map((field) => (
          <CheckoutFormFieldInput
            key={field.id}
            field={field}
            answer={answers[field.name]}
            fault={showsFaults ? checkBuyerAnswer(field, answers[field.name]) : null}
            onAnswer={(answer) => checkout.answer(field.name, answer)}
          />
        ))}
        {!checkout.cart.isFree && <PaymentMethods checkout={checkout} />}
      </Step>
    </form>
  )
}
