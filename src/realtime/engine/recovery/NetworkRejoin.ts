import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { bestEffortLeave, isClientStuck, isJoinTimeout } from '@/realtime/local-media/publishing/boundedCalls'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { Engine } from '../core/Engine'
import type { MainClient } from '../core/MainClient'
import { askEntry, enterChannel, fetchFreshToken, showJoined } from '../joining/enterChannel'
import type { Leaving } from '../joining/Leaving'
import { REJOIN_BACKOFF_CAP_MS } from '../timings'

/** The pause before attempt number `attempt`, counted from 0. */
const rejoinDelayMs = (attempt: number): number =>
  Math.min(1_000 * 2 ** Math.min(attempt, 4), REJOIN_BACKOFF_CAP_MS)

/** Brings a joined engine whose connection is gone back into its channel, with its devices still open. */
export class NetworkRejoin {
  readonly #engine: Engine
  readonly #mainClient: MainClient
  readonly #leaving: Leaving
  /** Since the last connection; sets the back-off. */
  #attempts = 0
  #pause: AbortController | null = null

  constructor(engine: Engine, mainClient: MainClient, leaving: Leaving) {
    this.#engine = engine
    this.#mainClient = mainClient
    this.#leaving = leaving
  }

  /** Starts an episode of attempts, unless one runs. */
  start(reason: string, { immediate = false } = {}) {
    const { life, client, state } = this.#engine
    // A phone's call that has ended is started again by a tap on the microphone, never by itself.
    if (client?.isNativeEngineClient && state.get().nativeVoiceNeedsReconnect) return
    if (life.isLive && !life.isRecovering && !life.isTerminal) void this.#runEpisode(reason, immediate)
  }

  /** Forgets the back-off and ends a running pause: the network is back, or nothing is left to wait for. */
  hurry() {
    this.#attempts = 0
    this.#pause?.abort()
  }

  /**
   * Leaves and joins with a fresh token; the caller holds the recovery lock. `isNeeded` is asked
   * once the token is there. A client that is stuck is replaced. Returns whether the engine is
   * back.
   */
  async rejoin(label: string, fetchToken: () => Promise<string>, isNeeded: () => boolean): Promise<boolean> {
    const engine = this.#engine
    const { life, client } = engine
    const { generation } = life
    const isSameSession = engine.guard()
    const isCurrent = () => isSameSession() && !life.isTerminal
    if (!client) return false
    life.joiningSince = Date.now()
    try {
      const token = await fetchToken()
      if (!isCurrent() || !isNeeded()) return false
      engine.token = token
      await bestEffortLeave(client)
      const abandonedAt = await enterChannel(engine, client, isCurrent)
      if (abandonedAt) return false
      showJoined(engine, client)
    } catch (error) {
      if (!isCurrent()) return false
      if (isClientStuck(client, error)) this.#mainClient.replace({ isSwap: true })
      throw error
    } finally {
      if (life.generation === generation) life.joiningSince = null
    }
    void engine.reconcileRemoteUsers(label)
    void engine.reconcileLocalPublish(label)
    engine.events.foregroundCheck.emit(label)
    return true
  }

  async #runEpisode(reason: string, immediate: boolean) {
    const engine = this.#engine
    const { life, state } = engine
    const { generation } = life
    const isCurrent = () => life.generation === generation
    const isNeeded = () => isCurrent() && !life.isTerminal && !engine.isConnected()
    life.isRecovering = true
    state.patch({ isConnectionRecovering: true })
    for (let isFirst = true; isNeeded(); isFirst = false) {
      await this.#backOff(reason, immediate && isFirst)
      if (isNeeded() && (await this.#holdsSeat(isCurrent)) && isNeeded()) await this.#attempt(isNeeded)
    }
    if (!isCurrent()) return
    life.isRecovering = false
    if (life.isTerminal) return
    state.patch({ isConnectionRecovering: false })
    void engine.reconcileLocalPublish('network-rejoin-settled')
  }

  async #backOff(reason: string, isImmediate: boolean) {
    const delayMs = isImmediate ? 0 : rejoinDelayMs(this.#attempts)
    this.#attempts += 1
    const attempt = `[Agora] Network disconnect (${reason}), auto-rejoin attempt`
    logger.warn(attempt, this.#attempts, '- waiting', `${delayMs}ms`)
    this.#pause = new AbortController()
    await wait(delayMs, this.#pause.signal)
  }

  async #holdsSeat(isCurrent: () => boolean): Promise<boolean> {
    const { holder, reason } = await askEntry(this.#engine)
    if (holder !== false || !isCurrent()) return holder === true
    logger.warn(
      `[Agora] The room is held by another screen of this account (${reason}); staying out of the video.`,
    )
    this.#leaving.endMediaSessionFromServer({ removed: reason === 'gone' || reason === 'ended' })
    return false
  }

  async #attempt(isNeeded: () => boolean) {
    const engine = this.#engine
    const fetchToken = async () => {
      const token = (await fetchFreshToken(engine)) ?? engine.token
      if (!token) throw new Error('no token for network rejoin')
      return token
    }
    const release = await engine.recoveryLock.acquire('network-rejoin')
    try {
      if (isNeeded() && (await this.rejoin('network-rejoin', fetchToken, isNeeded)))
        logger.info('[Agora] Rejoined after network loss')
    } catch (error) {
      if (isJoinTimeout(error))
        logger.error(
          '[Agora] Network rejoin join() timed out; recreating client within the meeting recovery episode.',
        )
      else logger.warn('[Agora] Network rejoin attempt failed (will retry):', errorMessageOf(error))
    } finally {
      release()
    }
  }
}
