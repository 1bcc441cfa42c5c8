/*
 * Runs beside the page, in the browser's audio thread. Keeps an eye on how loud the quiet moments are, and lets sound
 * through that stands out against them.
 */
export interface GateSettings {
  /** What is left of the noise, from 0 to 1. */
  floorGain: number
  /** Sound is held back this long, so that the first consonant of a word is not cut off. */
  lookAheadMs: number
}

declare const sampleRate: number
declare const registerProcessor: (name: string, processor: new () => WorkletProcessor) => void
declare class WorkletProcessor {
  readonly port: MessagePort
}
declare const AudioWorkletProcessor: typeof WorkletProcessor

const OPENS_ABOVE_NOISE = 2.2
const QUIETEST_VOICE = 0.002
const HOLD_SECONDS = 0.25
/** How fast a steady sound comes to count as noise: some 2 dB a second. */
const NOISE_RISES_BY = 1.25
/** Quieter than any room: the microphone is muted, or sound came late. */
const NO_SOUND = 1e-5
const AVERAGED_SECONDS = 0.05

class NoiseGate extends AudioWorkletProcessor {
  #settings: GateSettings = { floorGain: 0.25, lookAheadMs: 0 }
  #noise = 0.01
  #average = 0.01
  #gain = 1
  #openFor = 0
  #delayed: Float32Array[] = []
  #at = 0

  constructor() {
    super()
    this.port.onmessage = ({ data }: MessageEvent<GateSettings>) => {
      this.#settings = data
      this.#delayed = []
    }
  }

  process([input = []]: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    const [first] = input
    if (!first) return true
    const seconds = first.length / sampleRate
    const isOpen = this.#listen(effectiveValue(first), seconds)
    const target = isOpen ? 1 : this.#settings.floorGain
    // Opens within some 5 ms and closes within some 100 ms.
    const step = Math.min(1, seconds / (isOpen ? 0.005 : 0.1))
    const before = this.#gain
    this.#gain += (target - before) * step
    this.#write(input, output, before)
    return true
  }

  #listen(level: number, seconds: number): boolean {
    if (level > NO_SOUND) {
      this.#average += (level - this.#average) * Math.min(1, seconds / AVERAGED_SECONDS)
      this.#noise = Math.min(this.#average, this.#noise * NOISE_RISES_BY ** seconds)
    }
    const isVoice = level > QUIETEST_VOICE && level > this.#noise * OPENS_ABOVE_NOISE
    this.#openFor = isVoice ? HOLD_SECONDS : this.#openFor - seconds
    return this.#openFor > 0
  }

  #write(input: Float32Array[], output: Float32Array[], gainBefore: number) {
    const delay = Math.round((this.#settings.lookAheadMs / 1000) * sampleRate)
    const size = input[0]?.length ?? 0
    for (const [channel, samples] of output.entries()) {
      const source = input[channel] ?? input[0]
      if (!source) continue
      const line = (this.#delayed[channel] ??= new Float32Array(delay + 1))
      for (let index = 0; index < size; index += 1) {
        const gain = gainBefore + ((this.#gain - gainBefore) * index) / size
        const place = (this.#at + index) % line.length
        line[place] = source[index] ?? 0
        samples[index] = (line[(place + 1) % line.length] ?? 0) * gain
      }
    }
    this.#at = (this.#at + size) % (delay + 1)
  }
}

function effectiveValue(samples: Float32Array): number {
  let sum = 0
  for (const sample of samples) sum += sample * sample
  return Math.sqrt(sum / samples.length)
}

registerProcessor('halvo-noise-gate', NoiseGate)
