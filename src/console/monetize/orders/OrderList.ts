/*
 * Holds the list of orders and the sales figures in one live record and keeps both current while a
 * screen shows them. Filters, "show more", merges and rechecks all end in the same load, which
 * writes its answer to the record and then plans the next recheck. Lists and figures are loaded
 * under separate signals, so one can be dropped without the other. Call show first and its answer
 * on leaving, as that ends the listener, the timer and both loads.
 */
import type { CommerceAnalytics, CommerceOrder } from '@/elements/records/selling/commerce'
import { commerceApi } from '@/elements/selling/commerceApi'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord } from '@/lib/live/Live'
import { isRefundPending } from '../refunds/refundRules'

const PAGE_SIZE = 50
const FIRST_RECHECK_MS = 3_000
const LONGEST_RECHECK_MS = 60_000

export interface OrderFilter {
  search: string
  /** Empty for all. */
  status: string
}

interface OrderListState extends OrderFilter {
  /** Null until the first answer. */
  orders: readonly CommerceOrder[] | null
  hasMore: boolean
  isLoading: boolean
  hasFailed: boolean
  figures: CommerceAnalytics | null
}

/** The sales figures are read again only when this text changes. */
const signatureOf = (orders: OrderListState['orders']) =>
  orders
    ?.map(({ _id, paymentStatus, refundedAmount }) => `${_id} ${paymentStatus} ${refundedAmount ?? 0}`)
    .join()

/** The orders that a screen lists, with the sales figures. While a refund is pending it keeps asking. */
export class OrderList {
  readonly state = createLiveRecord<OrderListState>({
    search: '',
    status: '',
    orders: null,
    hasMore: false,
    isLoading: true,
    hasFailed: false,
    figures: null,
  })
  readonly #loads = createStillWanted()
  readonly #figureLoads = createStillWanted()
  /**
   * Grows by a page with each showMore, and the whole list is then read anew with the larger
   * limit: 50, 100, 150. A changed filter starts again at 50.
   */
  #limit = PAGE_SIZE
  #recheckMs = FIRST_RECHECK_MS
  #recheck: ReturnType<typeof setTimeout> | undefined
  #isShown = false

  /** Loads and keeps current until the answer is called. */
  show(): () => void {
    this.#isShown = true
    document.addEventListener('visibilitychange', this.#planRecheck)
    this.refresh()
    return () => {
      this.#isShown = false
      document.removeEventListener('visibilitychange', this.#planRecheck)
      clearTimeout(this.#recheck)
      this.#loads.end()
      this.#figureLoads.end()
    }
  }

  refresh({ isQuiet = false } = {}): void {
    void this.#load(isQuiet, true)
    void this.#loadFigures()
  }

  filter(filter: Partial<OrderFilter>): void {
    this.#limit = PAGE_SIZE
    this.state.patch(filter)
    void this.#load(false)
  }

  showMore(): void {
    this.#limit += PAGE_SIZE
    void this.#load(false)
  }

  /** Shows an order that the server has answered in place of its row, and reads the rest again. */
  merge(order: CommerceOrder | null): void {
    // An order that no longer fits the chosen status loses its row, for example one just refunded
    // under the filter "paid". With null no id matches, the rows stay, and only the reading below
    // happens.
    const { orders, status } = this.state.get()
    const shown = order && (!status || order.status === status) ? [order] : []
    this.state.patch({
      orders: orders?.flatMap((listed) => (listed._id === order?._id ? shown : listed)) ?? null,
    })
    this.refresh({ isQuiet: true })
  }

  async #load(isQuiet: boolean, areFiguresAsked = false): Promise<void> {
    const signal = this.#loads.begin()
    const { search, status, orders: before } = this.state.get()
    // A recheck still waiting would repeat what this load does; the next one is planned after the
    // answer.
    clearTimeout(this.#recheck)
    if (!isQuiet) this.state.patch({ isLoading: true })
    const query = {
      ...(search && { search }),
      ...(status && { status }),
      ...(this.#limit > PAGE_SIZE && { limit: String(this.#limit) }),
    }
    const answer = await commerceApi.listOrders(query).catch(() => null)
    if (signal.aborted) return
    // After a failure the former orders stay on screen beside the error flag, and hasMore keeps
    // its value. An answer without data counts as an empty list.
    const orders = answer ? (answer.data ?? []) : before
    this.state.patch({
      orders,
      isLoading: false,
      hasFailed: !answer,
      ...(answer && { hasMore: answer.hasMore === true }),
    })
    // A refresh has already asked for the figures, so they are not asked for twice.
    if (!areFiguresAsked && signatureOf(orders) !== signatureOf(before)) void this.#loadFigures()
    this.#planRecheck()
  }

  async #loadFigures(): Promise<void> {
    const signal = this.#figureLoads.begin()
    const answer = await commerceApi.getAnalytics().catch(() => null)
    if (answer?.data && !signal.aborted) this.state.patch({ figures: answer.data })
  }

  /**
   * Runs after each load and whenever the tab is hidden or shown. While a refund is pending the
   * waits grow from 3 to 6, 12, 24, 48 and then 60 seconds, and a hidden tab does not ask at all.
   * Once nothing is pending, the wait falls back to 3 seconds. It is an arrow field so that the
   * same function, bound to this list, can be added and removed as a listener.
   */
  readonly #planRecheck = () => {
    clearTimeout(this.#recheck)
    if (!this.state.get().orders?.some(isRefundPending)) this.#recheckMs = FIRST_RECHECK_MS
    else if (this.#isShown && !document.hidden) {
      this.#recheck = setTimeout(() => {
        this.#recheckMs = Math.min(LONGEST_RECHECK_MS, this.#recheckMs * 2)
        void this.#load(true)
      }, this.#recheckMs)
    }
  }
}
