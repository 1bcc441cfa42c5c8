/*
 * One stage in a chain of video processors, which hands the next stage either its source or a
 * track that a worker draws from it. A new source and switching on or off all lead to the same
 * step, which picks the track, hands it on and stops the previous one. The worker starts with the
 * first drawing and stays until release, resting while the effect is off.
 */
import type { FaultQuestion } from '@protocol/mediaSignaling'
import type { VideoProcessor } from '../../effects'
import { findFault } from '../pageFaults'
import type { PictureStage } from '../tracks/PictureTrack'
import { createFrameTrack, readFrames } from './frameStreams'
import type { PictureLook, PictureOrder } from './pictureMessages'
import PictureWorker from './pictureWorker?worker'

/**
 * An effect on the camera's picture. While off, it passes its source on. While on, each new source
 * makes a new track, which shows callers that the change has happened.
 */
export class PictureEffect implements PictureStage {
  enabled = false
  protected source: MediaStreamTrack | null = null
  protected output: MediaStreamTrack | null = null
  readonly #effect: FaultQuestion['effect']
  #next: PictureStage | null = null
  #worker: Worker | null = null
  /**
   * Waits here until a worker exists; a newer look replaces one not yet sent.
   */
  #look: { look: PictureLook; transfer: Transferable[] } | null = null
  #isStalled = false

  constructor(effect: FaultQuestion['effect']) {
    this.#effect = effect
  }

  receive(track: MediaStreamTrack | null) {
    this.source = track
    this.#process()
  }

  pipe(next: VideoProcessor): VideoProcessor {
    this.#next = next as PictureStage
    // The new stage gets the current track at once, without waiting for the next source.
    this.#handOn()
    return next
  }

  unpipe() {
    this.#next?.receive(null)
    this.#next = null
  }

  async enable(): Promise<void> {
    if (this.enabled) return
    const fault = await findFault({ on: 'effect', effect: this.#effect, moment: 'run' })
    // Leaves the caller waiting forever, with the effect still off.
    if (fault?.never) await new Promise(() => undefined)
    if (fault?.problem === 'loaderror') throw new Error('A test asked for this fault.')
    // Set before #process, because the drawing order carries it to the worker.
    this.#isStalled = fault?.problem === 'no-frames'
    this.enabled = true
    this.#process()
    if (fault?.problem === 'overload') this.onOverload()
  }

  async disable(): Promise<void> {
    if (!this.enabled) return
    this.enabled = false
    this.#process()
  }

  async release(): Promise<void> {
    this.enabled = false
    // The next stage lets go of the track before it is stopped.
    this.unpipe()
    this.output?.stop()
    this.#worker?.terminate()
    this.#worker = null
  }

  protected setLook(look: PictureLook, transfer: Transferable[] = []) {
    this.#look = { look, transfer }
    if (this.#worker) this.#sendLook()
  }

  /**
   * For subclasses to override. Whatever message the worker sends leads here.
   */
  protected onOverload() {}

  #process() {
    const before = this.output
    this.output = this.enabled && this.source ? this.#draw(this.source) : null
    if (before && !this.output) this.#worker?.postMessage({ do: 'rest' } satisfies PictureOrder)
    this.#handOn()
    // Stopped only after the next stage has its replacement, so that stage is not left holding an
    // ended track.
    before?.stop()
  }

  #handOn() {
    this.#next?.receive(this.output ?? this.source)
  }

  #draw(source: MediaStreamTrack): MediaStreamTrack {
    if (!this.#worker) {
      this.#worker = new PictureWorker()
      this.#worker.addEventListener('message', () => this.onOverload())
      // Posted ahead of the first drawing order, so the worker has the look before any frames.
      this.#sendLook()
    }
    const track = createFrameTrack()
    const order: PictureOrder = {
      do: 'draw',
      from: readFrames(source),
      to: track.writable,
      isStalled: this.#isStalled,
    }
    // Both streams are transferred and cannot be used here afterwards, so each drawing needs new
    // ones.
    this.#worker.postMessage(order, [order.from, order.to] as unknown as Transferable[])
    return track
  }

  /** A look hands its picture over to the worker, so it can be sent only once. */
  #sendLook() {
    if (this.#look)
      this.#worker?.postMessage(
        { do: 'look', look: this.#look.look } satisfies PictureOrder,
        this.#look.transfer,
      )
    this.#look = null
  }
}
