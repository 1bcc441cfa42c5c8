import { type CommerceAnalytics, isOrderPaid, type RecentOrder } from '@/elements/records/selling/commerce'
import { toMajorUnits } from '@/lib/minorUnits'
import type { Stored } from '../../ground/storage/records'
import type { Order } from './orders'

const RECENT_ORDERS = 10
const TOP_PRODUCTS = 5

/** Adds amounts in whole minor units for each currency, and combines them only at the end. */
class Sum {
  readonly #minor = new Map<string, number>()

  add(currency: string, minor: number) {
    this.#minor.set(currency, (this.#minor.get(currency) ?? 0) + minor)
  }

  /** Without currencies in which only free orders were placed, unless there are no others. */
  get byCurrency(): Record<string, number> {
    const all = [...this.#minor]
    const earned = all.filter(([, minor]) => minor !== 0)
    return Object.fromEntries(
      (earned.length > 0 ? earned : all.slice(0, 1)).map(([currency, minor]) => [
        currency,
        toMajorUnits(minor, currency),
      ]),
    )
  }

  get major(): number {
    return toCents(Object.values(this.byCurrency).reduce((sum, amount) => sum + amount, 0))
  }
}

const toCents = (amount: number) => Math.round(amount * 100) / 100

/**
 * Divides the money that was kept of an order among its lines, by price. The last line gets the
 * rounding difference.
 */
function sharesOf({ lines, subtotalMinor, totalMinor, refundedMinor }: Order): number[] {
  const kept = totalMinor - refundedMinor
  const shares = lines.map(({ priceMinor, quantity }) =>
    Math.floor((kept * priceMinor * quantity) / (subtotalMinor || 1)),
  )
  const odd = kept - shares.reduce((sum, share) => sum + share, 0)
  return shares.map((share, index) => (index === shares.length - 1 ? share + odd : share))
}

/**
 * Co-hosts read these orders, too. So they contain neither the buyer's answers nor the secret that
 * identifies the buyer.
 */
function recentOrderOf(order: Stored<Order>): RecentOrder {
  const { id, orderNumber, status, paymentStatus, currency, customerName, customerEmail, createdAt } = order
  const total = toMajorUnits(order.totalMinor, currency)
  return {
    _id: id,
    orderNumber,
    status,
    paymentStatus,
    total,
    currency,
    customerName,
    customerEmail,
    createdAt,
  }
}

/** The figures of some orders, added newest first. Revenue is what was paid less what went back. */
export class SalesFigures {
  readonly #revenue = new Sum()
  readonly #products = new Map<string, { revenue: Sum; sold: number }>()
  /** What the products of the catalog were called when they were last sold, by their ids. */
  readonly #names = new Map<string, string>()
  readonly #recent: RecentOrder[] = []
  #orders = 0
  #paidOrders = 0
  #isUnconfirmed = false

  add(order: Stored<Order>) {
    this.#orders += 1
    if (!isOrderPaid(order)) return
    this.#paidOrders += 1
    // Only paid orders are listed. In a busy hall, cancelled ones would push them out.
    if (this.#recent.length < RECENT_ORDERS) this.#recent.push(recentOrderOf(order))
    this.#isUnconfirmed ||= order.isBalanceUnconfirmed === true
    this.#revenue.add(order.currency, order.totalMinor - order.refundedMinor)
    const shares = sharesOf(order)
    for (const [index, { productId = '', name: soldAs, quantity }] of order.lines.entries()) {
      const name = this.#names.get(productId) ?? soldAs
      if (productId) this.#names.set(productId, name)
      const product = this.#products.get(name) ?? { revenue: new Sum(), sold: 0 }
      product.revenue.add(order.currency, shares[index] ?? 0)
      product.sold += quantity
      this.#products.set(name, product)
    }
  }

  get summary(): CommerceAnalytics {
    const { major, byCurrency } = this.#revenue
    return {
      totalRevenue: major,
      revenueByCurrency: byCurrency,
      totalOrders: this.#orders,
      totalPaidOrders: this.#paidOrders,
      averageOrderValue: toCents(major / (this.#paidOrders || 1)),
      paypalBalanceUnconfirmed: this.#isUnconfirmed,
      recentOrders: this.#recent,
      topProducts: [...this.#products]
        .map(([_id, { revenue, sold }]) => ({
          _id,
          revenue: revenue.major,
          revenueByCurrency: revenue.byCurrency,
          sold,
        }))
        .toSorted((one, other) => other.revenue - one.revenue)
        .slice(0, TOP_PRODUCTS),
    }
  }
}
