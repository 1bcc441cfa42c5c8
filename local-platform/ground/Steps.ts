/**
 * Limits how often something is sent. The first `mostAtOnce` requests are sent at once, later ones
 * together in steps. The last one is always sent.
 */
export class Steps {
  readonly #tell: () => void
  readonly #everyMs: () => number
  readonly #mostAtOnce: () => number
  #told = 0
  #isDue = false
  #isResting = false

  constructor(tell: () => void, everyMs: () => number, mostAtOnce = () => 1) {
    this.#tell = tell
    this.#everyMs = everyMs
    this.#mostAtOnce = mostAtOnce
  }

  /** Returns whether it has told at once. */
  ask(): boolean {
    this.#isDue = true
    if (this.#told < this.#mostAtOnce()) this.tellNow()
    return !this.#isDue
  }

  /** Tells what is due, if anything. */
  tellNow() {
    if (!this.#isDue) return
    this.#isDue = false
    this.#told += 1
    if (!this.#isResting) setTimeout(() => this.#endStep(), this.#everyMs()).unref()
    this.#isResting = true
    this.#tell()
  }

  #endStep() {
    this.#isResting = false
    if (!this.#isDue) this.#told = 0
    this.tellNow()
  }
}
