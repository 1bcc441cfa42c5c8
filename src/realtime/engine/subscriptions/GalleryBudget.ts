import { BUDGET_BOOST_SETTLE_MS } from '../timings'
import { getSubscriptionBudget, type SubscriptionBudget } from './budget'

/** Grants the larger gallery only once the room has been small enough for a while, so that pages do not jump. */
export class GalleryBudget {
  readonly #onSettled: () => void
  #boost: { isSettled: boolean; timer: ReturnType<typeof setTimeout> } | null = null

  constructor(onSettled: () => void) {
    this.#onSettled = onSettled
  }

  /** `remoteCount` is `Infinity` while there is no connection. */
  read(remoteCount: number): SubscriptionBudget {
    const baseline = getSubscriptionBudget()
    const offered = getSubscriptionBudget(remoteCount)
    if (offered === baseline) this.forget()
    else this.#boost ??= { isSettled: false, timer: setTimeout(this.#settle, BUDGET_BOOST_SETTLE_MS) }
    return this.#boost?.isSettled ? offered : baseline
  }

  forget() {
    clearTimeout(this.#boost?.timer)
    this.#boost = null
  }

  #settle = () => {
    if (this.#boost) this.#boost.isSettled = true
    this.#onSettled()
  }
}
