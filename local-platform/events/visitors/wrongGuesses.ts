import { networkOf } from '../../ground/effort'
import { TryLimit } from '../../ground/http/tryLimit'
import { tooManyTries } from '../../ground/refusal'
import type { Platform } from '../../platform'

const MINUTE_MS = 60_000

/**
 * Limits wrong passcodes and unknown addresses for events. Each person has their own limit, because
 * a whole company may share one network. The network's limit is low enough that nobody can guess
 * four digits. Equal wrong guesses count once for it.
 */
export class WrongGuesses {
  readonly #byPerson: TryLimit
  readonly #byPlace: TryLimit
  readonly #guessed: TryLimit

  constructor({ clock, events }: Pick<Platform, 'clock' | 'events'>) {
    this.#byPerson = new TryLimit(clock.now, { allowed: 10, windowMs: 10 * MINUTE_MS })
    this.#byPlace = new TryLimit(clock.now, { allowed: 50, windowMs: 60 * MINUTE_MS })
    this.#guessed = new TryLimit(clock.now, { allowed: 1, windowMs: 60 * MINUTE_MS })
    const limits = [this.#byPerson, this.#byPlace, this.#guessed]
    events.on('platform.reset', () => limits.forEach((limit) => limit.clear()))
  }

  /**
   * Refuses a guess after too many wrong ones. Otherwise returns the function that counts a wrong
   * one.
   */
  needTry(sessionId: string, ip: string, email: string): (guess: string) => void {
    const place = `${sessionId} ${networkOf(ip)}`
    const person = `${place} ${email}`
    const seconds = Math.max(this.#byPerson.waitSeconds(person), this.#byPlace.waitSeconds(place))
    if (seconds > 0)
      throw tooManyTries(seconds, 'Too many attempts. Wait a moment and try again.', 'TOO_MANY_ATTEMPTS')
    return (guess) => {
      this.#byPerson.failed(person)
      if (this.#guessed.waitSeconds(`${place} ${guess}`) > 0) return
      this.#guessed.failed(`${place} ${guess}`)
      this.#byPlace.failed(place)
    }
  }
}
