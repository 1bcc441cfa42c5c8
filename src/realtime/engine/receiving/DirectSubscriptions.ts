/*
 * Brings the client's subscriptions in line with the inputs and the stage by going over the listed
 * remotes one after another and queueing the calls that are needed. One run works at a time, and a
 * request made meanwhile only marks it dirty. After each remote the outcome is written to the
 * remote list. A picture that leaves the stage goes only when a later reconcile finds its grace
 * time used up, as waiting does not count as work left to do.
 */
import { isScreenShareUid, toUidKey } from '@protocol/mediaUids'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import type { MediaClient, RemoteUser } from '@/realtime/media/MediaClient'
import type { Engine } from '../core/Engine'
import { findRemoteUser, subscribeQueued, unsubscribeQueued } from '../queue/subscriptionQueue'
import { LOW_STREAM_MIN_CAMERAS, type ShownStage } from '../subscriptions/planner'
import { StreamChoices } from '../subscriptions/StreamChoices'
import { VIDEO_UNSUBSCRIBE_GRACE_MS } from '../timings'
import { findHiddenUids } from './backstage'
import { mediaOf, type RemoteUserList } from './RemoteUserList'

/** Up to this many cameras all are received, whatever the stage shows. */
const SMALL_ROOM_VIDEO_MAX = 9
/**
 * Four cycles have three pauses between them, so a remote that keeps failing prolongs a run by 1.5
 * seconds plus the time of its calls.
 */
const CYCLES_MAX = 4
const CYCLE_PAUSE_MS = 500

/** Subscribes without a budget, for builds that switch the manager off: all sound, and the pictures on stage. */
export class DirectSubscriptions {
  readonly #engine: Engine
  readonly #list: RemoteUserList
  readonly #stage: () => ShownStage
  readonly #streams = new StreamChoices({ noteError: () => {}, lookAgain: () => {} })
  readonly #unwantedSince = new Map<string, number>()
  /** Remotes whose picture is back after a fallback, to subscribe again despite their track. */
  readonly #recovering = new Set<string>()
  /**
   * The run under way. Its identity serves as a cancel token: after a reset the old loop finds
   * another value here and stops.
   */
  #run: { isDirty: boolean } | null = null

  constructor(engine: Engine, list: RemoteUserList, stage: () => ShownStage) {
    this.#engine = engine
    this.#list = list
    this.#stage = stage
  }

  noteRecovered(uid: string) {
    this.#recovering.add(uid)
  }

  /** The remote's picture or the remote itself has gone. */
  forget(uid: string) {
    this.#streams.forget(uid)
    this.#unwantedSince.delete(uid)
    this.#recovering.delete(uid)
  }

  reset() {
    this.#streams.clear()
    this.#unwantedSince.clear()
    this.#recovering.clear()
    this.#run = null
  }

  /** Goes over all remotes, and again a few times while something is left to do. */
  async reconcile(): Promise<void> {
    if (this.#run) {
      this.#run.isDirty = true
      return
    }
    const run = { isDirty: true }
    this.#run = run
    for (let cycle = 0; cycle < CYCLES_MAX && run.isDirty; cycle += 1) {
      if (cycle > 0) await wait(CYCLE_PAUSE_MS)
      // Cleared before the remotes are visited, so that a request arriving during the awaits below
      // sets it again and is not lost.
      run.isDirty = false
      for (const user of this.#list.present()) {
        const { client } = this.#engine
        // Asked before each remote, because the connection or the run may have ended during the
        // previous await.
        if (this.#run !== run || client?.connectionState !== 'CONNECTED') break
        if (!(await this.#follow(client, user))) run.isDirty = true
        // The user may have left or been replaced during the await, so only the very object the
        // client still holds is written. The nulls come first and clear a listed track that the
        // user no longer has.
        if (this.#run === run && findRemoteUser(client, user.uid) === user)
          this.#list.upsertRemoteUser(user.uid, { audioTrack: null, videoTrack: null, ...mediaOf(user) })
      }
    }
    if (this.#run === run) this.#run = null
  }

  /** Drops one remote's sound and subscribes it again. */
  async recoverAudio(uid: string): Promise<boolean> {
    const { client, life } = this.#engine
    const user = findRemoteUser(client, uid)
    if (!user?.hasAudio || !(await unsubscribeQueued(client, user, 'audio')).ok) return false
    // The remote may have muted, or the session begun to leave, while the unsubscribe was waiting.
    if (life.isLeaving || !user.hasAudio || !(await subscribeQueued(client, user, 'audio')).ok) return false
    this.#list.upsertRemoteUser(user.uid, mediaOf(user))
    return true
  }

  /** Returns false when another cycle should look at the remote again. */
  async #follow(client: MediaClient, user: RemoteUser): Promise<boolean> {
    const inputs = this.#engine.inputs.get()
    const isHidden = findHiddenUids(inputs).has(toUidKey(user.uid))
    if (isHidden || this.#engine.isAudioHeld()) {
      if (user.audioTrack) await unsubscribeQueued(client, user, 'audio')
    } else if (user.hasAudio && !user.audioTrack) {
      const { ok, reason } = await subscribeQueued(client, user, 'audio')
      if (!ok && !this.#engine.life.isLeaving)
        logger.warn('[Agora] Subscribe deferred:', 'audio', user.uid, reason)
    }
    if (isHidden || !inputs.videoEnabled) return this.#dropVideo(client, user, 0)
    return this.#isOnStage(user)
      ? this.#addVideo(client, user)
      : this.#dropVideo(client, user, VIDEO_UNSUBSCRIBE_GRACE_MS)
  }

  #isOnStage({ uid }: RemoteUser): boolean {
    const { visible } = this.#stage()
    // Screen shares do not count: nine cameras and a screen are all received, while a tenth camera
    // lets the stage decide.
    const cameras = this.#list.present().filter((user) => user.hasVideo && !isScreenShareUid(user.uid))
    return (
      !visible ||
      visible.has(toUidKey(uid)) ||
      isScreenShareUid(uid) ||
      cameras.length <= SMALL_ROOM_VIDEO_MAX
    )
  }

  async #addVideo(client: MediaClient, user: RemoteUser): Promise<boolean> {
    const uid = toUidKey(user.uid)
    this.#unwantedSince.delete(uid)
    if (!user.hasVideo && !this.#recovering.has(uid) && !client.canReceiveVideo?.(uid)) return true
    // The delete tells whether the mark was there, so a recovery forces one subscribe despite an
    // existing track and is used up by it.
    if (this.#recovering.delete(uid) || !user.videoTrack) {
      const { ok, reason } = await subscribeQueued(client, user, 'video')
      logMediaTrace(ok ? 'agora-video-subscribe-success' : 'agora-video-subscribe-deferred', { uid, reason })
      // Success without a track is settled on a native engine client; elsewhere it asks for
      // another cycle.
      if (!ok || !user.videoTrack) return ok && !!client.isNativeEngineClient
    }
    const { pinned, totalCameraParticipants } = this.#stage()
    const lowStreamAllowed = totalCameraParticipants >= LOW_STREAM_MIN_CAMERAS
    this.#streams.apply(client, user.uid, {
      isScreen: isScreenShareUid(uid),
      isHighStreamUid: !lowStreamAllowed || pinned.has(uid),
      hasPinned: pinned.size > 0,
      lowStreamAllowed,
      audioOnlyAllowed: false,
    })
    return true
  }

  async #dropVideo(client: MediaClient, user: RemoteUser, graceMs: number): Promise<boolean> {
    const uid = toUidKey(user.uid)
    if (!user.videoTrack) return true
    // The first look at an unwanted picture starts the clock and later looks keep it, until
    // #addVideo clears it. With a grace of 0 the picture goes at the first look, as 0 < 0 is
    // false.
    const since = this.#unwantedSince.get(uid) ?? Date.now()
    this.#unwantedSince.set(uid, since)
    if (Date.now() - since < graceMs) return true
    this.forget(uid)
    return (await unsubscribeQueued(client, user, 'video')).ok
  }
}
