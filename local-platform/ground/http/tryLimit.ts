import { digestOf } from '../oneTimeSecrets'
import { tooManyTries } from '../refusal'

/**
 * Counts failed tries by key, such as an address or account, and says how long the next one must
 * wait.
 * Strangers can send any number of keys of any length. So only digests are stored, and only as long
 * as they count.
 */
export class TryLimit {
  /** By the digest of the key, the latest try last. */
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
    const times = this.#recent(key)
    times.push(this.#now())
    this.succeeded(key)
    this.#failures.set(digestOf(key), times)
    for (const [old, tries] of this.#failures) {
      if (tries.some(this.#isRecent)) break
      this.#failures.delete(old)
    }
  }

  succeeded(key: string) {
    this.#failures.delete(digestOf(key))
  }

  clear() {
    this.#failures.clear()
  }

  #recent(key: string): number[] {
    const times = this.#failures.get(digestOf(key)) ?? []
    const first = times.findIndex(this.#isRecent)
    // Changed in place, because some limits hold twenty thousand tries.
    times.splice(0, first < 0 ? times.length : first)
    return times
  }

  #isRecent = (at: number) => at > this.#now() - this.#windowMs
}

/** Counts a try, or refuses it when there were too many. */
export function countTry(limit: TryLimit, key: string) {
  const seconds = limit.waitSeconds(key)
  if (seconds > 0)
    throw tooManyTries(seconds, 'Too many attempts. Wait a moment and try again.', 'TOO_MANY_ATTEMPTS')
  limit.failed(key)
}
