const afterTime = (delayMs: number, run: () => void): unknown => setTimeout(run, delayMs).unref()

/**
 * Limits how often something is sent. The first `mostAtOnce` requests are sent at once, later ones
 * together in steps. The last one is always sent.
 */
export class Steps {
  readonly #tell: () => void
  readonly #everyMs: () => number
  readonly #mostAtOnce: () => number
  readonly #after: typeof afterTime
  #told = 0
  #isDue = false
  #isResting = false

  /** If `tell` reads the platform's records, `after` is its clock's, which stops before they are closed. */
  constructor(tell: () => void, everyMs: () => number, mostAtOnce = () => 1, after = afterTime) {
    this.#tell = tell
    this.#everyMs = everyMs
    this.#mostAtOnce = mostAtOnce
    this.#after = after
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
    if (!this.#isResting) this.#after(this.#everyMs(), () => this.#endStep())
    this.#isResting = true
    this.#tell()
  }

  #endStep() {
    this.#isResting = false
    if (!this.#isDue) this.#told = 0
    this.tellNow()
  }
}
