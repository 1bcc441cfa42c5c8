/*
 * Brings the engine into a call: asks for permissions, fetches credentials, joins, and retries
 * within limits of time and number. Each step returns a reason for falling back to web audio, or
 * null, and `startNativeVoice` acts on the result. A newer start or `cancel` takes the place of a
 * running one, so the abort signal is checked after waits before shared state is touched. Session
 * numbers tie a join to its later leave, and the wish for the microphone is applied last.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import type { NativeVoiceFallbackReason } from '@/realtime/engine/session/RealtimeSession'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { nativeCodeOf, NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { silenceTranslatedVoices } from './hearCall'
import type { NativeVoice } from './NativeVoice'
import { fetchNativeVoiceCredentials, type VoiceCredentials } from './voiceCredentials'
import { VOICE_ERRORS } from './voiceNotices'

const NATIVE_VOICE_START_DEADLINE_MS = 60_000
/** No join is begun with less time left. */
const JOIN_MIN_MS = 15_000
/**
 * Counts all tries, also those that got no token; the next limit counts just failed joins.
 */
const MAX_ATTEMPTS = 10
const MAX_ENGINE_FAILURES = 2
const TOKEN_MIN_LIFE_MS = 30_000

/**
 * Called from attempt 1 on: 1000, 2000 and 4000 ms, then 5000 ms each time. Nine waits add up to
 * 37 s, which fits into the deadline of 60 s.
 */
const attemptDelayMs = (attempt: number) => Math.min(500 * 2 ** attempt, 5_000)

interface Start {
  /** Aborts when the start is superseded. */
  readonly signal: AbortSignal
  /**
   * Set once the permissions are settled, so the time a person takes to answer the prompt is not
   * counted.
   */
  deadline: number
  joins: number
  /** A phone call ended during this start. If the call made the start fail, it is tried again. */
  wasCallFreed: boolean
}

/** Gets the phone's engine into the call, and hands the sound to the page when it cannot. */
export class CallStarter {
  readonly #voice: NativeVoice
  readonly #starts = createStillWanted()
  #running: Start | null = null
  /** What the last start was for: a native client's seat, or the channel of a web client. */
  #target: unknown = null

  constructor(voice: NativeVoice) {
    this.#voice = voice
  }

  cancel(): void {
    // Clearing the target as well lets `startIfDue` start again for the same channel.
    this.#starts.end()
    this.#running = this.#target = null
  }

  /** Starts a call once for each stay in a channel. */
  async startIfDue(): Promise<void> {
    // The target is set before the first wait of a start and stays after a failure. So repeated
    // calls neither start twice nor retry a channel that has fallen back.
    if (this.#target !== this.#currentTarget() && !this.#voice.facts.nativeVoiceNeedsReconnect)
      await this.startNativeVoice()
  }

  hearCallAvailable(): void {
    // A running start is not disturbed; `startNativeVoice` looks at the note when it has ended
    // without a call.
    if (this.#running) this.#running.wasCallFreed = true
    else if (!this.#voice.call) void this.startNativeVoice()
  }

  /** Starts a call in place of any other. Settles when it is live, has fallen back, or has been given up. */
  async startNativeVoice(): Promise<void> {
    const { engine, facts } = this.#voice
    if (!engine.life.isLive || engine.life.isTerminal || !facts.nativeVoiceMode) return
    const start = { signal: this.#starts.begin(), deadline: 0, joins: 0, wasCallFreed: false }
    this.#running = start
    this.#target = this.#currentTarget()
    this.#showStarting()
    // A reason from the permissions skips the joins. Null goes on, also after an abort, which
    // `#keepTrying` notices before it fetches anything.
    const reason = (await this.#askPermissions(start)) ?? (await this.#keepTrying(start))
    // From here on `#running` may belong to a newer start, which this one must not clear.
    if (start.signal.aborted) return
    this.#running = null
    if (reason) await this.#voice.fallbackToWebAudio(reason)
    else if (start.wasCallFreed && !this.#voice.call) await this.startNativeVoice()
  }

  #currentTarget(): unknown {
    const { engine, mediaClient } = this.#voice
    // Without a web client the target is a text of channel and user id, so a change of either
    // counts as a new stay.
    return mediaClient?.channel ?? `${engine.inputs.get().channelName} ${engine.localUid()}`
  }

  #takeSession() {
    const session = this.#voice.nextSession()
    // The web client has to know the number before the engine joins under it.
    this.#voice.mediaClient?.expectEngineSession(session)
  }

  #showStarting() {
    const voice = this.#voice
    this.#takeSession()
    voice.levels.clear()
    voice.clearInterruption()
    voice.engine.state.patch({
      nativeVoiceState: 'connecting',
      nativeVoiceNeedsReconnect: false,
      nativeVoiceFallbackReason: null,
      microphoneMutedByUser: true,
      microphonePendingOn: voice.mayTalk && voice.isMicWanted,
      error: null,
    })
  }

  /** A refused microphone does not end the start: the person can still listen. */
  async #askPermissions({ signal }: Start): Promise<NativeVoiceFallbackReason | null> {
    const { engine, canPublish } = this.#voice
    try {
      await NativeVoiceClient.preparePermissions({
        publish: canPublish,
        isCurrent: () => !signal.aborted,
        onPrompt: () => engine.state.patch({ nativeVoiceState: 'permissions' }),
      })
    } catch (error) {
      if (signal.aborted) return null
      if (nativeCodeOf(error) !== 'MIC_PERMISSION_DENIED') {
        logger.warn('[NativeVoice] permission preparation failed', errorMessageOf(error))
        return 'permission-check-failed'
      }
      this.#voice.noteMicrophoneDenied()
    }
    engine.state.patch({ nativeVoiceState: 'connecting' })
    return null
  }

  /** Returns why the page has to take the sound over; null when it need not. */
  async #keepTrying(start: Start): Promise<NativeVoiceFallbackReason | null> {
    const { signal } = start
    // Holds the latest cause, and is returned when the tries or the time run out. After two
    // attempts without a token, for example, a passed deadline reports `token-unavailable`.
    let reason: NativeVoiceFallbackReason = 'start-timeout'
    let engineFailures = 0
    start.deadline = Date.now() + NATIVE_VOICE_START_DEADLINE_MS
    for (let attempt = 0; attempt < MAX_ATTEMPTS && engineFailures < MAX_ENGINE_FAILURES; attempt += 1) {
      if (attempt > 0) await wait(attemptDelayMs(attempt), signal)
      if (signal.aborted || Date.now() > start.deadline) break
      const credentials = await this.#fetchCredentials(start)
      if (signal.aborted) break
      if (credentials.token === null) {
        logger.warn('[NativeVoice] token not issued', { attempt, ...credentials.details })
        // A refusal is final, while a token that was merely unavailable is asked for again after
        // the next delay.
        if (credentials.isRefused) return 'token-refused'
        reason = 'token-unavailable'
        continue
      }
      if (start.deadline - Date.now() < JOIN_MIN_MS) return 'start-timeout'
      try {
        await this.#join(start, credentials)
        return null
      } catch (error) {
        const code = nativeCodeOf(error)
        // Null here means that no fallback is wanted: the start was superseded, or `#endsStart`
        // has already dealt with the refusal.
        if (signal.aborted || this.#endsStart(code)) return null
        // A denied microphone is noted and does not count as an engine failure, so another attempt
        // may follow.
        if (code === 'MIC_PERMISSION_DENIED') this.#voice.noteMicrophoneDenied()
        else {
          logger.warn('[NativeVoice] join failed', { attempt, code, err: errorMessageOf(error) })
          engineFailures += 1
          reason = 'engine-start-failed'
        }
      }
    }
    return reason
  }

  /** Waits while the meeting's sound is held; that time does not count against the start. */
  async #fetchCredentials(start: Start) {
    const { inputs } = this.#voice.engine
    // Remembered before the fetch, to tell afterwards whether the token was issued for a role that
    // has since changed.
    const { role } = inputs.get()
    const credentials = await fetchNativeVoiceCredentials(this.#voice)
    if (credentials.token === null || !inputs.get().audioHeld || start.signal.aborted) return credentials
    const heldSince = Date.now()
    // Resolves with the function that ends the subscription, once the sound is released or the
    // start is aborted. Without the abort listener, a superseded start could wait here for good.
    const stopWaiting = await new Promise<() => void>((resolve) => {
      const stop = inputs.subscribe(() => inputs.get().audioHeld || resolve(stop))
      start.signal.addEventListener('abort', () => resolve(stop))
    })
    stopWaiting()
    // With 50 s left and the sound held for 40 s, 50 s are still left afterwards.
    start.deadline += Date.now() - heldSince
    const isStale =
      role !== inputs.get().role || credentials.expiresAtMs <= getServerNow() + TOKEN_MIN_LIFE_MS
    // A token with 20 s to live is below the minimum of 30 s and is fetched anew; so is one for
    // another role.
    return isStale && !start.signal.aborted ? fetchNativeVoiceCredentials(this.#voice) : credentials
  }

  /** Deals with the refusals after which no other attempt follows. */
  #endsStart(code: string): boolean {
    const voice = this.#voice
    // The three codes end the start in different ways: a lost ownership is reported as an error, a
    // phone call is shown as an interruption, and a superseded join ends quietly. Any other code
    // returns false and leaves the retry to `#keepTrying`.
    if (code === 'CALL_OWNERSHIP_FAILED') voice.fail(VOICE_ERRORS.notStarted)
    else if (code === 'PHONE_CALL_ACTIVE') {
      voice.engine.state.patch({
        microphonePendingOn: false,
        nativeVoiceInterrupted: true,
        nativeVoiceCallInterrupted: true,
      })
      voice.reportCallOwnership(true)
    } else return code === 'JOIN_SUPERSEDED'
    return true
  }

  /** Every call begins muted; the wish for the microphone is applied once it is live. */
  async #join(start: Start, { token, appId, channel, uid, mayPublish }: VoiceCredentials) {
    const voice = this.#voice
    const { engine, mediaClient } = voice
    // The first join uses the session taken in `#showStarting`; a repeated one takes another, so
    // that it can be told from the failed one.
    if (start.joins++ > 0) this.#takeSession()
    const session = (voice.requestedSession = voice.session)
    // Read before the wait, because the web client may have changed its channel by the time the
    // engine answers.
    const joinedChannel = mediaClient?.channel ?? null
    const publish = voice.canPublish && mayPublish
    const answer = await NativeVoiceClient.join(
      {
        token,
        appId,
        channel,
        uid,
        session,
        publish,
        muted: true,
        noiseCleanup: studioSettings.get().noiseSuppression,
        profile: engine.inputs.get().mode,
        speakerOn: voice.routes.prefersSpeaker,
        media: mediaClient !== null,
        camera: publish && !!mediaClient?.camera.isWanted,
      },
      start.deadline - Date.now(),
    )
    // The engine has joined, but nobody wants this call any more. The leave names its own session,
    // so that it does not mean a newer call. Without a web client the comparison is with
    // undefined, and the call goes on.
    if (start.signal.aborted || mediaClient?.markEngineLive(joinedChannel) === false)
      return void NativeVoiceClient.leave({ session, release: engine.life.isLeaving })
    // An answer that says nothing about publishing counts as agreement; an explicit false makes
    // the person a listener.
    voice.call = { isPublishing: publish && answer?.publishing !== false }
    if (answer?.callAccessUnavailable) voice.awaitReconnect(VOICE_ERRORS.listenOnly)
    await this.#goLive()
  }

  async #goLive() {
    const voice = this.#voice
    const { state, inputs } = voice.engine
    state.patch({ nativeVoiceState: 'live' })
    silenceTranslatedVoices(voice)
    void NativeVoiceClient.setPlaybackMuted(inputs.get().speakerMuted)
    void voice.routes.readFirstRoute()
    // Comes after the call is marked live. A listener has no microphone to open, so just the
    // pending mark is taken back.
    if (voice.call?.isPublishing) await voice.mute.setNativeVoiceMuted(!voice.isMicWanted)
    else state.patch({ microphonePendingOn: false })
  }
}
