/*
 * Keeps two things apart for one remote user: whether the video is wanted, and whether a picture
 * is proven. Sender switches, decoder states, shown frames and statistics each change the proof,
 * and #publish compares the result with what the user's record last told. Calls to the engine run
 * through one queue of writes that reads the current wish when its turn comes. A stalled picture
 * is refreshed by a pause and a new receive in that same queue. Since answers and events can
 * cross, steps after a wait check that their session or refresh is still the current one.
 */
import { isReservedServiceUid, isScreenShareUid } from '@protocol/mediaUids'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import {
  MEDIA_STATE,
  STATE_REASON,
  type MediaStateEvent,
  type NativeVideoStats,
  type PublishedEvent,
} from '../bridge/nativeEvents'
import { NativeVoiceClient } from '../bridge/NativeVoiceClient'
import { areFramesFlowing, FrameVerdicts } from './frameVerdicts'
import type { NativeRemoteUser, UserHost } from './NativeRemoteUser'

export const USER_GONE = 'user is not in the channel'

/**
 * Wait before the second try. A refresh waits twice as long from its second failure in a phase on.
 */
const RETRY_MS = 1_000
const REFRESH_LOG_EVERY = 30
const SENDER_STOPS: readonly number[] = [
  STATE_REASON.REMOTE_MUTED,
  STATE_REASON.REMOTE_OFFLINE,
  STATE_REASON.IN_BACKGROUND,
]
/**
 * Reasons with which a decoding event proves that a paused stream was really resumed.
 */
const UNMUTES: readonly number[] = [STATE_REASON.LOCAL_UNMUTED, STATE_REASON.REMOTE_UNMUTED]

type StreamType = 'high' | 'low'
/** Why the picture has to be proven again. */
type RestartCause = 'signal' | 'receive' | 'receive-pause' | 'stats'

/** A stalled picture is paused and received anew, which makes its sender send a whole frame. */
interface PictureRefresh {
  /**
   * Pausing lasts until the pause call is answered, receiving until a picture is proven. Recovered
   * means that the picture came back before the resume was answered.
   */
  phase: 'pausing' | 'receiving' | 'recovered'
  /** The engine has confirmed the pause. */
  isPaused: boolean
  /**
   * Sent is noted before the receive call is made, because decoding events may overtake its
   * answer.
   */
  resume: 'unsent' | 'sent' | 'answered'
  /** Came while the resume was unanswered, so it may still belong to the old stream. */
  deferredDecoding: MediaStateEvent | null
}

/**
 * Fields left out keep the noted value, so an empty write simply sends the noted state again.
 */
interface Write {
  subscribed?: boolean
  streamType?: StreamType
  resetStreamType?: boolean
  refresh?: PictureRefresh
}

/** Tells the engine whether to receive one person's video, and reports it only once a picture really arrives. */
export class RemoteVideo {
  /**
   * Changes after the engine has accepted the write, or without the engine when no session is
   * live.
   */
  isSubscribed = false
  readonly #user: NativeRemoteUser
  readonly #host: UserHost
  readonly #isShare: boolean
  /** What the sender last said of each of its switches. All must be on. */
  readonly #senderSwitches = new Map<string, boolean>()
  readonly #verdicts = new FrameVerdicts()
  /**
   * The size that was asked for. The engine is given it only while the user counts as having
   * video.
   */
  #streamType: StreamType = 'high'
  #decoder: 'starting' | 'decoding' | 'stopped' = 'starting'
  /**
   * While this is set, a shown frame proves nothing. Causes from the own pause are lifted when
   * receiving resumes; a sender's stop needs a new sign from the stream, the sender or the
   * statistics.
   */
  #restartCause: RestartCause | null = null
  /**
   * A picture was seen. The user's hasVideo also needs the switches on and an eligible uid.
   */
  #hasPicture = false
  /**
   * Compared by identity: starting another refresh ends the earlier one at its next check.
   */
  #refresh: PictureRefresh | null = null
  /** Notes a picture that arrives before the first subscribe has been answered. */
  #probe: { sawPicture: boolean } | null = null
  /** A first subscribe failed and may have been half done. */
  #needsRestart = false
  #writes: Promise<unknown> = Promise.resolve()

  constructor(user: NativeRemoteUser, host: UserHost) {
    this.#user = user
    this.#host = host
    this.#isShare = isScreenShareUid(user.uid)
  }

  get isEligible(): boolean {
    return this.#user.uid !== this.#host.ownShareUid && !isReservedServiceUid(this.#user.uid)
  }

  /** A frozen screen keeps its last picture, and none is received meanwhile. */
  #wantsPicture(isSubscribed = this.isSubscribed): boolean {
    // A write passes its own wish before it is noted; undefined falls back to the present
    // subscription.
    return isSubscribed && this.isEligible && !(this.#isShare && this.#host.isShareFrozen)
  }

  /** One write after the other. While the engine is not live, a write is only noted. */
  write(write: Write): Promise<void> {
    const writing = this.#writes.then(() => this.#write(write))
    // The queue's tail swallows the failure so that later writes still run, while the caller gets
    // the rejection from the returned promise.
    this.#writes = writing.catch(() => {})
    return writing
  }

  /** Sends what is noted once more, with one retry. */
  sync(resetStreamType = false): void {
    const attempt = () =>
      this.write({ resetStreamType }).catch((error: unknown) => {
        logger.warn('[NativeClient] setRemoteVideo failed', errorMessageOf(error))
        throw error
      })
    // The second attempt sends whatever is noted by then, not a copy of the first. A second
    // failure is logged and dropped, so callers need not catch.
    attempt()
      .catch(() => wait(RETRY_MS).then(attempt))
      .catch(() => {})
  }

  /** Nothing that was known of the picture holds any more. */
  forgetPicture(): void {
    this.#refresh = this.#probe = null
    this.#senderSwitches.clear()
    this.#decoder = 'starting'
    this.#needsRestart = false
    this.#dropPicture(null)
    this.#publish()
  }

  /** The engine has shown a frame, or a size. */
  confirmPicture(): void {
    const refresh = this.#refresh
    // Until the resume is answered, a frame may still come from the stream that was paused.
    const isRefreshing =
      refresh?.phase === 'pausing' || (refresh?.phase === 'receiving' && refresh.resume !== 'answered')
    if (!this.#areSwitchesOn || isRefreshing) return
    // A share's early picture is kept in #hasPicture instead, and #publish holds it back until the
    // share is wanted.
    if (!this.isSubscribed && !this.#isShare) {
      // Counts if nothing but the own lack of receiving stood in the way. After a sender's stop
      // the frame may be an old one.
      if (this.#probe && (this.#restartCause ?? 'receive') === 'receive') this.#probe.sawPicture = true
    } else if (!this.#restartCause && this.#decoder !== 'stopped') this.#showPicture()
  }

  hearState(event: MediaStateEvent): void {
    const { state, reason } = event
    const refresh = this.#refresh
    // Any other state is newer than the decoding event that was put aside, which is then out of
    // date.
    if (refresh && state !== MEDIA_STATE.DECODING) refresh.deferredDecoding = null
    // The engine's answer to a pause made here, not a stop by the sender, so the camera stays
    // announced.
    if (state === MEDIA_STATE.STOPPED && reason === STATE_REASON.LOCAL_MUTED) {
      if (refresh) refresh.isPaused = true
      this.#stopDecoder()
    } else if (state === MEDIA_STATE.STARTING || state === MEDIA_STATE.DECODING) {
      const isReceived = this.#isShare || this.isSubscribed || this.#probe !== null
      // During the pause such news still concerns the old stream.
      if (!isReceived || refresh?.phase === 'pausing') return
      if (state === MEDIA_STATE.DECODING) return this.#hearDecoding(event)
      this.#decoder = 'starting'
      // A new stream begins, so its first frame may prove the picture again.
      this.#restartCause = null
    } else if (SENDER_STOPS.includes(reason)) {
      // The sender has stopped: the video is unpublished and the camera is no longer announced.
      this.#decoder = 'stopped'
      this.#dropPicture('signal')
      this.#publish()
      this.#user.announceCamera(false)
    }
  }

  hearPublished({ published, source }: PublishedEvent): void {
    // Other or missing sources share one switch, and a missing published flag counts as on.
    const name = source === 'capture' || source === 'publication' ? source : 'legacy'
    const isOn = published !== false
    const wasOff = this.#senderSwitches.get(name) === false
    this.#senderSwitches.set(name, isOn)
    if (!isOn) {
      this.#dropPicture('signal')
      // An old sender never says that its camera is back; only receiving anew shows it.
      if (name === 'legacy') void this.#refreshPicture()
    } else if (wasOff && this.#areSwitchesOn && this.#refresh?.phase !== 'pausing') {
      // Reached when the last switch that was off comes on. With capture and publication both off,
      // the first to return changes nothing here.
      this.#restartCause = null
      // The decoder never stopped, but its picture was dropped when the switch went off, so a
      // fresh one is fetched unless a refresh is already receiving.
      if (this.#decoder === 'decoding' && this.#refresh?.phase !== 'receiving') void this.#refreshPicture()
    }
    this.#publish()
    // The camera can be announced before its picture arrives, as soon as all switches are on.
    this.#user.announceCamera(this.#user.hasVideo || (isOn && this.#areSwitchesOn))
  }

  /** Statistics that say the same for a while overrule the events. */
  judgeStats(stats: NativeVideoStats): void {
    // Numbers from an unreceived or paused stream say nothing, so the run of equal verdicts starts
    // over.
    if (!this.isSubscribed || this.#refresh?.phase === 'pausing') return this.#verdicts.reset()
    const isFlowing = this.#verdicts.settle(areFramesFlowing(stats, !!this.#user.videoHandle?.isPlaying))
    if (isFlowing === true && !this.#user.hasVideo) {
      // Moving frames outweigh a switch that was last heard as off.
      this.#senderSwitches.clear()
      this.#restartCause = null
      this.#showPicture()
    } else if (isFlowing === false && this.#user.hasVideo && !this.#isShare) {
      // With no decoded frames the picture is gone; otherwise it is only stuck, and receiving anew
      // may free it.
      if (stats.decoderFps === 0) this.#dropPicture('stats')
      else void this.#refreshPicture()
      // A refresh runs up to its first wait at once, so the picture is already dropped here and
      // the loss is told now.
      this.#publish()
    }
  }

  get #areSwitchesOn(): boolean {
    // With no switch heard of, this is true: silence counts as on.
    return [...this.#senderSwitches.values()].every(Boolean)
  }

  async #write({ subscribed, streamType, resetStreamType, refresh }: Write) {
    if (!this.#host.isPresent(this.#user)) {
      // A request for somebody who left fails loudly, while a mere sync or refresh just ends.
      if (subscribed !== undefined || streamType) throw new Error(USER_GONE)
      return
    }
    if (resetStreamType) this.#streamType = 'high'
    const session = this.#host.liveSessionOf(this.#user)
    const isCurrent = () => this.#host.liveSessionOf(this.#user) === session
    const isWanted = this.#wantsPicture(subscribed)
    // A first subscribe may get its frame before the engine's answer, while isSubscribed is still
    // false. The probe remembers that frame.
    const probe = isWanted && !this.isSubscribed && !this.#isShare ? { sawPicture: false } : null
    if (refresh && session === null) return
    if (refresh && !(await this.#pause(refresh, isWanted))) return
    if (session !== null) {
      await this.#receive(isWanted, streamType ?? this.#streamType, probe, isCurrent)
      if (refresh && isCurrent()) this.#noteResumed(refresh)
    }
    // The user may have left during the calls, and then nothing more is noted.
    if (!this.#host.isPresent(this.#user)) return
    // Noted after the engine accepted it, so a failed write keeps the former size.
    this.#streamType = streamType ?? this.#streamType
    if (subscribed === undefined || subscribed === this.isSubscribed) return
    this.#noteSubscribed(subscribed, probe?.sawPicture === true)
    // An engine that started during this write got the old state, so send the new one.
    if (!isCurrent()) this.sync()
  }

  /** Returns whether the refresh goes on. */
  async #pause(refresh: PictureRefresh, isWanted: boolean): Promise<boolean> {
    // Unsubscribed or frozen since the refresh was queued, so there is nothing left to refresh.
    if (this.#refresh === refresh && !isWanted) this.#refresh = this.#restartCause = null
    if (this.#refresh !== refresh) return false
    await NativeVoiceClient.setRemoteVideo(this.#user.uid, false)
    // Another refresh or forgetPicture may have taken over while the pause was under way.
    if (this.#refresh !== refresh) return false
    Object.assign(refresh, { phase: 'receiving', resume: 'sent' })
    this.#decoder = 'stopped'
    // From now on the resume may lift the cause. A sender's stop that came during the pause is a
    // different cause and stays.
    if (this.#restartCause === 'receive-pause') this.#restartCause = 'receive'
    return true
  }

  async #receive(
    isWanted: boolean,
    type: StreamType,
    probe: { sawPicture: boolean } | null,
    isCurrent: () => boolean,
  ) {
    const { uid } = this.#user
    // Stops first, so that the new subscribe does not build on a half-done one.
    if (this.#needsRestart && isWanted) {
      await NativeVoiceClient.setRemoteVideo(uid, false)
      if (!isCurrent()) return
      this.#stopDecoder()
    }
    // Set after that stop, so a frame left from the failed subscribe is not counted.
    this.#probe = probe
    try {
      // A picture is proven on the large stream, which every sender has.
      await NativeVoiceClient.setRemoteVideo(uid, isWanted, isWanted && this.#user.hasVideo ? type : 'high')
      if (!isCurrent()) return
      if (this.#needsRestart && !isWanted) this.#stopDecoder()
      this.#needsRestart = false
    } catch (error) {
      // Only a failed first subscribe leaves this doubt, and a new session would have removed it.
      if (probe && isCurrent()) this.#needsRestart = true
      throw error
    } finally {
      this.#probe = null
    }
  }

  #noteResumed(refresh: PictureRefresh) {
    if (this.#refresh !== refresh) return
    refresh.resume = 'answered'
    // The picture came back before this answer, so the refresh is complete.
    if (refresh.phase === 'recovered') this.#refresh = null
    else this.#awaitFreshPicture()
    // Heard again now that the resume is answered, which makes #hearDecoding accept it.
    if (refresh.phase !== 'recovered' && refresh.deferredDecoding) this.hearState(refresh.deferredDecoding)
  }

  #noteSubscribed(isSubscribed: boolean, sawPicture: boolean) {
    this.isSubscribed = isSubscribed
    if (isSubscribed) {
      // Must come before confirmPicture, which refuses while a restart cause is set.
      this.#awaitFreshPicture()
      if (sawPicture || this.#hasPicture) this.confirmPicture()
    } else {
      this.#refresh = null
      this.#stopDecoder()
    }
    this.#host.events.tell('native-video-selection-change')
  }

  /** Takes back what only this page's own pause had caused. */
  #awaitFreshPicture() {
    if ((this.#restartCause ?? 'receive') !== 'receive') return
    this.#restartCause = null
    if (this.#decoder === 'stopped') this.#decoder = 'starting'
  }

  #hearDecoding(event: MediaStateEvent) {
    const refresh = this.#refresh?.phase === 'receiving' ? this.#refresh : null
    if (refresh) {
      // Without one of these signs the event may stem from the stream before the pause.
      const isResumed =
        refresh.isPaused ||
        refresh.resume === 'answered' ||
        this.#decoder === 'starting' ||
        UNMUTES.includes(event.reason)
      if (!isResumed) {
        if (refresh.resume === 'sent') refresh.deferredDecoding = event
        return
      }
      this.#finishRefresh()
    }
    // Decoding lifts a drop made by the statistics, unless it merely echoes the own unmute.
    const overrulesStats = this.#restartCause === 'stats' && event.reason !== STATE_REASON.LOCAL_UNMUTED
    if (refresh || overrulesStats || this.#decoder === 'stopped') this.#restartCause = null
    this.#decoder = 'decoding'
    // A sender with the legacy switch does not announce its return, so decoding stands in for it.
    if (!this.#restartCause) this.#senderSwitches.delete('legacy')
    this.confirmPicture()
  }

  async #refreshPicture() {
    const session = this.#host.liveSessionOf(this.#user)
    if (session === null || !this.#wantsPicture()) return
    const fresh = { phase: 'pausing', isPaused: false, resume: 'unsent', deferredDecoding: null } as const
    // A copy, because the template is needed again after a failure.
    const refresh: PictureRefresh = (this.#refresh = { ...fresh })
    const isCurrent = () => this.#refresh === refresh && this.#host.liveSessionOf(this.#user) === session
    const failures = { pausing: 0, receiving: 0 }
    while (isCurrent()) {
      this.#dropPicture('receive-pause')
      try {
        // Success ends the loop, but the refresh itself stays until a picture is proven.
        return await this.write({ refresh })
      } catch (error) {
        if (!isCurrent()) return
        // The picture returned although the call failed, so no further try is needed.
        if (refresh.phase === 'recovered') return void (this.#refresh = null)
        // Counted for each phase. The first failure waits 1000 ms and later ones 2000 ms; failures
        // 1, 30 and 60 are logged.
        const count = ++failures[refresh.phase]
        if (count === 1 || count % REFRESH_LOG_EVERY === 0)
          logger.warn('[NativeClient] picture refresh failed', errorMessageOf(error))
        // Goes back to the pause, so the next try repeats both calls.
        Object.assign(refresh, fresh)
        await wait(count === 1 ? RETRY_MS : 2 * RETRY_MS)
      }
    }
  }

  #finishRefresh() {
    if (this.#refresh?.resume === 'answered') this.#refresh = null
    else if (this.#refresh) this.#refresh.phase = 'recovered'
  }

  #showPicture() {
    this.#finishRefresh()
    this.#hasPicture = true
    this.#publish()
  }

  #dropPicture(cause: RestartCause | null) {
    if (this.#refresh) this.#refresh.deferredDecoding = null
    if (this.#probe) this.#probe.sawPicture = false
    this.#hasPicture = false
    this.#restartCause = cause
    this.#verdicts.reset()
  }

  /** A shared screen that stands still sends no frames, so its picture stays. */
  #stopDecoder() {
    if (this.#isShare) return
    this.#decoder = 'stopped'
    this.#dropPicture('receive')
    this.#publish()
  }

  #publish() {
    const isShown = this.#hasPicture && this.#areSwitchesOn && this.isEligible
    // Losing a picture is told at once, but a new one waits until it is wanted.
    if (isShown === this.#user.hasVideo || (isShown && !this.#wantsPicture())) return
    this.#verdicts.reset()
    // Set without an event of its own, as the published event below already tells it.
    if (isShown) this.#user.cameraAnnounced = true
    this.#user.setPublished('video', isShown)
    // The size sent depends on hasVideo: with low chosen, high is sent until the picture shows and
    // low after it. Losing the picture resets the choice to high. It is not awaited, since this
    // can run inside a write and would wait for itself.
    this.sync(!isShown)
  }
}
