/** Tells at once whenever it is asked to, and in steps once it is asked again and again. What comes last is always told. */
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

  /** Answers whether it has told at once. */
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
