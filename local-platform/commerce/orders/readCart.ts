/*
 * Turns what a buyer's page sends into a cart priced from stored data. The wanted ids and
 * quantities are first matched against the products of the stored checkout, then each matched line
 * is brought up to date from the seller's catalog. Stock, currencies, discount and total are
 * checked on those refreshed lines, so the order of the steps matters. A caller gets either a
 * complete priced request or a thrown refusal, never a partly checked cart.
 */
import { type AnyRecord, idText, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { priceCart, type PricedCart, quotedProducts } from '@/elements/records/selling/cartPrice'
import {
  type CheckoutPayload,
  type CheckoutProduct,
  fillFromCatalog,
  readCheckout,
} from '@/elements/records/selling/checkout'
import { HIGHEST_PRICE } from '@/elements/records/selling/commerce'
import { text } from '@/lib/language/text'
import { toMinorUnits } from '@/lib/minorUnits'
import { badRequest, naming, notFound } from '../../ground/refusal'
import type { Platform } from '../../platform'
import { entityKind } from '../../workspace/entities/entityRules'
import { maySell } from '../account/paymentAccount'
import { findShortage, PRODUCTS } from '../products/products'

/** A buyer's cart with the prices that hold now. */
export interface PricedRequest {
  ownerId: string
  checkout: CheckoutPayload
  lines: readonly CheckoutProduct[]
  priced: Extract<PricedCart, { ok: true }>
}

/**
 * `more` is spread last, so a `code` in it replaces CHECKOUT_REFUSED.
 */
const refuse = (sentence: string, vars: Record<string, string | number> = {}, more: object = {}) =>
  badRequest(...naming(sentence, vars, { code: 'CHECKOUT_REFUSED', ...more }))

export const CART_CHANGED = text('This checkout has changed. Please check your cart.')

function currentLine({ records }: Platform, ownerId: string, line: CheckoutProduct): CheckoutProduct {
  // A line without a product id has no catalog entry to follow and keeps the details stored in the
  // checkout.
  if (!line.productId) return line
  // The owner is part of the lookup, so the id of another seller's product ends in the same
  // refusal as an inactive one.
  const product = records.of(PRODUCTS).find({ id: line.productId, ownerId })
  if (!product?.isActive) throw refuse(text('{name} is no longer on sale.'), { name: line.name })
  return {
    ...fillFromCatalog(line, { ...product, _id: product.id }),
    download_url: product.downloadUrl || line.download_url,
  }
}

function readLines(checkout: CheckoutPayload, items: unknown): CheckoutProduct[] {
  // The map keeps one entry per id, and the last quantity wins: the same id sent with 1 and then 3
  // gives 3, not 4.
  const wanted = new Map(listOf(items).map((item) => [idText(recordOf(item).id), recordOf(item).quantity]))
  if (wanted.size === 0) throw refuse(text('Your cart is empty.'))
  // If two products have the same id, the first one counts.
  const offered = new Map(checkout.products.toReversed().map((product) => [product.id, product]))
  return [...wanted].map(([id, asked]) => {
    const line = offered.get(id)
    const quantity = numberOrNull(asked) ?? 0
    // A quantity that can't be read became 0 above and is refused here, as are 2.5, or 6 where the
    // maximum is 5.
    if (!line || !Number.isInteger(quantity) || quantity < 1 || quantity > line.maxQuantity)
      throw refuse(CART_CHANGED, {}, { code: 'CHECKOUT_PRICE_CHANGED' })
    return { ...line, quantity }
  })
}

/** Prices a checkout request from the stored element and the catalog. Prices that a page sends count for nothing. */
export function readCart(platform: Platform, sent: AnyRecord): PricedRequest {
  const element = platform.records.of(entityKind('element')).get(idText(sent.elementId))
  if (!element?.ownerId || element.type !== 'checkout' || !maySell(platform, element.ownerId))
    throw notFound(text('This checkout is no longer available.'))
  const { ownerId } = element
  const checkout = readCheckout({ name: element.name, ...recordOf(element.data) })
  const lines = readLines(checkout, sent.items).map((line) => currentLine(platform, ownerId, line))
  const short = findShortage(platform, lines)
  if (short)
    throw refuse(short.count > 0 ? text('Only {count} left of {name}.') : text('{name} is sold out.'), short)
  // Only a mixed cart is refused here. With a checkout in EUR, lines in EUR and USD name the USD
  // line, while a cart wholly in USD passes.
  const isMixed = new Set(lines.map(({ currency }) => currency)).size > 1
  const other = isMixed && lines.find(({ currency }) => currency !== checkout.pricing.currency)
  if (other)
    throw refuse(
      text(
        '{name} is sold in {currency} and cannot be paid together with the rest. Take it out of your cart, and buy it separately.',
      ),
      { name: other.name, currency: other.currency },
      { items: quotedProducts(lines) },
    )
  const priced = priceCart(checkout, {
    lines,
    discountCode: textOf(sent.discountCode),
    shippingOptionId: idText(sent.shippingOptionId),
  })
  if (!priced.ok) throw refuse(priced.message, priced.vars, { code: 'DISCOUNT_REFUSED' })
  // The negated comparison also refuses a total of NaN, which a plain "greater than" would let
  // through.
  if (!(priced.price.totalMinor <= toMinorUnits(HIGHEST_PRICE, priced.price.currency)))
    throw refuse(text('This price is too high.'))
  return { ownerId, checkout, lines, priced }
}
