/*
 * Brings the engine into its channel and keeps at it through failures. The loop waits, asks the
 * room who holds the seat, prepares a client and makes one attempt, whose outcome decides whether
 * it goes round again. Two things keep overlapping work apart: abort signals end loops and
 * catch-up rounds, while life.generation and the engine's guard tell an attempt that it has been
 * overtaken. life.joiningSince serves as the lock on attempts, and a lock held too long is broken.
 * From the terminal state, a rejoin first resets the session and then uses the same attempt.
 */
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { bestEffortLeave, isClientStuck } from '@/realtime/local-media/publishing/boundedCalls'
import { detectWebRTCSupport } from '@/realtime/media/detectWebRTCSupport'
import { loadMediaEngine } from '@/realtime/media/loadMediaEngine'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { bindMediaSdkAudio } from '@/realtime/playback/stageAudio'
import type { Engine } from '../core/Engine'
import type { MainClient } from '../core/MainClient'
import type { JoinOutcome } from '../session/RealtimeSession'
import {
  JOIN_LOCK_STALE_MS,
  JOIN_RETRY_BASE_DELAY_MS,
  JOIN_RETRY_MAX_DELAY_MS,
  POST_JOIN_CATCH_UP_MS,
} from '../timings'
import { askEntry, enterChannel, fetchFreshToken, showJoined } from './enterChannel'

/** The pause before the next attempt, after this many have failed. */
const joinRetryDelayMs = (retriesSoFar: number): number =>
  Math.min(JOIN_RETRY_BASE_DELAY_MS * 2 ** Math.min(retriesSoFar - 1, 4), JOIN_RETRY_MAX_DELAY_MS)

/** Gets the engine into its channel: one attempt, the loop that repeats it, and the way back from a terminal disconnect. */
export class ChannelJoining {
  readonly #engine: Engine
  readonly #mainClient: MainClient
  /**
   * Shared by the retry loop and rejoinFromTerminal(), so stop() ends either of them.
   */
  readonly #loop = createStillWanted()
  readonly #catchUp = createStillWanted()
  /** What the main client was built for; another network or mode needs another client. */
  #profile: string | null = null
  /**
   * Used up by the next retry, which then skips its pause once.
   */
  #wasPushedMidJoin = false
  #isAutoRejoining = false

  constructor(engine: Engine, mainClient: MainClient) {
    this.#engine = engine
    this.#mainClient = mainClient
  }

  /** Keeps trying until the engine has joined, the room gives the seat to another screen, or `stop` is called. */
  start(retriesSoFar = 0) {
    // Once torn down, the engine is not started again from here; only rejoinFromTerminal() clears
    // that flag, after the server has ended the session. A count above 0 makes the loop begin with
    // a pause and a question to the room.
    if (this.#engine.life.isTornDown) return
    this.#engine.life.isLeaving = false
    void this.#keepTrying(retriesSoFar, this.#loop.begin())
  }

  stop() {
    // This ends the loop and the catch-up rounds, but does not cancel a joinChannel() call already
    // waiting on the network; that one relies on its isCurrent checks.
    this.#loop.end()
    this.#catchUp.end()
  }

  /** Another client took the uid while this one joined: ask the room at once instead of fighting for it. */
  notePushedMidJoin() {
    this.#wasPushedMidJoin = true
  }

  /** One attempt. Returns nothing when it did not run or was overtaken. */
  joinChannel = async (): Promise<JoinOutcome | undefined> => {
    const engine = this.#engine
    const { life, client } = engine
    const { channelName, appId } = engine.inputs.get()
    if (!life.isMounted || life.isTornDown || !client || !channelName || !appId) return undefined
    // A held lock turns this call away, unless it has been held for too long.
    if (life.joiningSince !== null) return this.#breakStaleLock(life.joiningSince)
    if (life.isJoined) return undefined

    life.joiningSince = Date.now()
    // Raised before the guard is taken, so that the guard belongs to this attempt and the number
    // identifies it in the finally block.
    life.generation += 1
    const { generation } = life
    const isCurrent = engine.guard()
    try {
      // An earlier leave must finish before the client joins again. The wait can be long enough
      // for this attempt to be overtaken, hence the check after it.
      await life.leaveInFlight
      return isCurrent() && this.#isSupported() ? await this.#attempt(client, isCurrent) : undefined
    } finally {
      // An overtaken attempt must not free the lock, which may by now belong to a newer one.
      if (life.generation === generation) life.joiningSince = null
      if (life.generation === generation && life.isJoined) void this.#catchUpAfterJoin()
    }
  }

  /** Opens the devices and joins again after the engine had given up, or the server had ended the session. */
  rejoinFromTerminal = async (): Promise<boolean> => {
    const engine = this.#engine
    const { life, state } = engine
    // Being torn down rules out a rejoin, except where the server ended the session.
    if (!life.isMounted || life.isJoining || (life.isTornDown && !life.endedByServer)) return false
    this.#leaveTerminalState()
    state.patch({ isConnectionRecovering: true })
    // Must come after #leaveTerminalState(), whose stop() would end this signal too.
    const signal = this.#loop.begin()
    if (!engine.client && !(await this.#prepareClient(signal))) {
      // An abort means that something else has taken over, so the state is left alone. Only a real
      // failure to prepare the client makes the engine terminal again.
      if (signal.aborted) return false
      life.isTerminal = true
      state.patch({ isConnectionRecovering: false, mediaConnectionLost: true })
      return false
    }
    const isCurrent = engine.guard()
    try {
      // A missing or late answer keeps the token already there, and so does an error.
      engine.token = (await fetchFreshToken(engine)) ?? engine.token
    } catch (error) {
      logger.warn(
        '[Agora] Terminal rejoin token refresh failed; using existing token:',
        errorMessageOf(error),
      )
    }
    if (!isCurrent()) return false
    // joinChannel() raises the generation by one. From 7, this attempt is number 8; finding 9
    // afterwards means that a newer attempt owns the state, and nothing may be written over it.
    const ownGeneration = life.generation + 1
    const outcome = await this.joinChannel()
    if (outcome === 'joined') return true
    if (life.generation > ownGeneration) return false
    state.patch({ mediaConnectionLost: true, isConnectionRecovering: outcome !== undefined })
    // Only a timed-out join goes on in the loop, starting with a pause. After any other failure
    // the engine becomes terminal again, since the attempt itself may have cleared that flag.
    if (outcome === 'timed-out') this.start(1)
    else life.isTerminal = true
    return false
  }

  /** Rejoins from the terminal state, if the room says that the seat is still this page's. */
  async autoRejoinFromTerminal(reason: string): Promise<void> {
    const { life, inputs } = this.#engine
    // Asked again after the room has answered, as the user may have left or rejoined by then.
    const isDue = () => life.isTerminal && !life.isLeaving && !life.isTornDown && inputs.get().enabled
    if (!isDue() || life.isRecovering || life.isJoining || this.#isAutoRejoining) return
    // Covers the time spent asking the room, when life.isJoining does not yet show that a rejoin
    // is coming.
    this.#isAutoRejoining = true
    logger.warn(`[Agora] Auto-recovering from terminal disconnect (${reason})`)
    try {
      const { holder, reason: answer } = await askEntry(this.#engine)
      if (holder) {
        // If the room could not be asked, holder is null: nothing is rejoined or given up, and a
        // later trigger may try again.
        if (isDue()) await this.rejoinFromTerminal()
        return
      }
      logger.warn(
        `[Agora] Not rejoining: the room is held by another screen or could not be asked (${answer}).`,
      )
      // The media will not come back by themselves: tell the user, and offer to rejoin.
      if (holder === false && isDue()) this.#giveUp()
    } catch (error) {
      logger.warn('[Agora] Auto terminal rejoin threw:', errorMessageOf(error))
    } finally {
      this.#isAutoRejoining = false
    }
  }

  async #keepTrying(retriesSoFar: number, signal: AbortSignal) {
    // There is no limit on the number of tries. A round that could not ask the room or prepare a
    // client counts as well, so the pauses keep growing up to their cap.
    for (let retries = retriesSoFar; ; retries += 1) {
      const decision = retries > 0 ? await this.#decideRetry(retries, signal) : 'retry'
      // Must precede the check for 'stop', which #decideRetry also returns when its pause is
      // aborted. Otherwise a deliberate stop would be shown as a lost connection.
      if (signal.aborted) return
      if (decision === 'stop') return this.#giveUp()
      if (decision === 'wait' || !(await this.#prepareClient(signal))) continue
      const outcome = await this.joinChannel()
      // An undefined outcome ends the loop too: the attempt did not apply or was overtaken, or a
      // stale lock was broken, in which case #breakStaleLock has already started a loop of its
      // own.
      if (signal.aborted || outcome === 'joined' || outcome === undefined) return
    }
  }

  async #decideRetry(retriesSoFar: number, signal: AbortSignal): Promise<'stop' | 'wait' | 'retry'> {
    // The pause doubles from the base: 1 failure gives the base, 2 give twice that, and 5 or more
    // give 16 times, all subject to the maximum.
    const delayMs = this.#wasPushedMidJoin ? 0 : joinRetryDelayMs(retriesSoFar)
    this.#wasPushedMidJoin = false
    logger.warn('[Agora] Join failed; automatic retry', retriesSoFar, 'in', `${delayMs}ms`)
    if (!(await wait(delayMs, signal))) return 'stop'
    const { holder, reason } = await askEntry(this.#engine)
    // Null, when the room could not be asked, means another round without joining; only a clear no
    // stops the loop.
    if (holder !== false) return holder ? 'retry' : 'wait'
    logger.warn(`[Agora] Not retrying the join: the room is held by another screen (${reason}).`)
    return 'stop'
  }

  /** Terminal, so that the page's triggers and the user's retry can still bring media back. */
  #giveUp() {
    this.#engine.life.isTerminal = true
    this.#engine.state.patch({ isConnectionRecovering: false, mediaConnectionLost: true })
  }

  /** Loads the media network and builds the client, unless both are there. */
  async #prepareClient(signal: AbortSignal): Promise<boolean> {
    const engine = this.#engine
    const { appId, mode } = engine.inputs.get()
    try {
      const [media] = await Promise.all([loadMediaEngine({ appId: appId ?? '' }), engine.loadNative()])
      if (signal.aborted) return false
      // Has to run before the profile is put together, because the profile reads carriesVideo.
      engine.native?.choose()
      const profile = `${mode}:${appId}:${engine.native?.carriesVideo}`
      if (engine.client && this.#profile === profile) return true
      engine.media = media
      bindMediaSdkAudio(media)
      this.#mainClient.replace()
      // Recorded only after the client has been replaced. If that throws, the old profile stays,
      // and the next try does not take the client for a matching one.
      this.#profile = profile
      return true
    } catch (error) {
      logger.error('[Agora] Failed to load the media network:', errorMessageOf(error))
      if (!signal.aborted) engine.state.patch({ isConnectionRecovering: true })
      return false
    }
  }

  #breakStaleLock(lockedAt: number): undefined {
    const { life } = this.#engine
    // A lock within its time belongs to an attempt that may still succeed, so the caller just gets
    // undefined.
    if (Date.now() - lockedAt <= JOIN_LOCK_STALE_MS) return
    logger.error('[Agora] joiningRef held past stale-lock max; force-recovering for rejoin')
    life.beginLeaving()
    this.#showNotJoined()
    this.#mainClient.replace()
    // A fresh loop is needed, as the undefined returned here ends the caller's.
    this.start()
  }

  #isSupported(): boolean {
    const engine = this.#engine
    // Capture matters only to someone who may send, whose video or audio is wanted now, and whose
    // video the native side does not carry.
    const needsCapture =
      !engine.isAudience() &&
      !engine.native?.carriesVideo &&
      (engine.microphone.isWanted() || engine.camera.isWanted())
    const { supported, captureBlocked, reason } = detectWebRTCSupport(needsCapture, engine.media)
    if (!supported) logger.error('[Agora] WebRTC unsupported in this environment:', reason)
    if (captureBlocked) logger.warn('[Agora] Capture APIs unavailable; joining receive-only:', reason)
    // This check also writes to the state: blocked capture is recorded and joining goes on,
    // whereas an unsupported environment sets the error and ends the attempt without a retry.
    engine.state.patch(supported ? { captureUnavailableReason: reason } : { error: reason })
    return supported
  }

  async #attempt(client: MediaClient, isCurrent: () => boolean): Promise<JoinOutcome | undefined> {
    const engine = this.#engine
    engine.life.isTerminal = false
    engine.state.patch({ error: null, mediaConnectionLost: false })
    engine.events.joinStarting.emit()
    try {
      const abandonedAt = await enterChannel(engine, client, isCurrent)
      if (abandonedAt) return this.#abandon(client, abandonedAt)
      showJoined(engine, client)
      return 'joined'
    } catch (error) {
      // The failure of an overtaken attempt must not show up in the state, which now describes
      // something newer.
      if (!isCurrent()) {
        logger.warn('[Agora] Ignoring canceled/stale join failure:', { error: errorMessageOf(error) })
        return this.#abandon(client, 'join-catch')
      }
      logger.error('[Agora] Failed to join channel:', errorMessageOf(error))
      engine.state.patch({ isConnectionRecovering: true })
      // A stuck client is replaced instead of being asked to leave. Any other client is told to
      // leave, and that leave is tracked so that the next joinChannel() can wait for it.
      const isStuck = isClientStuck(client, error)
      if (isStuck) this.#mainClient.replace({ isSwap: true })
      else void engine.life.trackLeave(bestEffortLeave(client))
      return isStuck ? 'timed-out' : 'retry'
    }
  }

  #abandon(client: MediaClient, stage: string): undefined {
    const { life, inputs } = this.#engine
    const { channelName, uid } = inputs.get()
    const currentClient = this.#engine.client === client
    const facts = { stage, channelName, uid, currentClient, intentionalLeave: life.isLeaving }
    logger.warn('[Agora] Ignoring superseded join attempt:', facts)
    // Only a client that the engine no longer uses is told to leave here; the current one may
    // already be serving a newer attempt.
    if (!currentClient) void bestEffortLeave(client)
  }

  /** Opens the devices, and reconciles a few times: events right after a join may be missed. */
  async #catchUpAfterJoin() {
    const engine = this.#engine
    const signal = this.#catchUp.begin()
    void engine.reconcileLocalPublish('join')
    let waitedMs = 0
    // The times count from the start of the catch-up, not from each other, and must ascend.
    // Entries of 2,000 and 5,000, for example, would give pauses of 2,000 and 3,000 ms.
    for (const atMs of POST_JOIN_CATCH_UP_MS) {
      if (!(await wait(atMs - waitedMs, signal)) || !engine.life.isLive) return
      waitedMs = atMs
      void engine.reconcileRemoteUsers('post-join')
      void engine.reconcileLocalPublish('post-join')
    }
  }

  #showNotJoined() {
    this.#engine.life.isJoined = false
    this.#engine.state.patch({ joined: false })
  }

  #leaveTerminalState() {
    const engine = this.#engine
    const { life, client } = engine
    this.stop()
    life.beginLeaving()
    this.#showNotJoined()
    // Cleared only after beginLeaving(), since joinChannel() refuses to run while isTornDown is
    // set.
    life.isTerminal = life.isLeaving = life.isTornDown = false
    engine.microphone.release()
    engine.camera.release()
    // The user's wishes from before the server ended the session are put back, as ending it had
    // switched both off. The record is then dropped, so it is applied once.
    if (life.endedByServer) {
      engine.microphone.setWish(life.endedByServer.microphone)
      engine.camera.setWish(life.endedByServer.camera)
      life.endedByServer = null
    }
    // A client that came back too late is still in the channel, and would refuse to join.
    if (client && client.connectionState !== 'DISCONNECTED') void life.trackLeave(bestEffortLeave(client))
    engine.events.terminalRejoin.emit()
    // At level 0 there is no reduction to explain, so no message is shown.
    if (engine.thermalLevel.get() === 0) return
    toast(translate('Video still reduced'), {
      description: translate(
        'Your device was not keeping up before the reconnect, so video stays reduced until it recovers.',
      ),
    })
  }
}
