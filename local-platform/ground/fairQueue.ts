/**
 * Things that wait for their turns. People are treated equally, however much each of them has
 * waiting.
 */
export class FairQueue {
  /** The person whose turn is next comes first. */
  readonly #waiting = new Map<object | null, (() => void)[]>()

  add(person: object | null, begin: () => void) {
    const own = this.#waiting.get(person)
    if (own) own.push(begin)
    else this.#waiting.set(person, [begin])
  }

  /** Begins the next thing, if there is one. Its person goes to the end of the line. */
  beginNext(): boolean {
    const [next] = this.#waiting
    if (!next) return false
    const [person, own] = next
    const begin = own.shift()
    this.#waiting.delete(person)
    if (own.length > 0) this.#waiting.set(person, own)
    begin?.()
    return true
  }
}
