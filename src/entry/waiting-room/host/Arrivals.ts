import { getWaitingEntryId, isWaitingGuestPending, type WaitingRoomEntry } from './waitingList'

export interface WaitingRoomArrival {
  odId: string
  odName: string
  isHandoffClaimant: boolean
}

/**
 * Finds the newcomers in each list of waiting guests. Guests whom the host has seen waiting are not
 * new after a reconnect.
 */
export class Arrivals {
  #knownIds: ReadonlySet<string> = new Set()
  #queue: readonly WaitingRoomArrival[] = []

  get queue(): readonly WaitingRoomArrival[] {
    return this.#queue
  }

  /** Takes the newest list; returns whether somebody is new on it. */
  note(list: readonly WaitingRoomEntry[]): boolean {
    const pending = list.filter(isWaitingGuestPending)
    const newcomers = pending.filter((entry) => !this.#knownIds.has(getWaitingEntryId(entry)))
    this.#knownIds = new Set(pending.map(getWaitingEntryId))
    if (newcomers.length === 0) return false
    const arrivals = newcomers.map((entry) => ({
      odId: getWaitingEntryId(entry),
      odName: entry.odName || 'Guest',
      isHandoffClaimant: entry.isHandoffClaimant === true,
    }))
    this.#queue = [...this.#queue, ...arrivals]
    return true
  }

  /**
   * Empties the queue. It gives each guest once, with the latest name, and only those who still
   * wait.
   */
  consume(): readonly WaitingRoomArrival[] {
    if (this.#queue.length === 0) return this.#queue
    const latest = new Map(this.#queue.map((arrival) => [arrival.odId, arrival]))
    this.#queue = []
    return [...latest.values()].filter(({ odId }) => this.#knownIds.size === 0 || this.#knownIds.has(odId))
  }

  forget(): void {
    this.#knownIds = new Set()
    this.#queue = []
  }
}
