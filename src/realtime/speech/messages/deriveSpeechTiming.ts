import { earliest, latest, realTime, type SpeechTiming } from '../CaptionMessage'

/** A word as the agent sends it. Its start holds only the low 32 bits of the time. */
export interface SttWord {
  text: string
  startBits: number | null
  durationMs: number | null
  /** Null when the word carries no flag. */
  isFinal: boolean | null
}

/** The times of a message as a whole; null where it has none that can be believed. */
export interface SttTimes {
  messageTime: number | null
  textTime: number | null
  durationMs: number | null
}

/** No piece of speech lasts longer, and none of its words lies further from the message's time. */
export const LONGEST_SPEECH_MS = 300_000
const LONGEST_START_AFTER_TEXT_MS = 30_000
/** A text that came later than this after the last word may hold words that have no times. */
const LONGEST_TEXT_DELAY_MS = 1_500

interface DatedWord {
  text: string
  start: number | null
  end: number | null
}

function dateWord({ text, startBits, durationMs }: SttWord, base: number | null): DatedWord {
  // "| 0" makes the difference a signed 32-bit number, which carries it over a wrap of the bits.
  const offset = base === null || startBits === null ? null : (startBits - (base % 2 ** 32)) | 0
  const start =
    base !== null && offset !== null && Math.abs(offset) <= LONGEST_SPEECH_MS ? base + offset : null
  return { text: text.trim(), start, end: start !== null && durationMs !== null ? start + durationMs : null }
}

/** Whether each word has times of its own, and not just those of the whole message. */
function isTimedWordByWord(words: readonly DatedWord[], messageTime: number | null): boolean {
  const spoken = words.filter(({ text }) => text !== '')
  if (!spoken.every(({ text, end }) => end !== null && !/\s/.test(text))) return false
  const lastStart = spoken.at(-1)?.start ?? null
  const before = spoken.length > 1 ? (spoken[0]?.start ?? null) : messageTime
  return lastStart !== null && before !== null && lastStart > before
}

const isSuspectStart = (start: number, textTime: number | null): boolean =>
  textTime !== null &&
  (textTime - start > LONGEST_SPEECH_MS || start - textTime > LONGEST_START_AFTER_TEXT_MS)

/** When the words of a message were spoken, and how well that is proven. */
export function deriveSpeechTiming(
  sent: readonly SttWord[],
  { messageTime, textTime, durationMs }: SttTimes,
  now: number,
): Required<SpeechTiming> {
  const words = sent.map((word) => dateWord(word, messageTime ?? textTime ?? realTime(now)))
  const firstStart = earliest(...words.map(({ start }) => start)) ?? messageTime
  const durationEnd = firstStart !== null && durationMs !== null ? firstStart + durationMs : null
  const lastEnd = latest(durationEnd, ...words.map(({ end }) => end))
  const spokenAt = firstStart === null || isSuspectStart(firstStart, textTime) ? null : firstStart
  const start = {
    spokenAt,
    timestamp: spokenAt ?? textTime,
    timingSource: spokenAt === null ? 'unverified' : 'agora-stt',
  } as const

  if (textTime === null) {
    const hasOpenWord = words.some(
      (word) => word.start !== null && word.end === null && (durationEnd ?? 0) <= word.start,
    )
    return { ...start, spokenUntil: hasOpenWord ? null : lastEnd, endTimingSource: null }
  }
  const isEndProven =
    spokenAt !== null &&
    lastEnd !== null &&
    textTime - lastEnd <= LONGEST_TEXT_DELAY_MS &&
    isTimedWordByWord(words, messageTime)
  return isEndProven
    ? {
        ...start,
        spokenUntil: latest(spokenAt, earliest(lastEnd, textTime)),
        endTimingSource: 'agora-word-end',
      }
    : { ...start, spokenUntil: latest(spokenAt, textTime), endTimingSource: 'agora-text-ts' }
}
