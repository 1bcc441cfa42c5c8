/*
 * Reacts to the main client's connection states and decides when the app must step in. While the
 * client reconnects by itself a watchdog runs; if it fires, or the client disconnects,
 * `NetworkRejoin` takes over with its own attempts. A separate privacy timer measures the outage
 * and in the end releases microphone and camera, which makes the engine terminal; from then on the
 * way back is `autoRejoinFromTerminal`. Handlers and periodic checks belong to one client and are
 * set up again for each binding, while the timers are fields of this object and are cleared on
 * connection or when the session ends.
 */
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import type { ConnectionState } from '@/realtime/media/MediaClient'
import type { ClientBinding, Engine } from '../core/Engine'
import type { MainClient } from '../core/MainClient'
import type { ChannelJoining } from '../joining/ChannelJoining'
import type { Leaving } from '../joining/Leaving'
import { publishRunsForMs } from '../queue/publishQueue'
import { stalledForMs } from '../queue/subscriptionQueue'
import {
  DISCONNECT_GRACE_MS,
  DISCONNECT_JOIN_EXTRA_GRACE_MS,
  RECONCILE_PERIOD_MS,
  RECONNECTING_WATCHDOG_MS,
  REJOIN_BACKOFF_CAP_MS,
  STALLED_CLIENT_REJOIN_MS,
} from '../timings'
import type { NetworkRejoin } from './NetworkRejoin'

const JOIN_POLL_MS = 100

/** The modules that move the engine in and out of its channel. */
export interface ChannelModules {
  mainClient: MainClient
  joining: ChannelJoining
  leaving: Leaving
  rejoin: NetworkRejoin
}

/** Follows the main client's connection: lets it reconnect by itself, takes over when that fails, and guards privacy. */
export class ConnectionRecovery {
  readonly #engine: Engine
  readonly #modules: ChannelModules
  /**
   * Holds a value only while a watchdog is pending. `armedAt` is kept because the handover check
   * in `followPageTriggers` counts from it.
   */
  #watchdog: { armedAt: number; timer: ReturnType<typeof setTimeout> } | null = null
  #privacyTimer: ReturnType<typeof setTimeout> | null = null

  constructor(engine: Engine, modules: ChannelModules) {
    this.#engine = engine
    this.#modules = modules
    const { clientBound, teardown, sessionEnded, terminalRejoin } = engine.events
    clientBound.subscribe((binding) => this.#bind(binding))
    for (const event of [teardown, sessionEnded, terminalRejoin]) event.subscribe(() => this.#rest())
  }

  /** Since when the client has been reconnecting by itself; null when it is not. */
  get reconnectingSince(): number | null {
    return this.#watchdog?.armedAt ?? null
  }

  /** Gives the client a while to reconnect by itself, then rejoins. */
  armReconnectingWatchdog(reason: string) {
    const { life, client } = this.#engine
    // A pending watchdog is left as it is, so repeated reports of RECONNECTING do not push the
    // deadline back.
    if (!life.isLive || life.isRecovering || this.#watchdog) return
    const armedAt = Date.now()
    const fire = () => {
      this.#watchdog = null
      // The state is looked at again on firing, since the client may have connected, given up or
      // been taken over by an episode in the meantime.
      if (client?.connectionState !== 'RECONNECTING' || life.isRecovering) return
      const elapsed = `${Date.now() - armedAt}ms;`
      logger.warn(
        '[Agora] RECONNECTING watchdog fired after',
        elapsed,
        'forcing app-side rejoin for reason:',
        reason,
      )
      this.#modules.rejoin.start(`reconnecting-watchdog:${reason}`)
    }
    this.#watchdog = { armedAt, timer: setTimeout(fire, RECONNECTING_WATCHDOG_MS) }
  }

  /** Looks at remote users, own tracks and devices. */
  checkAll(reason: string) {
    this.#reconcile(reason)
    this.#engine.events.foregroundCheck.emit(reason)
  }

  #reconcile(reason: string) {
    if (this.#engine.life.isLeaving) return
    void this.#engine.reconcileRemoteUsers(reason)
    void this.#engine.reconcileLocalPublish(reason)
  }

  #bind(binding: ClientBinding) {
    binding.on('connection-state-change', (state, before, reason) => this.#onState(state, before, reason))
    binding.on('media-reconnect-start', (uid) =>
      logger.warn('[Agora] media-reconnect-start', uid === undefined ? '' : `uid=${uid}`),
    )
    binding.on('media-reconnect-end', () => this.#reconcile('media-reconnect-end'))
    binding.every(RECONCILE_PERIOD_MS, () => {
      this.#reconcile('interval')
      // Takes the longer of the two waits, so one hung call is enough, whether it subscribes or
      // publishes. It is looked at once per period, so a replacement can come up to one period
      // after the limit is reached.
      const hungForMs = Math.max(stalledForMs(binding.client), publishRunsForMs(binding.client))
      if (hungForMs >= STALLED_CLIENT_REJOIN_MS) this.#replaceStalledClient()
    })
    binding.every(
      REJOIN_BACKOFF_CAP_MS,
      () => void this.#modules.joining.autoRejoinFromTerminal('persistent-retry'),
    )
    // The watchdog concerns the client that is going away. The privacy timer is left running, so
    // that swapping clients does not give the camera more time.
    binding.onUnbind(() => this.#disarmWatchdog())
  }

  #onState(state: ConnectionState, before: ConnectionState, reason: string | undefined) {
    const { life } = this.#engine
    // Goes up with every report of a state other than CONNECTED, so an epoch noted earlier no
    // longer matches once the connection has been interrupted.
    if (state !== 'CONNECTED') life.connectionEpoch += 1
    // Has to come before the patch below, or the page would be shown CONNECTED while its devices
    // are released.
    if (state === 'CONNECTED' && life.isTerminal) return this.#onLateConnection()
    this.#engine.state.patch({ connectionState: state })
    if (state === 'RECONNECTING') this.armReconnectingWatchdog(reason || 'connection-state-change')
    if (state === 'CONNECTED' && before !== 'CONNECTED') this.#onConnected()
    if (state === 'DISCONNECTED') this.#onDisconnected(reason || 'unknown')
  }

  #onConnected() {
    const { life, state } = this.#engine
    this.#rest()
    state.patch({ mediaConnectionLost: false })
    // During a join the flag and the checks are left to the code that joins: `NetworkRejoin`, for
    // one, reconciles after `showJoined` and clears the flag when its episode ends.
    if (!life.isLive || life.isJoining) return
    state.patch({ isConnectionRecovering: false })
    this.checkAll('connection-state-change')
  }

  /** The devices are closed already, so the page must not believe that media are back. */
  #onLateConnection() {
    this.#rest()
    this.#engine.state.patch({ connectionState: 'DISCONNECTED' })
    logger.warn(
      '[Agora] Late CONNECTED after privacy timeout killed local tracks; auto-rejoining to restore media.',
    )
    void this.#modules.joining.autoRejoinFromTerminal('late-connected')
  }

  #onDisconnected(reason: string) {
    const { life } = this.#engine
    this.#disarmWatchdog()
    if (life.isLeaving) return
    // Armed before the reason is looked at, so the limit on open devices also holds while the seat
    // is being asked about.
    this.#armPrivacyTimer()
    if (reason === 'UID_BANNED') void this.#onPushedOff()
    else if (life.isJoined && !life.isRecovering) {
      logger.warn(`[Agora] Unexpected disconnect (${reason}), starting auto-rejoin`)
      this.#modules.rejoin.start(reason)
    }
  }

  async #onPushedOff() {
    const { life, inputs } = this.#engine
    const { joining, leaving, rejoin } = this.#modules
    // Without `confirmMediaSeat` the room cannot be asked who holds the seat, so being pushed off
    // counts as removal and ends the media session.
    if (!inputs.get().confirmMediaSeat) return leaving.endMediaSessionFromServer({ removed: true })
    logger.warn('[Agora] Pushed off the video; asking the room who holds this seat.')
    if (!life.isJoined) return joining.notePushedMidJoin()
    const isCurrent = this.#engine.guard()
    // A join under way is allowed to finish first, looked at every 100 ms. The guard ends the loop
    // if the session changes meanwhile.
    while (life.isJoining && isCurrent()) await wait(JOIN_POLL_MS)
    // `immediate` skips the pause before the first attempt only. The episode still asks for the
    // seat before it joins, and stays out if another screen holds it.
    if (isCurrent()) rejoin.start('UID_BANNED', { immediate: true })
  }

  /** A call that never settles blocks every later one of its kind; only a new client helps. */
  #replaceStalledClient() {
    const { life } = this.#engine
    if (!life.isLive || life.isRecovering || life.isJoining || life.isTerminal) return
    logger.error(
      `[Agora] A media call has hung for ${STALLED_CLIENT_REJOIN_MS}ms; rejoining with a new client.`,
    )
    // The swap comes first because the rejoin reads the engine's client when it runs, and would
    // otherwise use the hung one. The privacy timer is armed by hand, as this path does not pass
    // through `#onDisconnected`.
    this.#modules.mainClient.replace({ isSwap: true })
    this.#armPrivacyTimer()
    this.#modules.rejoin.start('client-stalled', { immediate: true })
  }

  /** Nobody expects their camera to stay on when they have been out of the room for a minute. */
  #armPrivacyTimer() {
    const { life } = this.#engine
    // The first disconnect of an outage sets the deadline; later ones find the timer pending and
    // do not extend it.
    if (!life.isJoined || life.isTerminal || this.#privacyTimer !== null) return
    const fire = (mayExtend: boolean) => {
      this.#privacyTimer = null
      if (this.#engine.isConnected()) return
      // A join in progress gets one extension. The second timer passes `false`, so capture stops
      // at the latest after both grace periods together, unless the client is connected by then.
      if (mayExtend && life.isJoining)
        this.#privacyTimer = setTimeout(fire, DISCONNECT_JOIN_EXTRA_GRACE_MS, false)
      else this.#stopCapture()
    }
    this.#privacyTimer = setTimeout(fire, DISCONNECT_GRACE_MS, true)
  }

  #stopCapture() {
    const { life, state, microphone, camera } = this.#engine
    logger.warn(
      '[Agora] Disconnect exceeded',
      DISCONNECT_GRACE_MS,
      'ms; pausing local capture while recovery continues',
    )
    // This flag also ends a running rejoin episode: `hurry()` cuts its pause short, and its loop
    // then finds the engine terminal and stops.
    life.isTerminal = true
    microphone.release()
    camera.release()
    state.patch({ connectionState: 'DISCONNECTED', mediaConnectionLost: true, error: null })
    this.#modules.rejoin.hurry()
  }

  #disarmWatchdog() {
    clearTimeout(this.#watchdog?.timer)
    this.#watchdog = null
  }

  #rest() {
    this.#disarmWatchdog()
    clearTimeout(this.#privacyTimer ?? undefined)
    this.#privacyTimer = null
    this.#modules.rejoin.hurry()
  }
}
