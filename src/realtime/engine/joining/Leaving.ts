import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { setAudioSessionMeetingActive } from '@/lib/platform/audioSession'
import { SIGNED_OUT_EVENT } from '@/lib/session/endSession'
import { bestEffortLeave } from '@/realtime/local-media/publishing/boundedCalls'
import { getOriginMediaStreamTrack, getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { Engine, SessionEndCause } from '../core/Engine'
import { releaseClient, type MainClient } from '../core/MainClient'
import type { ChannelJoining } from './ChannelJoining'

const reportNoMeeting = () =>
  setAudioSessionMeetingActive(false).then(
    () => {},
    () => {},
  )

/** The ways out of a channel: the user's, the server's, the page's, and a change of the engine's inputs. */
export class Leaving {
  readonly #engine: Engine
  readonly #mainClient: MainClient
  readonly #joining: ChannelJoining
  #noMeetingReport = Promise.resolve()

  constructor(engine: Engine, mainClient: MainClient, joining: ChannelJoining) {
    this.#engine = engine
    this.#mainClient = mainClient
    this.#joining = joining
  }

  awaitNativeMeetingInactive = (): Promise<void> => this.#noMeetingReport

  /** The user has pressed Leave: stops sending, but stays connected for the page's last work. */
  beginTeardown = () => {
    const { life, events, tracks } = this.#engine
    life.isTornDown = true
    life.isJoined = false
    life.beginLeaving()
    this.#joining.stop()
    this.#noMeetingReport = reportNoMeeting()
    for (const track of [tracks.audioTrack, tracks.videoTrack])
      for (const capture of [getOriginMediaStreamTrack(track), getSdkMediaStreamTrack(track)])
        if (capture) capture.enabled = false
    events.teardown.emit()
  }

  leaveChannel = async ({ onCaptureReleased }: { onCaptureReleased?: () => void } = {}): Promise<void> => {
    const { client, life } = this.#engine
    if (!life.isTornDown) this.beginTeardown()
    const modulesDone = this.#endSession('left')
    if (this.#engine.native) void this.#engine.native.whenCaptureReleased().then(onCaptureReleased)
    else onCaptureReleased?.()
    this.#mainClient.unbind()
    this.#engine.client = null
    const left = life.leaveInFlight ?? (client && life.trackLeave(client.leave()))
    await Promise.all([left, modulesDone, this.#noMeetingReport.then(reportNoMeeting)])
    if (client) await releaseClient(client)
  }

  /** The engine was disabled, stopped or given another channel; it may join again. */
  leaveForChange() {
    const { client, life } = this.#engine
    void this.#endSession('changed')
    if (client) void life.trackLeave(life.leaveInFlight ?? bestEffortLeave(client))
  }

  /** The media network or the room has ended this page's media. Only the user can bring them back. */
  endMediaSessionFromServer({ removed }: { removed: boolean }) {
    const engine = this.#engine
    if (engine.life.isTornDown) return
    const wishes = { microphone: engine.microphone.isWanted(), camera: engine.camera.isWanted() }
    logger.warn('[Agora] Server ended this media session; stopping without token renewal.')
    this.#endAtOnce('server')
    engine.microphone.setWish(false)
    engine.camera.setWish(false)
    engine.life.isTerminal = true
    engine.life.endedByServer = wishes
    engine.state.patch({
      mediaConnectionLost: true,
      ...(removed && { error: text('You were disconnected from the room.') }),
    })
  }

  /** Follows the page being closed, frozen or signed out of, until the signal aborts. */
  followPage(signal: AbortSignal) {
    const { inputs, life } = this.#engine
    const onPageHide = ({ persisted }: PageTransitionEvent) => {
      if (!inputs.get().ownsPage) return
      if (!persisted) return this.#endAtOnce('page-closed')
      life.isJoined = false
      void reportNoMeeting()
    }
    // A page that comes back from the browser's cache has lost its connections.
    const onPageShow = ({ persisted }: PageTransitionEvent) => {
      if (persisted && inputs.get().ownsPage) window.location.reload()
    }
    window.addEventListener('pagehide', onPageHide, { signal })
    window.addEventListener('pageshow', onPageShow, { signal })
    window.addEventListener(SIGNED_OUT_EVENT, () => this.#endAtOnce('page-closed'), { signal })
  }

  #endAtOnce(cause: SessionEndCause) {
    this.beginTeardown()
    void this.#endSession(cause)
    this.#mainClient.drop()
  }

  /**
   * Closes the devices and empties the session at once; returns when the modules have finished
   * theirs.
   */
  async #endSession(cause: SessionEndCause): Promise<void> {
    const { life, state, events, microphone, camera } = this.#engine
    this.#joining.stop()
    life.beginLeaving()
    life.isJoined = life.isTerminal = false
    life.endedByServer = null
    const pending: Promise<unknown>[] = []
    events.sessionEnded.emit(cause, (work) => pending.push(work))
    microphone.release()
    camera.release()
    state.patch({
      joined: false,
      localUser: null,
      error: null,
      connectionState: 'DISCONNECTED',
      isConnectionRecovering: false,
    })
    await Promise.allSettled(pending)
  }
}
