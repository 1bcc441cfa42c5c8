/*
 * Starts and stops a share and reports it to the engine's state. A start opens the tracks, waits
 * for earlier stops, enters the channel with a client of its own and then hands that client to the
 * recovery. Each start gets its own Share object with an abort controller, and #share points to
 * the current one, so work left over from an older start can tell that it is outdated. Stops are
 * chained in #stopped, and a new client is built only after that chain has settled.
 */
import { screenShareUidFor } from '@protocol/mediaUids'
import { wait } from '@/lib/async/wait'
import { TIMED_OUT, untilAborted, withDeadline } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import type { Engine } from '@/realtime/engine/core/Engine'
import type { ScreenShareModule } from '@/realtime/engine/core/modules'
import { UNPUBLISH_RESULT, unpublishQueued } from '@/realtime/engine/queue/publishQueue'
import type { ScreenShareActions } from '@/realtime/engine/session/RealtimeSession'
import {
  SCREEN_SHARE_START_DEADLINE_MS,
  SCREEN_SHARE_START_LOCK_CAP_MS,
  SHARED_SOUND_END_CHECK_MS,
} from '@/realtime/engine/timings'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import { closeTrackQuietly } from '../../surfaces/trackTools'
import { watchScreenCaptureLifecycle } from '../watchScreenCaptureLifecycle'
import { PictureFreeze } from './PictureFreeze'
import { ScreenClient } from './ScreenClient'
import { ScreenRecovery } from './ScreenRecovery'
import { ShareTracks, type ShareCapture, type ShareOptions } from './shareTracks'

/**
 * Patched on every stop. The counters are left out on purpose of this reset, so their values carry
 * on across shares.
 */
const NOT_SHARING = {
  isScreenSharing: false,
  isSharingComputerAudio: false,
  hasSharedAudio: false,
  screenShareReconnecting: false,
  screenTrack: null,
  screenShareUid: null,
}

/** All that belongs to one start, so that a late failure does not take down a newer share. */
interface Share {
  readonly tracks: ShareTracks
  /**
   * Aborted by a stop; the freeze, the client, the recovery and the capture watchers all depend on
   * its signal.
   */
  readonly life: AbortController
  readonly freeze: PictureFreeze
  /**
   * Null until the tracks are open and earlier stops are done, so a stop before that has no client
   * to release.
   */
  screen: ScreenClient | null
  /** Null once it is published. */
  startingSince: number | null
}

/**
 * Numbers that go up by one for each event, so two equal events in a row still show as a change of
 * state.
 */
type Counter = 'screenShareEndedSignal' | 'screenShareRecoveredSignal' | 'sharedAudioEndedSignal'

/** The engine's module that shares a screen, or the computer's sound alone. One share at a time. */
export class ScreenShare implements ScreenShareModule {
  readonly #engine: Engine
  #share: Share | null = null
  /** The client that is in the channel, or on its way in or out. */
  #screen: ScreenClient | null = null
  /** Every stop so far; each of its steps is bounded, and it never rejects. */
  #stopped: Promise<unknown> = Promise.resolve()

  /**
   * The share is looked up when an action is called, so each one works on the share that is
   * current then.
   */
  readonly actions: ScreenShareActions = {
    startScreenShare: (capture, options = {}) => this.#start(capture, options),
    stopScreenShare: () => this.#stop(this.#share),
    stopSharedAudio: () => this.#stopSound(),
    freezeScreenShare: async (isFrozen) => this.#share?.freeze.set(isFrozen),
  }

  constructor(engine: Engine) {
    this.#engine = engine
    engine.events.teardown.subscribe(() => void this.#stop(this.#share))
    // Passes on the promise of the stop, so the end of the session can wait for the share to be
    // taken down.
    engine.events.sessionEnded.subscribe((_cause, waitFor) => waitFor(this.#stop(this.#share)))
  }

  /**
   * Follows #screen and not #share, so the uid is still known while a stopped share is leaving.
   */
  ownUid = () => (this.#screen ? String(this.#screen.uid) : null)

  /**
   * Read afresh at each call, because the client may be replaced and the sound removed during a
   * share.
   */
  sound: ScreenShareModule['sound'] = () => ({
    track: this.#share?.tracks.sound ?? null,
    client: this.#share?.screen?.client ?? null,
    suspectTracks: this.#share?.screen?.suspectTracks ?? new Set(),
  })

  async #start(capture: ShareCapture, options: ShareOptions): Promise<number | undefined> {
    const tracks = new ShareTracks(capture)
    // An audience may not share, so a capture handed in is closed at once instead of running on
    // unused.
    if (this.#engine.isAudience()) {
      tracks.close()
      return undefined
    }
    if (!this.#engine.life.isLive || !this.#makeRoom()) return undefined
    // The person may have ended the capture before the start got this far.
    if (tracks.captured('video')?.readyState === 'ended') return undefined
    const life = new AbortController()
    const share: Share = {
      tracks,
      life,
      freeze: new PictureFreeze(tracks, life.signal),
      screen: null,
      startingSince: Date.now(),
    }
    // Set before the first await, so a second start already finds this one.
    this.#share = share
    try {
      return await this.#publish(share, options)
    } catch (error) {
      // Has to be read before the stop below, which aborts the same signal and would make every
      // failure look like a stop.
      const wasStopped = life.signal.aborted
      if (!wasStopped) logger.error('Screen share failed:', errorMessageOf(error))
      await this.#stop(share)
      // The browser's picker may have answered after the stop.
      tracks.close()
      // A start that was stopped on purpose ends with undefined; other failures reach the caller.
      if (wasStopped) return undefined
      throw error
    }
  }

  /** False while a share runs or starts. A start that has hung for too long is given up. */
  #makeRoom(): boolean {
    if (!this.#share) return true
    // Once published, startingSince is null and heldMs comes out as 0, so a running share is never
    // pushed aside, however old it is.
    const heldMs = Date.now() - (this.#share.startingSince ?? Date.now())
    if (heldMs < SCREEN_SHARE_START_LOCK_CAP_MS) return false
    logger.warn(
      `[Agora] screen-share start flag held ${heldMs}ms (cap ${SCREEN_SHARE_START_LOCK_CAP_MS}ms); clearing a stale start lock so screen-share can restart.`,
    )
    // Clears #share before its first await, so the new start can go on at once; the teardown is
    // awaited later, in #publish.
    void this.#stop(this.#share)
    return true
  }

  async #publish(share: Share, options: ShareOptions): Promise<number> {
    const {
      tracks,
      life: { signal },
    } = share
    const { media, client } = this.#engine
    if (!media || !client?.uid) throw new Error('Screen share requires a joined RTC identity')
    const uid = screenShareUidFor(client.uid)
    await tracks.open(media, options)
    // Begins as soon as the tracks exist, so a capture that ends during the join stops the share
    // too.
    this.#watchCapture(share)
    await tracks.picture
      ?.setOptimizationMode('detail')
      .catch((error: unknown) =>
        logger.warn('[Agora] Failed to set screen optimization mode:', errorMessageOf(error)),
      )
    // The uid is derived from the person's own and comes out the same for the next share, so the
    // old client has to be gone before a new one joins under it.
    await this.#stopped
    // Opening the tracks and waiting may have taken long; a share stopped meanwhile must not build
    // a client.
    signal.throwIfAborted()

    const screen = (this.#screen = share.screen = new ScreenClient(this.#engine, uid, tracks, signal))
    const label = options.audioOnly ? 'computer-audio' : 'screen-share'
    // Token and join form one promise, so the deadline below covers both together.
    const entering = screen
      .fetchToken()
      .then((token) => screen.enter(token, label, SCREEN_SHARE_START_DEADLINE_MS))
    // Also ends on an abort, so a stop does not have to wait for a join that hangs.
    if ((await withDeadline(untilAborted(entering, signal), SCREEN_SHARE_START_DEADLINE_MS)) === TIMED_OUT) {
      throw new Error(`The screen share did not start within ${SCREEN_SHARE_START_DEADLINE_MS}ms.`)
    }
    signal.throwIfAborted()
    // From here on the share counts as running, and the cap on hanging starts no longer applies.
    share.startingSince = null
    this.#keepConnected(share, screen)
    this.#engine.state.patch({
      isScreenSharing: tracks.picture !== null,
      isSharingComputerAudio: tracks.picture === null,
      hasSharedAudio: tracks.sound !== null,
      screenTrack: tracks.picture,
      screenShareUid: String(uid),
    })
    return uid
  }

  /**
   * Called after the publish, so failures during the start are handled by the start itself and not
   * by a rejoin.
   */
  #keepConnected(share: Share, screen: ScreenClient) {
    new ScreenRecovery(screen, {
      onReconnecting: (screenShareReconnecting) => this.#engine.state.patch({ screenShareReconnecting }),
      onRecovered: () => this.#count('screenShareRecoveredSignal'),
      // The one place that raises the ended counter; a stop by the person or the end of the
      // picture leaves it alone.
      onLost: () => {
        this.#count('screenShareEndedSignal')
        void this.#stop(share)
      },
    }).follow()
  }

  #watchCapture(share: Share) {
    const {
      tracks,
      life: { signal },
    } = share
    // A listener added to a signal that has already aborted would never run, and the watchers
    // would stay attached.
    if (signal.aborted) return
    const watch = (kind: 'audio' | 'video', onEnded: () => unknown) => {
      const onInterruption = (what: string) =>
        logger.info(`[Agora] shared ${kind} capture interruption (ignored):`, what)
      signal.addEventListener(
        'abort',
        watchScreenCaptureLifecycle(tracks.captured(kind), onEnded, { onInterruption }),
      )
    }
    watch('video', () => this.#stop(share))
    // With a picture the share outlives its sound; for sound alone, the end of the sound ends the
    // share.
    watch('audio', () => (tracks.picture ? this.#onSoundEnded(share) : this.#stop(share)))
  }

  async #onSoundEnded({ tracks, life }: Share) {
    // When the whole capture ends, the sound may end just before the picture. The wait lets the
    // picture's end stop the share first, and then nothing is counted here.
    if (!(await wait(SHARED_SOUND_END_CHECK_MS, life.signal)) || !tracks.isLive) return
    logger.warn(
      '[Agora] Shared-audio capture ended on its own - unpublishing the audio, screen keeps sharing',
    )
    if (await this.#stopSound()) this.#count('sharedAudioEndedSignal')
  }

  /**
   * Resolves to false when there was no sound to stop, which keeps the counter from rising for
   * nothing.
   */
  async #stopSound(): Promise<boolean> {
    const share = this.#share
    const sound = share?.tracks.sound
    if (!sound) return false
    if (!share.tracks.picture) return this.#stop(share).then(() => true)
    // Cleared before the await, so a second call meanwhile finds no sound and returns false.
    share.tracks.sound = null
    share.screen?.suspectTracks.delete(sound)
    const outcome = await unpublishQueued(share.screen?.client, sound)
    if (outcome !== UNPUBLISH_RESULT.COMPLETED)
      logger.warn('[Agora] shared-audio unpublish did not confirm:', outcome)
    closeTrackQuietly(sound)
    // The share may have been stopped or replaced during the unpublish, and its outcome must not
    // change the state of a newer one.
    if (this.#share === share) this.#engine.state.patch({ hasSharedAudio: false })
    return true
  }

  /**
   * A share that is no longer current is not taken down twice; the call then just waits for the
   * stops already under way.
   */
  async #stop(share: Share | null): Promise<void> {
    if (share && share === this.#share) {
      this.#share = null
      share.life.abort()
      // Added to the chain rather than put in its place, so that a new start waits for every
      // earlier teardown.
      this.#stopped = Promise.all([this.#stopped, this.#takeDown(share)])
      // Happens before the teardown is awaited, so the session shows the share as over at once.
      this.#engine.state.patch(NOT_SHARING)
    }
    await this.#stopped
  }

  async #takeDown({ tracks, screen }: Share) {
    tracks.silence()
    // A phone's engine sends the screen itself, until the picture that stands for it is stopped.
    if (screen?.client.isNativeEngineClient) tracks.close()
    await screen?.release()
    // Closed after the release, so the client can unpublish the tracks before they are gone.
    tracks.close()
    // A start given up before it had a client may overlap with another client still leaving; the
    // comparison keeps that one in place.
    if (this.#screen === screen) this.#screen = null
  }

  #count(counter: Counter) {
    const { state } = this.#engine
    state.patch({ [counter]: state.get()[counter] + 1 })
  }
}
