import { MINUTE_MS } from '@protocol/durations'
import { askAgain } from '@/lib/async/askAgain'
import { createStillWanted } from '@/lib/async/stillWanted'
import { createLiveRecord } from '@/lib/live/Live'
import type { CheckoutProduct } from '../../records/selling/checkout'
import {
  type CheckoutQuote,
  isOrderPaid,
  type PublicOrder,
  type StartedOrder,
} from '../../records/selling/commerce'
import { navigateCheckoutTab } from '../../selling/checkoutTab'
import { commerceApi } from '../../selling/commerceApi'

/** A payment page that the buyer was sent to. */
export interface HandOff {
  url: string
  opened: boolean
  /** Null where the page opened outside the app, so that nobody knows whether it is still open. */
  tab: Window | null
}

export const handOffTo = (tab: Window | null, url: string): HandOff => ({
  url,
  tab,
  opened: navigateCheckoutTab(tab, url),
})

/**
 * "held" is paid, but PayPal has yet to clear it. "refused": the server did not record the order.
 * "unconfirmed": it may have done so, but has not answered.
 */
export type OrderProgress =
  | { at: 'pending'; isShopClosed?: boolean }
  | { at: 'held' | 'failed' | 'cancelled' | 'refunded' | 'refused' | 'unconfirmed' }
  | { at: 'paid'; order: PublicOrder }

/** The cart as it was ordered; the element may change afterwards. */
export interface OrderedCart {
  lines: readonly CheckoutProduct[]
  quote: CheckoutQuote | null
}

interface Watcher {
  bill: OrderedCart
  /** Whether the panel is open. */
  isWatched: () => boolean
  handOff: () => HandOff | null
  /** Called once, with the order if it was paid, else with null. */
  onEnd: (paid: PublicOrder | null) => void
}

/** How often an open panel asks whether its paid order was refunded. */
const REFUND_POLL_MS = 5 * MINUTE_MS

/** How long to wait before asking about a payment again; null after half an hour. */
function paymentPollMs(waitedMs: number): number | null {
  if (waitedMs >= 30 * MINUTE_MS) return null
  return waitedMs < 5 * MINUTE_MS ? 3_000 : 15_000
}

function progressOf(order: PublicOrder): OrderProgress {
  if (isOrderPaid(order)) return { at: 'paid', order }
  const { status, paypalCaptureId, isShopClosed } = order
  if (status === 'failed' || status === 'cancelled' || status === 'refunded') return { at: status }
  return paypalCaptureId ? { at: 'held' } : { at: 'pending', isShopClosed }
}

/** An order that a buyer has placed. It counts as paid only when the server says so. */
export class PlacedOrder {
  readonly state = createLiveRecord({
    progress: { at: 'pending' } as OrderProgress,
    /** The payment page was closed, and the server has twice said since that nothing is paid. */
    isAbandoned: false,
    isFollowed: false,
    /** The server has said where the payment stands since this page was loaded. */
    isChecked: false,
  })
  readonly id: string
  readonly number: string
  readonly sessionId: string
  #hasLedOn: boolean
  readonly #watcher: Watcher | undefined
  readonly #following = createStillWanted()

  constructor(
    { orderId, orderNumber, sessionId, paypalOrderId }: Omit<StartedOrder, 'total'>,
    watcher?: Watcher,
    /** The order, if it was paid before this page was loaded. */
    paid?: PublicOrder,
  ) {
    this.id = orderId
    this.number = orderNumber || orderId
    this.sessionId = paypalOrderId ?? sessionId ?? ''
    this.#watcher = watcher
    this.#hasLedOn = paid !== undefined
    if (paid) this.state.patch({ progress: { at: 'paid', order: paid } })
  }

  /** Stands for an order that is not known to have reached the server. */
  static unrecorded(at: 'refused' | 'unconfirmed'): PlacedOrder {
    const order = new PlacedOrder({
      orderId: `ORD-${Date.now().toString(36).toUpperCase()}`,
      orderNumber: '',
    })
    order.state.patch({ progress: { at } })
    return order
  }

  get bill(): OrderedCart | undefined {
    return this.#watcher?.bill
  }

  /** Opens the host's next page once, even if the panel opens again or the page reloads. */
  leadOn(open: () => void): void {
    if (!this.#hasLedOn) open()
    this.#hasLedOn = true
  }

  get isRecorded(): boolean {
    return this.#watcher !== undefined
  }

  /** Whether its payment may still come. */
  get isOpen(): boolean {
    const { at } = this.state.get().progress
    return at === 'pending' || at === 'held'
  }

  stopFollowing(): void {
    this.#following.end()
  }

  /**
   * Polls for the payment while the panel is open or the buyer was sent to a payment page. The
   * payment page also counts as closed once it has moved on to the return page, which may still be
   * taking the money. Paid orders are polled too, for refunds.
   */
  follow(): void {
    const watcher = this.#watcher
    const isPaid = () => this.state.get().progress.at === 'paid'
    const mayStillChange = this.isOpen || isPaid()
    if (!watcher || !this.sessionId || !mayStillChange) return
    const signal = this.#following.begin()
    const startedMs = Date.now()
    let wasClosed = false
    const nextDelayMs = () => {
      const isPanelOpen = watcher.isWatched()
      if (isPaid()) return isPanelOpen ? REFUND_POLL_MS : null
      const isAwaited = this.isOpen && (isPanelOpen || watcher.handOff() !== null)
      return isAwaited ? paymentPollMs(Date.now() - startedMs) : null
    }
    const nextTurn = () => {
      const delayMs = nextDelayMs()
      this.state.patch({ isFollowed: delayMs !== null })
      if (delayMs === null) this.#following.end()
      return delayMs
    }
    this.state.patch({ isFollowed: true, isAbandoned: false })
    const askNow = askAgain({
      signal,
      ask: async () => {
        // Read before the question: a buyer may pay and close the page while it is under way.
        const isClosed = watcher.handOff()?.tab?.closed === true
        const { data } = await commerceApi.getPublicPaymentStatus(this.id, this.sessionId)
        return { data, isClosed }
      },
      onAnswer: ({ data, isClosed }) => {
        const before = this.state.get().progress
        const progress = data ? progressOf(data) : before
        // Paid before, and still so.
        if (progress.at === 'paid' && before.at === 'paid') return nextTurn()
        this.state.patch({ progress, isAbandoned: isClosed && wasClosed, isChecked: true })
        wasClosed = isClosed
        if (!this.isOpen) watcher.onEnd(progress.at === 'paid' ? progress.order : null)
        return nextTurn()
      },
      onFailure: nextTurn,
    })
    // Buyers come back to this tab when they are done with the other.
    window.addEventListener('focus', askNow, { signal })
  }
}
