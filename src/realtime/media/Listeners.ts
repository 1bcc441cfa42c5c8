import { logger } from '@/lib/logging/logger'

type EventMap<Events> = { [Name in keyof Events]: unknown[] }
type AnyListener = (...details: unknown[]) => void

/** Who listens to the events of one object; they are called in the order in which they came. */
export class Listeners<Events extends EventMap<Events>> {
  readonly #listeners = new Map<keyof Events, Set<AnyListener>>()

  on<Name extends keyof Events>(event: Name, listener: (...details: Events[Name]) => void) {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener as AnyListener))
  }

  off<Name extends keyof Events>(event: Name, listener: (...details: Events[Name]) => void) {
    this.#listeners.get(event)?.delete(listener as AnyListener)
  }

  clear() {
    this.#listeners.clear()
  }

  /** A listener that fails does not stop the others. */
  tell<Name extends keyof Events>(event: Name, ...details: Events[Name]) {
    for (const listener of this.#listeners.get(event) ?? []) {
      try {
        listener(...details)
      } catch (error) {
        logger.warn('[Media] A listener failed:', event, error)
      }
    }
  }
}
