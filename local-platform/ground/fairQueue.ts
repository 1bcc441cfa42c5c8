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

/**
 * Returns a function that lets things run at the same time, up to `most` of them. The others wait for
 * their turns.
 */
export function limitAtOnce(most: number) {
  const waiting = new FairQueue()
  let taken = 0
  const beginNext = () => {
    if (taken < most && waiting.beginNext()) taken += 1
  }
  return async <Result>(person: object | null, work: () => Promise<Result>): Promise<Result> => {
    await new Promise<void>((begin) => {
      waiting.add(person, begin)
      beginNext()
    })
    try {
      return await work()
    } finally {
      taken -= 1
      beginNext()
    }
  }
}
