import { getSoundContext, resumeSound } from './soundContext'

/** Long enough that readers who look three times a second miss no sound. */
const WINDOW = 16_384
/** Speech at a normal distance has about this effective value: it shall fill most of a level meter. */
const FULL_SCALE = 0.35
const CHUNK = 1_024

/** Says how loud a media track is, from 0 to 1. Costs nothing before somebody asks. */
export class SoundMeter {
  readonly #source: MediaStreamAudioSourceNode
  readonly #analyser: AnalyserNode
  readonly #samples = new Float32Array(WINDOW)

  constructor(track: MediaStreamTrack) {
    const context = getSoundContext()
    resumeSound()
    this.#analyser = new AnalyserNode(context, { fftSize: WINDOW })
    this.#source = context.createMediaStreamSource(new MediaStream([track]))
    this.#source.connect(this.#analyser)
  }

  read(): number {
    this.#analyser.getFloatTimeDomainData(this.#samples)
    let loudest = 0
    for (let start = 0; start < WINDOW; start += CHUNK) {
      let sum = 0
      for (let index = start; index < start + CHUNK; index += 4) sum += (this.#samples[index] ?? 0) ** 2
      loudest = Math.max(loudest, sum)
    }
    return Math.min(1, Math.sqrt((loudest * 4) / CHUNK) / FULL_SCALE)
  }

  close() {
    this.#source.disconnect()
  }
}
