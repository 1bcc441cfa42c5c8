import { createLiveRecord, createSignal } from '@/lib/live/Live'
import { countWords } from '../../records/prompter'

/** The pauses before listening again after one failure, after two, and so on. */
const RESTART_PAUSES_MS = [600, 2000, 5000, 10_000]
const REFUSALS = ['not-allowed', 'service-not-allowed']
/** Browsers stop listening when the speaker pauses. This is not a failure. */
const SILENCE = 'no-speech'
const WPM = { least: 70, most: 260 }
const SHORTEST_MINUTES = 0.02
/** The weight of a new measurement in the smoothed rate. */
const SMOOTHING = 0.32

export type VoiceStatus =
  | 'idle'
  | 'unsupported'
  | 'listening'
  | 'calibrating'
  | 'tracking'
  | 'blocked'
  | 'error'

/** As much of the browser's speech recognition as pacing needs. */
export interface Recognizer {
  continuous: boolean
  interimResults: boolean
  lang: string
  onstart: (() => void) | null
  onend: (() => void) | null
  onerror: ((event: { error: string }) => void) | null
  onresult: ((event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void) | null
  start: () => void
  stop: () => void
}

function createRecognizer(): Recognizer | null {
  const makers = globalThis as Partial<
    Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => Recognizer>
  >
  const Maker = makers.SpeechRecognition ?? makers.webkitSpeechRecognition
  return Maker ? new Maker() : null
}

interface Listening {
  recognizer: Recognizer
  /** The time of the last word; before the first one, the time when listening began. */
  lastSpeechAt: number
  lastWordCount: number
  smoothedWpm: number
  /** Counted since the last word. */
  failures: number
  restart?: ReturnType<typeof setTimeout>
}

/** Listens to a speaker and measures their words per minute. */
export class VoicePacer {
  readonly state = createLiveRecord<{ status: VoiceStatus; wpm: number | null }>({
    status: 'idle',
    wpm: null,
  })
  /** New words came; it carries the smoothed rate. */
  readonly measured = createSignal<[wpm: number]>()
  #listening: Listening | null = null

  start(language: string): void {
    this.stop()
    const recognizer = createRecognizer()
    if (!recognizer) return this.state.patch({ status: 'unsupported' })
    const listening = {
      recognizer,
      lastSpeechAt: performance.now(),
      lastWordCount: 0,
      smoothedWpm: 0,
      failures: 0,
    }
    this.#listening = listening
    this.state.patch({ status: 'listening' })
    Object.assign(recognizer, { continuous: true, interimResults: true, lang: language || 'en-US' })
    recognizer.onstart = () => this.state.patch({ status: listening.smoothedWpm ? 'tracking' : 'listening' })
    recognizer.onresult = ({ results }) =>
      this.#hear(listening, Array.from(results, (result) => result[0]?.transcript ?? '').join(' '))
    recognizer.onerror = ({ error }) => {
      if (REFUSALS.includes(error)) this.stop('blocked')
      else if (error !== SILENCE) this.#fail(listening)
    }
    recognizer.onend = () => this.#listenAgain(listening)
    this.#listen(listening)
  }

  /** Stops listening, and leaves a status that says why. */
  stop(status: VoiceStatus = 'idle'): void {
    const listening = this.#listening
    this.#listening = null
    this.state.patch({ status, wpm: null })
    if (!listening) return
    clearTimeout(listening.restart)
    Object.assign(listening.recognizer, { onstart: null, onend: null, onerror: null, onresult: null })
    try {
      listening.recognizer.stop()
    } catch {
      // The recognizer had ended already.
    }
  }

  #listen(listening: Listening): void {
    // Each run of a recognizer begins a transcript of its own.
    listening.lastWordCount = 0
    try {
      listening.recognizer.start()
    } catch {
      this.stop('error')
    }
  }

  #listenAgain(listening: Listening): void {
    const pauseMs = RESTART_PAUSES_MS[Math.max(0, listening.failures - 1)]
    listening.restart = setTimeout(() => this.#listen(listening), pauseMs)
  }

  #fail(listening: Listening): void {
    listening.failures++
    if (listening.failures > RESTART_PAUSES_MS.length) this.stop('error')
    else this.state.patch({ status: 'error' })
  }

  #hear(listening: Listening, transcript: string): void {
    const count = countWords(transcript)
    const { lastWordCount, lastSpeechAt, smoothedWpm: before } = listening
    if (count <= lastWordCount) return this.state.patch({ status: before ? 'tracking' : 'calibrating' })
    const now = performance.now()
    const minutes = Math.max(SHORTEST_MINUTES, (now - lastSpeechAt) / 60_000)
    const instant = Math.min(WPM.most, Math.max(WPM.least, (count - lastWordCount) / minutes))
    const smoothedWpm = before ? before + SMOOTHING * (instant - before) : instant
    Object.assign(listening, { lastWordCount: count, lastSpeechAt: now, smoothedWpm, failures: 0 })
    this.state.patch({ status: 'tracking', wpm: Math.round(smoothedWpm) })
    this.measured.emit(smoothedWpm)
  }
}
