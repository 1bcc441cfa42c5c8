/*
 * Fills a platform with invented shop data, but just for a seed that is marked for checks.
 * `seedCommerce` creates the records in the order in which they depend on each other: the products
 * shape the line of the checkout, and every order names the checkout element and that line.
 * `playOrder` then takes one story after another through the functions for orders, payments and
 * refunds. It steers refunds by adding a fault right before the call that should meet it.
 */
import { DAY_MS } from '@protocol/durations'
import {
  type CheckoutPayload,
  createCheckoutProduct,
  fillFromCatalog,
  readCheckout,
} from '@/elements/records/selling/checkout'
import { productFormOf } from '@/elements/records/selling/commerce'
import type { Platform, Seed } from '../platform'
import { drawPicture } from '../services/integrations/drawPicture'
import { entityKind } from '../workspace/entities/entityRules'
import { PAYMENT_ACCOUNTS } from './account/paymentAccount'
import { checkRefunds, refundOrder } from './orders/orderRefunds'
import { ORDERS } from './orders/orders'
import { markOrderPaid } from './orders/payOrder'
import { placeOrder, type Road } from './orders/placeOrder'
import { settlePayment } from './payments/payments'
import { type Product, PRODUCTS } from './products/products'

/**
 * The order counts: `seedCommerce` passes one line through all products, and what the last pass
 * returns goes into the checkout. So the product that is to be sold stands last.
 */
const CATALOG: readonly Partial<Product>[] = [
  { name: 'Studio Lighting Kit', type: 'physical', price: 149, category: 'Gear', isActive: false },
  { name: 'Coaching Call', type: 'service', price: 120, currency: 'EUR', category: 'Coaching' },
  { name: 'Creator Circle', type: 'service', price: 19, isRecurring: true, stripePriceId: 'price_circle' },
  {
    name: 'Launch Playbook',
    description: 'Forty pages on running a launch that sells, with templates.',
    price: 49.9,
    compareAtPrice: 79,
    category: 'Courses',
    downloadUrl: 'https://files.example.com/launch-playbook.pdf',
  },
]

const OFFER: Partial<CheckoutPayload> = {
  paymentMethods: [
    { type: 'stripe', enabled: true, config: {} },
    { type: 'paypal', enabled: true, config: { paypalEmail: 'shop@example.com' } },
    { type: 'manual', enabled: true, config: {} },
  ],
  discountCodes: [
    { code: 'LIVE20', enabled: true, type: 'percent', value: 10, minPurchase: 0 },
    { code: 'EARLY', enabled: false, type: 'fixed', value: 15, minPurchase: 0 },
  ],
}

/**
 * The course of one order. Amounts are in minor units: 4990 is the whole price of 49.9, and 2495
 * is half of it.
 */
export interface OrderStory {
  buyer: string
  road: Road
  /**
   * Without it the order stays as it was placed.
   */
  ends?: 'paid' | 'failed' | 'cancelled'
  refund?: { amountMinor: number; outcome?: string }
  refundedOutsideMinor?: number
  /** Where they saw the checkout on stage. */
  roomId?: string
  /** What they filled in besides name and email, by the names of the fields. */
  answers?: Record<string, string>
}

/** Oldest first. They are created with the same functions as real orders. */
const STORIES: readonly OrderStory[] = [
  { buyer: 'Omar Haddad', road: 'stripe', ends: 'cancelled' },
  { buyer: 'Lena Fischer', road: 'stripe', ends: 'failed' },
  { buyer: 'Jonas Berg', road: 'stripe', ends: 'paid', refund: { amountMinor: 4990 } },
  { buyer: 'Mei Tanaka', road: 'stripe', ends: 'paid', refund: { amountMinor: 1000, outcome: 'failed' } },
  { buyer: 'Paul Okafor', road: 'stripe', ends: 'paid', refund: { amountMinor: 1500, outcome: 'lost' } },
  { buyer: 'Sara Lind', road: 'stripe', ends: 'paid', refund: { amountMinor: 2000, outcome: 'pending' } },
  { buyer: 'Diego Ramos', road: 'paypal', ends: 'paid', refundedOutsideMinor: 1000 },
  { buyer: 'Priya Nair', road: 'paypal', ends: 'paid' },
  { buyer: 'Tom Weber', road: 'stripe', ends: 'paid', refund: { amountMinor: 2495 } },
  { buyer: 'Chloe Martin', road: 'direct', ends: 'paid' },
  { buyer: 'Ines Duarte', road: 'stripe', ends: 'paid' },
  { buyer: 'Noah Clarke', road: 'direct' },
]

/** Somebody orders from a checkout, and pays or doesn't. */
export function playOrder(platform: Platform, elementId: string, itemId: string, story: OrderStory) {
  const { buyer: name, road, ends, refund, refundedOutsideMinor, roomId, answers } = story
  const orders = platform.records.of(ORDERS)
  const customer = { name, email: `${name.toLowerCase().replace(' ', '.')}@example.com` }
  const items = [{ id: itemId, quantity: 1 }]
  const placed = placeOrder(platform, road, { elementId, customer, answers, items })
  // No address, so that nobody gets mails about invented orders.
  const { id, paymentId } = orders.update(placed.id, { customerEmail: '', roomId })
  // An order without a payment has nothing to settle and is marked as paid directly. Failing and
  // cancelling therefore need an order with a payment.
  if (ends && paymentId) settlePayment(platform, paymentId, ends)
  else if (ends) markOrderPaid(platform, orders.need(id))
  if (refund) {
    // The fault has to be there before the refund is requested. The order is read again for each
    // step, because settling the payment may have changed the stored one.
    platform.faults.add({ switch: 'payments.refund', outcome: refund.outcome, waitMs: 5 * DAY_MS, times: 1 })
    refundOrder(platform, orders.need(id), refund.amountMinor, 0)
  }
  if (refundedOutsideMinor) {
    platform.faults.add({ switch: 'payments.refunded-outside', amountMinor: refundedOutsideMinor })
    checkRefunds(platform, orders.need(id))
  }
  // The address returns last, after all steps that could send a mail.
  orders.update(id, { customerEmail: customer.email })
}

/**
 * For checks by hand: a connected account, a catalog, a checkout with all payment methods, and
 * orders in every state.
 */
export async function seedCommerce(platform: Platform, { hostId: ownerId, isForChecks }: Seed) {
  if (!isForChecks) return
  const { records, files } = platform
  records.of(PAYMENT_ACCOUNTS).create({ ownerId, status: 'connected', isViaOAuth: false })
  let line = createCheckoutProduct('', 0)
  for (const product of CATALOG) {
    const image = files.urlOf(
      await files.save('product.svg', drawPicture(product.name ?? '', 600, 600), ownerId),
    )
    // Later spreads win: what `productFormOf` derives replaces the catalog's own fields of the
    // same name.
    const stored = records.of(PRODUCTS).create({ ...product, ...productFormOf(product), image, ownerId })
    line = fillFromCatalog(line, { ...stored, _id: stored.id })
  }
  const name = 'Playbook offer'
  const data = readCheckout({ ...OFFER, name, products: [line], pricing: { discountCodesEnabled: true } })
  const { id } = records.of(entityKind('element')).create({ ownerId, type: 'checkout', name, data })
  // Orders name the checkout's line, not the stored product: `line.id` is the id within the
  // element.
  for (const story of STORIES) playOrder(platform, id, line.id, story)
}
