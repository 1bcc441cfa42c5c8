import { ECHO_ANALYSIS_RATE } from './echoAnalysis'

const ECHO_RING_SAMPLES = 20_000
const MAX_DRIFT = ECHO_ANALYSIS_RATE / 2

/**
 * The last seconds of a sound without gaps, at the analysis rate. Positions follow the page's
 * clock: samples at the same position in two rings arrived at the same time.
 */
export class SoundRing {
  /** The position of the next value. */
  end: number
  readonly #since: number
  readonly #values = new Float32Array(ECHO_RING_SAMPLES)
  #sum = 0
  #summed = 0
  /** Samples of the source that went into the next value. A fraction is carried over. */
  #gathered = 0

  constructor(first: AudioBuffer) {
    this.end = this.#since = startOf(first)
  }

  /** False after a gap, and when the sound's clock has drifted from the page's. */
  isContinuedBy = (frame: AudioBuffer): boolean => Math.abs(this.end - startOf(frame)) <= MAX_DRIFT

  add(frame: AudioBuffer): void {
    const ratio = frame.sampleRate / ECHO_ANALYSIS_RATE
    for (const sample of frame.getChannelData(0)) {
      this.#sum += sample
      this.#summed += 1
      if (++this.#gathered < ratio) continue
      this.#values[this.#slotOf(this.end++)] = this.#sum / this.#summed
      this.#sum = this.#summed = 0
      this.#gathered -= ratio
    }
  }

  /** Null where the ring does not reach back that far. */
  window(length: number, end: number): Float32Array | null {
    const start = end - length
    if (start < Math.max(this.#since, this.end - ECHO_RING_SAMPLES)) return null
    return Float32Array.from({ length }, (_, index) => this.#values[this.#slotOf(start + index)] ?? 0)
  }

  #slotOf = (position: number) => (position - this.#since) % ECHO_RING_SAMPLES
}

const startOf = ({ length, sampleRate }: AudioBuffer) =>
  Math.round((performance.now() / 1000 - length / sampleRate) * ECHO_ANALYSIS_RATE)
