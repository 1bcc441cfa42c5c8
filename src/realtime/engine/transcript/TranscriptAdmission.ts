/*
 * Turns captions into finished sentences and hands them to a sink until they are stored or given
 * up. Captions enter by hear, which sends what the assembler has finished; flushIdle and flush
 * send what still lies open. Every send goes through #submit and ends in #commit or
 * #retryOrGiveUp, unless a newer send of the same key has overtaken it. A refused sentence returns
 * to the open ones in the shared assembly state and waits there for a later call, as no timer here
 * sends it again.
 */
import { recordOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { realTime, type CaptionMessage } from '@/realtime/speech/CaptionMessage'
import {
  assembleSttSentences,
  createSttAssemblyState,
  finishSentence,
  flushIdleSttSentences,
  sentenceKeyOf,
} from '@/realtime/speech/sentences/assembleSttSentences'
import { speakerKeyOf, type PendingSttSentence } from '@/realtime/speech/sentences/mergeSentence'
import { TRANSCRIPT_MAX_SENDS, TRANSCRIPT_RETRY_WINDOW_MS } from '../timings'

/**
 * Stores a finished sentence. An error with `retryable` true means "not stored yet"; one with `sent` false does not count
 * as a send.
 */
export type TranscriptSink = (caption: CaptionMessage, options: { awaitAdmission: boolean }) => unknown

export interface FlushOptions {
  /** Wait until every sentence is stored, and throw when one is not. */
  awaitAdmission?: boolean
  /**
   * Used only with awaitAdmission. Null, zero, negative and non-finite values all mean no limit.
   */
  timeoutMs?: number | null
}

/** One hand-over of a sentence. Its promise never rejects. */
interface TranscriptSubmission {
  readonly key: string
  readonly promise: Promise<void>
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : error)

/**
 * Makes a refused caption an open sentence again. The retry key keeps its next send under the same
 * key, so that its sends add up, and the fresh updatedAt starts its idle time over.
 */
function draftOf(caption: CaptionMessage, key: string): PendingSttSentence {
  const now = Date.now()
  const firstReceiptAt = realTime(caption.timestamp) ?? now
  return {
    speakerKey: speakerKeyOf(caption),
    text: caption.text,
    message: { ...caption, utteranceRetryKey: key },
    firstSeenAt: now,
    updatedAt: now,
    firstReceiptAt,
    lastReceiptAt: realTime(caption.spokenUntil) ?? firstReceiptAt,
  }
}

/** Makes sentences of captions and hands each to the transcript, again and again within a budget until it is stored. */
export class TranscriptAdmission {
  readonly #sink: TranscriptSink
  readonly #state = createSttAssemblyState()
  readonly #inFlight = new Set<TranscriptSubmission>()
  /** Only the newest hand-over of a key may change that key's state. */
  readonly #newest = new Map<string, number>()
  /**
   * Counted sends and the time of the first failure, kept from a key's first refusal until it is
   * committed.
   */
  readonly #retries = new Map<string, { sends: number; since: number }>()
  #lastId = 0

  constructor(sink: TranscriptSink) {
    this.#sink = sink
  }

  hear(caption: CaptionMessage): void {
    for (const sentence of assembleSttSentences(this.#state, caption)) this.#submit(sentence)
  }

  flushIdle(): void {
    for (const sentence of flushIdleSttSentences(this.#state)) this.#submit(sentence)
  }

  /** Hands over every open sentence as it stands. */
  async flush({ awaitAdmission = false, timeoutMs = null }: FlushOptions = {}) {
    const { pending } = this.#state
    const drafts = [...pending]
    // Includes sentences that were already on their way, so that an awaited flush answers for them
    // too.
    const watched = new Set([...pending.keys(), ...[...this.#inFlight].map(({ key }) => key)])
    // Must come before the sends: a sink that throws at once puts its sentence back into pending,
    // and a later clear would lose it.
    pending.clear()
    for (const [key, draft] of drafts) this.#submit(finishSentence(draft), { key, awaitAdmission })
    if (awaitAdmission) await limitWait(this.#awaitAdmitted(watched), timeoutMs)
    return { admitted: true, failedCount: 0 }
  }

  async #awaitAdmitted(watched: ReadonlySet<string>): Promise<void> {
    const listRunning = () => [...this.#inFlight].filter(({ key }) => watched.has(key))
    // A retry may start another send of the same sentence meanwhile.
    while (listRunning().length > 0) await Promise.all(listRunning().map(({ promise }) => promise))
    const { pending, committed } = this.#state
    // A sentence that was given up is committed as well, so it does not count as failed here.
    const failedCount = [...watched].filter((key) => pending.has(key) || !committed.has(key)).length
    if (failedCount === 0) return
    const error = new Error(`Failed to admit ${failedCount} pending transcript caption(s)`)
    throw Object.assign(error, { code: 'TRANSCRIPT_ADMISSION_FAILED', failedCount })
  }

  #submit(caption: CaptionMessage, { key: givenKey = '', awaitAdmission = true } = {}): void {
    const id = ++this.#lastId
    // A caption without any key gets one of its own from the id, so it cannot be mixed up with
    // another sentence.
    const key = givenKey || (caption.utteranceRetryKey ?? sentenceKeyOf(caption) ?? `anon|${id}`)
    this.#newest.set(key, id)
    const settle = (outcome: () => void) => {
      // If sends 3 and 4 carry the same key, whatever becomes of 3 is ignored, even when it
      // settles last. It still counts as in flight until then.
      if (this.#newest.get(key) !== id) return
      this.#newest.delete(key)
      outcome()
    }
    const fail = (error: unknown) => settle(() => this.#retryOrGiveUp(key, caption, error))
    try {
      // A sink may return a plain value or nothing, and both count as stored. One that throws
      // instead of rejecting ends in the catch below.
      const promise = Promise.resolve(this.#sink(caption, { awaitAdmission }))
        .then(
          () => settle(() => this.#commit(key)),
          (error: unknown) => {
            if (recordOf(error).retryable)
              logger.warn('[Agora] Transcript admission failed:', messageOf(error))
            fail(error)
          },
        )
        .finally(() => this.#inFlight.delete(submission))
      // Defined after the chain that removes it, which works because promise callbacks run only
      // once this method has returned.
      const submission = { key, promise }
      this.#inFlight.add(submission)
    } catch (error) {
      logger.warn('[Agora] Transcript handler threw:', messageOf(error))
      fail(error)
    }
  }

  /**
   * Closes a key for good, whether its sentence was stored or dropped.
   */
  #commit(key: string): void {
    this.#retries.delete(key)
    this.#state.committed.set(key, Date.now())
  }

  #retryOrGiveUp(key: string, caption: CaptionMessage, error: unknown): void {
    const { retryable, sent } = recordOf(error)
    // A monotonic clock, so a change of the system time neither stretches nor cuts the retry
    // window.
    const now = performance.now()
    const { sends: before, since } = this.#retries.get(key) ?? { sends: 0, since: now }
    // A failure marked as unsent leaves the count alone, but the window still runs. With 4 sends
    // before, a counted failure makes 5 and reaches the limit.
    const sends = before + (sent === false ? 0 : 1)
    if (retryable !== true || sends >= TRANSCRIPT_MAX_SENDS || now - since >= TRANSCRIPT_RETRY_WINDOW_MS) {
      if (retryable === true) logger.warn('[Agora] Transcript sentence dropped: not admitted in time')
      return this.#commit(key)
    }
    this.#retries.set(key, { sends, since })
    const { pending, committed } = this.#state
    // The key must not pass for done while its sentence is open again.
    committed.delete(key)
    // An open draft under this key is newer than the refused caption, so it stays.
    if (!pending.has(key)) pending.set(key, draftOf(caption, key))
  }
}

/** When the wait times out, the sends still go on. */
async function limitWait(work: Promise<void>, timeoutMs: number | null): Promise<void> {
  if (timeoutMs === null || !Number.isFinite(timeoutMs) || timeoutMs <= 0) return work
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<never>((_, reject) => {
    const error = new Error(`Timed out waiting ${timeoutMs}ms for transcript caption admission`)
    timer = setTimeout(
      () => reject(Object.assign(error, { code: 'TRANSCRIPT_ADMISSION_TIMEOUT' })),
      timeoutMs,
    )
  })
  // The race also handles a rejection of the work that comes after the timeout, so it is not
  // reported as unhandled.
  await Promise.race([work, late]).finally(() => clearTimeout(timer))
}
