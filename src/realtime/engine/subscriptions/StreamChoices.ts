/*
 * Decides for each remote picture which stream size and which fallback to ask for, and remembers
 * what was asked and refused. The subscription side calls `apply` with fresh facts as often as it
 * likes, and a request goes out only when the choice differs from the remembered one. `startOnLow`
 * may hold the size back until the first frame or a time limit. Records live as long as a
 * publication, while the requests in them end with the subscription.
 */
import { recordOf, textOf } from '@protocol/fields'
import { toUidKey, type MediaUid } from '@protocol/mediaUids'
import { isRecorderMode } from '@/lib/live/recorderMode'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import {
  STREAM_FALLBACK,
  VIDEO_STREAM,
  type MediaClient,
  type StreamFallback,
  type VideoStreamType,
} from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { START_ON_LOW_STREAM_MAX_MS } from '../timings'
import { createRecorderSubscriptionLog } from './diagnostics'

const { HIGH, LOW } = VIDEO_STREAM
/**
 * Tested against the error's code, name and message together, in any letter case.
 */
const NO_LOW_STREAM = /DUAL_STREAM_NOT_SUPPORTED|LOW_STREAM_NOT_SUPPORTED/i
const NO_FALLBACK = /FALLBACK_(?:OPTION_)?NOT_SUPPORTED/i
/**
 * Indexed by the fallback's own value, so the order here must follow the values of
 * `STREAM_FALLBACK`.
 */
const FALLBACK_LABELS = ['DISABLED', 'LOW', 'AUDIO_ONLY'] as const

export interface StreamFacts {
  isScreen: boolean
  isHighStreamUid: boolean
  hasPinned: boolean
  lowStreamAllowed: boolean
  audioOnlyAllowed: boolean
}

/** What was asked of the network for one publication of a picture. A new publication starts with a new record. */
interface Choice {
  /**
   * The last value asked for, set before the network answers. Undefined means that the next
   * `apply` asks again.
   */
  streamType?: VideoStreamType | undefined
  fallback?: StreamFallback | undefined
  /**
   * A refusal outlives the subscription but not the publication.
   */
  lowStreamUnsupported?: boolean
  fallbackUnsupported?: boolean
  /** While the picture starts small: `next` asks for its real size, at the first frame. */
  lowStart?: { timer: ReturnType<typeof setTimeout>; next?: () => void } | undefined
}

/** A recording that pins nobody shows everybody in full size. */
function chooseStreamType(facts: StreamFacts, { lowStreamUnsupported }: Choice): VideoStreamType {
  // These cases come before the recorder's, so a refused low stream leads to HIGH everywhere. A
  // recorder with a pin still gets LOW for those whose `isHighStreamUid` is false.
  if (lowStreamUnsupported || facts.isScreen || facts.isHighStreamUid) return HIGH
  return isRecorderMode() && !facts.hasPinned ? HIGH : LOW
}

/** Screens and recordings would rather stutter than blur. */
function chooseFallback({ isScreen, audioOnlyAllowed }: StreamFacts): StreamFallback {
  if (isScreen || isRecorderMode()) return STREAM_FALLBACK.NONE
  return audioOnlyAllowed ? STREAM_FALLBACK.AUDIO_ONLY : STREAM_FALLBACK.LOW_STREAM
}

function says(error: unknown, words: RegExp): boolean {
  const { code, name } = recordOf(error)
  return words.test(`${textOf(code)} ${textOf(name)} ${errorMessageOf(error)}`)
}

/** Asks the network for each picture's size and fallback: once for each change, and never again what it refused. */
export class StreamChoices {
  readonly #choices = new Map<string, Choice>()
  readonly #log = createRecorderSubscriptionLog()
  readonly #owner: { noteError(message: string): void; lookAgain(): void }

  constructor(owner: { noteError(message: string): void; lookAgain(): void }) {
    this.#owner = owner
  }

  apply(client: MediaClient, uid: MediaUid, facts: StreamFacts) {
    const choice = this.#choiceOf(uid)
    // Only the latest facts are kept: each further call during a small start replaces `next`, and
    // one request follows at its end.
    if (choice.lowStart) choice.lowStart.next = () => this.#askStreamType(client, uid, facts)
    else this.#askStreamType(client, uid, facts)
    this.#askFallback(client, uid, facts)
  }

  /** A small picture arrives sooner. Returns the function that ends this start, for its first frame. */
  startOnLow(client: MediaClient, uid: MediaUid): (() => void) | null {
    const choice = this.#choiceOf(uid)
    if (isRecorderMode() || choice.lowStreamUnsupported) return null
    // Reached from the first frame, the timer or a failure, whichever comes first. Later calls
    // find another `lowStart`, or none, and do nothing.
    const finish = () => {
      clearTimeout(start.timer)
      if (choice.lowStart !== start) return
      choice.lowStart = undefined
      // If no `apply` came during the start, there are no facts to choose from, so the owner is
      // asked for another look.
      if (start.next) start.next()
      else this.#owner.lookAgain()
    }
    const start: NonNullable<Choice['lowStart']> = { timer: setTimeout(finish, START_ON_LOW_STREAM_MAX_MS) }
    clearTimeout(choice.lowStart?.timer)
    choice.lowStart = start
    // Noted at once, so that a later choice of LOW sends nothing more and only HIGH causes a
    // request.
    choice.streamType = LOW
    client.setRemoteVideoStreamType(uid, LOW).catch((error: unknown) => {
      choice.lowStreamUnsupported ||= says(error, NO_LOW_STREAM)
      // HIGH may have been asked for while this call was under way; that note must survive.
      if (choice.streamType === LOW) choice.streamType = undefined
      finish()
    })
    return finish
  }

  /** The subscription has ended; what the publication refused stays known. */
  forgetRequests(uid: string) {
    const choice = this.#choices.get(uid)
    if (!choice) return
    clearTimeout(choice.lowStart?.timer)
    // Clearing `lowStart` also disarms a `finish` that the caller still holds.
    choice.streamType = choice.fallback = choice.lowStart = undefined
    this.#log.clearEntry('stream-type', uid)
    this.#log.clearEntry('fallback', uid)
  }

  /** The publication has ended. */
  forget(uid: string) {
    this.forgetRequests(uid)
    this.#choices.delete(uid)
  }

  clear() {
    // Deleting the current key while walking a Map does not disturb the walk.
    for (const uid of this.#choices.keys()) this.forget(uid)
  }

  /**
   * Number and string forms of a uid lead to the same record, made at its first mention.
   */
  #choiceOf(uid: MediaUid): Choice {
    const choice = this.#choices.get(toUidKey(uid)) ?? {}
    this.#choices.set(toUidKey(uid), choice)
    return choice
  }

  #askStreamType(client: MediaClient, uid: MediaUid, facts: StreamFacts) {
    const key = toUidKey(uid)
    const choice = this.#choiceOf(uid)
    const streamType = chooseStreamType(facts, choice)
    const { lowStreamAllowed, isHighStreamUid } = facts
    const extra = { lowStreamAllowed, isHighStreamUid, lowStreamUnsupported: !!choice.lowStreamUnsupported }
    const log = () =>
      this.#log.recorderTelemetry('stream-type', key, streamType === HIGH ? 'HIGH' : 'LOW', extra)
    if (choice.streamType === streamType) return log()
    // Set before the answer, so that passes during the wait do not repeat the request.
    choice.streamType = streamType
    client.setRemoteVideoStreamType(uid, streamType).then(log, (error: unknown) => {
      // The publication ended during the wait, so its late refusal must not touch the record of a
      // new one.
      if (this.#choices.get(key) !== choice) return
      logMediaTrace('remote-stream-type-failed', { error: errorMessageOf(error) })
      this.#owner.noteError(errorMessageOf(error))
      this.#log.clearEntry('stream-type', key)
      choice.streamType = undefined
      // Other failures wait for the next `apply`. A refused LOW is replaced at once: the flag set
      // below makes the next choice HIGH, and a failure of that ends here, so the retry cannot
      // loop.
      if (streamType === HIGH || !says(error, NO_LOW_STREAM)) return
      choice.lowStreamUnsupported = true
      this.#askStreamType(client, uid, facts)
    })
  }

  #askFallback(client: MediaClient, uid: MediaUid, facts: StreamFacts) {
    const key = toUidKey(uid)
    const choice = this.#choiceOf(uid)
    // The client may lack this method altogether.
    if (!client.setStreamFallbackOption || choice.fallbackUnsupported) return
    const fallback = chooseFallback(facts)
    const extra = { audioOnlyAllowed: facts.audioOnlyAllowed }
    const log = () => this.#log.recorderTelemetry('fallback', key, FALLBACK_LABELS[fallback], extra)
    if (choice.fallback === fallback) return log()
    choice.fallback = fallback
    client.setStreamFallbackOption(uid, fallback).then(log, (error: unknown) => {
      if (this.#choices.get(key) !== choice) return
      this.#owner.noteError(errorMessageOf(error))
      this.#log.clearEntry('fallback', key)
      choice.fallback = undefined
      // Any other error leaves this false, so the fallback is asked for again at the next `apply`.
      choice.fallbackUnsupported = says(error, NO_FALLBACK)
    })
  }
}
