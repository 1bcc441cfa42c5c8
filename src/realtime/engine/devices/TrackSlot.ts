import { untilAborted } from '@/lib/async/withDeadline'
import { captureEndedError, captureError } from '@/realtime/local-media/publishing/boundedCapture'
import {
  isPublishBusyError,
  publishWithConfirmation,
} from '@/realtime/local-media/publishing/publishWithConfirmation'
import { isTrackLive } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaClient } from '@/realtime/media/MediaClient'
import { hasErrorName } from '@/realtime/media/mediaErrors'
import type { LocalTrack } from '@/realtime/media/tracks'
import type { Engine } from '../core/Engine'
import { isTrackReleasedByClient, unpublishQueued, waitForSdkQueueIdle } from '../queue/publishQueue'
import type { LocalTracks } from '../session/RealtimeSession'

const CLEANUP_PENDING = 'CLEANUP_PENDING'

/** The media network has not let go of an earlier track. The device is fine, so try again later. */
export const isCleanupPending = (error: unknown): boolean =>
  hasErrorName(error, [CLEANUP_PENDING]) || isPublishBusyError(error)

/** Whether a device may be opened and published now. */
export const canSend = (engine: Engine): boolean =>
  engine.life.isLive && !engine.life.isTerminal && engine.isConnected() && !engine.isAudience()

type TrackOf<Key extends keyof LocalTracks> = NonNullable<LocalTracks[Key]>

interface SlotHooks<Track> {
  /** Called when a track takes the place; the signal aborts when it leaves. */
  watch: (track: Track, signal: AbortSignal) => void
  close: (track: Track) => void
}

/** The place of the one microphone, or the one camera, that a session sends. It never sends two. */
export class TrackSlot<Key extends keyof LocalTracks> {
  readonly #engine: Engine
  readonly #key: Key
  readonly #hooks: SlotHooks<TrackOf<Key>>
  /** Closed tracks that their client may still list. */
  readonly #leaving = new Map<LocalTrack, MediaClient>()
  #current: { track: TrackOf<Key>; watch: AbortController; isPublishing: boolean } | null = null

  constructor(engine: Engine, key: Key, hooks: SlotHooks<TrackOf<Key>>) {
    this.#engine = engine
    this.#key = key
    this.#hooks = hooks
  }

  get track(): TrackOf<Key> | null {
    return this.#current?.track ?? null
  }

  get isPublishing(): boolean {
    return this.#current?.isPublishing === true
  }

  /** Whether the client lists the track, and the track is not suspect. */
  get isPublished(): boolean {
    const { client, suspectTracks } = this.#engine
    return !!this.track && !!client?.localTracks.includes(this.track) && !suspectTracks.has(this.track)
  }

  /** Closes the device at once, and unpublishes its track in the background. */
  release(): void {
    const current = this.#current
    if (!current) return
    const { client, suspectTracks } = this.#engine
    this.#current = null
    current.watch.abort()
    this.#hooks.close(current.track)
    this.#show()
    suspectTracks.delete(current.track)
    if (!client || (!current.isPublishing && isTrackReleasedByClient(client, current.track))) return
    this.#leaving.set(current.track, client)
    void unpublishQueued(client, current.track)
  }

  /** Releases the track and waits until the client has let go of all earlier ones; fails when it does not. */
  async clear(): Promise<void> {
    this.release()
    for (const [track, client] of this.#leaving) {
      const isGone = () => client !== this.#engine.client || isTrackReleasedByClient(client, track)
      if (!isGone() && (await waitForSdkQueueIdle(client)) && !isGone()) await unpublishQueued(client, track)
      if (!isGone())
        throw captureError(CLEANUP_PENDING, 'The previous track is still being released.', 'Error')
      this.#leaving.delete(track)
    }
  }

  /**
   * Puts a fresh track in place of the current one and publishes it. `prepare` is the last step before anybody can
   * receive it. When anything fails or the signal aborts, the fresh track is closed.
   */
  async replace(
    track: TrackOf<Key>,
    label: string,
    signal: AbortSignal,
    prepare?: () => Promise<void>,
  ): Promise<void> {
    try {
      signal.throwIfAborted()
      await untilAborted(this.clear(), signal)
      await prepare?.()
      signal.throwIfAborted()
      this.#current = { track, watch: new AbortController(), isPublishing: true }
      this.#hooks.watch(track, this.#current.watch.signal)
      this.#show()
      await untilAborted(this.publish(label), signal)
      if (!isTrackLive(track)) throw captureEndedError('The capture ended while publishing')
    } catch (error) {
      if (this.track === track) this.release()
      else this.#hooks.close(track)
      throw error
    }
  }

  /** Publishes the track that is in place. */
  async publish(label: string): Promise<void> {
    const current = this.#current
    if (!current) return
    const engine = this.#engine
    current.isPublishing = true
    try {
      await publishWithConfirmation(engine.client, current.track, {
        label,
        suspectSet: engine.suspectTracks,
        isStillWanted: () => this.#current === current && engine.life.isLive && !engine.isAudience(),
        isAuthoritativeTrack: (track) => engine.isAuthoritativeLocalTrack(track),
      })
    } finally {
      current.isPublishing = false
    }
  }

  #show() {
    this.#engine.tracks[this.#key] = this.track as LocalTracks[Key]
    this.#engine.showLocalTracks()
  }
}
