import { tooManyTries } from '../refusal'

/** Counts failed tries by key (an address, an account) and says how long the next one must wait. */
export class TryLimit {
  readonly #failures = new Map<string, number[]>()
  readonly #now: () => number
  readonly #allowed: number
  readonly #windowMs: number

  constructor(now: () => number, { allowed, windowMs }: { allowed: number; windowMs: number }) {
    this.#now = now
    this.#allowed = allowed
    this.#windowMs = windowMs
  }

  /** Whole seconds until the next try; 0 when it may come now. */
  waitSeconds(key: string): number {
    const recent = this.#recent(key)
    const [oldest] = recent
    if (recent.length < this.#allowed || oldest === undefined) return 0
    return Math.ceil((oldest + this.#windowMs - this.#now()) / 1000)
  }

  failed(key: string) {
    this.#failures.set(key, [...this.#recent(key), this.#now()])
  }

  succeeded(key: string) {
    this.#failures.delete(key)
  }

  clear() {
    this.#failures.clear()
  }

  #recent(key: string): number[] {
    return (this.#failures.get(key) ?? []).filter((at) => at > this.#now() - this.#windowMs)
  }
}

/** Counts a try, or refuses it when there were too many. */
export function countTry(limit: TryLimit, key: string) {
  const seconds = limit.waitSeconds(key)
  if (seconds > 0)
    throw tooManyTries(seconds, 'Too many attempts. Wait a moment and try again.', 'TOO_MANY_ATTEMPTS')
  limit.failed(key)
}
