import { networkOf } from '../../ground/effort'
import { RateLimit } from '../../ground/http/rateLimit'
import type { Platform } from '../../platform'

const OF_ONE_NETWORK = { allowed: 50, windowMs: 15 * 60_000 }

/**
 * Limits wrong six-digit codes, for each account or address, and for each network that they come
 * from. Without the second limit, somebody could try codes for a thousand accounts.
 */
export class WrongCodes {
  readonly #forAccount: RateLimit
  readonly #fromNetwork: RateLimit

  constructor({ clock, events }: Platform, forAccount: { allowed: number; windowMs: number }) {
    this.#forAccount = new RateLimit(clock.now, forAccount)
    this.#fromNetwork = new RateLimit(clock.now, OF_ONE_NETWORK)
    events.on('platform.reset', () => [this.#forAccount, this.#fromNetwork].forEach((limit) => limit.clear()))
  }

  /**
   * Whole seconds until the next try, or 0. In an office, strangers share a network's limit. It
   * doesn't count for people who `isKnownThere`.
   */
  waitSeconds(account: string, ip: string, isKnownThere = () => false): number {
    const ofNetwork = this.#fromNetwork.waitSeconds(networkOf(ip))
    return Math.max(this.#forAccount.waitSeconds(account), ofNetwork > 0 && isKnownThere() ? 0 : ofNetwork)
  }

  /** Counts a wrong code. Returns whether this was the account's last try for now. */
  failed(account: string, ip: string): boolean {
    this.#forAccount.count(account)
    this.#fromNetwork.count(networkOf(ip))
    return this.#forAccount.waitSeconds(account) > 0
  }

  succeeded(account: string) {
    this.#forAccount.forget(account)
  }
}
