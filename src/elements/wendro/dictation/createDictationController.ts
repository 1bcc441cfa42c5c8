import {
  isDictating,
  type SpeechRecognizer,
  type SpeechRecognizerClass,
} from '@/lib/platform/speechRecognition'

const DICTATION_RESTART_GRACE_MS = 1_500
const DICTATION_RESTART_DELAY_MS = 150
const DICTATION_STOP_TIMEOUT_MS = 4_000
const BENIGN_SPEECH_ERRORS = new Set(['no-speech', 'aborted'])

export interface DictationOptions {
  SpeechRecognition?: SpeechRecognizerClass | null
  lang?: string
  /** How long to wait for the last words after a recognizer has ended. */
  restartGraceMs?: number
  onStarting?: () => void
  onStart?: () => void
  /** The whole text so far. It grows and changes while the person speaks. */
  onTranscript?: (words: string) => void
  onError?: (code: string) => void
  onEnd?: () => void
}

const joinWords = (...parts: string[]) => parts.filter(Boolean).join(' ')

function abortQuietly(recognizer: SpeechRecognizer | null): void {
  try {
    recognizer?.abort()
  } catch {
    // It has ended already.
  }
}

/** One dictation. Browsers end a recognizer after some silence, so it starts new ones until it is stopped. */
export class DictationController {
  readonly #Recognizer: SpeechRecognizerClass
  readonly #options: DictationOptions
  #wish: 'new' | 'listen' | 'stop' | 'finished' = 'new'
  #current: { recognizer: SpeechRecognizer; at: 'starting' | 'running' | 'ended'; words: string } | null =
    null
  /** What earlier recognizers heard. */
  #committed = ''
  #timer?: ReturnType<typeof setTimeout>

  constructor(Recognizer: SpeechRecognizerClass, options: DictationOptions) {
    this.#Recognizer = Recognizer
    this.#options = options
  }

  isActive = (): boolean => this.#wish === 'listen'
  isRunning = (): boolean => this.#current?.at === 'running'

  /** Returns whether a recognizer was started or runs. */
  start(): boolean {
    if (this.#wish === 'finished') return false
    this.#wish = 'listen'
    return this.isRunning() || this.#listen()
  }

  /** Stops listening, and ends once the last words have had time to arrive. */
  stop(): void {
    if (this.#wish === 'finished' || this.#wish === 'stop') return
    this.#wish = 'stop'
    if (!this.#current) return this.#finish()
    const { recognizer, at } = this.#current
    if (at === 'ended') return this.#goOnAfter(this.#graceMs)
    this.#goOnAfter(DICTATION_STOP_TIMEOUT_MS)
    try {
      recognizer.stop()
    } catch {
      abortQuietly(recognizer)
    }
    if (at === 'starting') this.#finish()
  }

  /** Ends at once, without `onEnd`. */
  cancel(): void {
    this.#wish = 'finished'
    clearTimeout(this.#timer)
    abortQuietly(this.#detach())
    isDictating.set(false)
  }

  get #graceMs(): number {
    return this.#options.restartGraceMs ?? DICTATION_RESTART_GRACE_MS
  }

  #listen(): boolean {
    clearTimeout(this.#timer)
    this.#committed = joinWords(this.#committed, this.#current?.words ?? '')
    this.#detach()
    this.#options.onStarting?.()
    isDictating.set(true)
    try {
      this.#attach(new this.#Recognizer()).start()
      return true
    } catch (error) {
      this.#fail((error instanceof Error && error.name) || 'start-failed')
      return false
    }
  }

  #attach(recognizer: SpeechRecognizer): SpeechRecognizer {
    const { lang = 'en-US', onStart, onTranscript } = this.#options
    this.#current = { recognizer, at: 'starting', words: '' }
    const current = this.#current
    return Object.assign<SpeechRecognizer, Partial<SpeechRecognizer>>(recognizer, {
      continuous: true,
      interimResults: true,
      lang,
      onstart: () => {
        current.at = 'running'
        onStart?.()
      },
      onresult: ({ results }) => {
        const words = joinWords(...Array.from(results, (result) => result[0]?.transcript.trim() ?? ''))
        if (!words) return
        current.words = words
        onTranscript?.(joinWords(this.#committed, words))
      },
      onerror: ({ error }) => {
        if (error && !BENIGN_SPEECH_ERRORS.has(error)) this.#fail(error)
      },
      onend: () => {
        current.at = 'ended'
        this.#goOnAfter(this.isActive() ? DICTATION_RESTART_DELAY_MS : this.#graceMs)
      },
    })
  }

  #detach(): SpeechRecognizer | null {
    const recognizer = this.#current?.recognizer
    this.#current = null
    return recognizer
      ? Object.assign(recognizer, { onstart: null, onresult: null, onerror: null, onend: null })
      : null
  }

  #goOnAfter(delayMs: number): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => (this.isActive() ? this.#listen() : this.#finish()), delayMs)
  }

  #fail(code: string): void {
    this.#options.onError?.(code)
    this.#finish()
  }

  #finish(): void {
    if (this.#wish === 'finished') return
    this.cancel()
    this.#options.onEnd?.()
  }
}

/** A dictation that has not started yet; null where the browser recognizes no speech. */
export const createDictationController = (options: DictationOptions): DictationController | null =>
  typeof options.SpeechRecognition === 'function'
    ? new DictationController(options.SpeechRecognition, options)
    : null
