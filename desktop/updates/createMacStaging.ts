/*
 * Follows one download while the system's updater prepares it and reports how that ends through
 * onStaged or onFailure. The download and its timer are shared state: events count only while a
 * download is set, and reporting a result clears neither, which only drop() does.
 */
import type { Runtime } from '../runtime/Runtime'
import { getUpdateVersionLabel, logUpdate, type UpdateInfo } from './updateLog'

const MAC_UPDATE_STAGE_TIMEOUT_MS = 120_000

interface StagingEnds {
  onStaged: (info: UpdateInfo) => void
  onFailure: (context: string, error: unknown) => void
}

/**
 * On macOS, the system's own updater unpacks and verifies a download before it can be installed.
 * Its messages about an older download are ignored.
 */
export function createMacStaging({ clock, macUpdater }: Runtime, { onStaged, onFailure }: StagingEnds) {
  let stagingInfo: UpdateInfo | null = null
  let stopWaiting = () => {}

  function drop(): void {
    stopWaiting()
    stagingInfo = null
  }
  function fail(context: string): void {
    if (stagingInfo) onFailure(context, new Error(getUpdateVersionLabel(stagingInfo)))
  }

  macUpdater.on('update-downloaded', () => {
    if (!stagingInfo) return
    logUpdate(`macOS update verified: ${getUpdateVersionLabel(stagingInfo)}.`)
    onStaged(stagingInfo)
  })
  macUpdater.on('update-not-available', () => fail('macOS native updater reported no staged update'))

  return {
    isStaging: () => stagingInfo !== null,
    drop,
    stage(info: UpdateInfo): void {
      // The earlier timer must stop first, or it would report the new download as timed out.
      drop()
      stagingInfo = info
      const giveUp = () => fail('macOS update staging timed out')
      stopWaiting = clock.after(MAC_UPDATE_STAGE_TIMEOUT_MS, giveUp, { holdsProcess: false })
    },
  }
}
