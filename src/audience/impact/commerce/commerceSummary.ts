/*
 * Turns the server's sales figures into the one shape the commerce tabs read. The server's names
 * are first mapped to the summary's own, with unpaid orders dropped, and the result then goes
 * through a normalizing step that fills in whatever is missing. The mapped fields are written
 * after the spread figures, so they win over fields of the same name.
 */
import { numberOf, recordOf, textOf } from '@protocol/fields'
import { type CommerceAnalytics, isOrderPaid } from '@/elements/records/selling/commerce'

export interface CommerceOffer {
  ctaName: string
  revenue: number
  /**
   * When missing, the offer's card goes by the currencies of the whole room.
   */
  revenueByCurrency?: Readonly<Record<string, number>>
  purchases: number
  clicks?: number
  /** These two in percent. */
  clickThroughRate?: number
  conversionRate?: number
}

export interface CommercePurchase {
  /**
   * Serves as the row's key, so it must be unique within the list. It is the order's id or,
   * without one, its number.
   */
  id: string
  /**
   * The customer's name, or else the e-mail address. If it is empty, the row says "Unknown buyer".
   */
  userName: string
  amount: number
  currency?: string
  timestamp?: string
  productName?: string
}

interface CommerceBuyer {
  id: string
  userName: string
  purchaseCount: number
  totalSpent: number
  tokensEarned: number
}

/** The sales of one room. */
export interface CommerceSummary {
  totalRevenue: number
  /**
   * The number of keys matters as well as the amounts: with two or more, averages over the room
   * are not shown.
   */
  revenueByCurrency: Readonly<Record<string, number>>
  /** Refunds made in PayPal may be missing, so revenue is an upper bound. */
  paypalBalanceUnconfirmed: boolean
  /**
   * Paid orders alone: of 5 orders with 4 paid, this is 4.
   */
  totalPurchases: number
  averageOrderValue: number
  conversionRate: number
  /**
   * Null means unknown and hides the trend; 0 is a real figure and is shown.
   */
  revenueGrowth: number | null
  /**
   * The server's figures fill checkouts and purchases but not views or clicks.
   */
  funnel: Record<'views' | 'clicks' | 'checkouts' | 'purchases', number>
  ctaPerformance: readonly CommerceOffer[]
  recentPurchases: readonly CommercePurchase[]
  topBuyers: readonly CommerceBuyer[]
}

/** A whole summary from any part of one; without one, the empty summary. */
export function normalizeCommerceSummary(input?: unknown): CommerceSummary {
  const given = recordOf(input)
  const funnel = recordOf(given.funnel)
  // Anything that is not an array becomes an empty list. The rows themselves are taken as they
  // are.
  const rows = <Row>(list: unknown) => (Array.isArray(list) ? (list as Row[]) : [])
  return {
    totalRevenue: numberOf(given.totalRevenue),
    revenueByCurrency: Object.fromEntries(
      Object.entries(recordOf(given.revenueByCurrency)).map(([currency, amount]) => [
        currency,
        numberOf(amount),
      ]),
    ),
    paypalBalanceUnconfirmed: given.paypalBalanceUnconfirmed === true,
    totalPurchases: numberOf(given.totalPurchases),
    averageOrderValue: numberOf(given.averageOrderValue),
    conversionRate: numberOf(given.conversionRate),
    revenueGrowth: (given.revenueGrowth ?? null) === null ? null : numberOf(given.revenueGrowth),
    funnel: {
      views: numberOf(funnel.views),
      clicks: numberOf(funnel.clicks),
      checkouts: numberOf(funnel.checkouts),
      purchases: numberOf(funnel.purchases),
    },
    ctaPerformance: rows(given.ctaPerformance),
    recentPurchases: rows(given.recentPurchases),
    topBuyers: rows(given.topBuyers),
  }
}

/** The server's figures as a summary. An order that nobody has paid is no purchase. */
export const summaryOfAnalytics = (figures: Partial<CommerceAnalytics>): CommerceSummary =>
  normalizeCommerceSummary({
    ...figures,
    totalPurchases: figures.totalPaidOrders,
    funnel: { checkouts: figures.totalOrders, purchases: figures.totalPaidOrders },
    recentPurchases: figures.recentOrders?.filter(isOrderPaid).map((order) => ({
      id: order._id || order.orderNumber,
      userName: textOf(order.customerName) || textOf(order.customerEmail),
      amount: order.total,
      currency: order.currency,
      timestamp: order.createdAt,
    })),
    ctaPerformance: figures.topProducts?.map(({ _id, revenue, revenueByCurrency, sold }) => ({
      ctaName: _id,
      revenue,
      revenueByCurrency,
      purchases: sold,
    })),
  })
