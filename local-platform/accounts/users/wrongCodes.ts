import { networkOf } from '../../ground/effort'
import { TryLimit } from '../../ground/http/tryLimit'
import type { Platform } from '../../platform'

const OF_ONE_PLACE = { allowed: 50, windowMs: 15 * 60_000 }

/**
 * Limits wrong six-digit codes, for each account or address, and for each network that they come
 * from. Without the second limit, somebody could try codes for a thousand accounts.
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
   * Whole seconds until the next try, or 0. In an office, strangers share a network's limit. It
   * doesn't count for people who `isKnownThere`.
   */
  waitSeconds(account: string, ip: string, isKnownThere = () => false): number {
    const ofPlace = this.#fromPlace.waitSeconds(networkOf(ip))
    return Math.max(this.#forAccount.waitSeconds(account), ofPlace > 0 && isKnownThere() ? 0 : ofPlace)
  }

  /** Counts a wrong code. Returns whether this was the account's last try for now. */
  failed(account: string, ip: string): boolean {
    this.#forAccount.failed(account)
    this.#fromPlace.failed(networkOf(ip))
    return this.#forAccount.waitSeconds(account) > 0
  }

  succeeded(account: string) {
    this.#forAccount.succeeded(account)
  }
}
