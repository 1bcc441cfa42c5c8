/*
 * Finds what blocks a refused publish and removes it. Listed tracks of the same kind that are not
 * in use are unpublished first; the SDK's pending tracks are flushed only when that removed none.
 * The result tells the caller to try again, to wait, or that nothing was found.
 */
import { logger } from '@/lib/logging/logger'
import {
  flushStalePendingTracks,
  UNPUBLISH_RESULT,
  unpublishQueued,
} from '@/realtime/engine/queue/publishQueue'
import { UNPUBLISH_TIMEOUT_MS } from '@/realtime/engine/timings'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalTrack } from '@/realtime/media/tracks'
import { logMediaTrace } from '../surfaces/mediaTrace'

interface Clearing {
  label: string
  suspects: Set<LocalTrack>
  isInUse: (track: LocalTrack) => boolean
}

/** Makes room for a track that was refused because an older one of its kind is still published, or half published. */
export async function clearStaleTracks(
  client: MediaClient,
  { trackMediaType: type }: LocalTrack,
  { label, suspects, isInUse }: Clearing,
): Promise<'cleared' | 'nothing-stale' | 'busy'> {
  const isStale = (track: LocalTrack) => track.trackMediaType === type && !isInUse(track)
  let evicted = 0
  // The filter makes a copy, so an unpublish that shortens `localTracks` cannot make the loop pass
  // over an entry.
  for (const track of client.localTracks.filter(isStale)) {
    const result = await unpublishQueued(client, track, UNPUBLISH_TIMEOUT_MS, {
      isStillEligible: () => isStale(track),
    })
    // A skip is not a failure: earlier evictions still count, and without any the pending tracks
    // are tried.
    if (result === UNPUBLISH_RESULT.SKIPPED) break
    if (result !== UNPUBLISH_RESULT.COMPLETED) return 'busy'
    // Still listed means that no room was made, so the track is not counted and any suspect mark
    // stays.
    if (client.localTracks.includes(track)) continue
    suspects.delete(track)
    evicted += 1
  }
  if (evicted > 0) {
    logger.warn(`[Agora] publish (${label}) evicted ${evicted} stale same-type track(s) blocking publish`)
    logMediaTrace('agora-publish-stale-track-eviction', { label, type, count: evicted })
    return 'cleared'
  }
  const flushed = await flushStalePendingTracks(client, type, UNPUBLISH_TIMEOUT_MS, null, suspects, isInUse)
  if (flushed === 0) return 'nothing-stale'
  logger.warn(
    `[Agora] publish (${label}) flushed ${flushed} stale same-type track(s) from SDK pendingLocalTracks`,
  )
  logMediaTrace('agora-publish-pending-tracks-flush', { label, type, count: flushed })
  return 'cleared'
}
