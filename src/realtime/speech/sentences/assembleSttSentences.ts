import type { CaptionMessage } from '../CaptionMessage'
import { isMarkedFinal, mergeSentence, speakerKeyOf, type PendingSttSentence } from './mergeSentence'

/** A sentence that has not changed for this long is over, although its final words never came. */
const IDLE_MS = 8_000
/** Long enough to swallow every repeat of a finished sentence. */
const COMMITTED_KEPT_MS = 10 * 60_000

/** The open and the finished sentences of one session, by sentence key. */
export interface SttAssemblyState {
  readonly pending: Map<string, PendingSttSentence>
  /** When each key was committed, or last seen again. */
  readonly committed: Map<string, number>
}

export const createSttAssemblyState = (): SttAssemblyState => ({ pending: new Map(), committed: new Map() })

/** Names a sentence among those of all speakers; null for a caption without a sentence id. */
export const sentenceKeyOf = (caption: CaptionMessage): string | null =>
  caption.sentenceId ? `${speakerKeyOf(caption)}|${caption.sentenceId}` : null

/** An open sentence as it stands, taken as finished. */
export const finishSentence = ({ message, text }: PendingSttSentence): CaptionMessage => ({
  ...message,
  text,
  isFinal: true,
})

/** Takes a caption in and returns the sentences that it finishes, each only once in its life. */
export function assembleSttSentences(
  { pending, committed }: SttAssemblyState,
  caption: CaptionMessage | null,
  now = Date.now(),
): CaptionMessage[] {
  if (!caption?.text) return []
  const key = sentenceKeyOf(caption)
  if (key === null) return caption.isFinal ? [caption] : []
  if (committed.has(key)) {
    committed.set(key, now)
    return []
  }
  const merged = mergeSentence(pending.get(key), caption, now)
  const finished = [...pending].filter(
    ([otherKey, other]) => otherKey !== key && other.speakerKey === merged.speakerKey,
  )
  if (isMarkedFinal(caption)) finished.push([key, merged])
  else pending.set(key, merged)
  for (const [finishedKey] of finished) {
    pending.delete(finishedKey)
    committed.set(finishedKey, now)
  }
  return finished.map(([, sentence]) => finishSentence(sentence))
}

/** Takes out sentences without new words for a while, and forgets keys finished long ago. */
export function flushIdleSttSentences(
  { pending, committed }: SttAssemblyState,
  now = Date.now(),
): CaptionMessage[] {
  for (const [key, at] of committed) if (now - at > COMMITTED_KEPT_MS) committed.delete(key)
  // A sentence that waits to be sent again is finished already.
  const idle = [...pending].filter(
    ([, { updatedAt, message }]) => now - updatedAt >= IDLE_MS || message.utteranceRetryKey,
  )
  for (const [key] of idle) pending.delete(key)
  return idle.map(([, sentence]) => finishSentence(sentence))
}
