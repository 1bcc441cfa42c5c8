import { type AnyRecord, recordOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { isWebAddress, parseUrl } from '@/lib/links/parseUrl'
import type { CheckoutFormField, CheckoutPaymentMethod } from './checkout'

/** What a buyer has entered, by the names of the form's fields. */
export type BuyerAnswers = Readonly<Record<string, string | boolean>>

type Lines = readonly { isRecurring?: boolean }[]

const LINK_FIELDS = ['checkoutUrl', 'checkout_url', 'paymentLink', 'payment_link', 'url']

export const PAYPAL_IS_ONE_TIME = text('PayPal only works for one-time items.')
export const PAYPAL_IS_UNAVAILABLE = text('PayPal is not available for this checkout.')
export const METHOD_IS_UNAVAILABLE = text('This payment method is not available.')

/** Whether a text can be mailed to. */
export const isUsableEmail = (value: unknown): boolean =>
  trimmedTextOf(value).length <= 254 && /^[^\s@,;<>]+@[^\s@,;<>]+\.[^\s@,;<>]+$/.test(trimmedTextOf(value))

/** The host's own payment link of a method, for Stripe with the buyer filled in; empty for none. */
export function buildHostedCheckoutUrl(method: CheckoutPaymentMethod, buyer: AnyRecord = {}): string {
  const config = recordOf(method.config)
  const link = LINK_FIELDS.map((name) => trimmedTextOf(config[name])).find(Boolean) ?? ''
  const url = method.type === 'stripe' ? parseUrl(link) : null
  const email = isUsableEmail(buyer.email) ? trimmedTextOf(buyer.email) : ''
  // Stripe drops a reference with other characters than these.
  const reference = (trimmedTextOf(buyer.reference) || email).replace(/[^\w-]/g, '_').slice(0, 200)
  if (!url || !reference) return link
  url.searchParams.set('client_reference_id', reference)
  if (email) url.searchParams.set('prefilled_email', email)
  return url.href
}

/** Whether a PayPal method sends buyers to a link of the host instead of the platform's PayPal checkout. */
export const hasPayPalCheckoutLink = (method: CheckoutPaymentMethod): boolean =>
  method.type === 'paypal' && isWebAddress(buildHostedCheckoutUrl(method))

/** The PayPal account that a method pays; empty for none. */
export const payPalSellerOf = ({ config }: CheckoutPaymentMethod): string =>
  trimmedTextOf(config.paypalEmail ?? config.paypal_email)

export const hasPayPalSellerEmail = (method: CheckoutPaymentMethod): boolean =>
  isUsableEmail(payPalSellerOf(method))

export const hasRecurringItems = (products: Lines): boolean => products.some((line) => line.isRecurring)

/** Whether a method is paid on a page of its own. */
export const usesHostedCheckout = ({ type }: CheckoutPaymentMethod): boolean =>
  type === 'stripe' || type === 'paypal'

export type MethodReadiness =
  | { ready: true; external?: true; manual?: true; url?: string }
  | { ready: false; external?: true; reason: string }

interface CartFacts {
  paypalAvailable?: unknown
  hasRecurring?: boolean
  items?: Lines
}

/** Whether a buyer can pay this cart by this method, and where. */
export function checkPaymentMethodReadiness(
  method: CheckoutPaymentMethod | null | undefined,
  buyer: AnyRecord = {},
  { paypalAvailable, hasRecurring, items = [] }: CartFacts = {},
): MethodReadiness {
  if (!method) return { ready: false, reason: text('Select a payment method.') }
  if (method.type === 'manual') return { ready: true, manual: true }
  if (!usesHostedCheckout(method)) return { ready: false, reason: METHOD_IS_UNAVAILABLE }
  const url = buildHostedCheckoutUrl(method, buyer)
  if (isWebAddress(url)) return { ready: true, external: true, url }
  const refused = (reason: string) => ({ ready: false, external: true, reason }) as const
  if (method.type !== 'paypal') return refused(text('Hosted checkout URL required for this payment method.'))
  if (hasRecurring || hasRecurringItems(items)) return refused(PAYPAL_IS_ONE_TIME)
  return paypalAvailable === true && hasPayPalSellerEmail(method)
    ? { ready: true, external: true }
    : refused(PAYPAL_IS_UNAVAILABLE)
}

/** What a buyer agrees to by each box that they have ticked, by the names of the fields. */
export const ticksOf = (fields: readonly CheckoutFormField[], answers: AnyRecord): Record<string, string> =>
  Object.fromEntries(
    fields
      .filter(({ type, name }) => type === 'checkbox' && answers[name] === true)
      .map(({ name, label, placeholder }) => [name, `${label}: ${placeholder ?? ''}`]),
  )

/** What is wrong with an answer to a field of the buyer's form; null for nothing. */
export function checkBuyerAnswer({ type, required }: CheckoutFormField, answer: unknown): string | null {
  const isGiven = type === 'checkbox' ? answer === true : trimmedTextOf(answer) !== ''
  if (!isGiven) return required ? text('This field is required.') : null
  return type === 'email' && !isUsableEmail(answer) ? text('Enter a valid email address.') : null
}
