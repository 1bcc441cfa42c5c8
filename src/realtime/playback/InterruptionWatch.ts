const STAGE_AUDIO_POLL_MS = 1000

export interface InterruptionCallbacks {
  onInterruptionStart?: () => void
  onInterruptionEnd?: () => void
}

/** The browser's audio session, where it has one. */
export interface BrowserAudioSession {
  readonly state?: string
  addEventListener?: (type: 'statechange', listener: () => void) => void
  removeEventListener?: (type: 'statechange', listener: () => void) => void
}

/** Turns a stream of audio states into one start and one end for each interruption. */
function createInterruptionTracker({ onInterruptionStart, onInterruptionEnd }: InterruptionCallbacks) {
  let isInterrupted = false
  return {
    handleState(state: string): 'start' | 'end' | null {
      if (state !== (isInterrupted ? 'running' : 'interrupted')) return null
      isInterrupted = !isInterrupted
      try {
        ;(isInterrupted ? onInterruptionStart : onInterruptionEnd)?.()
      } catch {
        // A failing listener must not leave the tracker half way.
      }
      return isInterrupted ? 'start' : 'end'
    },
    isInterrupted: () => isInterrupted,
    reset() {
      isInterrupted = false
    },
  }
}

export type InterruptionTracker = ReturnType<typeof createInterruptionTracker>

export type AudioSource = 'sdk' | 'unlock' | 'session'

interface WatchOptions extends InterruptionCallbacks {
  audioSession?: BrowserAudioSession | null
  isOwner: () => boolean
  /** Called every second of an interruption, since browsers do not always say when it is over. */
  tryToResume: () => void
}

/** Combines what the audio sources report into one verdict. The browser's audio session overrules the others. */
export class InterruptionWatch {
  readonly #options: WatchOptions
  readonly #tracker: InterruptionTracker
  readonly #interruptedSources = new Set<AudioSource>()
  #poll: ReturnType<typeof setInterval> | undefined

  constructor(options: WatchOptions) {
    this.#options = options
    this.#tracker = createInterruptionTracker(options)
    options.audioSession?.addEventListener?.('statechange', this.hearSession)
  }

  get isInterrupted(): boolean {
    return this.#tracker.isInterrupted()
  }

  reportAudioSourceState(source: AudioSource, state: string | undefined) {
    if (!this.#options.isOwner()) return
    if (state === 'interrupted') this.#interruptedSources.add(source)
    else if (state === 'running' || state === 'closed') this.#interruptedSources.delete(source)
    else return
    const isInterrupted = this.#sessionVerdict() ?? this.#interruptedSources.size > 0
    const change = this.#tracker.handleState(isInterrupted ? 'interrupted' : 'running')
    if (change) clearInterval(this.#poll)
    if (change === 'start') this.#startInterruptionPoll()
  }

  hearSession = () => {
    const verdict = this.#sessionVerdict()
    if (verdict !== null) this.reportAudioSourceState('session', verdict ? 'interrupted' : 'running')
  }

  /** Forgets an interruption without telling anybody, and stops listening. */
  stop() {
    clearInterval(this.#poll)
    this.#options.audioSession?.removeEventListener?.('statechange', this.hearSession)
    this.#interruptedSources.clear()
    this.#tracker.reset()
  }

  #sessionVerdict(): boolean | null {
    const state = this.#options.audioSession?.state
    if (state === 'interrupted') return true
    return state === 'active' || state === 'inactive' ? false : null
  }

  #startInterruptionPoll() {
    const { isOwner, tryToResume } = this.#options
    this.#poll = setInterval(
      () => (isOwner() ? tryToResume() : clearInterval(this.#poll)),
      STAGE_AUDIO_POLL_MS,
    )
  }
}
