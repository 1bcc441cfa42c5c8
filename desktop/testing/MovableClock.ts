/*
 * Keeps time that stands still until pass() moves it. Timers wait in one shared set; pass() takes
 * the earliest due one again and again, sets the clock to its due time and runs it, then lets
 * promises settle, so timers that they start within the same span run too.
 */
import type { Clock } from '../runtime/Clock'

interface Timer {
  dueMs: number
  periodMs: number | null
  run: () => void
}

/** Lets running work finish without moving the time. */
export const settle = (): Promise<void> => new Promise((resolve) => setImmediate(resolve))

/** Time that passes only when a test says so. */
export class MovableClock implements Clock {
  #nowMs = Date.UTC(2030, 0, 1)
  readonly #timers = new Set<Timer>()

  now = () => this.#nowMs

  after = (delayMs: number, run: () => void) => this.#start(delayMs, null, run)

  every = (periodMs: number, run: () => void) => this.#start(periodMs, periodMs, run)

  #start(delayMs: number, periodMs: number | null, run: () => void): () => void {
    const timer: Timer = { dueMs: this.#nowMs + delayMs, periodMs, run }
    this.#timers.add(timer)
    return () => void this.#timers.delete(timer)
  }

  async pass(ms: number): Promise<void> {
    const endMs = this.#nowMs + ms
    await settle()
    // After pass(25), an every(10) timer has run at 10 and 20 and is next due at 30.
    for (let next = this.#nextUntil(endMs); next; next = this.#nextUntil(endMs)) {
      this.#nowMs = Math.max(this.#nowMs, next.dueMs)
      if (next.periodMs === null) this.#timers.delete(next)
      else next.dueMs += next.periodMs
      next.run()
      await settle()
    }
    this.#nowMs = endMs
  }

  /**
   * Timers due at the same moment run in the order they were added, because the sort is stable.
   */
  #nextUntil(endMs: number): Timer | undefined {
    return [...this.#timers].filter(({ dueMs }) => dueMs <= endMs).sort((a, b) => a.dueMs - b.dueMs)[0]
  }
}
