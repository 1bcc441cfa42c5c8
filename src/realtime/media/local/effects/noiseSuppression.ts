/*
 * Puts a noise gate from an audio worklet between two fixed gain nodes, and offers it as an
 * extension. Sound enters at `input` and leaves at the output node; switching the effect on or off
 * only changes the route between those two, so neighbours in the chain stay connected. The
 * settings are kept here and posted to the gate, which is made when the effect is first enabled.
 * Level and latency can therefore be chosen before that.
 */
import type {
  AudioProcessor,
  CheckedExtension,
  NoiseSuppressionEvents,
  NoiseSuppressionProcessor,
} from '../../effects'
import { Listeners } from '../../Listeners'
import { findFault } from '../pageFaults'
import { getSoundContext } from '../soundContext'
import type { SoundStage } from '../tracks/SoundTrack'
import type { GateSettings } from './noiseGate.worklet'
import workletAddress from './noiseGate.worklet?worker&url'

const FLOOR_GAINS = { SOFT: 0.25, AGGRESSIVE: 0.03 } as const
const LOOK_AHEAD_MS = { LOW: 0, FULL: 10 } as const
const OVERLOAD_EVERY_MS = 300

/**
 * Keyed weakly by context: after the graph is closed, a new one has to load the module again, and
 * the old entry can be collected.
 */
const loadedContexts = new WeakMap<BaseAudioContext, Promise<void>>()

/** Each audio graph loads the worklet once; a failed load is tried again. */
function loadWorklet(context: AudioContext): Promise<void> {
  const known = loadedContexts.get(context)
  if (known) return known
  const loading = context.audioWorklet.addModule(workletAddress)
  // Stored before it settles, so that calls made meanwhile share one load. Callers hold `loading`
  // itself and still see its failure.
  loadedContexts.set(context, loading)
  loading.catch(() => loadedContexts.delete(context))
  return loading
}

/** Cuts what is always there, such as fans, and lets what stands out through. */
class NoiseSuppressor implements NoiseSuppressionProcessor, SoundStage {
  /**
   * Has to stay the first field, because the nodes below are built from it.
   */
  readonly #context = getSoundContext()
  readonly #output = new GainNode(this.#context)
  readonly #events = new Listeners<NoiseSuppressionEvents>()
  readonly input = new GainNode(this.#context)
  #gate: AudioWorkletNode | null = null
  #settings: GateSettings = { floorGain: FLOOR_GAINS.SOFT, lookAheadMs: LOOK_AHEAD_MS.LOW }
  #overloads: ReturnType<typeof setInterval> | undefined
  enabled = false

  constructor() {
    // Sound passes unchanged until the effect is enabled.
    this.input.connect(this.#output)
  }

  pipe(next: AudioProcessor): AudioProcessor {
    // Without this, sound would go on to the former neighbour as well as to the new one.
    this.#output.disconnect()
    this.#output.connect((next as SoundStage).input)
    return next
  }

  unpipe() {
    this.#output.disconnect()
  }

  async enable(): Promise<void> {
    const fault = await findFault({ on: 'effect', effect: 'noise-suppression', moment: 'run' })
    if (fault?.never) await new Promise(() => undefined)
    try {
      if (fault?.problem === 'loaderror') throw new Error('A test asked for this fault.')
      await loadWorklet(this.#context)
    } catch (error) {
      // A failed load is told as an event while the promise still resolves. The direct route has
      // not been touched yet, so sound goes on and `enabled` stays false.
      this.#events.tell('loaderror', error instanceof Error ? error : new Error(String(error)))
      return
    }
    this.#gate ??= new AudioWorkletNode(this.#context, 'halvo-noise-gate')
    this.#gate.port.postMessage(this.#settings)
    // The direct link has to go first, or untreated sound would be mixed with the gated sound at
    // the output.
    this.input.disconnect()
    this.input.connect(this.#gate).connect(this.#output)
    this.enabled = true
    if (fault?.problem === 'overload') {
      this.#overloads = setInterval(() => this.#events.tell('overload', 25), OVERLOAD_EVERY_MS)
    }
  }

  async disable(): Promise<void> {
    clearInterval(this.#overloads)
    this.enabled = false
    this.#gate?.disconnect()
    this.input.disconnect()
    this.input.connect(this.#output)
  }

  /** The gate knows one way to tell noise from voice. */
  async setMode(): Promise<void> {}

  async setLevel(level: 'SOFT' | 'AGGRESSIVE'): Promise<void> {
    this.#change({ floorGain: FLOOR_GAINS[level] })
  }

  /**
   * FULL delays all sound by 10 ms, which is 480 samples at 48,000 Hz.
   */
  async setLatency(latency: 'LOW' | 'FULL'): Promise<void> {
    this.#change({ lookAheadMs: LOOK_AHEAD_MS[latency] })
  }

  async destroy(): Promise<void> {
    await this.disable()
    this.unpipe()
    this.#events.clear()
  }

  on<Name extends keyof NoiseSuppressionEvents>(
    event: Name,
    listener: (...details: NoiseSuppressionEvents[Name]) => void,
  ) {
    this.#events.on(event, listener)
  }

  #change(settings: Partial<GateSettings>) {
    // Merged here and posted whole, because the worklet replaces its settings with what arrives.
    this.#settings = { ...this.#settings, ...settings }
    this.#gate?.port.postMessage(this.#settings)
  }
}

export async function loadNoiseSuppression(): Promise<CheckedExtension<NoiseSuppressionProcessor>> {
  // Asked ahead, so that `checkCompatibility` can answer without waiting. Any fault for this
  // moment makes the effect count as unsupported.
  const fault = await findFault({ on: 'effect', effect: 'noise-suppression', moment: 'load' })
  return {
    checkCompatibility: () => !fault && 'AudioWorkletNode' in window,
    createProcessor: () => new NoiseSuppressor(),
  }
}
