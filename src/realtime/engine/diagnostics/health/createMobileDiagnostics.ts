/*
 * Connects the engine's events and timer to the diagnostic log. One log serves the engine
 * throughout, while each binding gets its own extras and judge and so starts without an earlier
 * sample. On each tick a refresh is started and a sample is built, judged and logged.
 */
import type { ClientBinding, Engine } from '../../core/Engine'
import { nativeAudioRouteChanges } from '../../interruptions/followAudioInterruptions'
import { MOBILE_DIAG_INTERVAL_MS } from '../../timings'
import { buildCallHealthSample, type CallHealthSample } from './buildCallHealthSample'
import { createMobileDiagLog, type MobileDiagLog } from './createMobileDiagLog'
import { detectHealthAlerts } from './detectHealthAlerts'
import { DiagnosticExtras } from './DiagnosticExtras'

/** Takes each sample in turn, and logs which alerts begin and end. Null means that no call runs. */
export function createHealthJudge(log: MobileDiagLog): (sample: CallHealthSample | null) => void {
  // Both carry over from sample to sample. A null sample clears them, so the first sample after a
  // pause reports no alert, no recovery and no route change.
  let previous: CallHealthSample | null = null
  let activeKeys: string[] = []
  return (sample) => {
    const alerts = sample ? detectHealthAlerts(sample, previous) : []
    const keys = alerts.map(({ key }) => key)
    if (sample) {
      const [from, to] = [previous?.audioRoute, sample.audioRoute]
      // An alert that goes on is not logged again: if `rttMs` was active and now `rttMs` and
      // `audioRoute` are, only `audioRoute` has begun.
      const begun = alerts.filter(({ key }) => !activeKeys.includes(key))
      const recovered = activeKeys.filter((key) => !keys.includes(key))
      if (from && from !== to) log.warn('[MobileDiag] audio route changed', { from, to })
      log.info('[MobileDiag] tick', { sample })
      if (begun.length > 0) log.warn('[MobileDiag] health alerts', { alerts: begun, sample })
      if (recovered.length > 0) log.info('[MobileDiag] health recovered', { recovered, sample })
    }
    previous = sample
    activeKeys = keys
  }
}

/** Reports how a phone's calls go. Call the returned function with each client's binding. */
export function createMobileDiagnostics(engine: Engine): (binding: ClientBinding) => void {
  const log = createMobileDiagLog()
  engine.events.sessionEnded.subscribe(() => log.startCall())
  engine.events.mediaWarning.subscribe((message, sample, alert) =>
    log.warn(message, { sample, alerts: alert ? [alert] : [] }),
  )

  return ({ client, signal, every, onUnbind }) => {
    const extras = new DiagnosticExtras(engine, signal)
    const judge = createHealthJudge(log)
    const refresh = () => void extras.refresh().catch(() => {})
    onUnbind(
      nativeAudioRouteChanges.subscribe(({ reason = null }) => {
        // Stays in the samples until the next route change; a change without a reason sets it back
        // to null.
        extras.audioRouteChangeReason = reason
        refresh()
      }),
    )
    every(MOBILE_DIAG_INTERVAL_MS, () => {
      // Not awaited, so the sample built next holds the answers of an earlier refresh.
      refresh()
      judge(engine.life.isLive ? buildCallHealthSample(client, extras.get()) : null)
    })
    refresh()
  }
}
