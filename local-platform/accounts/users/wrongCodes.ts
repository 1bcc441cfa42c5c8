import { placeOf } from '../../ground/effort'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Platform } from '../../platform'

const OF_ONE_PLACE = { allowed: 50, windowMs: 15 * 60_000 }

/**
 * Counts wrong codes of six digits: for the account or address that each is to open, and for the machine that it comes
 * from. Whoever guesses for a thousand accounts has a thousand times as many tries.
 */
export class WrongCodes {
  readonly #forAccount: TryLimit
  readonly #fromPlace: TryLimit

  constructor({ clock, events }: Platform, forAccount: { allowed: number; windowMs: number }) {
    this.#forAccount = new TryLimit(clock.now, forAccount)
    this.#fromPlace = new TryLimit(clock.now, OF_ONE_PLACE)
    events.on('platform.reset', () => [this.#forAccount, this.#fromPlace].forEach((limit) => limit.clear()))
  }

  /**
   * Whole seconds until the next try; 0 when it may come now. Where strangers share a machine's address, as in an office,
   * what they type keeps nobody out who `isKnownThere`.
   */
  waitSeconds(account: string, ip: string, isKnownThere = () => false): number {
    const ofPlace = this.#fromPlace.waitSeconds(placeOf(ip))
    return Math.max(this.#forAccount.waitSeconds(account), ofPlace > 0 && isKnownThere() ? 0 : ofPlace)
  }

  /** Answers whether it was the account's last try for now. */
  failed(account: string, ip: string): boolean {
    this.#forAccount.failed(account)
    this.#fromPlace.failed(placeOf(ip))
    return this.#forAccount.waitSeconds(account) > 0
  }

  succeeded(account: string) {
    this.#forAccount.succeeded(account)
  }
}
