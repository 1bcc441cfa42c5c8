/*
 * Turns signs from the page, the phone app and the room into connection checks for one bound
 * client. Most triggers lead to `checkConnection`, which picks the remedy from the engine's state:
 * a terminal rejoin, the watchdog, or a hurried network rejoin. When it reports a live connection,
 * the caller goes on to check media. Android gets two additions, a delayed check after a network
 * change and a periodic retry. Listeners end with the binding's signal, while timers and the room
 * subscription are cleared on unbind.
 */
import { recordOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { APP_STATE_EVENT } from '@/lib/platform/phone/appStateEvents'
import type { ClientBinding, Engine } from '../core/Engine'
import {
  ANDROID_NETWORK_RETRY_MS,
  HANDOVER_CHECK_MS,
  REJOIN_BACKOFF_CAP_MS,
  ROOM_BACK_CHECKS_MS,
  ROOM_BACK_SPREAD_MS,
} from '../timings'
import type { ChannelModules, ConnectionRecovery } from './ConnectionRecovery'

/** The phone app sends it with `{ connected }` when it changes between networks. */
export const NATIVE_NETWORK_CHANGE_EVENT = 'halvo:native-network-change'

const isAndroidApp = () => isNativeApp() && getNativePlatform() === 'android'
const detailOf = (event: Event) => recordOf((event as CustomEvent<unknown>).detail)

/** Checks the connection when the page is in front again, back online, or back in its room. */
export function followPageTriggers(
  engine: Engine,
  { client, signal, every, onUnbind }: ClientBinding,
  { connection, joining, rejoin }: ChannelModules & { connection: ConnectionRecovery },
) {
  const { life, events } = engine
  // Null while no stay in the background is being measured.
  let backgroundSince: number | null = null
  let handoverTimer: ReturnType<typeof setTimeout> | undefined

  /** Returns whether the client is connected, so that the caller can look at its media. */
  function checkConnection(reason: string, happening: string): boolean {
    if (life.isLeaving) return false
    if (life.isTerminal) {
      logger.warn(`[Agora] ${happening} while terminal; auto-rejoining.`)
      void joining.autoRejoinFromTerminal(reason)
    }
    if (life.isTerminal || !life.isJoined) return false
    logger.warn(`[Agora] ${happening}, checking connection`)
    if (client.connectionState === 'RECONNECTING') connection.armReconnectingWatchdog(reason)
    if (client.connectionState === 'DISCONNECTED') rejoinSoon(reason)
    return client.connectionState === 'CONNECTED'
  }

  function rejoinSoon(reason: string) {
    // Does two jobs: an episode that is pausing wakes at once, and a new one begins with the
    // shortest back-off, at most 1 second. `start` does nothing if an episode already runs.
    rejoin.hurry()
    rejoin.start(reason)
  }

  function onPresence(isInFront: boolean, reason: string, happening: string) {
    // A tab change and an app state change can report the same departure, and the first one
    // counts. Hidden at 10 s, inactive at 12 s and visible at 40 s emits 30,000 ms; the app's own
    // resume after that emits 0.
    if (!isInFront) backgroundSince ??= Date.now()
    if (!isInFront || life.isLeaving) return
    events.pageReturned.emit(backgroundSince === null ? 0 : Date.now() - backgroundSince)
    backgroundSince = null
    if (checkConnection(reason, happening)) connection.checkAll(reason)
  }

  function onOnline() {
    const isConnected = checkConnection('online', 'Network came online')
    if (isConnected) void engine.reconcileRemoteUsers('online')
    return isConnected
  }

  function checkOwnMedia(reason: string) {
    void engine.reconcileLocalPublish(reason)
    events.foregroundCheck.emit(reason)
  }

  /** Android leaves the client reconnecting over a network that is gone; waiting for the watchdog takes too long. */
  function checkHandover() {
    if (!life.isLive || life.isRecovering || life.isTerminal) return
    if (client.connectionState === 'CONNECTED') return checkOwnMedia('native-handover')
    const since = connection.reconnectingSince
    if (since === null) return
    // Gives the client the full period from when it began to reconnect, not from the network
    // change. If it began 2 seconds after the change, 2 seconds are left at the first check, and
    // the check runs once more then.
    const leftMs = since + HANDOVER_CHECK_MS - Date.now()
    if (leftMs > 0) handoverTimer = setTimeout(checkHandover, leftMs)
    else rejoin.start('native-handover')
  }

  function onNativeNetworkChange(event: Event) {
    // Cleared even when the event reports a lost network, because a pending check was counted from
    // a change that is now out of date.
    clearTimeout(handoverTimer)
    if (!detailOf(event).connected) return
    if (onOnline()) checkOwnMedia('native-network-change')
    if (isAndroidApp()) handoverTimer = setTimeout(checkHandover, HANDOVER_CHECK_MS)
  }

  function retryOnAndroid() {
    if (life.isLeaving || !navigator.onLine) return
    if (life.isTerminal) void joining.autoRejoinFromTerminal('native-network-retry')
    else if (client.connectionState === 'DISCONNECTED' && !life.isRecovering)
      rejoinSoon('native-network-retry')
  }

  /** After packet loss, browsers do not report that they are online again. The socket does. */
  function followRoom() {
    let wasInRoom = engine.inputs.get().isInRoom
    let checks: ReturnType<typeof setTimeout>[] = []
    const stop = engine.inputs.subscribe(() => {
      const { isInRoom, participants } = engine.inputs.get()
      // The subscription also reports other inputs, so only a real change of `isInRoom` goes
      // further. Leaving the room cancels the pending checks and plans none.
      if (isInRoom === wasInRoom) return
      wasInRoom = isInRoom
      checks.forEach(clearTimeout)
      const people = Object.keys(participants).length
      // Everybody in a room may come back at the same moment, so the checks are spread at random
      // over a span that grows with the number of people, up to the cap. One value serves the
      // whole series, which keeps the distances between its checks.
      const spreadMs = Math.random() * Math.min(people * ROOM_BACK_SPREAD_MS, REJOIN_BACKOFF_CAP_MS)
      checks = (isInRoom ? ROOM_BACK_CHECKS_MS : []).map((ms) =>
        setTimeout(() => checkConnection('room-back', 'Back in the room'), ms + spreadMs),
      )
    })
    onUnbind(() => {
      stop()
      checks.forEach(clearTimeout)
    })
  }

  // `ownsPage` is read at each event, so a change of ownership takes effect without adding or
  // removing listeners.
  const onPage = (target: EventTarget, name: string, listener: (event: Event) => unknown) =>
    target.addEventListener(name, (event) => engine.inputs.get().ownsPage && listener(event), { signal })

  onPage(document, 'visibilitychange', () =>
    onPresence(document.visibilityState === 'visible', 'visibility-change', 'Tab became visible'),
  )
  onPage(window, APP_STATE_EVENT, (event) =>
    onPresence(!!detailOf(event).isActive, 'app-resume', 'App resumed'),
  )
  onPage(window, 'online', onOnline)
  window.addEventListener(NATIVE_NETWORK_CHANGE_EVENT, onNativeNetworkChange, { signal })
  followRoom()
  if (isAndroidApp()) every(ANDROID_NETWORK_RETRY_MS, retryOnAndroid)
  // The signal removes listeners but not this timer, which would otherwise check a client that is
  // no longer bound.
  onUnbind(() => clearTimeout(handoverTimer))
}
