import { insist } from './signingApi'

/** One running operation of a session. */
export interface Run {
  signal: AbortSignal
  /** Fails when the operation was aborted, or its session has ended. */
  check: () => void
}

/** Lets one request of a signer run at a time, and keeps polls from getting in its way. */
export class SessionRequests {
  readonly #inFlight = new Set<AbortController>()
  readonly #ensureAvailable: () => void
  #isBusy = false
  #exclusiveRuns = 0

  constructor(ensureAvailable: () => void) {
    this.#ensureAvailable = ensureAvailable
  }

  /** A second one is refused, not queued. */
  async exclusive<T>(signal: AbortSignal | undefined, work: (run: Run) => Promise<T>): Promise<T> {
    this.#ensureAvailable()
    insist(!this.#isBusy, 'request_in_progress')
    this.#isBusy = true
    this.#exclusiveRuns += 1
    try {
      return await this.#track(signal, async (run) => {
        run.check()
        // An abort is told as one, whatever it has made fail.
        return work(run).finally(run.check)
      })
    } finally {
      this.#isBusy = false
    }
  }

  /** A poll. It does not start during an exclusive request, and is stale once one has begun, even if that has ended. */
  async beside<T>(signal: AbortSignal | undefined, work: (run: Run, isStale: () => boolean) => Promise<T>) {
    this.#ensureAvailable()
    if (this.#isBusy) return null
    const runsBefore = this.#exclusiveRuns
    return this.#track(signal, async (run) => {
      const isStale = () => run.signal.aborted || this.#exclusiveRuns !== runsBefore
      return work(run, isStale).finally(this.#ensureAvailable)
    })
  }

  abortAll(): void {
    for (const request of this.#inFlight) request.abort()
  }

  async #track<T>(callerSignal: AbortSignal | undefined, work: (run: Run) => Promise<T>): Promise<T> {
    const request = new AbortController()
    const abort = () => request.abort()
    const check = () => {
      this.#ensureAvailable()
      insist(!request.signal.aborted, 'request_aborted')
    }
    if (callerSignal?.aborted) abort()
    callerSignal?.addEventListener('abort', abort)
    this.#inFlight.add(request)
    try {
      return await work({ signal: request.signal, check })
    } finally {
      callerSignal?.removeEventListener('abort', abort)
      this.#inFlight.delete(request)
    }
  }
}
