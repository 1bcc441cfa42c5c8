import { numberOrNull } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import { fetchSessionRecap, type SessionRecap } from '@/lib/api/resources/sessionRecaps'
import { importSpare } from '@/lib/lazy/loadFailure'
import { createLive, type Live } from '@/lib/live/Live'
import { Timer } from '@/realtime/room/client/connection/Timer'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import { isRunId } from '../exitParams'

/** How long to wait for a first answer, and for the final numbers of a run that has ended. */
export const RECAP_WAIT_MS = 45_000
export const LEFT_RECAP_WAIT_MS = 8_000
const RECAP_RETRY_MS = 2_500
const RECAP_LIVE_POLL_MS = 180_000
const RECAP_LIVE_POLL_JITTER_MS = 30_000
/** How long a run is followed after the last answer that it is live. */
const RECAP_RECOVERY_MS = 1_800_000

/**
 * What is known of one run of a room. `endedByYou` is null while the server has not said. For
 * `isOfSeveral`, see `SessionRecap`.
 */
export type SessionRecapState = { endedByYou: boolean | null; isOfSeveral?: boolean } & (
  | { status: 'loading' | 'unavailable' }
  | { status: 'live'; elapsedMs: number; observedAtMonoMs: number }
  /** It was live, and this is the last length known. `recoverable`: the final one is still asked for. */
  | { status: 'stale'; elapsedMs: number; recoverable: boolean }
  | { status: 'ready'; recap: SessionRecap }
)

export const LOADING_RECAP: SessionRecapState = { status: 'loading', endedByYou: null }

/** What the next poll is for, and until when. */
type Phase =
  | { at: 'first-answer' | 'live' | 'recovering' }
  | { at: 'finalizing'; since: number; endedAtMonoMs: number }

export interface RecapRun {
  roomKey: string
  sessionId: string
  runStartMs: number | null
}

function serverWaitMs({ retryAfterMs }: SessionRecap): number {
  const asked = numberOrNull(retryAfterMs)
  return asked === null ? RECAP_RETRY_MS : Math.min(Math.max(asked + 250, 500), 5_000)
}

/** The length of a run at this moment of the monotonic clock. */
export function elapsedMsOf(state: SessionRecapState, monoMs: number): number {
  if (state.status === 'live') return state.elapsedMs + Math.max(0, monoMs - state.observedAtMonoMs)
  return state.status === 'stale' ? state.elapsedMs : 0
}

/** Polls until the numbers of one run of a room are final. A socket only says when to poll. */
export class RecapWatcher {
  readonly #state = createLive(LOADING_RECAP)
  readonly state: Live<SessionRecapState> = this.#state
  readonly #run: RecapRun
  readonly #end = new AbortController()
  readonly #nextPoll = new Timer(this.#end.signal)
  readonly #deadline = new Timer(this.#end.signal)
  #phase: Phase = { at: 'first-answer' }
  #polling: 'idle' | 'running' | 'running-and-asked' = 'idle'
  #recoveryEndsAt = 0
  #socketWatch: AbortController | null = null

  /** The time limit for a first answer begins here, but the first poll with `start`. */
  constructor(run: RecapRun, waitMs = RECAP_WAIT_MS) {
    this.#run = { ...run }
    this.#deadline.start(waitMs, () => this.#giveUp())
  }

  start(): void {
    const { signal } = this.#end
    const catchUp = () => this.#phase.at !== 'first-answer' && !document.hidden && this.#poll()
    window.addEventListener('online', catchUp, { signal })
    document.addEventListener('visibilitychange', catchUp, { signal })
    void this.#poll()
  }

  stop(): void {
    this.#end.abort()
    this.#socketWatch?.abort()
  }

  async #poll(): Promise<void> {
    const { signal } = this.#end
    if (signal.aborted) return
    if (this.#polling !== 'idle') {
      this.#polling = 'running-and-asked'
      return
    }
    this.#polling = 'running'
    const headers = admissionGrantHeaders(this.#run.roomKey)
    await fetchSessionRecap(this.#run, { signal, headers }).then(
      ({ recap }) => signal.aborted || this.#takeAnswer(recap),
      (error: unknown) => signal.aborted || this.#takeFailure(statusOf(error)),
    )
    const wasAskedMeanwhile = this.#polling !== 'running'
    this.#polling = 'idle'
    if (wasAskedMeanwhile) await this.#poll()
  }

  #takeAnswer(recap: SessionRecap | null): void {
    if (recap?.status === 'ready')
      return this.#finish({
        status: 'ready',
        recap,
        endedByYou: recap.endedByYou === true,
        isOfSeveral: recap.isOfSeveral,
      })
    if (recap?.status === 'live') return this.#followLive(recap)
    const isUnknown = recap?.status === 'live_unknown' || recap?.liveStateUnknown === true
    if (!recap || (recap.status !== 'pending' && !isUnknown)) return this.#giveUp()

    if (this.#phase.at === 'first-answer') {
      if (typeof recap.endedByYou === 'boolean')
        this.#state.set({ status: 'loading', endedByYou: recap.endedByYou })
      this.#pollIn(serverWaitMs(recap))
    } else if (isUnknown || this.#phase.at === 'recovering') this.#keepAsking()
    else this.#finalize(serverWaitMs(recap))
  }

  #takeFailure(status: number): void {
    const isFirst = this.#phase.at === 'first-answer'
    if (isFirst ? status > 0 && status < 500 : [400, 403, 404].includes(status)) this.#giveUp()
    else if (isFirst) this.#pollIn(RECAP_RETRY_MS)
    else this.#keepAsking()
  }

  #followLive(recap: SessionRecap): void {
    const runStartMs = this.#run.runStartMs ?? recap.liveSinceMs
    if (!isRunId(runStartMs)) return this.#giveUp()
    this.#run.runStartMs = runStartMs
    this.#phase = { at: 'live' }
    this.#recoveryEndsAt = Date.now() + RECAP_RECOVERY_MS
    this.#deadline.stop()
    const elapsedMs = Math.max(0, recap.liveElapsedMs ?? (recap.liveMinutes ?? 0) * 60_000)
    const { isOfSeveral } = recap
    const observedAtMonoMs = performance.now()
    this.#state.set({ status: 'live', elapsedMs, observedAtMonoMs, endedByYou: false, isOfSeveral })
    if (recap.watchSupported) void this.#watchForEnd(runStartMs)
    else {
      this.#socketWatch?.abort()
      this.#socketWatch = null
    }
    this.#keepAsking()
  }

  async #watchForEnd(runStartMs: number): Promise<void> {
    if (this.#socketWatch) return
    const { signal } = (this.#socketWatch = new AbortController())
    const onEnded = () => {
      this.#phase = { at: 'finalizing', since: Date.now(), endedAtMonoMs: performance.now() }
      void this.#poll()
    }
    // Loaded only for a live session: for most people on this page, theirs is over. If the code
    // can't be loaded, the polls go on.
    const sockets = await importSpare(() => import('./watchRunEnd')).catch(() => null)
    sockets?.watchRunEnd(
      { ...this.#run, runStartMs },
      { onWatching: () => void this.#poll(), onEnded },
      signal,
    )
  }

  /** Polls again: soon while the final numbers are due, else after a few minutes. */
  #keepAsking(): void {
    const { at } = this.#phase
    if (at === 'finalizing') return this.#finalize(RECAP_RETRY_MS)
    const leftMs = at === 'recovering' ? this.#recoveryEndsAt - Date.now() : Number.POSITIVE_INFINITY
    if (leftMs <= 0) return this.#giveUp()
    this.#pollIn(Math.min(RECAP_LIVE_POLL_MS + Math.random() * RECAP_LIVE_POLL_JITTER_MS, leftMs))
  }

  #finalize(delayMs: number): void {
    if (this.#phase.at !== 'finalizing')
      this.#phase = { at: 'finalizing', since: Date.now(), endedAtMonoMs: performance.now() }
    this.#state.set(this.#frozen(true))
    if (Date.now() - this.#phase.since <= RECAP_WAIT_MS) return this.#pollIn(delayMs)
    this.#phase = { at: 'recovering' }
    this.#keepAsking()
  }

  #frozen(recoverable: boolean): SessionRecapState {
    const state = this.#state.get()
    const endedAt = this.#phase.at === 'finalizing' ? this.#phase.endedAtMonoMs : performance.now()
    return {
      status: 'stale',
      elapsedMs: elapsedMsOf(state, endedAt),
      recoverable,
      endedByYou: state.endedByYou,
      isOfSeveral: state.isOfSeveral,
    }
  }

  #pollIn(ms: number): void {
    this.#nextPoll.start(ms, () => void this.#poll())
  }

  #giveUp(): void {
    const { endedByYou } = this.#state.get()
    this.#finish(
      this.#phase.at === 'first-answer' ? { status: 'unavailable', endedByYou } : this.#frozen(false),
    )
  }

  #finish(state: SessionRecapState): void {
    this.stop()
    this.#state.set(state)
  }
}
