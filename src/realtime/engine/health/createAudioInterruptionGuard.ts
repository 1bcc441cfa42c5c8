/** "webkit" is the browser's audio session, "native" the phone app's audio route. */
export type InterruptionSource = 'webkit' | 'native'

export interface AudioInterruptionGuardOptions {
  getState: () => {
    joined: boolean
    leaving: boolean
    hasMicTrack: boolean
    micTrack: unknown
    recoveryRequired: boolean
    micOn: boolean
  }
  restorePlayback: (source: InterruptionSource) => void
  scheduleMicRecovery: () => void
  onInterruptionStart?: () => void
  onInterruptionEnd?: () => void
  now?: () => number
}

const REPEAT_WINDOW_MS = 5_000
const NATIVE_END_WINDOW_MS = 15_000
const OTHER_SOURCE_WINDOW_MS = 30_000

/**
 * Browser and phone app both report a call or an alarm, and either may report its end twice, late
 * or never. The guard turns these reports into one start and one end, and then restores playback
 * and microphone.
 */
export class AudioInterruptionGuard {
  readonly #options: AudioInterruptionGuardOptions
  /** `isEcho`: the browser only repeats an interruption that the phone has just ended. */
  #active: { since: number; isEcho: boolean } | null = null
  readonly #startedBy = new Set<InterruptionSource>()
  #lastEnd: { source: InterruptionSource | 'forced'; at: number; closedActive: boolean } | null = null
  /** When the last interruption with a native start ended. */
  #nativePairEndedAt: number | null = null
  #nativeEnd: { at: number; micTrack: unknown } | null = null

  constructor(options: AudioInterruptionGuardOptions) {
    this.#options = options
  }

  onWebkitStart = (): void => this.#start('webkit')
  onWebkitEnd = (): boolean => this.#end('webkit')

  /** Returns whether the caller may act on the event: an accepted end, or a plain change of route. */
  onNativeRoute = (kind: string): boolean => {
    if (kind === 'interruption-ended') return this.#end('native')
    if (kind !== 'interruption-started') return this.#startedBy.size === 0
    this.#start('native')
    return false
  }

  /** Ends an interruption whose end never came; false when there is none. */
  release = (): boolean => {
    if (!this.#active && this.#startedBy.size === 0) return false
    this.#lastEnd = { source: 'forced', at: this.#now(), closedActive: true }
    this.#nativeEnd = null
    this.#close('webkit', true)
    return true
  }

  canReleaseStale = (afterMs: number): boolean =>
    this.#active !== null && (!this.#startedBy.has('native') || this.#now() - this.#active.since >= afterMs)

  shouldRetryMic = (): boolean => {
    const { joined, leaving, hasMicTrack, recoveryRequired, micOn } = this.#options.getState()
    return joined && !leaving && (hasMicTrack || recoveryRequired || micOn)
  }

  #now() {
    return (this.#options.now ?? Date.now)()
  }

  #isWithin(at: number | null | undefined, windowMs: number) {
    const age = typeof at === 'number' ? this.#now() - at : -1
    return age >= 0 && age < windowMs
  }

  #start(source: InterruptionSource) {
    if (!this.#active) {
      const isEcho = source === 'webkit' && this.#isWithin(this.#nativeEnd?.at, REPEAT_WINDOW_MS)
      this.#active = { since: this.#now(), isEcho }
      this.#lastEnd = null
      this.#startedBy.clear()
      this.#options.onInterruptionStart?.()
    }
    this.#startedBy.add(source)
    if (source === 'native' && this.#active) this.#active.isEcho = false
  }

  #end(source: InterruptionSource): boolean {
    const { micTrack, recoveryRequired } = this.#options.getState()
    const hadNativeStart = this.#startedBy.has('native')
    const hadWebkitStart = this.#startedBy.has('webkit')
    if (source === 'webkit' && !hadWebkitStart) return false
    if (source === 'native' && hadWebkitStart && !hadNativeStart) return false

    const isNativePair = source === 'native' && hadNativeStart
    const isMicRenewed = micTrack !== this.#nativeEnd?.micTrack && !recoveryRequired
    const skipsMic = source === 'webkit' && this.#active?.isEcho === true && isMicRenewed
    this.#startedBy.delete(source)
    this.#startedBy.delete('native')
    if (hadNativeStart) this.#nativePairEndedAt = this.#now()
    if (this.#isRepeatedEnd(source, isNativePair)) return false

    this.#lastEnd = { source, at: this.#now(), closedActive: this.#active !== null }
    this.#nativeEnd = isNativePair ? { at: this.#now(), micTrack } : null
    this.#close(source, !skipsMic)
    return true
  }

  #isRepeatedEnd(source: InterruptionSource, isNativePair: boolean): boolean {
    const isLoneNative = source === 'native' && !isNativePair
    if (isLoneNative && this.#isWithin(this.#nativePairEndedAt, NATIVE_END_WINDOW_MS)) return true
    const last = this.#lastEnd
    if (!last) return false
    if (last.source === source) return this.#isWithin(last.at, REPEAT_WINDOW_MS)
    const age = this.#now() - last.at
    if (isLoneNative && last.source !== 'forced' && age >= NATIVE_END_WINDOW_MS) return false
    return last.closedActive || source === 'webkit' || age < OTHER_SOURCE_WINDOW_MS
  }

  #close(source: InterruptionSource, recoversMic: boolean) {
    const { joined, leaving } = this.#options.getState()
    this.#active = null
    this.#startedBy.clear()
    this.#options.onInterruptionEnd?.()
    if (!joined || leaving) return
    try {
      this.#options.restorePlayback(source)
    } catch {
      // The microphone must come back even when playback does not.
    }
    if (recoversMic && this.shouldRetryMic()) this.#options.scheduleMicRecovery()
  }
}

export const createAudioInterruptionGuard = (options: AudioInterruptionGuardOptions) =>
  new AudioInterruptionGuard(options)
