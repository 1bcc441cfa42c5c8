import type { TranslationVoice } from '@protocol/room/translation'

const PITCHES = { female: 1.3, male: 0.78 }
const GRAIN_SECONDS = 0.06

/**
 * What the local platform has in place of speech synthesis: the speaker's own voice, higher or lower. Two readers run
 * through the latest sound faster or slower than it is written; each fades out before it has to jump.
 */
export class VoiceShifter {
  readonly #latest: Float32Array
  readonly #step: number
  #written = 0
  #phase = 0

  constructor(voice: TranslationVoice, sampleRate: number) {
    this.#latest = new Float32Array(Math.round(sampleRate * GRAIN_SECONDS))
    this.#step = (1 - PITCHES[voice]) / this.#latest.length
  }

  shift(samples: Float32Array): Float32Array {
    return samples.map((sample) => {
      this.#written = (this.#written + 1) % this.#latest.length
      this.#latest[this.#written] = sample
      this.#phase = (this.#phase + this.#step + 1) % 1
      return this.#read(this.#phase) + this.#read((this.#phase + 0.5) % 1)
    })
  }

  #read(phase: number): number {
    const { length } = this.#latest
    const sample = this.#latest[(this.#written + length - Math.floor(phase * length)) % length] ?? 0
    return sample * Math.sin(Math.PI * phase) ** 2
  }
}
