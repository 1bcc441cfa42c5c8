import { idText, isRecord, numberOrNull, recordOf } from '@protocol/fields'
import { ApiError, refusalIn } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import type {
  CheckoutQuote,
  CheckoutRequest,
  CommerceAnalytics,
  CommerceOrder,
  CommerceProduct,
  ProductForm,
  PublicOrder,
  StartedOrder,
} from '../records/selling/commerce'

interface CommerceEnvelope<Data> {
  success?: boolean
  data?: Data
  /** Of a list: there are more records than were answered. */
  hasMore?: boolean
  /** Of a product whose currency was changed: the checkouts in which others have another one. */
  mixedCheckouts?: readonly string[]
}

/** A refusal of the server. On order calls `data` is often the order as it stands now. */
export class CommerceError extends ApiError {
  override readonly name = 'CommerceError'
  readonly details = this.payload.details
  readonly data = this.payload.data
}

/** The message of an order call whose outcome is unknown: the server may have acted. */
export const ANSWER_LOST = text('The connection dropped before Studio heard back.')

const READ_ORDER_MS = 15_000
const CHANGE_ORDER_MS = 45_000

async function commerceRequest<Data>(method: string, path: string, body?: object, timeoutMs?: number) {
  const request: JsonRequest = {
    method,
    body,
    timeoutMs,
    headers: { 'Content-Type': 'application/json' },
    failsOn: 'status',
    fallbackText: 'Request failed with {status}',
  }
  try {
    return await requestJson<CommerceEnvelope<Data>>(`/commerce${path}`, request)
  } catch (error) {
    // An answer without a JSON record is not from the API, so the order's state is unknown.
    const isUnanswered = error instanceof ApiError && Object.keys(error.payload).length === 0 && !error.code
    if (timeoutMs && isUnanswered) throw new Error(ANSWER_LOST, { cause: error })
    const refusal = refusalIn(error)
    throw refusal ? new CommerceError(refusal.message, refusal) : error
  }
}

/** Whether a record is a well-formed order with the asked id. */
function isOrderReceipt(data: unknown, id: string): data is CommerceOrder {
  const { _id, paymentStatus, status, total, refundedAmount } = recordOf(data)
  return (
    idText(_id) === id &&
    typeof paymentStatus === 'string' &&
    typeof status === 'string' &&
    numberOrNull(total) !== null &&
    numberOrNull(refundedAmount ?? 0) !== null
  )
}

/** The order that a refusal carries, as it stands now; null for none. */
export function orderInError(error: unknown): CommerceOrder | null {
  const order = error instanceof CommerceError ? error.data : null
  return isRecord(order) && order._id ? (order as unknown as CommerceOrder) : null
}

const productPath = (id: string) => `/products/${encodeURIComponent(id)}`
const orderPath = (id: string) => `/orders/${encodeURIComponent(id)}`

async function requestWithReceipt(method: string, id: string, rest: string, body?: object) {
  const timeoutMs = method === 'GET' ? READ_ORDER_MS : CHANGE_ORDER_MS
  const { success, data } = await commerceRequest(method, orderPath(id) + rest, body, timeoutMs)
  if (success !== true || !isOrderReceipt(data, id)) throw new Error(ANSWER_LOST)
  return { success, data }
}

type Query = Readonly<Record<string, string>>

function get<Data>(path: string, query: Query = {}) {
  const search = new URLSearchParams(query).toString()
  return commerceRequest<Data>('GET', search ? `${path}?${search}` : path)
}

const post = <Data>(path: string, body?: object) => commerceRequest<Data>('POST', path, body)

interface PaymentAvailability {
  paypal?: boolean
  stripe?: boolean
  /** What sellers have to know about subscriptions. */
  subscriptionNotice?: string
}

export interface PayPalReturn {
  orderId: string
  paypalOrderId: string
}

/** The one client for selling: the host's catalog, orders and figures, and the buyer's checkout. */
export const commerceApi = {
  listProducts: (query?: Query) => get<CommerceProduct[]>('/products', query),
  getProduct: (id: string) => get<CommerceProduct>(productPath(id)),
  createProduct: (product: ProductForm & { requestKey: string }) =>
    post<CommerceProduct>('/products', product),
  /** `seenStockCount` is the stock as the form was opened with: sales may have counted it down since. */
  updateProduct: (id: string, product: ProductForm & { seenStockCount: number | null }) =>
    commerceRequest<CommerceProduct>('PUT', productPath(id), product),
  deleteProduct: (id: string) => commerceRequest('DELETE', productPath(id)),
  syncProductStripe: (id: string) => post<{ stripePriceId?: string }>(`${productPath(id)}/sync-stripe`),

  listOrders: (query?: Query) => get<CommerceOrder[]>('/orders', query),
  getOrder: (id: string) => requestWithReceipt('GET', id, ''),
  updateOrder: (id: string, patch: { status: 'paid' | 'completed' }) =>
    commerceRequest<CommerceOrder>('PATCH', orderPath(id), patch),
  checkRefund: (id: string) => requestWithReceipt('PATCH', id, '', { status: 'check_refund' }),
  /** `seenRefundedMinor` is the refunded total that the host saw: a stale one is refused. */
  refundOrder: (id: string, refund: { amountMinor: number; seenRefundedMinor: number; requestKey: string }) =>
    requestWithReceipt('POST', id, '/refunds', refund),
  /** Sends the server's own attempt again; it never starts a second refund. */
  retryRefund: (id: string, retryAttemptId: string) =>
    requestWithReceipt('POST', id, '/refunds/retry', { retryAttemptId }),
  getAnalytics: (query?: Query) => get<CommerceAnalytics>('/analytics', query),

  getPaymentAvailability: () => get<PaymentAvailability>('/public/payment-availability'),
  quoteCheckout: (request: CheckoutRequest) => post<CheckoutQuote>('/public/quote', request),
  createCheckoutSession: (request: CheckoutRequest) =>
    post<StartedOrder>('/public/create-checkout-session', request),
  createPayPalOrder: (request: CheckoutRequest) => post<StartedOrder>('/public/create-paypal-order', request),
  capturePayPalOrder: (order: PayPalReturn) => post<PublicOrder>('/public/capture-paypal-order', order),
  cancelPayPalOrder: (order: PayPalReturn) => post<PublicOrder>('/public/cancel-paypal-order', order),
  createManualOrder: (request: CheckoutRequest) => post<StartedOrder>('/public/create-manual-order', request),
  getPublicPaymentStatus: (orderId: string, sessionId: string) =>
    get<PublicOrder>(`/public${orderPath(orderId)}/payment-status?session=${encodeURIComponent(sessionId)}`),
} as const
