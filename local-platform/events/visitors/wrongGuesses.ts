import { TryLimit } from '../../ground/http/tryLimit'
import { tooManyTries } from '../../ground/refusal'
import type { Platform } from '../../platform'

const MINUTE_MS = 60_000

/**
 * Wrong passcodes and unknown addresses at the doors of events. A whole company may share one address on the net: each of
 * its people has tries of their own, and all of them together are stopped before four digits could be guessed.
 */
export class WrongGuesses {
  readonly #byPerson: TryLimit
  readonly #byPlace: TryLimit

  constructor({ clock, events }: Pick<Platform, 'clock' | 'events'>) {
    this.#byPerson = new TryLimit(clock.now, { allowed: 10, windowMs: 10 * MINUTE_MS })
    this.#byPlace = new TryLimit(clock.now, { allowed: 50, windowMs: 60 * MINUTE_MS })
    events.on('platform.reset', () => [this.#byPerson, this.#byPlace].forEach((limit) => limit.clear()))
  }

  /** Refuses another guess after too many wrong ones; else answers how to count this one. */
  needTry(sessionId: string, ip: string, email: string): () => void {
    const place = `${sessionId} ${ip}`
    const limits = [[this.#byPerson, `${place} ${email}`] as const, [this.#byPlace, place] as const]
    const seconds = Math.max(...limits.map(([limit, key]) => limit.waitSeconds(key)))
    if (seconds > 0)
      throw tooManyTries(seconds, 'Too many attempts. Wait a moment and try again.', 'TOO_MANY_ATTEMPTS')
    return () => limits.forEach(([limit, key]) => limit.failed(key))
  }
}
