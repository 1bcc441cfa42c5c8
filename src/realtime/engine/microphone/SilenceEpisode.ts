import type { Engine } from '../core/Engine'

/** The pause after each reopening; their number is the limit of attempts. */
const PAUSES_MS = [5_000, 15_000, 30_000]
/** The screens say "recovering" for this long at most. */
const RECOVERY_WINDOW_MS = 60_000

/** Counts how often a microphone that gave no sound was opened anew, until sound is heard. */
export class SilenceEpisode {
  readonly #state: Engine['state']
  #episode: { since: number; attempts: number; nextAttemptAt: number } | null = null

  constructor(state: Engine['state']) {
    this.#state = state
  }

  get isOpen(): boolean {
    return this.#episode !== null
  }

  get attempts(): number {
    return this.#episode?.attempts ?? 0
  }

  get isExhausted(): boolean {
    return this.attempts >= PAUSES_MS.length
  }

  /** Opens the episode if need be, and says whether the microphone may be opened anew now. */
  takeAttempt(now = Date.now()): boolean {
    if (!this.#episode) {
      this.#episode = { since: now, attempts: 0, nextAttemptAt: 0 }
      this.#state.patch({ micSilenceRecovery: true, micSilenceFailed: false, micRecoveryProven: false })
    }
    if (this.isExhausted) this.fail()
    if (this.isExhausted || now < this.#episode.nextAttemptAt) return false
    this.#episode.nextAttemptAt = now + (PAUSES_MS[this.#episode.attempts] ?? 0)
    this.#episode.attempts += 1
    return true
  }

  fail(): void {
    this.#state.patch({ micSilenceRecovery: false, micSilenceFailed: true, micRestoring: false })
  }

  /** The user has acted, so counting starts anew. */
  restart(): void {
    if (this.#episode) this.#episode = { since: Date.now(), attempts: 0, nextAttemptAt: 0 }
  }

  /** Another microphone is there, which may be the cure. */
  skipPause(): void {
    if (this.#episode) this.#episode.nextAttemptAt = 0
  }

  tick(now = Date.now()): void {
    if (this.#episode && now - this.#episode.since >= RECOVERY_WINDOW_MS)
      this.#state.patch({ micSilenceRecovery: false })
  }

  /** Sound was heard. Returns whether that closed an episode. */
  confirmSound(): boolean {
    const wasOpen = this.isOpen
    this.#episode = null
    this.#state.patch({ micSilenceRecovery: false, micSilenceFailed: false, micRecoveryProven: true })
    return wasOpen
  }

  reset(): void {
    this.#episode = null
    this.#state.patch({ micSilenceRecovery: false, micSilenceFailed: false, micRecoveryProven: false })
  }
}
