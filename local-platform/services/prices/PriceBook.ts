import type { Quote } from './askPriceFeed'

/** The feed is asked for a coin once in such a slot, however many pages want it. */
const SLOT_MS = 10_000
/** Anybody can request prices, so the number of requests and of stored prices is limited. */
const MAX_NEW_QUESTIONS = 100
const MAX_KEPT = 2_000

type Feed = (ids: readonly string[]) => Promise<Map<string, Quote>>

/** The latest known price of each coin. Prices are never invented, and old ones keep their time. */
export class PriceBook {
  readonly #feed: Feed
  readonly #now: () => number
  readonly #quotes = new Map<string, Quote>()
  #slot = { number: 0, asked: new Map<string, Promise<void>>() }

  constructor(feed: Feed, now: () => number) {
    this.#feed = feed
    this.#now = now
  }

  async pricesOf(ids: readonly string[]): Promise<Record<string, Quote>> {
    const number = Math.floor(this.#now() / SLOT_MS)
    if (number !== this.#slot.number) this.#slot = { number, asked: new Map() }
    const { asked } = this.#slot
    const due = ids.filter((id) => !asked.has(id)).slice(0, MAX_NEW_QUESTIONS - asked.size)
    if (due.length > 0) {
      const question = this.#refresh(due)
      for (const id of due) asked.set(id, question)
    }
    await Promise.all(ids.flatMap((id) => asked.get(id) ?? []))
    return Object.fromEntries([...this.#quotes].filter(([id]) => ids.includes(id)))
  }

  async #refresh(ids: readonly string[]) {
    const fresh = await this.#feed(ids)
    if (this.#quotes.size > MAX_KEPT) this.#quotes.clear()
    for (const [id, quote] of fresh) this.#quotes.set(id, quote)
  }
}
