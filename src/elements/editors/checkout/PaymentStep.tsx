/*
 * Lets a host switch payment methods on and off and fill in what each one needs. The rows come
 * from the known payment kinds, while the draft holds only methods that were saved or changed, so
 * the two are matched by type. A switched-on method also shows its settings, whose edits return
 * through the same change function as the switch.
 */
import { useState } from 'react'
import { textOf } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Switch } from '@/components/ui/Switch'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { CheckoutPaymentMethod } from '../../records/selling/checkout'
import {
  buildHostedCheckoutUrl,
  hasPayPalCheckoutLink,
  hasRecurringItems,
  PAYPAL_IS_ONE_TIME,
  PAYPAL_IS_UNAVAILABLE,
  usesHostedCheckout,
} from '../../records/selling/paymentMethods'
import { PAYMENT_KINDS } from '../../selling/paymentKinds'
import { usePaymentAvailability } from '../../selling/usePaymentAvailability'
import {
  INVALID_CHECKOUT_URL,
  isBrokenLink,
  LACKS_PAYPAL_EMAIL,
  lacksPayPalSeller,
  type StepProps,
} from './checkoutDraft'

interface MethodProps {
  method: CheckoutPaymentMethod
  onChange: (method: CheckoutPaymentMethod) => void
}

/**
 * PayPal can work in two ways here: through a seller email if the host has PayPal available, or
 * through a hosted checkout link. The warning that it is unavailable appears only when both are
 * lacking. The name arrives already translated.
 */
function MethodSettings({ method, name, onChange }: MethodProps & { name: string }) {
  const t = useTranslation()
  // Availability may not be known yet. The Stripe warning therefore compares with false, so that
  // it does not flash up while the answer is still undefined.
  const { available, hasPayPal } = usePaymentAvailability()
  const { type, config } = method
  // Empty when the method has no link. The link field depends on whether there was one at mount,
  // so emptying it does not remove it. Switching the method off and on mounts these settings anew,
  // and an empty link then brings no field.
  const link = buildHostedCheckoutUrl(method)
  // The field stays while its link is retyped.
  const [hadLink] = useState(link !== '')
  // The second spelling is used only if the first is null or undefined. An email that was cleared
  // is an empty string and stays empty, where || would bring the other one back. An edit below
  // rebuilds config from this email and the link alone, so any further key that should survive has
  // to be added there.
  const paypalEmail = textOf(config.paypalEmail ?? config.paypal_email)
  // Older spellings of the link go with each change, or an emptied field would fall back to them.
  const set = (fields: object) =>
    onChange({ ...method, config: { paypalEmail, checkoutUrl: link, ...fields } })
  // A method may meet none of these conditions; empty:hidden then drops the block along with its
  // padding.
  return (
    <div className="flex flex-col gap-4 px-3.5 pb-3.5 empty:hidden">
      {type === 'stripe' && available?.stripe === false && (
        <Alert severity="warning">
          {t(
            "Stripe isn't ready to take payments yet. Connect your Stripe account under Integrations first, otherwise buyers will see an error at checkout.",
          )}
        </Alert>
      )}
      {type === 'paypal' && !hasPayPal && !link && (
        <Alert severity="warning">{t(PAYPAL_IS_UNAVAILABLE)}</Alert>
      )}
      {type === 'paypal' && hasPayPal && (
        <div className="flex flex-col gap-2">
          <TextField
            type="email"
            label={t('PayPal Seller Email *')}
            placeholder="seller@example.com"
            error={lacksPayPalSeller(method) && t(LACKS_PAYPAL_EMAIL)}
            value={paypalEmail}
            onChange={(typed) => set({ paypalEmail: typed })}
          />
          <p className="text-xs text-muted-foreground">
            {t(
              'Required to offer PayPal at checkout. Buyers pay this PayPal account for the exact checkout total (including discount, tax, and shipping). PayPal only works for one-time items.',
            )}
          </p>
        </div>
      )}
      {usesHostedCheckout(method) && hadLink && (
        <TextField
          label={t('{method} Hosted Checkout URL', { method: name })}
          placeholder="https://..."
          inputMode="url"
          error={isBrokenLink(link) && t(INVALID_CHECKOUT_URL)}
          value={link}
          onChange={(checkoutUrl) => set({ checkoutUrl })}
        />
      )}
    </div>
  )
}

/** The ways in which buyers can pay. */
export function PaymentStep({ editor: { draft, patch } }: StepProps) {
  const t = useTranslation()
  // The products matter only for the PayPal note on one-time items, which turns into a warning
  // when the cart has recurring ones. With a PayPal checkout link the note is not shown.
  const { paymentMethods, products } = draft
  // Puts a changed method back by its type, so the draft should hold one entry per type; of
  // duplicates only the first would be updated.
  const change = (changed: CheckoutPaymentMethod) => {
    const at = paymentMethods.findIndex(({ type }) => type === changed.type)
    // The index has to be tested first, because with(-1, …) would replace the last method instead
    // of adding one. If the draft holds only stripe and paypal is switched on, the index is -1 and
    // the result is [stripe, paypal]. Both branches make a new array and leave the draft's own
    // unchanged.
    patch({ paymentMethods: at < 0 ? [...paymentMethods, changed] : paymentMethods.with(at, changed) })
  }
  return (
    <div className="flex flex-col gap-3">
      {[...PAYMENT_KINDS].map(([type, { icon: Icon, name, description }]) => {
        // A kind that the draft lacks is shown as switched off. This default is not written to the
        // draft until the host changes it, so merely opening the step alters nothing.
        const method = paymentMethods.find((one) => one.type === type) ?? { type, enabled: false, config: {} }
        return (
          <div
            key={type}
            className={cn(
              'rounded-xl border transition-colors',
              method.enabled && 'border-highlight/60 bg-primary/8',
            )}
          >
            <div className="flex items-center gap-3 p-3.5">
              <span
                className={cn(
                  'grid size-10 shrink-0 place-items-center rounded-lg',
                  method.enabled ? 'bg-primary text-primary-foreground' : 'bg-muted text-muted-foreground',
                )}
              >
                <Icon aria-hidden className="size-5" />
              </span>
              <div className="min-w-0 flex-1 text-xs text-muted-foreground">
                <p className="text-sm font-semibold text-foreground">{t(name)}</p>
                <p>{t(description)}</p>
                {type === 'paypal' && !hasPayPalCheckoutLink(method) && (
                  <p className={cn(hasRecurringItems(products) && 'font-medium text-warning')}>
                    {t(PAYPAL_IS_ONE_TIME)}
                  </p>
                )}
              </div>
              <Switch
                aria-label={t(name)}
                checked={method.enabled}
                onCheckedChange={(enabled) => change({ ...method, enabled })}
              />
            </div>
            {method.enabled && <MethodSettings method={method} name={t(name)} onChange={change} />}
          </div>
        )
      })}
    </div>
  )
}
