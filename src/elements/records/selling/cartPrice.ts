import { text } from '@/lib/language/text'
import { currencyFormat, toMajorUnits, toMinorUnits } from '@/lib/minorUnits'
import { type CheckoutDiscountCode, type CheckoutPayload, type CheckoutProduct, isShipped } from './checkout'
import type { CheckoutQuote, PriceLines, QuotedProduct } from './commerce'

/** The sums of a cart in whole minor units. */
export interface CartPrice {
  currency: string
  subtotalMinor: number
  discountMinor: number
  taxMinor: number
  shippingMinor: number
  totalMinor: number
}

interface Cart {
  lines: readonly CheckoutProduct[]
  discountCode?: string
  shippingOptionId?: string
}

export type PricedCart =
  | { ok: true; price: CartPrice; discount: CheckoutDiscountCode | null; shippingName: string }
  | { ok: false; message: string; vars?: Record<string, string> }

export const INVALID_DISCOUNT_CODE = text('Invalid discount code')

/** Rounds half a minor unit up. Fifteen digits drop the floating-point error first. */
const percentOf = (minor: number, percent: number) =>
  Math.round(Number(((minor * percent) / 100).toPrecision(15)))

function discountOn(subtotalMinor: number, currency: string, { type, value }: CheckoutDiscountCode) {
  const wanted = type === 'fixed' ? toMinorUnits(value, currency) : percentOf(subtotalMinor, value)
  return Math.min(subtotalMinor, wanted)
}

/** The way of shipping that applies: the chosen one, else the first. A cart of downloads needs none. */
export const shippingOptionOf = (
  checkout: Pick<CheckoutPayload, 'pricing' | 'products'>,
  lines: readonly CheckoutProduct[],
  id?: string,
) =>
  checkout.pricing.shippingEnabled && isShipped(checkout, lines)
    ? (checkout.pricing.shippingOptions.find((option) => option.id === id) ??
      checkout.pricing.shippingOptions[0])
    : undefined

/** Prices a cart, for the server and for previews alike. Tax is on the discounted goods, not on shipping. */
export function priceCart(
  checkout: Pick<CheckoutPayload, 'pricing' | 'products' | 'discountCodes'>,
  { lines, discountCode = '', shippingOptionId }: Cart,
): PricedCart {
  const { pricing, discountCodes } = checkout
  const currency = lines[0]?.currency ?? pricing.currency
  const subtotalMinor = lines.reduce(
    (sum, line) => sum + toMinorUnits(line.price, currency) * line.quantity,
    0,
  )
  const typed = discountCode.trim().toLowerCase()
  const offered = typed && pricing.discountCodesEnabled ? discountCodes : []
  const discount = offered.find(({ code, enabled }) => enabled && code.trim().toLowerCase() === typed) ?? null
  if (typed && !discount) return { ok: false, message: INVALID_DISCOUNT_CODE }
  if (discount && subtotalMinor < toMinorUnits(discount.minPurchase, currency)) {
    const amount = currencyFormat(currency, 'en-US').format(discount.minPurchase).replace(/\.00$/, '')
    return { ok: false, message: text('Minimum purchase of {amount} required'), vars: { amount } }
  }
  const discountMinor = discount ? discountOn(subtotalMinor, currency, discount) : 0
  const taxMinor = pricing.taxEnabled ? percentOf(subtotalMinor - discountMinor, pricing.taxRate) : 0
  const shipping = shippingOptionOf(checkout, lines, shippingOptionId)
  const shippingMinor = toMinorUnits(shipping?.price ?? 0, currency)
  const totalMinor = subtotalMinor - discountMinor + taxMinor + shippingMinor
  return {
    ok: true,
    discount,
    shippingName: shipping?.name.trim() ?? '',
    price: { currency, subtotalMinor, discountMinor, taxMinor, shippingMinor, totalMinor },
  }
}

/** The sums in major units, as the API answers them. */
export function priceLinesOf(price: CartPrice): PriceLines {
  const major = (minor: number) => toMajorUnits(minor, price.currency)
  return {
    subtotal: major(price.subtotalMinor),
    discountAmount: major(price.discountMinor),
    taxAmount: major(price.taxMinor),
    shippingAmount: major(price.shippingMinor),
    total: major(price.totalMinor),
  }
}

const labelOf = ({ type, value }: CheckoutDiscountCode, currency: string) =>
  type === 'fixed' ? currencyFormat(currency, 'en-US').format(value) : `${value}%`

/** What the buyer is shown of products. */
export const quotedProducts = (lines: readonly CheckoutProduct[]): QuotedProduct[] =>
  lines.map((line) => ({
    id: line.id,
    name: line.name,
    description: line.description,
    image: line.image,
    type: line.type,
    isRecurring: line.isRecurring,
    recurringInterval: line.recurringInterval,
    currency: line.currency,
    // Rounded as it is charged: for 1250.5 yen the buyer pays 1251, and 2502 for two.
    price: toMajorUnits(toMinorUnits(line.price, line.currency), line.currency),
  }))

/** What the buyer is shown of a priced cart. */
export const quoteOf = (
  lines: readonly CheckoutProduct[],
  { price, discount, shippingName }: Extract<PricedCart, { ok: true }>,
): CheckoutQuote => ({
  ...priceLinesOf(price),
  currency: price.currency,
  items: quotedProducts(lines),
  shippingName,
  discountCode: discount?.code ?? '',
  discountLabel: discount ? labelOf(discount, price.currency) : '',
})
