/** What a room remembers of things that were done, by key. The oldest are forgotten first. */
export class Receipts<Value> {
  readonly #values = new Map<string, Value>()
  readonly #unsaved = new Set<string>()
  readonly #most: number

  constructor(most: number) {
    this.#most = most
  }

  get = (key: string): Value | undefined => this.#values.get(key)

  entries = () => this.#values.entries()

  keys = () => this.#values.keys()

  set(key: string, value: Value) {
    this.#values.set(key, value)
    this.#unsaved.add(key)
    const [oldest] = this.#values.keys()
    if (this.#values.size <= this.#most || oldest === undefined) return
    this.#values.delete(oldest)
    this.#unsaved.add(oldest)
  }

  clear() {
    this.#values.clear()
    this.#unsaved.clear()
  }

  /** What has changed since `markSaved`; a forgotten key has no value. */
  unsaved = () => [...this.#unsaved].map((key) => [key, this.#values.get(key)] as const)

  /** Takes all changes as saved. Returns a function that takes that back. */
  markSaved(): () => void {
    const saved = [...this.#unsaved]
    this.#unsaved.clear()
    return () => saved.forEach((key) => this.#unsaved.add(key))
  }

  restore(key: string, value: unknown) {
    this.#values.set(key, value as Value)
  }
}
