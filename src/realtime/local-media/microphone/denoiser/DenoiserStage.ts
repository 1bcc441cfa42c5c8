/*
 * Runs one noise suppression processor inside a microphone's audio chain, from insertion to
 * removal. Inserting pipes the sound through the processor and starts its configuration, and each
 * strength change waits on a promise chain behind that and behind earlier changes. Overload, a
 * failed model load and a failed configuration reach the owner through one callback, which falls
 * silent after removal. A failed strength change rejects to its caller instead.
 */
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import type { NoiseSuppressionProcessor } from '@/realtime/media/effects'
import { errorMessageOf, hasErrorName, MediaError } from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import { readSafely } from '../../surfaces/trackTools'
import { checkRateWindow } from './checkRateWindow'

const ANSWER_TIMEOUT_MS = 10_000
const OVERLOAD_LIMITS = [
  { max: 4, withinMs: 2_000 },
  { max: 8, withinMs: 10_000 },
  { max: 20, withinMs: 60_000 },
]
const STRENGTH_TIMEOUT = 'DENOISER_STRENGTH_TIMEOUT'
const ROLLBACK_FAILED = 'DENOISER_STRENGTH_ROLLBACK_FAILED'

/**
 * Strengths are compared by identity, so pass these two objects around and never a copy.
 */
const SOFT = { level: 'SOFT', latency: 'LOW' } as const
const AGGRESSIVE = { level: 'AGGRESSIVE', latency: 'FULL' } as const
type Strength = typeof SOFT | typeof AGGRESSIVE

export type FallbackReason =
  | 'overload'
  | 'model-load-error'
  | 'configuration-timeout'
  | 'configure-failed'
  | 'strength-update-failed'

const denoiserStrengthFor = (level = ''): Strength =>
  level.trim().toLowerCase() === 'aggressive' ? AGGRESSIVE : SOFT

/** After these errors, nobody knows what the processor does to the sound. */
export const isDenoiserBroken = (error: unknown): boolean =>
  hasErrorName(error, [STRENGTH_TIMEOUT, ROLLBACK_FAILED])

/** One processor in the chain of one microphone. */
export class DenoiserStage {
  readonly #track: LocalAudioTrack
  readonly #processor: NoiseSuppressionProcessor
  readonly #giveUp: (reason: FallbackReason) => void
  #wanted: Strength
  /**
   * Null until a level has first been set; a failed change leaves the previous strength here.
   */
  #applied: Strength | null = null
  /** Resolves after all earlier changes, to whether the processor is configured. */
  #lastChange = Promise.resolve(false)
  #overloads: number[] = []
  #isRemoved = false

  constructor(
    track: LocalAudioTrack,
    processor: NoiseSuppressionProcessor,
    level: string | undefined,
    onFailure: (reason: FallbackReason) => void,
  ) {
    this.#track = track
    this.#processor = processor
    this.#wanted = denoiserStrengthFor(level)
    this.#giveUp = (reason) => !this.#isRemoved && onFailure(reason)
  }

  /** The sound passes through at once; the processor starts in the background. */
  insert() {
    this.#track.pipe(this.#processor).pipe(this.#track.processorDestination)
    this.#processor.on('overload', this.#onOverload)
    this.#processor.on('pipeerror', this.#onLoadError)
    this.#processor.on('loaderror', this.#onLoadError)
    this.#lastChange = this.#configure()
  }

  /** The microphone goes on without it. */
  remove() {
    // Set first, so that later reports are muted and changes still waiting in the queue do
    // nothing.
    this.#isRemoved = true
    readSafely(() => this.#track.unpipe())
    readSafely(() => this.#processor.unpipe())
    readSafely(() => this.#track.pipe(this.#track.processorDestination))
    // The async wrapper turns a synchronous throw into a rejection, so one catch covers both.
    void (async () => this.#processor.destroy())().catch(() => undefined)
  }

  /**
   * Changes run one after the other, each towards the latest level. Returns whether this level
   * holds.
   */
  setStrength(level: string): Promise<boolean> {
    const strength = denoiserStrengthFor(level)
    const before = this.#lastChange
    this.#wanted = strength
    // With SOFT applied, calling "aggressive" and then at once "soft" makes the first change find
    // SOFT wanted: it sends nothing and returns false, and the second returns true.
    const change = before.then(async (isConfigured) => {
      if (!isConfigured || this.#isRemoved) return false
      if ((await withDeadline(this.#applyStrength(), ANSWER_TIMEOUT_MS)) !== TIMED_OUT)
        return this.#applied === strength
      throw new MediaError(STRENGTH_TIMEOUT, 'AI denoiser strength update timed out')
    })
    // An ordinary failure keeps the queue open for the next change. A broken processor turns it to
    // false, and every later change then returns false untried.
    this.#lastChange = change.then(
      () => before,
      (error: unknown) => !isDenoiserBroken(error),
    )
    return change
  }

  /**
   * Never rejects: failures go to the callback and resolve to false, which blocks strength
   * changes. One deadline covers all steps together.
   */
  async #configure(): Promise<boolean> {
    const start = async () => {
      await this.#processor.enable()
      if (this.#isRemoved) return
      await this.#processor.setMode('NSNG')
      await this.#applyStrength()
      if (!this.#processor.enabled) throw new Error('Processor is disabled')
    }
    try {
      if ((await withDeadline(start(), ANSWER_TIMEOUT_MS)) !== TIMED_OUT) return true
      this.#giveUp('configuration-timeout')
    } catch (error) {
      if (!this.#isRemoved) logger.warn('[Agora] AI denoiser configuration failed:', errorMessageOf(error))
      this.#giveUp('configure-failed')
    }
    return false
  }

  async #applyStrength(): Promise<void> {
    const [before, target] = [this.#applied, this.#wanted]
    if (this.#isRemoved || before === target) return
    await this.#processor.setLatency(target.latency)
    // Latency is already changed here, so a refused level must undo it. From SOFT to AGGRESSIVE,
    // latency goes to FULL and back to LOW, and the level's error is rethrown. During the first
    // configuration there is nothing to return to.
    try {
      await this.#processor.setLevel(target.level)
    } catch (error) {
      if (!before) throw error
      await this.#processor.setLatency(before.latency).catch((cause: unknown) => {
        throw new MediaError(ROLLBACK_FAILED, 'AI denoiser strength rollback failed', { cause })
      })
      throw error
    }
    this.#applied = target
  }

  readonly #onOverload = (elapsedMs: number) => {
    if (this.#isRemoved) return
    const { stamps, tripped } = checkRateWindow(this.#overloads, performance.now(), OVERLOAD_LIMITS)
    this.#overloads = stamps
    logger.warn('[Agora] AI denoiser overload: processing cannot keep up', {
      elapsedMs,
      count: stamps.length,
    })
    if (tripped) this.#giveUp('overload')
  }

  readonly #onLoadError = (error: Error) => {
    logger.warn('[Agora] AI denoiser model failed to load; bypassing:', errorMessageOf(error))
    this.#giveUp('model-load-error')
  }
}
