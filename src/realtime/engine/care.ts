import type { ClientBinding, Engine } from './core/Engine'
import type { Devices, JoinedPeriod } from './devices/installDevices'
import { followInterruptions } from './interruptions/followInterruptions'
import { followAudioSettings } from './microphone/followAudioSettings'
import { watchSilence } from './microphone/watchSilence'
import type { Receiving } from './receiving/Receiving'
import type { ChannelModules, ConnectionRecovery } from './recovery/ConnectionRecovery'
import { followPageTriggers } from './recovery/followPageTriggers'
import { followSendFailures } from './recovery/followSendFailures'
import { startWatchdogs } from './watchdogs/startWatchdogs'

/* Keeps a running session going. Loaded with the first client, because joining does not need it. */

/** Watches one client, and looks at it whenever the page or the network comes back. */
export function careForClient(
  engine: Engine,
  receiving: Receiving,
  channel: ChannelModules & { connection: ConnectionRecovery },
  binding: ClientBinding,
): void {
  startWatchdogs(engine, receiving, binding)
  followPageTriggers(engine, binding, channel)
  followSendFailures(engine, binding)
}

/** Keeps microphone and camera working for as long as the session is joined. */
export function careForDevices(devices: Devices, { signal, settings }: JoinedPeriod): void {
  followAudioSettings(devices.microphone, settings, signal)
  watchSilence(devices.engine, devices.microphone, signal)
  followInterruptions(devices, signal)
}
