/*
 * Carries one video track from its capture through an optional chain of processors to the output
 * that is played and sent. The capture enters the first processor, each stage hands a track on,
 * and the destination at the end sets the output. A new capture takes the same path, so effects
 * survive a change of device. Playback uses one lasting stream whose track is swapped.
 */
import type { VideoProcessor } from '../../effects'
import { MediaError } from '../../mediaErrors'
import type { EncoderConfiguration, LocalVideoTrack, PlayOptions } from '../../tracks'
import { PicturePlayer, setOnlyTrack } from './PicturePlayer'
import { type OpenCapture, SentTrack } from './SentTrack'

/** A link of the picture's chain: it takes a track, and hands on that track or one that it makes of it. */
export interface PictureStage extends VideoProcessor {
  /**
   * Null means that there is no picture for now, as while the chain is taken apart.
   */
  receive(track: MediaStreamTrack | null): void
}

class PictureDestination implements PictureStage {
  readonly #onTrack: (track: MediaStreamTrack) => void

  constructor(onTrack: (track: MediaStreamTrack) => void) {
    this.#onTrack = onTrack
  }

  /** Null arrives while a chain is rebuilt. The last track stays until then. */
  receive(track: MediaStreamTrack | null) {
    if (track) this.#onTrack(track)
  }

  pipe(): never {
    throw new MediaError('NOT_SUPPORTED', 'Nothing comes after the destination.')
  }

  unpipe() {}
}

interface PictureOptions {
  openCapture?: OpenCapture
  encoding?: EncoderConfiguration | undefined
}

/** A camera or a shared screen. */
export class PictureTrack extends SentTrack implements LocalVideoTrack {
  readonly trackMediaType = 'video'
  readonly processorDestination: VideoProcessor
  processor: VideoProcessor | null
  encoding: EncoderConfiguration
  optimizationMode: 'motion' | 'detail' | 'balanced' = 'balanced'
  /**
   * What comes out of the chain; the same as the capture while nothing processes it.
   */
  #output: MediaStreamTrack
  /**
   * Shared with the player, so a video element goes on playing when the track inside is swapped.
   */
  readonly #stream: MediaStream
  readonly #player: PicturePlayer

  constructor(capture: MediaStreamTrack, { openCapture, encoding = {} }: PictureOptions = {}) {
    super(capture, openCapture ?? null)
    this.#output = capture
    this.encoding = encoding
    this.#stream = new MediaStream([capture])
    this.#player = new PicturePlayer(this.#stream)
    this.processorDestination = new PictureDestination((track) => this.#putOut(track))
    // The destination is the first stage to begin with, so a capture goes straight to the output.
    this.processor = this.processorDestination
  }

  get isPlaying(): boolean {
    return this.#player.isPlaying
  }

  getMediaStreamTrack = () => this.#output

  /**
   * Hands over the capture at once. Returning the processor lets calls be strung together, up to
   * `processorDestination`.
   */
  pipe(processor: VideoProcessor): VideoProcessor {
    this.processor = processor
    ;(processor as PictureStage).receive(this._originMediaStreamTrack)
    return processor
  }

  /**
   * The output keeps its last track until a new chain delivers one or a new capture arrives.
   */
  unpipe() {
    ;(this.processor as PictureStage | null)?.receive(null)
    this.processor = null
  }

  play(element: HTMLElement, options?: PlayOptions) {
    this.#player.play(element, options)
  }

  stop() {
    this.#player.stop()
  }

  async setEncoderConfiguration(configuration: EncoderConfiguration): Promise<void> {
    this.encoding = configuration
    this.tellOutput()
  }

  async setOptimizationMode(mode: 'motion' | 'detail' | 'balanced'): Promise<void> {
    this.optimizationMode = mode
    this.#hintContent()
    this.tellOutput()
  }

  async replaceTrack(track: MediaStreamTrack, stopOldTrack: boolean): Promise<void> {
    // Has to be read before the new capture takes its place. The old track is stopped last, so the
    // picture has no gap.
    const before = this._originMediaStreamTrack
    this.useCapture(track)
    if (stopOldTrack) before.stop()
  }

  protected onCapture() {
    // With no chain after `unpipe`, the capture itself becomes the output.
    if (this.processor) (this.processor as PictureStage).receive(this._originMediaStreamTrack)
    else this.#putOut(this._originMediaStreamTrack)
  }

  #putOut(track: MediaStreamTrack) {
    // A rebuilt chain often delivers the track that is already out; nothing needs to be told then.
    if (track === this.#output) return
    this.#output = track
    // The hint sits on the browser's track, not on this object, so each new output needs it again.
    this.#hintContent()
    setOnlyTrack(this.#stream, track)
    this.tellOutput()
  }

  #hintContent() {
    // The browser knows no hint named 'balanced', so that mode clears the hint and leaves the
    // choice to the browser.
    this.#output.contentHint = this.optimizationMode === 'balanced' ? '' : this.optimizationMode
  }
}

/** A camera that the media network opened itself; a wrapped one cannot change its device in place. */
export class CameraTrack extends PictureTrack {
  setDevice(deviceId: string): Promise<void> {
    return this.switchDevice(deviceId)
  }
}
