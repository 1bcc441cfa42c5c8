/** One of the tones that make up the sound of something that is struck. */
export interface Overtone {
  /** Its pitch, as a multiple of the note's. */
  ratio: number
  level: number
  /** After this time it is down to a third. */
  fadeS: number
}

interface Note {
  hz: number
  level: number
}

/** The echoes of a small room, in seconds; no two of them fall together. */
const ECHOES_S = [0.0297, 0.0371, 0.0411, 0.0437]
/** The last moment fades out, so that no sound ends in a click. */
const END_FADE_S = 0.08
const PEAK = 0.85

/** A short mono sound that is put together from tones and noise. The same calls always give the same sound. */
export class Sound {
  static readonly RATE = 44_100
  readonly #samples: Float64Array
  #seed = 1

  constructor(seconds: number) {
    this.#samples = new Float64Array(seconds * Sound.RATE)
  }

  /** A number from 0 to 1. */
  chance(): number {
    this.#seed = (this.#seed * 48_271) % 2_147_483_647
    return this.#seed / 2_147_483_647
  }

  /** Something is hit, and rings. */
  strike(atS: number, { hz, level, overtones }: Note & { overtones: readonly Overtone[] }): void {
    this.#add(atS, (s) => {
      const attack = Math.min(1, s / 0.002)
      const tones = overtones.map(
        ({ ratio, level: share, fadeS }) =>
          share * Math.exp(-s / fadeS) * Math.sin(2 * Math.PI * hz * ratio * s),
      )
      return level * attack * tones.reduce((sum, tone) => sum + tone, 0)
    })
  }

  /** Adds a burst of noise, without frequencies below `fromHz`. */
  hiss(atS: number, { fadeS, level, fromHz }: { fadeS: number; level: number; fromHz: number }): void {
    const keep = Math.exp((-2 * Math.PI * fromHz) / Sound.RATE)
    let low = 0
    this.#add(atS, (s) => {
      const noise = this.chance() * 2 - 1
      low = low * keep + noise * (1 - keep)
      return level * Math.exp(-s / fadeS) * (noise - low)
    })
  }

  /** A brass note: it grows brighter as it swells. */
  blow(atS: number, { hz, level, lastsS }: Note & { lastsS: number }): void {
    this.#add(atS, (s) => {
      const swell = Math.min(1, s / 0.04) * Math.exp(-Math.max(0, s - lastsS) / 0.12)
      const wobble = 0.004 * Math.sin(2 * Math.PI * 5.5 * s) * Math.min(1, s)
      let tone = 0
      for (let harmonic = 1; harmonic <= 9; harmonic++)
        tone +=
          (Math.sin(2 * Math.PI * hz * harmonic * (s + wobble / 10)) / harmonic) * swell ** (harmonic / 3)
      return level * swell * tone
    })
  }

  /** Adds the sound of something rushing past: noise whose pitch rises and falls. */
  sweep({ lowHz, highHz }: { lowHz: number; highHz: number }): void {
    const seconds = this.#samples.length / Sound.RATE
    let [low, band] = [0, 0]
    this.#add(0, (s) => {
      const nearness = Math.sin((Math.PI * s) / seconds) ** 2
      const pace = 2 * Math.sin((Math.PI * lowHz * (highHz / lowHz) ** nearness) / Sound.RATE)
      low += pace * band
      band += pace * (this.chance() * 2 - 1 - low - 0.5 * band)
      return nearness * band
    })
  }

  /** The sound in a room, as 16-bit samples at an even loudness. */
  finish(echo: number): Buffer {
    const dry = this.#samples
    const wet = dry.slice()
    for (const echoS of ECHOES_S) {
      const delay = Math.round(echoS * Sound.RATE)
      const ring = dry.slice()
      for (let at = delay; at < ring.length; at++) ring[at] = (ring[at] ?? 0) + 0.72 * (ring[at - delay] ?? 0)
      for (let at = 0; at < ring.length; at++) wet[at] = (wet[at] ?? 0) + (ring[at] ?? 0) * echo
    }
    const loudest = wet.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    const bytes = Buffer.alloc(wet.length * 2)
    for (const [index, sample] of wet.entries()) {
      const fade = Math.min(1, (wet.length - index) / (END_FADE_S * Sound.RATE))
      bytes.writeInt16LE(Math.round((sample / loudest) * PEAK * fade * 32_767), index * 2)
    }
    return bytes
  }

  #add(atS: number, sampleAt: (seconds: number) => number): void {
    const start = Math.round(atS * Sound.RATE)
    for (let at = start; at < this.#samples.length; at++)
      this.#samples[at] = (this.#samples[at] ?? 0) + sampleAt((at - start) / Sound.RATE)
  }
}
