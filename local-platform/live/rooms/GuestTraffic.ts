const WITHIN_MS = 10_000
/** In bytes. A connection of 4 Mbit/s carries twice as much, besides sound and video. */
const MUCH = 2_000_000
/**
 * In bytes. Each person may still add this much after that, which is one long message. So people who
 * were quiet are heard while a crowd of scripts has to wait.
 */
const OWN_SHARE = 20_000

/**
 * What the requests of guests make a room send to everybody. A crowd of them must not fill the
 * connections of all others.
 */
export class GuestTraffic {
  readonly #now: () => number
  #since = 0
  #sum = 0
  readonly #byPerson = new Map<string, number>()

  constructor(now: () => number) {
    this.#now = now
  }

  add(personKey: string, bytes: number) {
    this.#sum += bytes
    this.#byPerson.set(personKey, (this.#byPerson.get(personKey) ?? 0) + bytes)
  }

  /** Whether this person's next request has to come later. */
  isTooMuch(personKey: string, canBeLong = false): boolean {
    if (this.#now() - this.#since > WITHIN_MS) this.clear()
    const isOverShare = (this.#byPerson.get(personKey) ?? 0) > OWN_SHARE
    return (this.#sum > MUCH && isOverShare) || (this.#sum > 2 * MUCH && canBeLong)
  }

  clear() {
    this.#since = this.#now()
    this.#sum = 0
    this.#byPerson.clear()
  }
}
