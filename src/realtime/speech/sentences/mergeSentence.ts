import { earliest, realTime, type CaptionMessage, type EndTimingSource } from '../CaptionMessage'
import { comparisonForm } from '../captionText'

/** A sentence that is still being spoken. */
export interface PendingSttSentence {
  speakerKey: string
  /** Never shorter than an earlier draft, until the final words come. */
  text: string
  /** The caption whose fields the finished sentence carries, with the merged times. */
  message: CaptionMessage
  /** By the local clock: when it was first seen, and when its text or times last improved. */
  firstSeenAt: number
  updatedAt: number
  /** By the messages' own times: the first of them, and the last that changed the words. */
  firstReceiptAt: number
  lastReceiptAt: number
}

/** The end of a sentence; one with a source is verified. */
interface End {
  ms: number
  source: EndTimingSource | null
}

/** What a new draft did to the words, whatever their case and punctuation. */
type Change = 'same' | 'grown' | 'rewritten'

/** Who speaks, as far as a caption says. */
export const speakerKeyOf = (caption: CaptionMessage): string => caption.speakerUid || caption.sourceUid

/** Whether the agent has marked these words as the last of their sentence. */
export const isMarkedFinal = (caption: CaptionMessage): boolean => !!caption.hasFinalFlag && caption.isFinal

function changeOf(before: string | undefined, after: string): Change {
  if (before === undefined) return 'grown'
  const [old, fresh] = [comparisonForm(before), comparisonForm(after)]
  if (old === fresh) return 'same'
  return old !== '' && fresh.startsWith(`${old} `) ? 'grown' : 'rewritten'
}

function endOf(message: CaptionMessage | undefined): End | null {
  const ms = realTime(message?.spokenUntil)
  return ms === null ? null : { ms, source: message?.endTimingSource ?? null }
}

function mergeStart(
  prior: CaptionMessage | undefined,
  caption: CaptionMessage,
  isTaken: boolean,
  change: Change,
) {
  const priorStart = realTime(prior?.spokenAt)
  const newStart = realTime(caption.spokenAt)
  const isDoubted = caption.timingSource === 'unverified'
  const isTrusted = isTaken && newStart !== null && !isDoubted
  const staysUnverified = prior?.timingSource === 'unverified' && !isTrusted
  const becomesUnverified = isDoubted && (change !== 'same' || priorStart === null)
  const hasLostStart = change === 'rewritten' && newStart === null
  const isUnverified = staysUnverified || becomesUnverified || hasLostStart
  return { isUnverified, spokenAt: isUnverified ? null : earliest(priorStart, newStart) }
}

/** How much an end proves: a word's own end is exact, a text's time only lies near it. */
const proofOf = ({ source }: End) => [null, 'agora-text-ts', 'agora-word-end'].indexOf(source)

function mergeEnd(prior: End | null, fresh: End | null, change: Change, receiptAt: number): End | null {
  if (change !== 'same') {
    const ms = Math.max(prior?.ms ?? 0, fresh?.ms ?? receiptAt)
    return { ms, source: fresh?.ms === ms ? fresh.source : null }
  }
  if (!prior || !fresh) return prior ?? fresh ?? { ms: receiptAt, source: null }
  // The same words again: the better proof wins; among equals the first stands, as a repeat only comes later.
  return proofOf(fresh) > proofOf(prior) ? fresh : prior
}

function hasBetterTiming(before: CaptionMessage, caption: CaptionMessage, merged: CaptionMessage): boolean {
  const [priorEnd, newEnd] = [endOf(before), endOf(caption)]
  const isEndTaken = newEnd !== null && merged.spokenUntil === newEnd.ms
  const isNowVerified = !!merged.endTimingSource && !priorEnd?.source
  const isEndBetter = isEndTaken && (!priorEnd || newEnd.ms > priorEnd.ms || isNowVerified)
  const isStartNew = !realTime(before.spokenAt) && !!realTime(caption.spokenAt) && !!merged.spokenAt
  return isEndBetter || isStartNew
}

/** Lays a caption over what is known of its sentence: the longest text, and the best start and end. */
export function mergeSentence(
  prior: PendingSttSentence | undefined,
  caption: CaptionMessage,
  now: number,
): PendingSttSentence {
  const isTaken = !prior || isMarkedFinal(caption) || caption.text.length >= prior.text.length
  const { text, message: carrier } = isTaken ? { text: caption.text, message: caption } : prior
  const change = changeOf(prior?.text, text)

  const messageTime = realTime(caption.timestamp) ?? now
  const firstReceiptAt = Math.min(prior?.firstReceiptAt ?? messageTime, messageTime)
  const priorLastReceiptAt = prior?.lastReceiptAt ?? firstReceiptAt
  const lastReceiptAt = change === 'same' ? priorLastReceiptAt : Math.max(priorLastReceiptAt, messageTime)

  const { spokenAt, isUnverified } = mergeStart(prior?.message, caption, isTaken, change)
  const newEnd = endOf(caption)
  let end = mergeEnd(endOf(prior?.message), newEnd, change, change === 'same' ? lastReceiptAt : messageTime)
  if (spokenAt !== null && change !== 'same' && !newEnd) end = null
  else if (spokenAt !== null && end && spokenAt > end.ms) end = { ms: spokenAt, source: null }

  const withoutStart = isUnverified ? 'unverified' : null
  const message: CaptionMessage = {
    ...carrier,
    spokenAt,
    spokenUntil: end?.ms ?? null,
    timestamp: spokenAt ?? firstReceiptAt,
    timingSource: spokenAt === null ? withoutStart : 'agora-stt',
    endTimingSource: end?.source ?? null,
  }
  const isUnchanged = prior?.text === text && !hasBetterTiming(prior.message, caption, message)
  return {
    speakerKey: speakerKeyOf(caption),
    text,
    message,
    firstSeenAt: prior?.firstSeenAt ?? now,
    updatedAt: isUnchanged ? prior.updatedAt : now,
    firstReceiptAt,
    lastReceiptAt,
  }
}
