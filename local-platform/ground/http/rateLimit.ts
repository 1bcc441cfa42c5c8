import { text } from '@/lib/language/text'
import { digestOf } from '../oneTimeSecrets'
import { tooManyTries } from '../refusal'

/**
 * Limits how often something may happen, such as a failed try, a mail or a message, for each key,
 * such as an account or a network.
 * Strangers can send any number of keys of any length. So only digests are stored, and only as long
 * as they count.
 */
export class RateLimit {
  /** When it happened, by the digest of the key; the key that was counted last is the last one. */
  readonly #counted = new Map<string, number[]>()
  readonly #now: () => number
  readonly #allowed: number
  readonly #windowMs: number

  constructor(now: () => number, { allowed, windowMs }: { allowed: number; windowMs: number }) {
    this.#now = now
    this.#allowed = allowed
    this.#windowMs = windowMs
  }

  /** Whole seconds until it may happen again, or 0. */
  waitSeconds(key: string): number {
    const recent = this.#recent(key)
    const [oldest] = recent
    if (recent.length < this.#allowed || oldest === undefined) return 0
    return Math.ceil((oldest + this.#windowMs - this.#now()) / 1000)
  }

  /** Whether it may happen now. If so, it is counted. Something large may have the `weight` of several. */
  allow(key: string, weight = 1): boolean {
    if (this.waitSeconds(key) > 0) return false
    this.count(key, weight)
    return true
  }

  count(key: string, weight = 1) {
    const times = this.#recent(key)
    for (let counted = 0; counted < weight; counted += 1) times.push(this.#now())
    this.forget(key)
    this.#counted.set(digestOf(key), times)
    for (const [old, oldTimes] of this.#counted) {
      if (oldTimes.some(this.#isRecent)) break
      this.#counted.delete(old)
    }
  }

  forget(key: string) {
    this.#counted.delete(digestOf(key))
  }

  clear() {
    this.#counted.clear()
  }

  #recent(key: string): number[] {
    const times = this.#counted.get(digestOf(key)) ?? []
    const first = times.findIndex(this.#isRecent)
    // Changed in place, because some limits hold twenty thousand times.
    times.splice(0, first < 0 ? times.length : first)
    return times
  }

  #isRecent = (at: number) => at > this.#now() - this.#windowMs
}

/** Counts a try, or refuses it when there were too many. */
export function countTry(
  limit: RateLimit,
  key: string,
  message: string = text('Too many attempts. Wait a moment and try again.'),
  code = 'TOO_MANY_ATTEMPTS',
) {
  const seconds = limit.waitSeconds(key)
  if (seconds > 0) throw tooManyTries(seconds, message, code)
  limit.count(key)
}
