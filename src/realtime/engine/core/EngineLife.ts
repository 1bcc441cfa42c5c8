/** Where the engine stands with its channel. Only joining, recovering and leaving write it. */
export class EngineLife {
  /** Between the engine's start and stop. */
  isMounted = false
  isJoined = false
  /** Disconnects and failures are expected now and start no recovery. */
  isLeaving = false
  /** No join or recovery starts by itself any more; final, unless the server ended the session. */
  isTornDown = false
  /** What was on when the server ended the session. A rejoin by the user switches it on again. */
  endedByServer: { microphone: boolean; camera: boolean } | null = null
  /** The devices are closed; only a terminal rejoin brings media back. */
  isTerminal = false
  /** A network rejoin runs. */
  isRecovering = false
  /** When the running join or rejoin took the join lock; null while it is free. */
  joiningSince: number | null = null
  /** Grows with every attempt to join and every leave, which makes all earlier work stale. */
  generation = 0
  /** Grows whenever the client leaves "CONNECTED". */
  connectionEpoch = 0
  #leave: Promise<void> | null = null

  get isJoining(): boolean {
    return this.joiningSince !== null
  }

  /** Joined, and nobody is leaving. */
  get isLive(): boolean {
    return this.isJoined && !this.isLeaving
  }

  /** A leave of the main client that has not settled; the next join waits for it. Never rejects. */
  get leaveInFlight(): Promise<void> | null {
    return this.#leave
  }

  /** From now on disconnects are expected, and a running join or rejoin is stale. */
  beginLeaving() {
    this.isLeaving = true
    this.isRecovering = false
    this.joiningSince = null
    this.generation += 1
  }

  /** Makes the work the leave in flight. */
  trackLeave(work: Promise<unknown>): Promise<void> {
    const forget = () => {
      if (this.#leave === leave) this.#leave = null
    }
    const leave: Promise<void> = work.then(forget, forget)
    this.#leave = leave
    return leave
  }
}
