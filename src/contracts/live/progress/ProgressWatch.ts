/*
 * Reads the progress of a fixed set of copies and keeps it in a live record that others can watch.
 * News of the session and the polling timer both end in refresh, which lets one read run at a time
 * and remembers a request that comes meanwhile. Each read stores the rows, announces the count in
 * a window event and then fetches the proposals. Call run first: until then, refresh does nothing.
 */
import type { ContractProposal } from '@protocol/contracts/records'
import { textOf } from '@protocol/fields'
import { limitSignal } from '@/lib/async/limitSignal'
import { createLiveRecord } from '@/lib/live/Live'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import type { SignerProgress } from '../../core/receipts/libraryRows'
import { onContractNews } from '../keepCurrent'
import { askInSlices, type SessionIds } from '../launchCopies'

/**
 * Both the polling interval and the age at which details count as old.
 */
const REFRESH_MS = 30_000
const READ_LIMIT_MS = 20_000

export interface ProgressState {
  /** In the order of the copies; null for one that the server does not list. */
  rows: (SignerProgress | null)[]
  proposals: ContractProposal[]
  isReading: boolean
  hasFailed: boolean
  checkedAt: number | null
}

/**
 * A null detail says that there is no progress to show any more.
 */
const publish = (detail: { total: number; signed: number } | null) =>
  window.dispatchEvent(new CustomEvent('halvo:contract-progress', { detail }))

export const countCompleted = (rows: ProgressState['rows']) =>
  rows.filter((row) => row?.status === 'completed').length

/** How far the signers of some copies are: read after the room's news, and by a timer while somebody looks. */
export class ProgressWatch {
  readonly state = createLiveRecord<ProgressState>({
    rows: [],
    proposals: [],
    isReading: false,
    hasFailed: false,
    checkedAt: null,
  })
  readonly #api: ContractManagerApi
  readonly #session: SessionIds
  readonly #copyIds: readonly string[]
  /**
   * Starts out aborted, so that a refresh before run returns without reading.
   */
  #life = AbortSignal.abort()
  #isStale = false

  constructor(api: ContractManagerApi, session: SessionIds, copyIds: readonly string[]) {
    this.#api = api
    this.#session = session
    this.#copyIds = copyIds
  }

  run(life: AbortSignal): void {
    this.#life = life
    const readIfSeen = () => document.hidden || this.refresh()
    onContractNews(
      {
        signal: life,
        sessionId: this.#session.sessionId,
        afterNewsMs: [400, 800],
        // News that names no copy may concern any of them, so it counts as relevant.
        isRelevant: ({ copyId }) => !copyId || this.#copyIds.includes(textOf(copyId)),
      },
      readIfSeen,
    )
    life.addEventListener('abort', () => publish(null))
    readIfSeen()
  }

  /** Keeps the details fresh until the signal ends: for as long as the panel is open. */
  poll(signal: AbortSignal): void {
    // Before the first success checkedAt is null and taken as 0, which makes a read due at once.
    // The same check runs when the page becomes visible again, to catch up on ticks skipped while
    // hidden.
    const readIfDue = () => {
      if (!document.hidden && Date.now() - (this.state.get().checkedAt ?? 0) >= REFRESH_MS) this.refresh()
    }
    const timer = setInterval(readIfDue, REFRESH_MS)
    signal.addEventListener('abort', () => clearInterval(timer))
    document.addEventListener('visibilitychange', readIfDue, { signal })
    readIfDue()
  }

  /**
   * A call during a read marks it stale and returns. Three such calls lead to one further read,
   * not three.
   */
  readonly refresh = (): void => {
    this.#isStale = this.state.get().isReading
    if (this.#isStale || this.#life.aborted) return
    this.state.patch({ isReading: true })
    void this.#read(limitSignal(this.#life, READ_LIMIT_MS))
      .catch(() => this.state.patch({ hasFailed: true }))
      .then(() => {
        // isReading must be cleared before the next refresh, which would otherwise see a read
        // under way and merely set the stale mark again.
        this.state.patch({ isReading: false })
        if (this.#isStale) this.refresh()
      })
  }

  async #read(signal: AbortSignal | undefined): Promise<void> {
    const api = this.#api
    const rows = await askInSlices(this.#copyIds, (ids) =>
      api.readSignerProgress(ids, { ...this.#session, signal }),
    )
    // The rows go out before the proposals are asked for, so the count doesn't wait for them. If a
    // proposal request then fails, hasFailed turns true beside the new rows, and the earlier
    // proposals stay.
    this.state.patch({ rows, hasFailed: false, checkedAt: Date.now() })
    publish({ total: rows.length, signed: countCompleted(rows) })
    const answers = await Promise.all(
      rows.flatMap((row) =>
        row?.status === 'changes_requested'
          ? [api.getHostProposals(row.id, row.revision, {}, { signal })]
          : [],
      ),
    )
    this.state.patch({ proposals: answers.flatMap(({ proposals }) => proposals) })
  }
}
