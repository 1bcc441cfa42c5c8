/*
 * Judges at each check whether a remote's picture has ended or frozen, and answers from the result
 * whether it is hidden. The next state of each user is worked out from the previous one: freezing
 * is counted in checks, recovery in milliseconds.
 */
import { toUidKey } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import { getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteUser } from '@/realtime/media/MediaClient'
import type { RemoteVideoStatistics } from '@/realtime/media/statistics'
import { RECORDER_FROZEN_TICKS, RECORDER_RESTORE_HEALTHY_MS } from '../timings'

interface Watched {
  frozenTicks: number
  hidden: { track: unknown; healthySince: number | null } | null
}

/** Keeps a dead or frozen picture out of a recording until it has moved again for a while. */
export class RecorderDeadVideo {
  #watched = new Map<string, Watched>()

  isHidden = (uid: string): boolean => !!this.#watched.get(uid)?.hidden

  check(
    users: readonly RemoteUser[],
    statistics: Readonly<Record<string, RemoteVideoStatistics>>,
    inFallback: ReadonlySet<string>,
  ) {
    const entries = users.map((user) => {
      const uid = toUidKey(user.uid)
      return [uid, step(this.#watched.get(uid), user, statistics[uid], inFallback.has(uid))] as const
    })
    // The new map holds only the users of this check, so somebody who returns later starts without
    // a history.
    this.#watched = new Map(entries)
  }
}

function step(
  before: Watched | undefined,
  { uid, hasVideo, videoTrack }: RemoteUser,
  statistics: RemoteVideoStatistics | undefined,
  isInFallback: boolean,
): Watched {
  const fps = statistics?.receiveFrameRate ?? statistics?.decodeFrameRate
  const bitrate = statistics?.receiveBitrate ?? 0
  const isShown = hasVideo && !!videoTrack
  // No frames while data still arrives means frozen. An unknown frame rate is undefined and not 0,
  // so it does not count.
  const isFrozen = isShown && fps === 0 && bitrate > 0 && !isInFallback
  const frozenTicks = isFrozen ? (before?.frozenTicks ?? 0) + 1 : 0
  const ended = getSdkMediaStreamTrack(videoTrack)?.readyState === 'ended'
  const hidden = before?.hidden ?? null

  if (ended || frozenTicks >= RECORDER_FROZEN_TICKS) {
    if (!hidden)
      logger.warn('[Agora] Recorder is hiding dead/frozen remote video', { uid, ended, fps, bitrate })
    return { frozenTicks, hidden: { track: videoTrack, healthySince: null } }
  }
  if (!hidden) return { frozenTicks, hidden }
  const hasFrames = (fps ?? 0) > 0
  const isNewTrack = videoTrack !== hidden.track
  // A replaced track counts as healthy even before it reports frames, unless it is frozen.
  const isHealthy = isShown && !isFrozen && (hasFrames || isNewTrack)
  // One unhealthy check starts the time anew: healthy at 1000 and 4000 makes 3000 ms, but a
  // failure in between sets it back to null.
  const healthySince = isHealthy ? (hidden.healthySince ?? Date.now()) : null
  const healthyMs = healthySince === null ? 0 : Date.now() - healthySince
  if (healthyMs < RECORDER_RESTORE_HEALTHY_MS) return { frozenTicks, hidden: { ...hidden, healthySince } }
  logger.info('[Agora] Recorder restored remote video', { uid, healthyMs })
  return { frozenTicks, hidden: null }
}
