/** One timer at a time: starting it anew replaces it. It ends with its signal. */
export class Timer {
  #id: ReturnType<typeof setTimeout> | undefined
  readonly #signal: AbortSignal

  constructor(signal: AbortSignal) {
    this.#signal = signal
    signal.addEventListener('abort', () => this.stop(), { once: true })
  }

  get isRunning(): boolean {
    return this.#id !== undefined
  }

  start(ms: number, run: () => void): void {
    this.stop()
    if (this.#signal.aborted) return
    this.#id = setTimeout(() => {
      this.#id = undefined
      run()
    }, ms)
  }

  /** Tries again and again until the answer is true. */
  repeat(ms: number, isDone: () => boolean): void {
    this.start(ms, () => {
      if (!isDone()) this.repeat(ms, isDone)
    })
  }

  stop(): void {
    clearTimeout(this.#id)
    this.#id = undefined
  }
}
