import { TRANSLATION_TAP_FRAME_SAMPLES } from '@protocol/room/translation'
import { encodePcm } from '@/realtime/speech/pcm'

/** Cuts sound into frames of equal length. It starts muted, and nothing from before a mute is sent after it. */
export class PcmFramer {
  readonly #frame = new Float32Array(TRANSLATION_TAP_FRAME_SAMPLES)
  readonly #onFrame: (frame: ArrayBuffer) => void
  #filled = 0
  #isMuted = true

  constructor(onFrame: (frame: ArrayBuffer) => void) {
    this.#onFrame = onFrame
  }

  setMuted(isMuted: boolean): void {
    this.#isMuted = isMuted
    if (isMuted) this.#filled = 0
  }

  add(samples: Float32Array): void {
    if (this.#isMuted) return
    for (const sample of samples) {
      this.#frame[this.#filled++] = sample
      if (this.#filled < this.#frame.length) continue
      this.#filled = 0
      this.#onFrame(encodePcm(this.#frame))
    }
  }
}
