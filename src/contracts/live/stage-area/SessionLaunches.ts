/*
 * Keeps a live listing of the copies sent from one session, read by a timer and after the
 * session's news. `run` hands the reading to `keepCurrent` with the caller's signal, and each
 * successful `#list` replaces the whole listing.
 */
import { isLiveContractGroupId } from '@protocol/contracts/live'
import { createLive } from '@/lib/live/Live'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { keepCurrent, retryPauseMs, spreadMs } from '../keepCurrent'
import { listSessionCopies, type SessionIds } from '../launchCopies'

/** What the workspace has sent from a session. */
export interface SessionListing {
  /** Ascending. */
  copyIds: string[]
  groupIds: string[]
  /**
   * Taken from the launched copy with the highest id, so it relies on ids that ascend with time.
   * Null if no copy has a live group id.
   */
  newest: { groupId: string; title: string } | null
}

/** Keeps the list of a session's copies current. */
export class SessionLaunches {
  /** Null until the first listing. */
  readonly listing = createLive<SessionListing | null>(null)
  readonly #api: ContractManagerApi
  readonly #session: SessionIds

  constructor(api: ContractManagerApi, session: SessionIds) {
    this.#api = api
    this.#session = session
  }

  run(life: AbortSignal): void {
    const periodMs = spreadMs(30_000, 40_000)
    keepCurrent({
      signal: life,
      sessionId: this.#session.sessionId,
      afterNewsMs: [500, 1000],
      pauseMs: (failures) => (failures > 0 ? retryPauseMs(failures) : periodMs),
      read: (signal) => this.#list(signal),
    })
  }

  async #list(signal: AbortSignal): Promise<void> {
    // If this throws, `set` is not reached and the last listing stays.
    const listed = await listSessionCopies(this.#api, this.#session, signal)
    // Ids are compared as strings: `c10` comes before `c9`.
    const copies = listed.toSorted((one, other) => (one.id < other.id ? -1 : 1))
    const launched = copies.filter(({ groupId }) => isLiveContractGroupId(groupId))
    this.listing.set({
      copyIds: copies.map(({ id }) => id),
      groupIds: [...new Set(launched.map(({ groupId }) => groupId))],
      newest: launched.at(-1) ?? null,
    })
  }
}
