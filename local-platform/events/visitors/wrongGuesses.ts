import { MINUTE_MS } from '@protocol/durations'
import { networkOf } from '../../ground/effort'
import { RateLimit } from '../../ground/http/rateLimit'
import { tooManyTries } from '../../ground/refusal'
import type { Platform } from '../../platform'

/**
 * Limits wrong passcodes and unknown addresses for events. Each person has their own limit, because
 * a whole company may share one network. The network's limit is low enough that nobody can guess
 * four digits. Equal wrong guesses count once for it.
 */
export class WrongGuesses {
  readonly #byPerson: RateLimit
  readonly #byNetwork: RateLimit
  readonly #guessed: RateLimit

  constructor({ clock, events }: Pick<Platform, 'clock' | 'events'>) {
    this.#byPerson = new RateLimit(clock.now, { allowed: 10, windowMs: 10 * MINUTE_MS })
    this.#byNetwork = new RateLimit(clock.now, { allowed: 50, windowMs: 60 * MINUTE_MS })
    this.#guessed = new RateLimit(clock.now, { allowed: 1, windowMs: 60 * MINUTE_MS })
    const limits = [this.#byPerson, this.#byNetwork, this.#guessed]
    events.on('platform.reset', () => limits.forEach((limit) => limit.clear()))
  }

  /**
   * Refuses a guess after too many wrong ones. Otherwise returns the function that counts a wrong
   * one.
   */
  needTry(sessionId: string, ip: string, email: string): (guess: string) => void {
    const network = `${sessionId} ${networkOf(ip)}`
    const person = `${network} ${email}`
    const seconds = Math.max(this.#byPerson.waitSeconds(person), this.#byNetwork.waitSeconds(network))
    if (seconds > 0)
      throw tooManyTries(seconds, 'Too many attempts. Wait a moment and try again.', 'TOO_MANY_ATTEMPTS')
    return (guess) => {
      this.#byPerson.count(person)
      if (this.#guessed.allow(`${network} ${guess}`)) this.#byNetwork.count(network)
    }
  }
}
