const REMEMBERED = 64

/** Stamps the reports that a player sends, to know them when the room sends them back. */
export class OwnReports {
  #stamps: number[] = []
  /** Tells this player's stamps from those that another one makes in the same millisecond. */
  readonly #fraction = Math.random()

  /** The present time, and never the same twice. */
  stamp(): number {
    const stamp = Math.max(Date.now() + this.#fraction, (this.#stamps.at(-1) ?? 0) + 1)
    this.#stamps = [...this.#stamps.slice(-REMEMBERED), stamp]
    return stamp
  }

  has(stamp: number | undefined): boolean {
    return stamp !== undefined && this.#stamps.includes(stamp)
  }
}
