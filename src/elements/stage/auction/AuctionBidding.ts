import type { AuctionBidResult, AuctionRequests, BidderView } from '@protocol/room/auctions'
import { createLive } from '@/lib/live/Live'
import type { AuctionLink } from '../../layer/ElementStage'

/** After several quick bids the standing is asked for only once. */
const REFRESH_AFTER_MS = 250
const RETRY_AFTER_MS = 3_000

/** One person in one run of an auction: their standing, and their requests to the room. */
export class AuctionBidding {
  /** Null until the room has answered. */
  readonly standing = createLive<BidderView | null>(null)
  readonly #sessionId: string
  #link: AuctionLink | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(sessionId: string) {
    this.#sessionId = sessionId
  }

  /** Keeps the standing current, until the answered function is called. */
  follow(link: AuctionLink): () => void {
    this.#link = link
    const stop = link.onStandingChanged(() => this.#refreshIn(REFRESH_AFTER_MS))
    void this.refresh()
    return () => {
      stop()
      clearTimeout(this.#timer)
      this.#timer = this.#link = undefined
    }
  }

  async refresh(): Promise<void> {
    const { ok, reason } = await this.ask('auction:standing', {})
    const isGone = !ok && reason === 'not_found'
    if (isGone) this.standing.set(null)
    const isUnanswered = !ok && !isGone
    if (isUnanswered || this.standing.get()?.payment?.refund_pending) this.#refreshIn(RETRY_AFTER_MS)
  }

  /** Never rejects. `reason` is there when the room has refused, and missing when it has not answered. */
  async ask<Name extends keyof AuctionRequests>(name: Name, payload: AuctionRequests[Name]) {
    const reply = await this.#link?.ask(name, { ...payload, sessionId: this.#sessionId })
    if (reply?.standing) this.standing.set(reply.standing)
    return { ok: reply?.ok === true, reason: reply?.reason, checkoutUrl: reply?.checkoutUrl }
  }

  /** Adds an accepted bid to the standing. After any other answer the room is asked again. */
  noteBid({ accepted, amount = 0 }: AuctionBidResult): void {
    const standing = this.standing.get()
    if (!accepted || !standing) return this.#refreshIn(REFRESH_AFTER_MS)
    const { own } = standing
    const highest_bid = Math.max(own.highest_bid ?? 0, amount)
    this.standing.set({ ...standing, own: { ...own, highest_bid, total_bids: own.total_bids + 1 } })
    // The first bid earns a bidder's number.
    if (!own.paddle) this.#refreshIn(0)
  }

  #refreshIn(ms: number): void {
    if (!this.#link) return
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      void this.refresh()
    }, ms)
  }
}
