import { wait } from '@/lib/async/wait'
import { INTRO_GAIN_RAMP_MS, INTRO_RELEASE_WATCHDOG_MS } from './introTimings'

const RAMP_PAD_MS = 100
const VOLUME_STEP_MS = 50

/** Fades the intro's sound in and out, and then releases the audio output for the room. */
export class IntroSound {
  readonly #video: HTMLVideoElement
  #path: { context: AudioContext; gain: GainNode } | null = null
  #release: Promise<unknown> = Promise.resolve()

  constructor(video: HTMLVideoElement) {
    this.#video = video
  }

  /** False if the browser allows no sound until somebody presses something. */
  async fadeIn(): Promise<boolean> {
    this.#video.volume = 1
    const path = (this.#path ??= this.#open())
    if (!path) return true
    path.gain.gain.value = 0
    await this.#release
    // If the browser allows no sound, `resume` never settles.
    await Promise.race([path.context.resume().catch(() => {}), wait(INTRO_GAIN_RAMP_MS)])
    return this.#rampTo(1, INTRO_GAIN_RAMP_MS)
  }

  async fadeOut(ms: number, signal: AbortSignal): Promise<void> {
    const video = this.#video
    if (video.paused || video.muted) return
    if (this.#rampTo(0, ms)) {
      await wait(ms + RAMP_PAD_MS, signal)
      return
    }
    const step = video.volume / Math.max(1, ms / VOLUME_STEP_MS)
    while (video.volume > 0 && (await wait(VOLUME_STEP_MS, signal)))
      video.volume = Math.max(0, video.volume - step)
  }

  /** Unloads the clip, and suspends or closes the audio context. Rejects if that fails. */
  release(isForGood: boolean): Promise<void> {
    this.#video.pause()
    this.#video.removeAttribute('src')
    this.#video.load()
    const release = this.#stopContext(isForGood)
    this.#release = release.catch(() => {})
    return release
  }

  async #stopContext(isForGood: boolean): Promise<void> {
    const context = this.#path?.context
    if (!context || context.state === 'closed') return
    const stopping = isForGood ? context.close() : context.suspend()
    const isLate = await Promise.race([stopping.then(() => false), wait(INTRO_RELEASE_WATCHDOG_MS)])
    if (isLate) throw new Error('Intro audio could not release')
    if (context.state === 'running') throw new Error('Intro audio has not released')
  }

  /** Null for a clip of another origin: it plays directly, as an audio graph would silence it. */
  #open() {
    if (new URL(this.#video.src).origin !== location.origin) return null
    try {
      const context = new AudioContext()
      const gain = context.createGain()
      context.createMediaElementSource(this.#video).connect(gain).connect(context.destination)
      return { context, gain }
    } catch {
      return null
    }
  }

  #rampTo(level: number, ms: number): boolean {
    if (this.#path?.context.state !== 'running') return false
    const { context, gain } = this.#path
    gain.gain.cancelScheduledValues(context.currentTime)
    gain.gain.setValueAtTime(gain.gain.value, context.currentTime)
    gain.gain.linearRampToValueAtTime(level, context.currentTime + ms / 1_000)
    return true
  }
}
