import { createLive } from '../live/Live'

/** What was heard of one utterance: its readings, the likeliest first. */
type SpeechResult = ArrayLike<{ transcript: string }> & { isFinal?: boolean }

/** The browser's speech recognizer, which the DOM types lack. */
export interface SpeechRecognizer {
  continuous: boolean
  interimResults: boolean
  lang: string
  start: () => void
  stop: () => void
  abort: () => void
  onstart: (() => void) | null
  onresult: ((event: { results: ArrayLike<SpeechResult>; resultIndex?: number }) => void) | null
  onerror: ((event: { error?: string }) => void) | null
  onend: (() => void) | null
}

export type SpeechRecognizerClass = new () => SpeechRecognizer

/** Whether somebody dictates into a text box. A browser ends any other recognition for it. */
export const isDictating = createLive(false)

/** The recognizer's constructor under either of its names; null where the browser has none. */
export function findSpeechRecognition(): SpeechRecognizerClass | null {
  const page = globalThis as Partial<
    Record<'SpeechRecognition' | 'webkitSpeechRecognition', SpeechRecognizerClass>
  >
  return page.SpeechRecognition ?? page.webkitSpeechRecognition ?? null
}
