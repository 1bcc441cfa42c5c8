/*
 * Gathers network quality by uid and passes one map to the sink when a timer fires. The first
 * report after a handover starts the timer, and later ones overwrite their uid's entry without
 * postponing it.
 */
import { toUidKey, type MediaUid } from '@protocol/mediaUids'
import type { NetworkQuality } from '@/realtime/media/statistics'
import { NETWORK_QUALITY_FLUSH_MS } from '../timings'

/** Collects the reports of many clients and hands the latest of each over together, so that screens draw once. */
export function createNetworkQualityQueue(sink: (reports: ReadonlyMap<string, NetworkQuality>) => void) {
  let reports = new Map<string, NetworkQuality>()
  let timer: ReturnType<typeof setTimeout> | undefined

  function take() {
    const taken = reports
    // The fresh map leaves the taken one to the sink, unchanged by reports that arrive later.
    reports = new Map()
    clearTimeout(timer)
    // `enqueue` starts a timer only while this is undefined.
    timer = undefined
    return taken
  }

  function flush() {
    const taken = take()
    if (taken.size > 0) sink(taken)
  }

  return {
    enqueue(uid: MediaUid | null, { uplinkNetworkQuality, downlinkNetworkQuality }: NetworkQuality) {
      if (!toUidKey(uid)) return
      reports.set(toUidKey(uid), { uplinkNetworkQuality, downlinkNetworkQuality })
      timer ??= setTimeout(flush, NETWORK_QUALITY_FLUSH_MS)
    },
    delete: (uid: MediaUid) => void reports.delete(toUidKey(uid)),
    retain(uids: ReadonlySet<string>) {
      for (const uid of reports.keys()) if (!uids.has(uid)) reports.delete(uid)
    },
    clear: () => void take(),
  }
}
