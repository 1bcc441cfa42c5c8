/*
 * Wraps the queued unpublish for tracks that must stop at once. The track is closed first, then
 * the unpublish is queued and awaited for a limited time, and problems go to the callbacks instead
 * of being thrown.
 */
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { LocalTrack } from '@/realtime/media/tracks'
import { UNPUBLISH_RESULT, unpublishQueued, type UnpublishResult } from './publishQueue'

const GUARDED_UNPUBLISH_TIMEOUT_MS = 750

interface GuardedUnpublishOptions {
  closeTrack?: (track: LocalTrack) => void
  timeoutMs?: number
  onFailure?: (label: string, error: unknown) => void
  onTimeout?: (label: string, timeoutMs: number) => void
}

/** Makes an unpublish that closes the track first, waits only briefly, and never runs twice for one track. */
export function createGuardedUnpublish(options: GuardedUnpublishOptions = {}) {
  const { closeTrack, timeoutMs = GUARDED_UNPUBLISH_TIMEOUT_MS, onFailure, onTimeout } = options
  // Entries stay after a run has ended, so a later call for the same track gets the earlier
  // result, even a timeout or a rejection.
  const unpublishes = new WeakMap<LocalTrack, Promise<UnpublishResult>>()

  async function unpublish(client: MediaClient | null, track: LocalTrack, label: string) {
    try {
      closeTrack?.(track)
    } catch (error) {
      // A failed close is reported, but the unpublish still goes ahead.
      onFailure?.(label, error)
    }
    // The time limit ends only the wait; the request keeps its place in the queue.
    const result = await unpublishQueued(client, track, timeoutMs)
    if (result === UNPUBLISH_RESULT.TIMED_OUT) onTimeout?.(label, timeoutMs)
    if (result === UNPUBLISH_RESULT.REJECTED) onFailure?.(label, new Error('Agora SDK rejected unpublish'))
    if (result === UNPUBLISH_RESULT.UNAVAILABLE)
      onFailure?.(label, new Error('Agora SDK unpublish is unavailable'))
    return result
  }

  return (
    client: MediaClient | null,
    track: LocalTrack | null | undefined,
    label = 'camera track',
  ): Promise<UnpublishResult | undefined> => {
    if (!track) return Promise.resolve(undefined)
    const running = unpublishes.get(track) ?? unpublish(client, track, label)
    unpublishes.set(track, running)
    return running
  }
}
