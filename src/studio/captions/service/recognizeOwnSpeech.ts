import type { RecognizedWords } from '@protocol/room/captions'
import { logger } from '@/lib/logging/logger'
import { findSpeechRecognition, isDictating } from '@/lib/platform/speechRecognition'
import { CAPTION_LANGUAGES } from '@/realtime/speech/languages/captionLanguages'

const RESTART_AFTER_MS = 300
/** How long to wait after errors that pass: a lost connection or microphone, or a recognition in another tab. */
const RETRY_AFTER_MS = new Map([
  ['network', 5_000],
  ['audio-capture', 5_000],
  ['aborted', 60_000],
])

/**
 * Lets the browser recognize speech from this device's microphone, until the signal aborts. A
 * sentence that is unfinished then still arrives, because people mute themselves with their last
 * word. Browsers stop after some silence, so recognition is started again. After a failure this
 * happens only if it has worked before. A dictation only interrupts it.
 */
export function recognizeOwnSpeech(
  languageId: string,
  onWords: (words: RecognizedWords) => void,
  signal: AbortSignal,
  hasWorkedBefore = false,
): void {
  const Recognizer = findSpeechRecognition()
  if (!Recognizer || signal.aborted) return
  const run = crypto.randomUUID()
  const recognizer = new Recognizer()
  const stop = () => recognizer.stop()
  let hasWorked = hasWorkedBefore
  let restartAfterMs: number | undefined = RESTART_AFTER_MS
  recognizer.continuous = true
  recognizer.interimResults = true
  recognizer.lang = CAPTION_LANGUAGES.find(({ id }) => id === languageId)?.code_agora ?? languageId
  recognizer.onresult = ({ results, resultIndex = 0 }) => {
    hasWorked = true
    const parts = Array.from(results, (result, index) => ({
      sentence: `${run}-${index}`,
      text: result[0]?.transcript ?? '',
      isFinal: result.isFinal === true,
    })).slice(resultIndex)
    for (const part of parts) if (part.isFinal) onWords(part)
    // The sentence under way comes in pieces, the surest first.
    const open = parts.filter(({ isFinal }) => !isFinal)
    if (open[0] && !signal.aborted) onWords({ ...open[0], text: open.map(({ text }) => text).join(' ') })
  }
  recognizer.onerror = ({ error }) => {
    if (error === 'no-speech') return
    restartAfterMs = hasWorked ? RETRY_AFTER_MS.get(error ?? '') : undefined
    if (!signal.aborted) logger.warn('[Captions] The browser recognizes no speech:', error)
  }
  recognizer.onend = () => {
    signal.removeEventListener('abort', stop)
    const restartIn = (ms: number) =>
      setTimeout(() => recognizeOwnSpeech(languageId, onWords, signal, hasWorked), ms)
    if (isDictating.get()) {
      const stopWaiting = isDictating.subscribe(() => {
        stopWaiting()
        restartIn(RESTART_AFTER_MS)
      })
    } else if (restartAfterMs !== undefined) restartIn(restartAfterMs)
  }
  signal.addEventListener('abort', stop)
  recognizer.start()
}
