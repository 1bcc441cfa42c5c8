/*
 * Holds at most one Web Audio context, opened by the first `playSilence` and reported through
 * `onState` whenever its state changes. After `close`, or once the browser has closed it, the next
 * `playSilence` opens another.
 */
import { logger } from '@/lib/logging/logger'

const SILENCE_SAMPLE_RATE = 22_050

/** Whether an audio context in this state makes no sound until it is resumed. */
export const isHalted = (state: string | undefined) => state === 'suspended' || state === 'interrupted'

/** A silent audio context. Playing it during a gesture makes the browser allow the page's sound. */
export class UnlockContext {
  readonly #onState: (state: string) => void
  #context: AudioContext | null = null

  constructor(onState: (state: string) => void) {
    this.#onState = onState
  }

  get state(): string | undefined {
    return this.#context?.state
  }

  playSilence() {
    try {
      const context = this.#open()
      if (!context) return
      this.resume()
      const source = context.createBufferSource()
      // A single sample in one channel; a new buffer is filled with zeros, so nothing is heard.
      source.buffer = context.createBuffer(1, 1, SILENCE_SAMPLE_RATE)
      source.connect(context.destination)
      source.start(0)
    } catch (error) {
      logger.warn('[audioAutoplay] audio unlock failed:', error instanceof Error ? error.message : error)
    }
  }

  resume() {
    // Before the first `playSilence` the state is undefined, which does not count as halted. A
    // refusal is swallowed; success shows through 'statechange'.
    if (isHalted(this.state)) this.#context?.resume().catch(() => undefined)
  }

  close() {
    const context = this.#context
    // Forgotten before it closes, so the listener set in `#open` no longer reports its 'closed'.
    this.#context = null
    if (context && context.state !== 'closed') context.close().catch(() => undefined)
  }

  #open(): AudioContext | null {
    // A closed context can never run again, so it is replaced.
    if (this.#context && this.state !== 'closed') return this.#context
    const page = globalThis as {
      AudioContext?: typeof AudioContext
      webkitAudioContext?: typeof AudioContext
    }
    const Context = page.AudioContext ?? page.webkitAudioContext
    if (!Context) return null
    const context = new Context()
    context.addEventListener('statechange', () => context === this.#context && this.#onState(context.state))
    return (this.#context = context)
  }
}
