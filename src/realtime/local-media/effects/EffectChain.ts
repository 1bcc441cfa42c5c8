import { BACKGROUND_FAILED_MESSAGE } from '@/components/backgrounds/backgroundChoice'
import { wait } from '@/lib/async/wait'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { text } from '@/lib/language/translate'
import type { BackgroundProcessor, TouchUpProcessor, VideoProcessor } from '@/realtime/media/effects'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { loadBackgroundExtension, loadTouchUpExtension } from './effectSupport'
import { probeWebGl2 } from './probeWebGl2'
import { disableCameraTouchUp, touchUpEffectOptions } from './touchUp'
import { EFFECT_POLL_INTERVAL_MS, FIRST_FRAME_TIMEOUT_MS, waitForFirstFrames } from './waitForFirstFrames'

const TOUCH_UP_FAILED_MESSAGE = text('Touch-up could not start here. Reload Studio to try again.')
const TOUCH_UP_NEEDS_GRAPHICS_MESSAGE = text(
  "Touch-up needs graphics acceleration, which this browser can't use right now.",
)
const TOUCH_UP_OVERLOAD_MESSAGE = text('Touch-up turned off to keep your video smooth.')

/** Long enough for the background's files on a slow network. Until then the camera is not sent. */
const BACKGROUND_START_LIMIT_MS = 30_000
const PROCESSED_TRACK_WAIT_MS = 10_000
const PROCESSED_TRACK_RECOVERY_WAIT_MS = 1000

type Stage = BackgroundProcessor | TouchUpProcessor

/** A stage gave no pictures, or the camera did not switch over to them. */
class StalledError extends Error {
  constructor() {
    super(BACKGROUND_FAILED_MESSAGE)
  }
}

/** Why touch-up cannot run on this page; empty as long as it can. */
let touchUpFailure = ''

function giveUpTouchUp(reason: string) {
  touchUpFailure = reason
  disableCameraTouchUp(reason)
}

/** A step that fails must not stop the rest of the chain from being taken apart. */
function quietly(step: () => unknown): void {
  void (async () => step())().catch(() => undefined)
}

/** The processors between one camera's capture and its output: touch-up first, then the background. */
export class EffectChain {
  readonly #track: LocalVideoTrack
  /** Aborts, with the error to throw, when the camera is closed. */
  readonly #life: AbortSignal
  #background: BackgroundProcessor | null = null
  #touchUp: TouchUpProcessor | null = null
  #stages: Stage[] = []

  constructor(track: LocalVideoTrack, life: AbortSignal) {
    this.#track = track
    this.#life = life
  }

  /** Touch-up cannot be put in front of a running background: the chain has to be built anew. */
  get lacksTouchUp(): boolean {
    return !touchUpFailure && this.#stages.length > 0 && !this.#piped(this.#touchUp)
  }

  async getBackgroundProcessor(): Promise<BackgroundProcessor> {
    if (this.#background) return this.#background
    const starting = this.#startBackground()
    const processor = await withDeadline(starting, BACKGROUND_START_LIMIT_MS, (late) => late.release())
    if (processor === TIMED_OUT) throw new StalledError()
    return (this.#background = processor)
  }

  async #startBackground(): Promise<BackgroundProcessor> {
    const processor = (await loadBackgroundExtension()).createProcessor()
    try {
      await processor.init()
      this.#life.throwIfAborted()
    } catch (error) {
      quietly(() => processor.release())
      throw error
    }
    return processor
  }

  /** Switches the stages. When pictures stall behind touch-up, the background is tried once more without it. */
  async apply(hasBackground: boolean, strength: number): Promise<void> {
    try {
      await this.#switchStages(hasBackground, strength, PROCESSED_TRACK_WAIT_MS)
    } catch (error) {
      const touchUp = this.#piped(this.#touchUp)
      if (!(error instanceof StalledError) || touchUpFailure || !touchUp?.enabled) throw error
      giveUpTouchUp(TOUCH_UP_FAILED_MESSAGE)
      await this.#toggle(touchUp, false, PROCESSED_TRACK_RECOVERY_WAIT_MS)
      await this.#switchStages(hasBackground, 0, PROCESSED_TRACK_RECOVERY_WAIT_MS)
      // A background that was already on must prove that it still delivers pictures without
      // touch-up.
      if (hasBackground) await this.#proveFrames(this.#track.getMediaStreamTrack())
    }
  }

  /** Leaves the camera piped straight to its output. */
  tearDown(): void {
    const processors = [this.#touchUp, this.#background].filter((processor) => processor !== null)
    if (processors.length === 0) return
    for (const processor of processors) quietly(() => processor.disable())
    quietly(() => this.#track.unpipe())
    for (const processor of processors) quietly(() => processor.unpipe())
    quietly(() => this.#track.pipe(this.#track.processorDestination))
    for (const processor of processors) quietly(() => processor.release())
    this.#stages = []
    this.#touchUp = this.#background = null
  }

  #piped<Processor extends Stage>(processor: Processor | null): Processor | null {
    return processor && this.#stages.includes(processor) ? processor : null
  }

  async #switchStages(hasBackground: boolean, strength: number, outputWaitMs: number) {
    await this.#build(hasBackground, strength > 0, outputWaitMs)
    const touchUp = touchUpFailure ? null : this.#piped(this.#touchUp)
    const background = this.#piped(this.#background)
    if (strength > 0 && !touchUp) disableCameraTouchUp(touchUpFailure || TOUCH_UP_FAILED_MESSAGE)
    if (background && !hasBackground) await this.#toggle(background, false, outputWaitMs)
    if (touchUp) await this.#applyTouchUp(touchUp, strength, outputWaitMs)
    if (background && hasBackground) await this.#toggle(background, true, outputWaitMs)
  }

  async #build(wantsBackground: boolean, wantsTouchUp: boolean, outputWaitMs: number) {
    const background = wantsBackground ? await this.getBackgroundProcessor() : null
    const last = this.#stages.at(-1)
    if (last) {
      if (!background || this.#piped(background)) return
      last.unpipe()
      last.pipe(background).pipe(this.#track.processorDestination)
      this.#stages.push(background)
      await this.#waitForOutput(background, outputWaitMs)
      return
    }
    const touchUp = wantsTouchUp ? await this.#getTouchUpProcessor().catch(() => null) : null
    this.#life.throwIfAborted()
    this.#stages = [touchUp, background].filter((stage) => stage !== null)
    if (this.#stages.length === 0) return
    const links = [...this.#stages, this.#track.processorDestination]
    links.reduce<VideoProcessor>((from, to) => from.pipe(to), this.#track)
  }

  async #getTouchUpProcessor(): Promise<TouchUpProcessor | null> {
    if (touchUpFailure || this.#touchUp) return touchUpFailure ? null : this.#touchUp
    if (!(await probeWebGl2())) {
      touchUpFailure = TOUCH_UP_NEEDS_GRAPHICS_MESSAGE
      return null
    }
    const extension = await loadTouchUpExtension()
    this.#life.throwIfAborted()
    this.#touchUp = extension.createProcessor()
    this.#touchUp.onoverload = () => disableCameraTouchUp(TOUCH_UP_OVERLOAD_MESSAGE)
    return this.#touchUp
  }

  async #applyTouchUp(touchUp: TouchUpProcessor, strength: number, outputWaitMs: number) {
    try {
      if (strength > 0) touchUp.setOptions(touchUpEffectOptions(strength))
      await this.#toggle(touchUp, strength > 0, outputWaitMs)
    } catch (error) {
      if (error instanceof StalledError || this.#life.aborted) throw error
      giveUpTouchUp(TOUCH_UP_FAILED_MESSAGE)
      await this.#toggle(touchUp, false, outputWaitMs)
    }
  }

  /** A switch counts when the camera puts out another live track and, after switching on, pictures flow. */
  async #toggle(stage: Stage, on: boolean, outputWaitMs: number) {
    if (stage.enabled === on) return
    const before = this.#track.getMediaStreamTrack()
    await (on ? stage.enable() : stage.disable())
    const processed =
      on && 'getProcessedTrack' in stage ? await this.#waitForOutput(stage, outputWaitMs) : null
    if (processed) await this.#proveFrames(processed)
    // The camera puts out the track of the last stage that is on, and of no other.
    const isLast = this.#stages.findLast(({ enabled }) => enabled) === stage
    const expected = isLast ? processed : null
    for (let waitedMs = 0; waitedMs < FIRST_FRAME_TIMEOUT_MS; waitedMs += EFFECT_POLL_INTERVAL_MS) {
      const output = this.#track.getMediaStreamTrack()
      const isExpected = !expected || output === expected
      if (isExpected && output !== before && output.readyState === 'live') return
      await this.#pause()
    }
    throw new StalledError()
  }

  async #proveFrames(output: MediaStreamTrack) {
    const hasFrames = await waitForFirstFrames(output, this.#life)
    this.#life.throwIfAborted()
    if (!hasFrames) throw new StalledError()
  }

  async #waitForOutput(stage: BackgroundProcessor, longestMs: number): Promise<MediaStreamTrack> {
    const deadline = Date.now() + longestMs
    for (;;) {
      const output = await stage.getProcessedTrack()
      if (this.#life.aborted) output?.stop()
      this.#life.throwIfAborted()
      if (output?.readyState === 'live') return output
      if (output || Date.now() >= deadline) throw new StalledError()
      await this.#pause()
    }
  }

  async #pause() {
    await wait(EFFECT_POLL_INTERVAL_MS, this.#life)
    this.#life.throwIfAborted()
  }
}
