/*
 * Switches effects on and off for the tracks that the caller passes in. The first use on a track
 * loads the extension, makes the processors and pipes them in; later uses only toggle them. What
 * was made is remembered together with its track, so a new microphone or camera gets new
 * processors.
 */
import type { BackgroundProcessor, NoiseSuppressionProcessor, TouchUpProcessor } from '../effects'
import type { MediaEngine } from '../MediaEngine'
import type { LocalAudioTrack, LocalTrack, LocalVideoTrack } from '../tracks'

/** The three effects on one microphone and one camera, each made at its first use. */
export class LabEffects {
  /**
   * Must be set before the first toggle; until then `#needEngine` throws.
   */
  engine: MediaEngine | null = null
  #noise: { track: LocalAudioTrack; processor: NoiseSuppressionProcessor } | null = null
  #picture: { track: LocalVideoTrack; touchUp: TouchUpProcessor; background: BackgroundProcessor } | null =
    null

  /**
   * Compares the track as well, so an effect that runs on an earlier track does not count for its
   * successor.
   */
  has(effect: 'noise' | 'touchUp' | 'background', track: LocalTrack): boolean {
    if (effect === 'noise') return this.#noise?.track === track && this.#noise.processor.enabled
    return this.#picture?.track === track && this.#picture[effect].enabled
  }

  async toggleNoiseSuppression(track: LocalAudioTrack): Promise<void> {
    if (this.#noise?.track !== track) {
      const extension = await this.#needEngine().loadNoiseSuppression()
      if (!extension.checkCompatibility()) throw new Error('This browser cannot suppress noise.')
      this.#needEngine().registerExtensions([extension])
      const processor = extension.createProcessor()
      // Takes the existing chain apart before the processor goes in between. `pipe` returns the
      // next stage, and the chain must end in `processorDestination`.
      track.unpipe()
      track.pipe(processor).pipe(track.processorDestination)
      // Remembered only once the chain stands: after a failed load the next call starts over.
      this.#noise = { track, processor }
    }
    await toggle(this.#noise.processor)
  }

  async toggleBackground(track: LocalVideoTrack): Promise<void> {
    const { background } = await this.#preparePicture(track)
    // Set before every toggle, even one that switches off, so the effect has its options when it
    // is enabled.
    background.setOptions({ type: 'color', color: '#334155' })
    await toggle(background)
  }

  async toggleTouchUp(track: LocalVideoTrack): Promise<void> {
    const { touchUp } = await this.#preparePicture(track)
    touchUp.setOptions({ lighteningLevel: 0.6, smoothnessLevel: 0.6, rednessLevel: 0.2 })
    await toggle(touchUp)
  }

  /**
   * Both picture effects share one chain, so asking for either makes both; only the one asked for
   * is toggled afterwards.
   */
  async #preparePicture(track: LocalVideoTrack) {
    if (this.#picture?.track === track) return this.#picture
    const engine = this.#needEngine()
    const [backgrounds, touchUps] = await Promise.all([engine.loadVirtualBackground(), engine.loadTouchUp()])
    if (!backgrounds.checkCompatibility()) throw new Error('This browser cannot change backgrounds.')
    engine.registerExtensions([backgrounds, touchUps])
    const [touchUp, background] = [touchUps.createProcessor(), backgrounds.createProcessor()]
    // Comes before the chain is touched: if it fails, the camera keeps the chain it had.
    await background.init()
    track.unpipe()
    track.pipe(touchUp).pipe(background).pipe(track.processorDestination)
    this.#picture = { track, touchUp, background }
    return this.#picture
  }

  #needEngine(): MediaEngine {
    if (!this.engine) throw new Error('Join a channel first.')
    return this.engine
  }
}

/**
 * Goes by the processor's own `enabled` and keeps no second flag that could differ from it.
 */
async function toggle(effect: {
  enabled: boolean
  enable: () => Promise<void> | void
  disable: () => Promise<void> | void
}) {
  await (effect.enabled ? effect.disable() : effect.enable())
}
