/*
 * Reacts to the events of a share's client and brings the share back when its connection or token
 * fails. Connection events lead to a reconcile, a watchdog or the rejoin loop; token events lead
 * to renewals, which fall back to that loop once exhausted. The loop's state lives in #rejoin, and
 * while it is set, connection events are ignored and no second loop starts. A lock makes renewals
 * and rejoin attempts take turns, because both work on the same client. follow has to be called
 * once for each client, including a replacement.
 */
import { createStillWanted, type StillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { createRecoveryLock } from '@/realtime/engine/core/recoveryLock'
import {
  RECONNECTING_WATCHDOG_MS,
  REJOIN_BACKOFF_CAP_MS,
  TOKEN_RENEWAL_DELAYS_MS,
} from '@/realtime/engine/timings'
import type { ConnectionState } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { bestEffortLeave, isClientStuck, isJoinTimeout } from '../../publishing/boundedCalls'
import { isPublishBusyError } from '../../publishing/publishWithConfirmation'
import type { ScreenClient } from './ScreenClient'

/**
 * Three failed publishes on a connected client are accepted; from the next attempt on, the loop
 * leaves and joins anew.
 */
const CONFIRMATIONS_BEFORE_FULL_REJOIN = 3

/**
 * Doubles from 1000 ms: attempt 0 waits 1000, attempt 1 waits 2000, attempt 3 waits 8000. The
 * exponent stops at 4, so the value never passes 16000 ms, and the cap may lower it further.
 */
const rejoinDelayMs = (attempt: number) => Math.min(1_000 * 2 ** Math.min(attempt, 4), REJOIN_BACKOFF_CAP_MS)

/** One run of the rejoin loop. */
interface Rejoin {
  /**
   * Counts from 0 and goes back to 0 with a new client, which makes the waits short again.
   */
  attempt: number
  /**
   * Counts publishes that failed although the client was connected.
   */
  failedConfirmations: number
  /** The token could not be renewed, so a client that looks connected is rejoined all the same. */
  needsNewToken: boolean
}

/** What recovery tells the share that it looks after. */
export interface RecoveryListener {
  onReconnecting: (isReconnecting: boolean) => void
  onRecovered: () => void
  onLost: () => void
}

/** Keeps a published share in its channel: renews its token, and rejoins when the connection is lost or stuck. */
export class ScreenRecovery {
  readonly #screen: ScreenClient
  readonly #listener: RecoveryListener
  readonly #lock = createRecoveryLock()
  readonly #renewals: StillWanted
  readonly #watchdog: StillWanted
  /**
   * Set while the loop runs. After an abort it stays set, which is harmless because the signal
   * ends this object's work as well.
   */
  #rejoin: Rejoin | null = null

  constructor(screen: ScreenClient, listener: RecoveryListener) {
    this.#screen = screen
    this.#listener = listener
    this.#renewals = createStillWanted(screen.signal)
    this.#watchdog = createStillWanted(screen.signal)
  }

  /** Listens to the share's present client. */
  follow(): void {
    // Reads the present client, so after a replacement the listeners land on the new one.
    const { client, needsToken } = this.#screen
    client.on('connection-state-change', (state, _before, reason) => this.#onConnectionState(state, reason))
    client.on('media-reconnect-end', () => this.#reconcile('screen-media-reconnect-end'))
    if (!needsToken) return
    client.on(
      'token-privilege-will-expire',
      () => void this.#renew(TOKEN_RENEWAL_DELAYS_MS, 'token-renew-exhausted'),
    )
    // The token is already invalid here, so there is a single try without delay before the full
    // rejoin.
    client.on('token-privilege-did-expire', () => void this.#renew([0], 'token-did-expire-renew-failed'))
  }

  #onConnectionState(state: ConnectionState, reason?: string) {
    // The loop itself makes the client disconnect and connect, and those changes must not be taken
    // for news.
    if (this.#rejoin || this.#screen.signal.aborted) return
    if (state === 'DISCONNECTED') return void this.#recover(reason || 'disconnected')
    if (state === 'RECONNECTING') return void this.#watchReconnecting(reason || 'connection-state-change')
    if (state !== 'CONNECTED') return
    this.#watchdog.end()
    this.#listener.onReconnecting(false)
    this.#reconcile('screen-connection-reconnect')
  }

  #reconcile(reason: string) {
    // Skipped during a rejoin, because the loop publishes the tracks itself.
    if (!this.#rejoin) void this.#screen.reconcile(reason)
  }

  async #watchReconnecting(reason: string) {
    this.#listener.onReconnecting(true)
    // The wait is called off when the connection returns, when a rejoin starts or when the share
    // ends.
    if (!(await wait(RECONNECTING_WATCHDOG_MS, this.#watchdog.begin()))) return
    logger.warn(
      `[Agora] Screen-share RECONNECTING watchdog fired after ${RECONNECTING_WATCHDOG_MS}ms; forcing screen-share rejoin for reason: ${reason}`,
    )
    await this.#recover(`reconnecting-watchdog:${reason}`)
  }

  async #renew(delaysMs: readonly number[], reasonToRejoin: string) {
    const wanted = this.#renewals.begin()
    for (const [index, delayMs] of delaysMs.entries()) {
      if (!(await wait(delayMs, wanted))) return
      // Taken after the delay, so a rejoin attempt is not blocked while a renewal merely waits.
      const release = await this.#lock.acquire('screen-token-renew')
      try {
        const token = wanted.aborted ? null : await this.#screen.fetchToken()
        // The renewal may have been called off during the fetch; its token is then dropped.
        if (!token || wanted.aborted) return
        await this.#screen.client.renewToken(token)
        // With a valid token, a loop already running may again trust a client that is connected.
        if (this.#rejoin) this.#rejoin.needsNewToken = false
        return logger.info(`[Agora] Screen-share token renewed${index > 0 ? ` (attempt ${index + 1})` : ''}`)
      } catch (error) {
        logger.warn(`[Agora] Screen-share token renewal attempt ${index + 1} failed:`, errorMessageOf(error))
      } finally {
        release()
      }
    }
    if (wanted.aborted) return
    logger.error('[Agora] Screen-share token renewal exhausted - falling back to full rejoin')
    await this.#recover(reasonToRejoin, { needsNewToken: true })
  }

  async #recover(reason: string, { needsNewToken = false } = {}) {
    // The running loop picks up the stricter demand at its next attempt; the flag is only ever
    // raised here.
    if (this.#rejoin) return void (this.#rejoin.needsNewToken ||= needsNewToken)
    const { signal, tracks } = this.#screen
    // Set before the first await, so a second event arriving right after finds the loop already
    // running.
    const rejoin = (this.#rejoin = { attempt: 0, failedConfirmations: 0, needsNewToken })
    this.#watchdog.end()
    this.#listener.onReconnecting(true)
    let isRecovered = false
    // Once the captured tracks are no longer live there is nothing to send, and the loop ends as
    // lost.
    while (!isRecovered && tracks.isLive) {
      const delayMs = rejoinDelayMs(rejoin.attempt++)
      logger.warn(
        `[Agora] Screen-share disconnect (${reason}), rejoin attempt ${rejoin.attempt} - waiting ${delayMs}ms`,
      )
      // The share was stopped on purpose, so the listener hears neither recovered nor lost.
      if (!(await wait(delayMs, signal))) return
      const release = await this.#lock.acquire('screen-rejoin')
      isRecovered = await this.#attempt(rejoin).finally(release)
      if (signal.aborted) return
    }
    this.#rejoin = null
    this.#listener.onReconnecting(false)
    if (isRecovered) this.#listener.onRecovered()
    else this.#listener.onLost()
  }

  /**
   * Tries the cheap way first: if the client is connected and still trusted, it only publishes
   * again. Otherwise it leaves and joins anew.
   */
  async #attempt(rejoin: Rejoin): Promise<boolean> {
    const screen = this.#screen
    const trustsConnection =
      !rejoin.needsNewToken && rejoin.failedConfirmations < CONFIRMATIONS_BEFORE_FULL_REJOIN
    if (!screen.isConnected || !trustsConnection) return this.#rejoinFully(rejoin)
    try {
      await screen.publish('screen-rejoin')
      // The connection may have dropped during the publish, which would make this attempt a
      // failure.
      return screen.isConnected
    } catch (error) {
      logger.warn('[Agora] Connected screen publish not yet confirmed:', errorMessageOf(error))
      rejoin.failedConfirmations += 1
      return false
    }
  }

  async #rejoinFully(rejoin: Rejoin): Promise<boolean> {
    const screen = this.#screen
    let token: string | null
    try {
      // Fetched before leaving, so a failed fetch does not cut a connection that still stands.
      token = await screen.fetchToken()
    } catch (error) {
      logger.warn('[Agora] Screen-share rejoin token fetch failed:', errorMessageOf(error))
      if (!screen.isConnected) await bestEffortLeave(screen.client)
      return false
    }
    try {
      await bestEffortLeave(screen.client)
      await screen.enter(token, 'screen-rejoin')
      // The join brought a fresh token, so a pending renewal is no longer needed.
      this.#renewals.end()
      logger.info('[Agora] Screen share rejoined after network loss')
      return screen.isConnected
    } catch (error) {
      // An abort makes enter throw too; that is the end of the share and no reason to retry.
      if (screen.signal.aborted) return false
      logger.warn('[Agora] Screen-share rejoin attempt failed (will retry):', errorMessageOf(error))
      if (!isJoinTimeout(error)) await bestEffortLeave(screen.client)
      const isStuck = isClientStuck(screen.client, error) || isPublishBusyError(error)
      if (isStuck && !screen.signal.aborted) this.#goOnWithNewClient(rejoin)
      return false
    }
  }

  /** The running loop takes the new client over: a second loop could not start beside it. */
  #goOnWithNewClient(rejoin: Rejoin) {
    this.#screen.replaceClient()
    // The new client has no listeners yet, and the old one has lost its own.
    this.follow()
    rejoin.attempt = 0
  }
}
