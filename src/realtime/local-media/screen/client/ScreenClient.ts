/*
 * Wraps the media client that carries a share: it joins the channel, publishes the share's tracks,
 * publishes lost ones again and leaves. The client can be swapped while uid, tracks and signal
 * stay, so callers should read it afresh after a replacement. The signal is checked around the
 * slow steps, because a share may end while a call is under way. Listeners are not attached here;
 * whoever builds or replaces a client has to do that.
 */
import { logger } from '@/lib/logging/logger'
import type { Engine } from '@/realtime/engine/core/Engine'
import { releaseClient } from '@/realtime/engine/core/MainClient'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { LocalTrack } from '@/realtime/media/tracks'
import {
  bestEffortLeave,
  boundedScreenTeardown,
  joinWithTimeout,
  setClientRoleSafely,
} from '../../publishing/boundedCalls'
import { enableDualStreamSafely } from '../../publishing/dualStream'
import { publishWithConfirmation } from '../../publishing/publishWithConfirmation'
import type { ShareTracks } from './shareTracks'

const SCREEN_SHARE_LOW_STREAM_KBPS = 300

/** The second client of a page, which sends one share under a uid of its own. */
export class ScreenClient {
  readonly uid: number
  readonly tracks: ShareTracks
  /** Aborts when the share is over. */
  readonly signal: AbortSignal
  /**
   * Handed to the publish step, and read by reconcile, which publishes a track in here again even
   * if the client still lists it.
   */
  readonly suspectTracks = new Set<LocalTrack>()
  client: MediaClient
  readonly #engine: Engine
  /**
   * Keeps two reconnect events in quick succession from publishing the same tracks twice.
   */
  #isReconciling = false

  constructor(engine: Engine, uid: number, tracks: ShareTracks, signal: AbortSignal) {
    this.#engine = engine
    this.uid = uid
    this.tracks = tracks
    this.signal = signal
    this.client = this.#buildClient()
  }

  get isConnected(): boolean {
    return this.client.connectionState === 'CONNECTED'
  }

  /** False in a channel that takes no tokens. */
  get needsToken(): boolean {
    // Inputs are read at each call, so a callback that changes later is noticed.
    return this.#engine.inputs.get().onTokenExpiring !== null
  }

  /**
   * Null means that no token is needed, while an empty answer from the callback throws. Callers
   * can therefore pass null on to the join without mistaking it for a failure.
   */
  async fetchToken(): Promise<string | null> {
    const { onTokenExpiring, channelName } = this.#engine.inputs.get()
    if (!onTokenExpiring) return null
    const token = await onTokenExpiring(channelName ?? '', this.uid)
    if (!token) throw new Error('Screen share token fetch returned no token')
    return token
  }

  /** Joins and publishes. When the share ends meanwhile it fails, and a join that came too late is left. */
  async enter(token: string | null, label: string, joinTimeoutMs?: number): Promise<void> {
    const { client, signal } = this
    const { mode, role, appId, channelName } = this.#engine.inputs.get()
    // The role is set before the join, and only in live mode; an aborted share skips the call and
    // fails on the next line.
    if (mode === 'live' && !signal.aborted) await setClientRoleSafely(client, role)
    signal.throwIfAborted()
    await joinWithTimeout(client, appId ?? '', channelName ?? '', token, this.uid, joinTimeoutMs)
    // The abort may have come during the join. Without this leave, the client would remain in the
    // channel for a share that is over.
    if (signal.aborted) await bestEffortLeave(client)
    signal.throwIfAborted()
    await enableDualStreamSafely(client, { lowStreamKbps: SCREEN_SHARE_LOW_STREAM_KBPS })
    await this.publish(label)
  }

  /**
   * Publishes everything the share sends unless given a subset, as reconcile does.
   */
  publish(label: string, tracks = this.tracks.sent): Promise<void> {
    // Looks the track up at each call, so one removed from the share during a publish stops
    // counting as wanted.
    const isOurs = (track: LocalTrack) => this.tracks.sent.includes(track)
    return publishWithConfirmation(this.client, tracks, {
      label,
      required: this.tracks.required ?? [],
      suspectSet: this.suspectTracks,
      isStillWanted: (track) => !this.signal.aborted && isOurs(track),
      isAuthoritativeTrack: isOurs,
    })
  }

  /** Publishes again what the client lost. Never rejects. */
  async reconcile(reason: string): Promise<void> {
    if (!this.isConnected || this.#isReconciling) return
    // Lost means missing from the client's own list or marked as suspect. With picture and sound
    // sent and just the sound missing, the sound alone is published again.
    const lost = this.tracks.sent.filter(
      (track) => !this.client.localTracks.includes(track) || this.suspectTracks.has(track),
    )
    if (lost.length === 0) return
    logger.warn(`[Agora] screen-publish reconcile: ${reason} - republishing ${lost.length} track(s)`)
    this.#isReconciling = true
    await this.publish(`screen-reconcile:${reason}`, lost).catch((error: unknown) =>
      logger.error('[Agora] screen-publish reconcile failed:', errorMessageOf(error)),
    )
    // Reached after a failure too, since the catch above turns it into a log entry.
    this.#isReconciling = false
  }

  /** Takes a fresh client in place of one that hangs. */
  replaceClient(): void {
    const old = this.client
    // Comes first, so that late events of the old client cannot disturb the new one.
    old.removeAllListeners()
    this.client = this.#buildClient()
    // Runs in the background, so a hanging leave does not hold up the new client.
    void bestEffortLeave(old).then(() => releaseClient(old))
  }

  /** Leaves the channel; never fails and never hangs. */
  async release(): Promise<void> {
    const { client } = this
    client.removeAllListeners()
    // A copy, so the list passed to unpublish stays the same if the client changes its own.
    const published = [...client.localTracks]
    if (published.length > 0)
      await boundedScreenTeardown('screen unpublish', () => client.unpublish(published))
    await boundedScreenTeardown('screen client leave', () => client.leave())
    void releaseClient(client)
  }

  #buildClient(): MediaClient {
    const { native } = this.#engine
    return native?.carriesVideo ? native.createScreenClient() : this.#engine.buildClient()
  }
}
