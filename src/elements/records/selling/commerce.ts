/** The records of selling as the API answers them. Amounts are major units, unless their name ends in `Minor`. */

import { HOUR_MS } from '@protocol/durations'
import type { CheckoutAutomationConfig, CheckoutPaymentMethod, CheckoutProduct } from './checkout'

export const PRODUCT_TYPES = ['digital', 'physical', 'service', 'event'] as const
export const CURRENCIES = ['USD', 'EUR', 'GBP', 'CAD', 'AUD'] as const

/** The most that one product, or one order, may cost. */
export const HIGHEST_PRICE = 999_999.99

export type RecurringInterval = 'monthly' | 'yearly'

/** What a host says about a product of the catalog. */
export interface ProductForm {
  name: string
  description: string
  type: string
  price: number
  compareAtPrice: number | null
  currency: string
  image: string
  downloadUrl: string
  isRecurring: boolean
  recurringInterval: RecurringInterval
  trackInventory: boolean
  stockCount: number | null
  category: string
  tags: readonly string[]
  isActive: boolean
}

export interface CommerceProduct extends Partial<ProductForm> {
  _id: string
  id?: string
  stripePriceId?: string
}

/** A product as its editor holds it; without one, a new product. */
export const productFormOf = (product: Partial<ProductForm> = {}): ProductForm => ({
  name: product.name ?? '',
  description: product.description ?? '',
  type: product.type || 'digital',
  price: product.price ?? 0,
  compareAtPrice: product.compareAtPrice || null,
  currency: product.currency || 'USD',
  image: product.image ?? '',
  downloadUrl: product.downloadUrl ?? '',
  isRecurring: product.isRecurring === true,
  recurringInterval: product.recurringInterval ?? 'monthly',
  trackInventory: product.trackInventory === true,
  stockCount: product.stockCount ?? null,
  category: product.category ?? '',
  tags: product.tags ?? [],
  isActive: product.isActive !== false,
})

export type PaymentProvider = 'stripe' | 'paypal' | 'manual'
export type OrderStatus =
  | 'pending'
  | 'processing'
  | 'paid'
  | 'completed'
  | 'refunded'
  | 'cancelled'
  | 'failed'
export type PaymentStatus = 'pending' | 'paid' | 'partially_refunded' | 'refunded' | 'failed' | 'cancelled'
export type RefundStatus = 'pending' | 'succeeded' | 'failed' | 'manual'

export interface OrderRefund {
  refundId: string
  amountMinor: number
  status: string
  provider: PaymentProvider
  /** How the mail that tells the buyer has fared. */
  buyerEmail?: '' | 'sending' | 'retry' | 'sent' | 'failed' | 'unconfirmed' | 'not_owed'
  createdAt?: string
}

/** The sums of a cart or an order. */
export interface PriceLines {
  subtotal: number
  discountAmount: number
  taxAmount: number
  shippingAmount: number
  total: number
  /** What the platform says about the payment. */
  notice?: string
}

export interface CommerceOrder extends Partial<PriceLines> {
  _id: string
  orderNumber?: string
  status: OrderStatus
  paymentStatus: PaymentStatus
  paymentMethod?: PaymentProvider
  total: number
  refundedAmount?: number | null
  currency?: string
  /** The way of shipping that the buyer has chosen. */
  shippingName?: string
  items?: readonly {
    name: string
    quantity: number
    price: number
    image?: string
    /** Set for a subscription. */
    interval?: RecurringInterval
  }[]
  customerName?: string
  customerEmail?: string
  /** What the buyer entered besides name and email. */
  answers?: readonly { label: string; value: string }[]
  createdAt?: string
  paidAt?: string
  /** The buyer may still pay the seller directly instead of on the payment page. */
  canBePaidDirectly?: boolean
  stripeCheckoutSessionId?: string
  stripePaymentIntentId?: string
  stripeRefundAccountId?: string
  paypalOrderId?: string
  paypalCaptureId?: string
  /** Each checkout names the PayPal account that it pays. */
  paypalAccount?: string
  /** The status of the latest refund request. */
  refundStatus?: RefundStatus
  /** The provider's id of a pending refund; absent while the request is unconfirmed. */
  refundId?: string
  refundAttemptId?: string
  refundAttemptStartedAt?: string
  refundRequestMinor?: number
  refunds?: readonly OrderRefund[]
}

export interface CommerceAnalytics {
  totalRevenue: number
  /** `totalRevenue` adds these up without converting them. */
  revenueByCurrency?: Readonly<Record<string, number>>
  totalOrders: number
  totalPaidOrders: number
  averageOrderValue: number
  /** Refunds made in PayPal itself may be missing: the revenue is an upper bound. */
  paypalBalanceUnconfirmed: boolean
  recentOrders: readonly RecentOrder[]
  /** `_id` is the product's name. */
  topProducts: readonly {
    _id: string
    revenue: number
    revenueByCurrency?: Readonly<Record<string, number>>
    sold: number
  }[]
}

/** What a buyer's page asks for. It holds no prices: the server takes them from the element and the catalog. */
export interface CheckoutRequest {
  elementId: string
  eventId: string
  items: readonly { id: string; productId?: string; quantity: number }[]
  customer?: { name: string; email: string }
  answers?: Readonly<Record<string, string | boolean>>
  discountCode?: string
  shippingOptionId?: string
  paymentMethod?: PaymentProvider
  /** The same id gives the same order. */
  requestId?: string
  /** The total that the buyer saw, and its currency. */
  expectedTotal?: number
  expectedCurrency?: string
  /** The names of the products that the buyer saw, by line. */
  expectedNames?: Readonly<Record<string, string>>
  /** The way of shipping that the buyer saw; empty for none. */
  expectedShipping?: string
  /** What the buyer has read beside the boxes that they have ticked. */
  expectedTicks?: Readonly<Record<string, string>>
  /** An unpaid order that the buyer has left for this one. Its payment page ends. */
  replaces?: { orderId: string; session: string }
}

export type QuotedProduct = Pick<
  CheckoutProduct,
  | 'id'
  | 'name'
  | 'description'
  | 'image'
  | 'price'
  | 'currency'
  | 'type'
  | 'isRecurring'
  | 'recurringInterval'
>

export interface CheckoutQuote extends PriceLines {
  currency: string
  /** The products as they are sold now. */
  items: readonly QuotedProduct[]
  /** The way of shipping that applies; empty for none. */
  shippingName?: string
  discountCode: string
  discountLabel: string
  /** The host's ways to pay now. Missing in a preview. */
  paymentMethods?: readonly CheckoutPaymentMethod[]
  /** Whether the seller has a Stripe account connected. */
  takesCards?: boolean
}

export interface StartedOrder {
  orderId: string
  orderNumber: string
  total: number
  checkoutUrl?: string
  /** Proves to the server who placed the order. */
  sessionId?: string
  paypalOrderId?: string
}

export interface OrderedItem {
  name: string
  quantity: number
  price: number
  type?: string
  download_url?: string
}

/** An order as its buyer sees it. Download addresses come only once it is paid. */
export interface PublicOrder {
  orderId: string
  orderNumber: string
  status: OrderStatus
  paymentStatus: PaymentStatus
  total: number
  customer_name: string
  customer_email: string
  items: readonly OrderedItem[]
  /** The next three come only once the order is paid. The element on a guest's stage lacks them. */
  downloadUrl?: string
  redirectUrl?: string
  automations?: Pick<CheckoutAutomationConfig, 'actions' | 'onboardingMessage'>
  paypalCaptureId?: string
  /** The seller's account takes no orders any more. */
  isShopClosed?: boolean
}

/** What the sales figures tell of an order. */
export type RecentOrder = Pick<
  CommerceOrder,
  | '_id'
  | 'orderNumber'
  | 'status'
  | 'paymentStatus'
  | 'total'
  | 'currency'
  | 'customerName'
  | 'customerEmail'
  | 'createdAt'
>

export interface StripeConnectStatus {
  connected?: boolean
  status?: string
  configured?: boolean
  oauthConfigured?: boolean
  canManage?: boolean
  connectedViaOAuth?: boolean
  chargesEnabled?: boolean
  payoutsEnabled?: boolean
  country?: string
  defaultCurrency?: string
}

/** Whether the buyer's money has arrived and has not all gone back. */
export const isOrderPaid = ({ paymentStatus }: { paymentStatus: string }): boolean =>
  paymentStatus === 'paid' || paymentStatus === 'partially_refunded'

/** After this time a refund request is not sent again: Stripe forgets a request's key after a day. */
export const REFUND_RETRY_LIMIT_MS = { stripe: 23 * HOUR_MS, paypal: 24 * HOUR_MS } as const
