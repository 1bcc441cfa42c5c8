/*
 * Brings the engine to what the person wants of one translated voice: heard at a volume, or
 * silent. The wish is compared with the last confirmed write, and a difference starts a new one,
 * which ends in a confirmation, a timed retry or giving up. Writes for the same uid share one slot
 * across all instances, and the next starts when the slot is freed. Changes of session drop the
 * confirmation, so the wish must be applied again.
 */
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import type { Listeners } from '@/realtime/media/Listeners'
import type { MediaClientEvents } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import type { PlaybackHooks } from './nativeTracks'

/**
 * Makes four tries in all: failures 1 to 3 each wait a second, and the fourth gives up.
 */
const TRANSLATION_AUDIO_MAX_RETRIES = 3
const TRANSLATION_AUDIO_WRITE_TIMEOUT_MS = 4_000
const RETRY_GAP_MS = 1_000

interface Write {
  readonly owner: TranslationPlayback
  readonly session: number
  readonly isListening: boolean
  /** Runs after this write, for all that was asked meanwhile. */
  onIdle?: () => void
}

/** One write for each voice at a time, whichever of the page's clients makes it. */
const writesUnderWay = new Map<number, Write>()

/** The engine plays everybody by itself; this keeps a translated voice silent unless the person listens to it. */
export class TranslationPlayback implements PlaybackHooks {
  readonly #uid: number
  readonly #liveSession: () => number | null
  readonly #events: Listeners<MediaClientEvents>
  #isListening = false
  #volume = 100
  /** The only write whose answer counts. */
  #latest: Write | null = null
  #confirmed: Write | null = null
  #failures = 0
  #retryTimer: ReturnType<typeof setTimeout> | null = null

  constructor(uid: number, liveSession: () => number | null, events: Listeners<MediaClientEvents>) {
    this.#uid = uid
    this.#liveSession = liveSession
    this.#events = events
  }

  isConfirmed = () => this.#isListening && !this.#isWriteNeeded()
  hasFailed = () => this.#isListening && this.#failures > TRANSLATION_AUDIO_MAX_RETRIES

  setPlaying(isPlaying: boolean) {
    // A repeated play writes only if the engine has not confirmed it; a repeated stop does
    // nothing.
    if (isPlaying === this.#isListening) return isPlaying ? this.#write() : undefined
    this.#isListening = isPlaying
    // A new wish starts with fresh tries, even after the old one was given up.
    this.#clearRetries()
    this.#confirmed = null
    this.apply()
  }

  setVolume(volume: number) {
    // Remembered while silent, when the engine is kept at 0, and sent once the voice is listened
    // to.
    this.#volume = volume
    if (this.#isListening) void this.#sendVolume()
  }

  retry() {
    this.#clearRetries()
    this.#write()
  }

  /** Tells the engine what is wanted now. */
  apply() {
    if (!this.#isListening) return this.silenceUnlessHeard()
    void this.#sendVolume()
    this.#write()
  }

  /**
   * Repeats the silence, which the engine forgets when the route or the stream changes. The volume
   * is sent at once, ahead of any queue.
   */
  silenceUnlessHeard() {
    if (this.#isListening || this.#liveSession() === null) return
    // Dropping the confirmation makes the write below necessary again, and the answer of an
    // earlier write no longer counts.
    this.#confirmed = this.#latest = null
    if (this.#failures > TRANSLATION_AUDIO_MAX_RETRIES) this.#failures = 0
    // The volume goes out while the argument is evaluated, so it is sent even if #write then waits
    // for a retry or another write.
    this.#write(this.#sendVolume())
  }

  /** The engine's session has ended, and with it all that it confirmed. */
  reset() {
    this.#clearRetries()
    this.#confirmed = this.#latest = null
    const write = writesUnderWay.get(this.#uid)
    // Frees the slot without waiting for an answer from the ended session, so a queued write can
    // start.
    if (write?.owner === this) this.#settle(write)
  }

  close() {
    this.#isListening = false
    this.reset()
  }

  #isWriteNeeded() {
    // With nothing confirmed this is true even without a session, so isConfirmed stays false then.
    return (
      this.#confirmed?.session !== this.#liveSession() || this.#confirmed.isListening !== this.#isListening
    )
  }

  #clearRetries() {
    clearTimeout(this.#retryTimer ?? undefined)
    this.#retryTimer = null
    this.#failures = 0
  }

  async #sendVolume(): Promise<object | null> {
    const session = this.#liveSession()
    // Null tells #send that the silence did not get through.
    if (session === null) return null
    return NativeVoiceClient.setRemoteVolume(this.#uid, this.#isListening ? this.#volume : 0, session)
  }

  #write(silencing?: Promise<object | null>) {
    const session = this.#liveSession()
    const isResting = this.#retryTimer !== null || this.#failures > TRANSLATION_AUDIO_MAX_RETRIES
    if (session === null || isResting || !this.#isWriteNeeded()) return
    const underWay = writesUnderWay.get(this.#uid)
    // One follower is enough: a later one replaces it, and it reads the wish when it runs.
    if (underWay) underWay.onIdle = () => this.#write()
    else void this.#run({ owner: this, session, isListening: this.#isListening }, silencing)
  }

  async #run(write: Write, silencing?: Promise<object | null>) {
    writesUnderWay.set(this.#uid, (this.#latest = write))
    try {
      const sending = this.#send(write, silencing)
      const sent = await withDeadline(sending, TRANSLATION_AUDIO_WRITE_TIMEOUT_MS, () =>
        this.#hearLateAnswer(write),
      )
      if (sent === TIMED_OUT) throw new Error('setTranslationAudio timed out')
      this.#confirm(write)
    } catch (error) {
      logger.warn('[NativeClient] setTranslationAudio failed', errorMessageOf(error))
      // A failure of a write that was overtaken is logged but costs no retry.
      if (this.#isCurrent(write)) this.#retryLater(error)
    }
    // Also reached after a timeout, when the engine may still be working on the call.
    this.#settle(write)
  }

  async #send({ session, isListening }: Write, silencing?: Promise<object | null>) {
    // Silencing needs both the volume 0 and the switch. For listening, the volume follows after
    // the confirmation.
    const [volume] = await Promise.all([
      isListening || (silencing ?? this.#sendVolume()),
      NativeVoiceClient.setTranslationAudio(this.#uid, isListening, session),
    ])
    if (volume === null) throw new Error('Could not silence translation playback volume')
  }

  #isCurrent(write: Write) {
    return (
      write === this.#latest &&
      write.session === this.#liveSession() &&
      write.isListening === this.#isListening
    )
  }

  #confirm(write: Write) {
    if (!this.#isCurrent(write)) return
    this.#clearRetries()
    this.#confirmed = write
    if (write.isListening) void this.#sendVolume()
  }

  /** A late answer: the engine has now done what is wanted, or the opposite of it. */
  #hearLateAnswer(write: Write) {
    // If a retry has already begun, #confirm ignores this answer, because the write is no longer
    // the latest.
    if (write.isListening === this.#isListening) return this.#confirm(write)
    // The engine may now hold the opposite of the wish, so an earlier confirmation no longer
    // stands.
    this.#confirmed = null
    this.retry()
  }

  #retryLater(error: unknown) {
    this.#failures += 1
    if (this.#failures <= TRANSLATION_AUDIO_MAX_RETRIES) {
      this.#retryTimer = setTimeout(() => {
        this.#retryTimer = null
        this.#write()
      }, RETRY_GAP_MS)
      return
    }
    const failure = { uid: this.#uid, listening: this.#isListening, error: errorMessageOf(error) }
    logger.error('[NativeClient] setTranslationAudio exhausted retries', {
      ...failure,
      attempts: this.#failures,
    })
    // Failing to silence is logged, while failing to play is also told to listeners.
    if (this.#isListening) this.#events.tell('translation-audio-failed', failure)
  }

  #settle(write: Write) {
    // After a reset the slot may be empty or hold another write, which must not be removed.
    if (writesUnderWay.get(this.#uid) !== write) return
    // Freed before the follower runs, or it would find this write still under way and queue itself
    // again.
    writesUnderWay.delete(this.#uid)
    write.onIdle?.()
  }
}
