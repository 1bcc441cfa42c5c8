/** Whether the agent's own clock dates the start of the speech. */
type TimingSource = 'agora-stt' | 'unverified'

/** What proves the end of the speech: the end of its last word, or the time of its text. */
export type EndTimingSource = 'agora-word-end' | 'agora-text-ts'

/** When something was said, in milliseconds since 1970. */
export interface SpeechTiming {
  timestamp: number | null
  spokenAt?: number | null
  spokenUntil?: number | null
  timingSource?: TimingSource | null
  endTimingSource?: EndTimingSource | null
}

/** One piece of recognized speech: a draft of a sentence, or its final words. */
export interface CaptionMessage extends SpeechTiming {
  speaker: string
  speakerUid: string
  text: string
  isFinal: boolean
  /** Whether the agent said anything about finality. Without it a numbered sentence is a draft. */
  hasFinalFlag?: boolean
  sentenceId?: string | null
  language: string | null
  /** The uid of the agent that sent it. */
  sourceUid: string
  raw: object
  /** The key under which a sentence is sent to the transcript again. */
  utteranceRetryKey?: string
}

/** The words of a sentence as far as they are known, for the captions on screen. */
export interface CaptionDraft {
  text: string
  isFinal: boolean
  detectedLanguage: string | null
  speaker: string
  speakerUid: string
  sourceUid: string
  /** The sentence id; a later draft with the same one replaces this. */
  seq: string | null
}

/** A wall-clock time in milliseconds as it is; null for anything too small to be one. */
export const realTime = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) && value > 1e12 ? value : null

type MaybeTime = number | null | undefined
const known = (times: MaybeTime[]) => times.filter((time) => typeof time === 'number')

/** The earliest of the times that are known; null when none is. */
export const earliest = (...times: MaybeTime[]): number | null =>
  known(times).length > 0 ? Math.min(...known(times)) : null

/** The latest of the times that are known; null when none is. */
export const latest = (...times: MaybeTime[]): number | null =>
  known(times).length > 0 ? Math.max(...known(times)) : null
