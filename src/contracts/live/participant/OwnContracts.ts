import type { OwnLiveCopy } from '@protocol/contracts/live'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { createLiveRecord } from '@/lib/live/Live'
import { contractErrorCode } from '../../core/client/errors'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { onContractNews, spreadMs } from '../contractNews'

const MAX_JOINS = 5
const STEP_MS = 4000
const NOT_AUTHORIZED = 'live_recipient_not_authorized'

export type JoinStatus = 'joining' | 'joined' | 'failed' | 'paused' | 'unavailable'

export interface OwnContractsState {
  copies: readonly OwnLiveCopy[]
  nextCursor: string | null
  isLoading: boolean
  hasLoaded: boolean
  hasFailed: boolean
  /** The copy that is open in the dialog. */
  opened: OwnLiveCopy | null
  join: JoinStatus
}

const joinPauseMs = (failures: number) =>
  failures === 0 ? STEP_MS : Math.min(30_000, 2000 * 2 ** failures) + spreadMs(0, 1000)

/** A participant's own copies in a session, and how they come by the one that is on stage. */
export class OwnContracts {
  readonly state = createLiveRecord<OwnContractsState>({
    copies: [],
    nextCursor: null,
    isLoading: false,
    hasLoaded: false,
    hasFailed: false,
    opened: null,
    join: 'joining',
  })
  readonly api: LiveContractsClient
  readonly #sessionId: string
  readonly #loads = createStillWanted()
  /** The participant has loaded further pages. An automatic refresh would drop them. */
  #isExtended = false

  constructor(api: LiveContractsClient, sessionId: string) {
    this.api = api
    this.#sessionId = sessionId
  }

  /** Loads the list, and keeps it current until the signal ends. */
  follow(signal: AbortSignal): void {
    const refresh = () => {
      const { isLoading, opened } = this.state.get()
      if (!isLoading && !opened && !this.#isExtended) void this.load()
    }
    const isRelevant = ({ sessionId }: { sessionId?: unknown }) => sessionId === this.#sessionId
    onContractNews({ signal, sessionId: this.#sessionId, afterNewsMs: [500, 1000], isRelevant }, refresh)
    const timer = setInterval(() => document.hidden || refresh(), spreadMs(60_000, 90_000))
    signal.addEventListener('abort', () => {
      clearInterval(timer)
      this.#loads.end()
    })
    void this.load()
  }

  /** The first page, or with a cursor one more. */
  async load(cursor: string | null = null): Promise<void> {
    const signal = this.#loads.begin()
    this.state.patch({ isLoading: true })
    try {
      const { copies, nextCursor } = await this.api.listOwnCopies({ signal, cursor })
      if (signal.aborted) return
      this.#isExtended = cursor !== null
      const earlier = cursor ? this.state.get().copies : []
      this.state.patch({ copies: [...earlier, ...copies], nextCursor, hasFailed: false })
    } catch (error) {
      if (signal.aborted) return
      this.state.patch({
        hasFailed: ![NOT_AUTHORIZED, 'contracts_unavailable'].includes(contractErrorCode(error)),
      })
    }
    this.state.patch({ isLoading: false, hasLoaded: true })
  }

  /** Asks for a copy of the shared launch. The caller aborts this once the list holds the copy. */
  async obtain(groupId: string, signal: AbortSignal): Promise<void> {
    const { state } = this
    let asked = 0
    let failures = 0
    state.patch({ join: 'joining' })
    do {
      if (!(await this.#untilIdle(signal))) return
      if (state.get().join !== 'joined') {
        if (asked === MAX_JOINS) return state.patch({ join: 'paused' })
        asked += 1
        const join = await this.#join(groupId, signal)
        if (signal.aborted) return
        state.patch({ join })
        if (join === 'unavailable') return
        failures = join === 'joined' ? 0 : failures + 1
      }
      await this.load()
    } while (await wait(joinPauseMs(failures), signal))
  }

  /** Waits for a visible page without a running load. Returns false when the signal has ended. */
  async #untilIdle(signal: AbortSignal): Promise<boolean> {
    while (!signal.aborted && (document.hidden || this.state.get().isLoading))
      await wait(document.hidden ? STEP_MS : 200, signal)
    return !signal.aborted
  }

  #join(groupId: string, signal: AbortSignal): Promise<JoinStatus> {
    return this.api.joinShared({ signal, groupId }).then(
      ({ joined }) => (joined ? 'joined' : 'joining'),
      (error: unknown) => (contractErrorCode(error) === NOT_AUTHORIZED ? 'unavailable' : 'failed'),
    )
  }
}
