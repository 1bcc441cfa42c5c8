/*
 * On each tick, judges every subscribed remote picture by its own statistics and by whether others
 * flow, and re-subscribes one that stays stuck. The rules are pure and return a new state; this
 * class keeps that state per uid and does the work. A restart runs on after its tick, under one
 * lock for all pictures, and notes when it was done. From that time, the end of each judged tick
 * derives the set of pictures marked as not arriving.
 */
import { isServiceUid, toUidKey } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import { getSdkMediaStreamTrack, readSafely } from '@/realtime/local-media/surfaces/trackTools'
import type { RemoteUser } from '@/realtime/media/MediaClient'
import type { RemoteVideoStatistics } from '@/realtime/media/statistics'
import type { Engine } from '../core/Engine'
import type { Receiving } from '../receiving/Receiving'
import { STUCK_VIDEO_FLAG_MS, STUCK_VIDEO_STREAK, STUCK_VIDEO_TICK_MS } from '../timings'
import {
  frameRateOf,
  isFlowing,
  judgeStuckVideo,
  NOT_STUCK,
  stepStuckVideoState,
  type StuckVideoState,
} from './stuckVideoRules'

type Statistics = Readonly<Record<string, RemoteVideoStatistics>>

/** One publication of a picture. */
interface Watched {
  /**
   * Replaced as a whole at each step. Its first value is the shared NOT_STUCK, which must not be
   * changed in place.
   */
  state: StuckVideoState
  /** When it was subscribed again, while it has not come back. */
  pendingSince: number | null
  /** Ticks in a row in which it was not subscribed at all. */
  missedTicks: number
}

/**
 * One tick without a subscription is tolerated; the second ends the wait for the picture, and with
 * it the flag.
 */
const MISSED_TICKS_MAX = 2
/**
 * Restarts 1 to 3 carry an alert; from the fourth on, the warning goes out without one.
 */
const ALERTED_RESTARTS_MAX = 3

/** Subscribes a picture again that delivers nothing while the rest of the call flows, and marks one that stays away. */
export class StuckVideoWatchdog {
  readonly #engine: Engine
  readonly #receiving: Receiving
  readonly #watched = new Map<string, Watched>()
  #isRestarting = false

  constructor(engine: Engine, receiving: Receiving) {
    this.#engine = engine
    this.#receiving = receiving
  }

  /** The remote has stopped sending its picture. */
  forget(uid: string) {
    if (this.#watched.delete(uid)) this.#showFlags()
  }

  tick() {
    const { life, client } = this.#engine
    const isActive = life.isLive && client?.connectionState === 'CONNECTED'
    if (isActive && document.visibilityState === 'hidden') {
      // A hidden page decodes nothing, so nothing can be judged.
      for (const watched of this.#watched.values()) watched.state = { ...watched.state, streak: 0 }
      return
    }
    // Without a live connection the list is empty, so the loop below forgets every picture and the
    // flags are cleared.
    const users = isActive
      ? client.remoteUsers.filter((user) => user.hasVideo && !isServiceUid(user.uid))
      : []
    const statistics = readSafely(() => client?.getRemoteVideoStats()) ?? {}
    for (const uid of this.#watched.keys())
      if (!users.some((user) => toUidKey(user.uid) === uid)) this.#watched.delete(uid)
    for (const user of users) this.#look(user, statistics)
    // Comes after the looks, which change the `pendingSince` and `missedTicks` it reads.
    this.#showFlags()
  }

  #look(user: RemoteUser, statistics: Statistics) {
    const uid = toUidKey(user.uid)
    const watched = this.#watched.get(uid) ?? { state: NOT_STUCK, pendingSince: null, missedTicks: 0 }
    this.#watched.set(uid, watched)
    const hasTrack = !!user.videoTrack
    const ledgerHeld = this.#receiving.manager.isVideoHeld(uid)
    // A picture without a track that the manager still holds is not a miss: it goes on to be
    // judged, and counts as stuck unless it is in fallback.
    watched.missedTicks = hasTrack || ledgerHeld ? 0 : watched.missedTicks + 1
    if (watched.missedTicks >= MISSED_TICKS_MAX) watched.pendingSince = null
    if (watched.missedTicks > 0) return

    const stat = statistics[uid]
    // Own flow is left out. If A delivers 0 and B has a bitrate, A can be stuck; if A is the only
    // one, nothing shows that the connection works.
    const videoFlowing = Object.entries(statistics).some(([other, flow]) => other !== uid && isFlowing(flow))
    const inFallback = this.#receiving.marks.get().videoFallback.has(uid)
    const isStuck = judgeStuckVideo({ hasVideo: true, hasTrack, ledgerHeld, stat, inFallback, videoFlowing })
    // While another restart runs, the new state is dropped, so neither the restart count nor the
    // pause grows for an attempt that was not made.
    const { state, restart } = stepStuckVideoState(watched.state, isStuck, Date.now())
    // One restart at a time. A picture that has to wait is restarted at the next tick.
    watched.state = restart && this.#isRestarting ? { ...watched.state, streak: STUCK_VIDEO_STREAK } : state
    // Stricter than not being stuck, which also holds when no other picture flows or this one is
    // in fallback.
    const isBack = !isStuck && hasTrack && (!stat || isFlowing(stat))
    if (isBack && watched.pendingSince !== null) {
      const facts = { uid, restarts: state.restarts, recoveredMs: Date.now() - watched.pendingSince }
      logger.info('[Agora] Stuck-video watchdog: picture is back after re-subscribe', facts)
      watched.pendingSince = null
    }
    // Runs up to its await at once, so the lock is set before the next picture of this tick is
    // looked at. It reads the restart count from the state stored above.
    if (restart && !this.#isRestarting) void this.#restart(user, watched, statistics)
  }

  async #restart(user: RemoteUser, watched: Watched, statistics: Statistics) {
    const uid = toUidKey(user.uid)
    const stat = statistics[uid]
    const sample = {
      uid,
      attempt: watched.state.restarts,
      blankForMs: STUCK_VIDEO_TICK_MS * STUCK_VIDEO_STREAK,
      fps: frameRateOf(stat),
      bitrate: stat?.receiveBitrate,
      width: stat?.receiveResolutionWidth,
      height: stat?.receiveResolutionHeight,
      trackState: getSdkMediaStreamTrack(user.videoTrack)?.readyState ?? 'none',
      ledgerHeld: this.#receiving.manager.isVideoHeld(uid),
      remotesWithVideo: Object.keys(statistics).length,
      connection: this.#engine.client?.connectionState,
    }
    const told = JSON.stringify(sample)
    logger.warn(
      `[Agora] Stuck-video watchdog: video is subscribed but delivering nothing while the rest of the call flows, re-subscribing ${told}`,
    )
    this.#engine.events.mediaWarning.emit(
      `[Agora] Stuck-video watchdog: re-subscribing ${told}`,
      sample,
      sample.attempt <= ALERTED_RESTARTS_MAX
        ? { layer: 'video-pipeline', metric: 'stuckVideoResubscribe' }
        : undefined,
    )
    this.#isRestarting = true
    await this.#receiving.manager.recoverVideo(uid)
    this.#isRestarting = false
    // Keeps the time of the first restart. If one ends at 0 s and a second at 40 s without
    // success, the age for the flag still counts from 0 s.
    watched.pendingSince ??= Date.now()
  }

  #showFlags() {
    const { marks } = this.#receiving
    const before = marks.get().videoNotArriving
    // A picture that is not subscribed right now gets no new flag, but keeps one it has through a
    // single missed tick.
    const isFlagged = ([uid, { pendingSince, missedTicks }]: [string, Watched]) =>
      pendingSince !== null &&
      Date.now() - pendingSince >= STUCK_VIDEO_FLAG_MS &&
      (missedTicks === 0 || before.has(uid))
    const flagged = [...this.#watched].filter(isFlagged).map(([uid]) => uid)
    // Equal size and no newcomer mean the same set, so the marks are patched only on a real
    // change.
    if (flagged.length !== before.size || flagged.some((uid) => !before.has(uid)))
      marks.patch({ videoNotArriving: new Set(flagged) })
  }
}
